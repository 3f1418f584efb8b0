#include "engine/obj/TaskMgr.h"
#include "engine/os/input/Joypad.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/CameraManager.h"
#include "support/world/WorldTest.h"

namespace {

constexpr char kTypes[] = R"(
  (CamShot (types (never (shot_ok ($last) "too dark")) (after_a (shot_ok ($last) {== $last a})))))";

class CameraManagerTest : public WorldTest {
 protected:
  CameraManagerTest() : WorldTest({.objects = kTypes}) {}

  /// The name of the shot that the script gives, or "-".
  String NameOf(std::string_view script) {
    const Vtn::Object* shot = Run(script).GetObj();
    return shot ? shot->Name() : "-";
  }
  String Picks(int count, std::string_view request = "wide") {
    String names;
    for (int i = 0; i < count; ++i) names += NameOf(MakeString("{$this pick_shot %s}", request));
    return names;
  }
  String Sorted(String names) {
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    return names;
  }
};

TEST_F(CameraManagerTest, TheSameSeedGivesTheSameShotsInTurn) {
  const auto picksWith = [&](int seed, const char* names) {
    LoadVenue(MakeString("{foreach $name (%s) (CamShot $name (category wide))}", names));
    Run(MakeString("{$this camera_random_seed %d} {$this resync_categories}", seed));
    return Picks(12);
  };
  const String picks = picksWith(7, "a b c d e f");
  EXPECT_EQ(Sorted(picks), "abcdef");
  EXPECT_EQ(picks.substr(0, 6), picks.substr(6));
  EXPECT_EQ(picksWith(7, "f c a e b d"), picks);
  EXPECT_NE(picksWith(8, "a b c d e f"), picks);
}

TEST_F(CameraManagerTest, PicksOnlyShotsThatPassEveryFilter) {
  LoadVenue(R"(
    (CamShot "a" (category wide) (flags 1) (props mood calm) (keyframes (5)))
    (CamShot "b" (category wide) (flags 3) (props mood wild) (keyframes (9)))
    (CamShot "c" (category wide) (flags 6) (platform_only 5))
    (CamShot "d" (category wide) (platform_only 2))
    (CamShot "e" (category wide) (type never))
    (CamShot "f" (category wide) (type after_a))
    (CamShot "g" (category wide) (keyframes (5 (targets ("lost")))))
    (CamShot "h" (category wide))
    (CamShot "i" (category wide)))",
            R"((camshot_overrides "" "h"))");
  delete &Get<CamShot>("i");
  for (const auto& [request, names] : {std::pair{"wide", "abc"},
                                       {"near", "-"},
                                       {"wide ((flags_exact 6 2))", "b"},
                                       {"wide ((flags_any 6))", "bc"},
                                       {"wide ((mood (calm wild)))", "ab"},
                                       {"wide ((mood (calm wild)) (flags_any 2))", "b"},
                                       {"wide ((mood calm) (flags_any 2))", "-"}}) {
    EXPECT_EQ(Sorted(Picks(6, request)), names) << request;
  }
  EXPECT_EQ(Picks(2, "wide ((flags_any 1) ((keyframes 0 duration) 9))"), "bb");
  EXPECT_EQ(Run("{set $n 0} {$this iterate_shot $shot {++ $n}} $n"), 7);

  Run("{$this force_shot a}");
  PollAt(0);
  EXPECT_EQ(Sorted(Picks(6)), "abcf");
}

TEST_F(CameraManagerTest, AShotStartsAtTheNextPollAndRunsOnItsOwnClock) {
  LoadVenue(R"((CamShot "a" (category wide)) (CamShot "b" (rate ticks)))");
  Picks(1);
  EXPECT_EQ(NameOf("{$this current_shot}") + NameOf("{$this next_shot}"), "-a");
  PollAt(10);
  EXPECT_EQ(Picks(1), "a");
  PollAt(12);
  EXPECT_EQ(Get<CamShot>("a").Frame(), 60) << "Picking it again does not restart it";
  TheTaskMgr->SetSeconds(300, true);
  PollAt(301);
  EXPECT_EQ(Get<CamShot>("a").Frame(), 90) << "The camera stays where it is when the clock jumps";

  Run("{$this cycle_shot}");
  PollAt(13);
  PollAt(14);
  EXPECT_EQ(Get<CamShot>("b").Frame(), 960);
  EXPECT_EQ(NameOf("{$this cycle_shot} {$this next_shot}"), "a");
  delete &Get<CamShot>("a");
  delete &Get<CamShot>("b");
  PollAt(15);
  EXPECT_EQ(NameOf("{$this cycle_shot} {$this current_shot}"), "-");
}

class FreeCameraTest : public CameraManagerTest {
 protected:
  FreeCameraTest() {
    LoadVenue(R"((CamShot "a" (keyframes (5 (placement (pos 0 0 9))))) (CamShot "b" (category wide))
                 (Trans "crane" (local (pos 5 0 0) (rot 0 0 90))))");
    Run("{$this force_shot a}");
    Fly(0);
  }

  bool Toggle(int user) { return Run(MakeString("{$this toggle_free_cam %d}", user)).Bool(); }
  const Transform& Fly(float seconds) {
    Frames();
    TheTaskMgr->SetDeltaTime(kTaskUISeconds, seconds);
    PollAt(0);
    return Cam().WorldXfm();
  }
};

TEST_F(FreeCameraTest, FliesFreezesAndHandsBackToTheShot) {
  mPad.Tap(kPadStart);
  Frames();
  const int user = JoypadGetPadData(mPad.PadNum())->UserNum();
  EXPECT_TRUE(Toggle(user));
  EXPECT_EQ(Picks(1) + NameOf("{$this force_shot b} {$this next_shot}"), "--");
  EXPECT_THAT(Fly(1).v, IsAt(0, 0, 9));

  mPad.SetAxis(kAxisRY, -0.5f);
  mPad.SetAxis(kAxisRX, 0.5f);
  EXPECT_THAT(Fly(1).v, IsAt(12.5f, 25, 9));
  mPad.SetAxis(kAxisLX, 1);
  EXPECT_NEAR(MakeEuler(Fly(1).m).z, -1, 0.02f);

  EXPECT_TRUE(Toggle(user));
  const Vector3 frozen = Cam().WorldXfm().v;
  EXPECT_TRUE(Fly(1).v == frozen);
  EXPECT_FALSE(Toggle(user));
  EXPECT_THAT(Fly(1).v, IsAt(0, 0, 9));
}

TEST_F(FreeCameraTest, FollowsAParentForAsLongAsThereIsOneAndNeedsNoPadOrCamera) {
  Toggle(3);
  Run("{$this set_free_cam_parent crane} {$this set_free_cam_pos 1 0 0}");
  EXPECT_THAT(Fly(1).v, IsAt(5, 1, 0));
  Run("{$this set_free_cam_parent_dof 1 1 0}");
  EXPECT_THAT(Fly(1).v, IsAt(6, 0, 0));
  delete &Get<RndTransformable>("crane");
  EXPECT_THAT(Fly(1).v, IsAt(1, 0, 0));

  mVenue->SetCam(nullptr);
  Toggle(3);
  EXPECT_THAT(Fly(1).v, IsAt(1, 0, 0));
}

}  // namespace
