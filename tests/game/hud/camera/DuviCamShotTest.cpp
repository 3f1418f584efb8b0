#include "engine/char/skeleton/Character.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "game/hud/camera/DuviCamShot.h"
#include "support/scene/RecordAt.h"
#include "support/world/WorldTest.h"

namespace {

using testing::ElementsAre;
using testing::IsEmpty;

constexpr char kTypes[] = R"(
  (DuviCamShot (types (duvi
    (teleport_char ($who) {note teleport $who})
    (play_group ($who $group $skip $units $event) {note $group $who {sprint $skip} $event})))))";

constexpr char kStage[] = R"(
  (Environ "house") (Environ "spot") (Trans "stool" (local (pos 0 0 1)))
  (Character "singer" (proxy_file "figure.vesk") (environ "house") (local (pos 1 0 0)))
  {foreach $name (early late)
    (Mesh {sprintf "%s.mesh" $name} (showing FALSE))
    (EventTrigger $name (shows {sprintf "%s.mesh" $name}))})";

class DuviCamShotTest : public WorldTest {
 protected:
  DuviCamShotTest() : WorldTest({.objects = kTypes}) { Vtn::Object::Register<DuviCamShot>(); }

  DuviCamShot& LoadShot(std::string_view fields) {
    LoadVenue(MakeString(R"(%s (DuviCamShot "shot" %s))", kStage, fields));
    return Get<DuviCamShot>("shot");
  }
  /// The triggers that have fired since the last call.
  Lines Fired() {
    Lines names;
    for (const String name : {"early", "late"}) {
      auto& sign = Get<RndDrawable>(name + ".mesh");
      if (sign.Showing()) names.push_back(name);
      sign.SetShowing(false);
    }
    return names;
  }
};

TEST_F(DuviCamShotTest, StagesItsTargetsAndPutsThemBack) {
  DuviCamShot& shot = LoadShot(R"((type duvi) (targets
    ("lost" (teleport_hold TRUE) (freeze TRUE) (env_override "spot"))
    ("singer" (to (pos 9 0 0)) (anim "bow") (fast_forward 60) (forward_event low)
      (env_override "spot") (lod_override TRUE) (self_shadow TRUE))
    ("stool" (teleport FALSE) (teleport_hold TRUE) (return FALSE) (to (pos 0 0 5)))))");
  Character& singer = Get<Character>("singer");
  RndTransformable& stool = Get<RndTransformable>("stool");
  shot.StartAnim();
  EXPECT_THAT(Notes(), ElementsAre("teleport singer", testing::MatchesRegex("bow singer 2.* low")));
  EXPECT_THAT(singer.WorldXfm().v, IsAt(9, 0, 0));
  EXPECT_EQ(singer.Env()->Name(), "spot");
  EXPECT_EQ(singer.MinLod(), 100);
  EXPECT_THAT(stool.WorldXfm().v, IsAt(0, 0, 1));

  shot.SetFrame(1, 1);
  shot.EndAnim();
  EXPECT_THAT(Notes(), ElementsAre("teleport singer"));
  EXPECT_THAT(singer.WorldXfm().v, IsAt(1, 0, 0));
  EXPECT_EQ(singer.Env()->Name(), "house");
  EXPECT_TRUE(singer.SelfShadow());
  EXPECT_THAT(stool.WorldXfm().v, IsAt(0, 0, 5));
}

TEST_F(DuviCamShotTest, ATimedTriggerFiresOnceInEachPassJustAfterItsFrame) {
  DuviCamShot& shot = LoadShot(R"((triggers (10 "early") (15 "") (20 "late")))");
  shot.StartAnim();
  const auto firedAt = [&](float frame) {
    shot.SetFrame(frame, 1);
    return Fired();
  };
  EXPECT_THAT(firedAt(10), IsEmpty());
  EXPECT_THAT(firedAt(11), ElementsAre("early"));
  EXPECT_THAT(firedAt(11), IsEmpty());
  EXPECT_THAT(firedAt(5), IsEmpty());
  Run("{shot set (triggers 2 frame) 6}");
  EXPECT_THAT(firedAt(7), ElementsAre("late"));
  EXPECT_THAT(firedAt(30), ElementsAre("early"));
}

TEST_F(DuviCamShotTest, AChainNeverLoops) {
  LoadVenue(R"({foreach ($name $next) ((a b) (b c) (c a))
    (DuviCamShot $name (next_shot $next) (keyframes (60)))})");
  EXPECT_EQ(Run("{a num_shots}"), 3);
  EXPECT_EQ(Run("{b duration}"), 120);
  EXPECT_FLOAT_EQ(Run("{c duration_seconds}").Float(), 2.0425f);
  EXPECT_EQ(Run("{c initial_shot}").GetObj()->Name(), "a");
  EXPECT_EQ(Run("{b set next_shot a} {a num_shots}"), 2);
}

TEST_F(DuviCamShotTest, ScriptsCanPoseIt) {
  LoadShot("(min_time 3)");
  EXPECT_EQ(Run("{shot test_delta 2.5}"), 0);
  EXPECT_EQ(Run("{shot test_delta 3}"), 1);

  RndTransformable& stool = Get<RndTransformable>("stool");
  Run("{shot add_target stool} {shot add_target house} {shot adjust_ik stool singer $this}");
  EXPECT_THAT(stool.WorldXfm().v, IsAt(-1, 0, 1));
  Run("{shot view_freeze}");
  EXPECT_THAT(stool.WorldXfm().v, IsAt(0, 0, 1));
}

TEST_F(DuviCamShotTest, AsksForThreeFramesAPictureOnlyWhenThereAreManyTracks) {
  DuviCamShot& shot = LoadShot("(fps_override TRUE)");
  for (const bool manyTracks : {true, false}) {
    DuviCamShot::mShotLOD = manyTracks;
    shot.StartAnim();
    bool postsAlone = false;
    for (int frame = 0; frame < 4; ++frame) {
      Draw([&] { postsAlone |= frame > 0 && TheRnd->ProcCommands() == kProcPost; });
    }
    EXPECT_EQ(postsAlone, manyTracks);
  }
}

TEST_F(DuviCamShotTest, ReadsEveryRevision) {
  for (int rev = 0; rev <= 21; ++rev) {
    SCOPED_TRACE(rev);
    const String layout = RecordAt(rev, {{"(base CamShot)", 5},
                                         {"(int 1) (string \"stool\")"},
                                         {"(bool TRUE)", 11},
                                         {"(transform (pos 0 0 7))"},
                                         {"(transform)", 0, 0},
                                         {"(string) (bool)"},
                                         {"(bool) (float)", 3},
                                         {"(int)", 3, 11},
                                         {"(float)", 4},
                                         {"(symbol)", 11},
                                         {"(bool)", 6},
                                         {"(bool) (bool)", 7},
                                         {"(string) (string)", 8},
                                         {"(string) (string)", 9},
                                         {"(string)", 10},
                                         {"(bool)", 17},
                                         {"(bool)", 19},
                                         {"(int 5)", 20},
                                         {"(string)", 2},
                                         {"(float)", 4},
                                         {"(base CamShot)", 0, 4},
                                         {"(bool)", 13, 13},
                                         {"(int)", 15},
                                         {"(string \"late\") (string)", 16},
                                         {"(int 4) (int)", 18},
                                         {"(bool)", 21}});
    DuviCamShot& shot =
        LoadShot(layout + R"((type duvi) (props event_start {ref "early"} min_time 2))");
    shot.StartAnim();
    EXPECT_THAT(Get<RndTransformable>("stool").WorldXfm().v, IsAt(0, 0, 7));
    EXPECT_THAT(Fired(), ElementsAre(rev > 15 ? "late" : "early"));
    EXPECT_EQ(shot.Property("min_time"), rev > 17 ? 4 : 2);
    EXPECT_EQ(shot.Property("ps3_per_pixel").Bool(), rev != 13);
    EXPECT_EQ(Run("{shot get (targets 0 outfit_hides)}"), rev > 19 ? 5 : 0);
  }
}

}  // namespace
