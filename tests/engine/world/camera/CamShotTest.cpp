#include "engine/math/Rand.h"
#include "engine/rnd/wii/Quad.h"
#include "engine/rnd/wii/WiiPostProc.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/DOFProc.h"
#include "engine/world/venue/WorldCrowd.h"
#include "support/scene/RecordAt.h"
#include "support/world/WorldTest.h"

namespace {

using testing::ElementsAre;

constexpr char kTypes[] = R"(
  (CamShot (types (noted
    (start_shot {note start}) (shot_started {note started})
    (shot_over {note over}) (stop_shot {note stop})))))";

constexpr char kMarks[] = R"(
  (Trans "left" (local (pos -10 100 0)))
  (Trans "right" (local (pos 30 100 20)))
  (Trans "crane" (local (pos 5 0 0) (rot 0 0 90))))";

class CamShotTest : public WorldTest {
 protected:
  CamShotTest() : WorldTest({.objects = kTypes}) {}

  CamShot& Start(std::string_view fields, std::string_view objects = "") {
    LoadVenue(MakeString(R"(%s %s (CamShot "shot" %s))", kMarks, objects, fields));
    Shot().StartAnim();
    return Shot();
  }
  CamShot& Shot() { return Get<CamShot>("shot"); }
  const Transform& PoseAt(float frame) {
    Shot().SetFrame(frame, 1);
    return Cam().WorldXfm();
  }
  /// From -1 to 1, rightward and upward.
  Vector3 OnScreen(const Vector3& point) {
    Vector2 at;
    Cam().WorldXfm();
    Cam().WorldToScreen(point, at);
    return {2 * at.x - 1, 1 - 2 * at.y, 0};
  }
};

TEST_F(CamShotTest, KeyframesHoldBlendAndLoop) {
  struct Case {
    const char* fields;
    float frame;
    float x;
  };
  for (const auto& [fields, frame, x] :
       std::initializer_list<Case>{{"", -5, 0},
                                   {"", 10, 0},
                                   {"", 12, 40},
                                   {"", 15, 100},
                                   {"", 37, 150},
                                   {"", 900, 200},
                                   {"(looping TRUE)", 47, 100},
                                   {"(looping TRUE)", 49 + 12, 40},
                                   {"(looping TRUE) (loop_keyframe 1)", 47, 150},
                                   {"(looping TRUE) (loop_keyframe 1)", 49 + 22, 150},
                                   {"(looping TRUE) (loop_keyframe 3)", 47, 200}}) {
    Start(MakeString(R"((keyframes (10 5) (20 4 (placement (pos 100 0 0)))
                                   (6 4 (placement (pos 200 0 0)))) %s)",
                     fields));
    EXPECT_THAT(PoseAt(frame).v, IsAt(x, 0, 0)) << fields << " at " << frame;
  }
  EXPECT_FLOAT_EQ(Run("{shot duration_seconds}").Float(), 49.0f / 30);

  Start("(looping TRUE) (loop_keyframe 1) (keyframes (10) (0 (placement (pos 7 0 0))))");
  EXPECT_THAT(PoseAt(50).v, IsAt(7, 0, 0)) << "A loop of no length";
}

TEST_F(CamShotTest, AHeldKeyframeGivesExactlyItsPose) {
  CamShot& shot =
      Start("(keyframes (30 (field_of_view 0.3) (placement (pos 1.1 2.2 3.3) (rot 10 20 30))))");
  EXPECT_TRUE(PoseAt(5) == shot.GetKey(5).to->Placement());
  EXPECT_EQ(Cam().YFov(), 0.3f);

  Start(R"((keyframes (30 (placement (pos 1.1 2.2 3.3)) (targets ("left")))))");
  EXPECT_TRUE(PoseAt(5).v == (Vector3{1.1f, 2.2f, 3.3f}));
  EXPECT_THAT(OnScreen({-10, 100, 0}), IsAt(0, 0, 0));
}

TEST_F(CamShotTest, TheMiddleOfTheTargetsStaysAtItsScreenOffset) {
  Start(R"((filter 0) (keyframes
    (10 10 (screen_offset 0.5 -0.2) (targets ("left") ("right")))
    (10 (screen_offset -0.1 0.4) (placement (pos 60 0 0)) (targets ("right") ("left")))))");
  PoseAt(5);
  EXPECT_THAT(OnScreen({10, 100, 10}), IsAt(0.5f, -0.2f, 0));
  PoseAt(15);
  EXPECT_THAT(OnScreen({10, 100, 10}), IsAt(0.2f, 0.1f, 0));
  delete &Get<RndTransformable>("left");
  PoseAt(25);
  EXPECT_THAT(OnScreen({30, 100, 20}), IsAt(-0.1f, 0.4f, 0));
}

TEST_F(CamShotTest, TheAimLagsBehindATargetThatMoves) {
  Start(R"((keyframes (900 (targets ("left")))))");
  PoseAt(1);
  Get<RndTransformable>("left").SetLocalPos({20, 100, 0});
  PoseAt(2);
  EXPECT_GT(OnScreen({20, 100, 0}).x, 0.1f);
  for (float frame = 3; frame < 400; ++frame) PoseAt(frame);
  EXPECT_THAT(OnScreen({20, 100, 0}), IsAt(0, 0, 0, 0.01f));
}

TEST_F(CamShotTest, AKeyframeRidesOnItsParentOrPathAndKeepsItsHeight) {
  const char* objects = R"((TransAnim "rail" (trans_keys ((0 0 0) 0) ((0 0 40) 8)))
    (Character "figure" (proxy_file "figure.vesk") (local (pos 0 50 0))))";
  struct Case {
    const char* key;
    const char* fields;
    Vector3 at;
  };
  for (const auto& [key, fields, at] : std::initializer_list<Case>{
           {R"((parent "crane"))", "", {6, 0, 0}},
           {R"((parent "crane") (use_parent_rotation TRUE))", "", {5, 1, 0}},
           {R"((parent "figure" spot_head.trans))", "", {1, 50, 8}},
           {R"((parent "figure" lost.trans))", "", {1, 0, 0}},
           {"", R"((path "rail"))", {1, 0, 10}},
           {R"((targets ("right")))", "(clamp_height 2)", {1, 0, 22}}}) {
    Start(MakeString("(keyframes (100 (placement (pos 1 0 0)) %s)) %s", key, fields), objects);
    EXPECT_THAT(PoseAt(25).v, IsAt(at.x, at.y, at.z)) << key << fields;
  }
}

TEST_F(CamShotTest, FocusesOnTheFocalTargetOrElseTheTargets) {
  Start(R"((use_depth_of_field TRUE) (keyframes
    (10 10 (placement (pos -10 0 0)) (targets ("left")) (focus_blur_multiplier 0.5) (max_blur 1))
    (10 (placement (pos -10 0 0)) (focal_target "crane") (max_blur 0))
    (10)))");
  PoseAt(5);
  EXPECT_FLOAT_EQ(DOFProc::Params()->FocalPlane(), 150);
  PoseAt(15);
  EXPECT_FLOAT_EQ(DOFProc::Params()->FocalPlane(), (100 + 15) / 2.0f * 1.25f);
  EXPECT_FLOAT_EQ(DOFProc::Params()->MaxBlur(), 0.5f);
  EXPECT_TRUE(DOFProc::Params()->Enabled());
  PoseAt(35);
  EXPECT_FALSE(DOFProc::Params()->Enabled());
}

TEST_F(CamShotTest, DepthOfFieldSoftensOnlyWhatLiesBehindTheFocalPlane) {
  LoadVenue(R"((Mat "quad.mat" (use_environ FALSE)))" + Quad{.name = "near", .centre = {-8, 0, 0}} +
            Quad{.name = "far", .centre = {16, kCameraDistance, 0}, .side = 16});
  const auto isSharp = [this](float x) {
    DrawWorld([this] { mVenue->Draw(); });
    return At(x, 0).red == 255;
  };
  constexpr float kInNear = -4.2f;
  constexpr float kInFar = 4.2f;
  DOFProc::SetDepthOfField(&Cam(), kCameraDistance + 1, 0.5f, 1, 0);
  WiiPostProc::SetFullEffects(false);
  EXPECT_TRUE(isSharp(kInFar));
  WiiPostProc::SetFullEffects(true);
  EXPECT_TRUE(isSharp(kInNear));
  EXPECT_FALSE(isSharp(kInFar));
  DOFProc::UnSetDepthOfField();
  EXPECT_TRUE(isSharp(kInFar));
}

TEST_F(CamShotTest, ShakesWithinItsAmplitudeAndOnlyWhileTheSongRuns) {
  Start("(keyframes (900 (shake_noiseamp 2) (shake_noisefreq 0.3) (shake_maxangle 5 5)))");
  Run("{$this force_shot shot}");
  SeedRand(1);
  float furthest = 0;
  for (float frame = 0; frame < 200; ++frame) {
    PollAt(frame / 30);
    furthest = std::max(furthest, Length(Cam().WorldXfm().v));
  }
  EXPECT_THAT(furthest, testing::AllOf(testing::Gt(0.3f), testing::Lt(2.5f)));
  const Transform paused = Cam().WorldXfm();
  PollAt(199.0f / 30);
  EXPECT_TRUE(Cam().WorldXfm() == paused);
}

TEST_F(CamShotTest, ChangingWhatAKeyframeFollowsKeepsThePicture) {
  Start(R"((keyframes (10 (placement (pos 3 4 5)) (targets ("left")))))");
  const Transform before = PoseAt(0);
  Run("{shot set (keyframes 0 parent entity) crane}");
  EXPECT_THAT(PoseAt(0).v, IsAt(3, 4, 5));
  EXPECT_NEAR(Run("{shot get (keyframes 0 world_offset x)}").Float(), -2, 1e-3f);
  Run("{shot set (keyframes 0 targets 0 entity) right}");
  EXPECT_THAT(PoseAt(0).v, IsAt(3, 4, 5, 0.01f));
  EXPECT_THAT(PoseAt(0).m.y, IsAt(before.m.y.x, before.m.y.y, before.m.y.z));

  EXPECT_EQ(Run("{shot has_targets 0}"), 1);
  for (const char* call : {"{shot has_targets 1}", "{shot has_targets -1}", "{shot set_pos 1}"}) {
    EXPECT_EQ(Run(call), 0) << call;
  }
}

TEST_F(CamShotTest, TellsItsScriptOfEachStageOnceUnlessDisabled) {
  CamShot& shot = Start("(type noted) (keyframes (10))");
  for (const float frame : {0.0f, 9.0f}) PoseAt(frame);
  EXPECT_THAT(Notes(), ElementsAre("start", "started"));
  for (const float frame : {10.0f, 11.0f}) PoseAt(frame);
  shot.EndAnim();
  EXPECT_THAT(Notes(), ElementsAre("over", "stop"));
  EXPECT_EQ(CamShot::sCurrent, nullptr);

  shot.SetEnabled(false);
  shot.StartAnim();
  Cam().SetLocalPos({1, 2, 3});
  EXPECT_THAT(PoseAt(20).v, IsAt(1, 2, 3));
  EXPECT_THAT(Notes(), ElementsAre("start"));
}

TEST_F(CamShotTest, PutsBackOnlyWhatItHidOrShowed) {
  CamShot& shot = Start(R"((hide_list "a" "" "b") (show_list "c" "d") (crowd "near"))", R"(
    (Mesh "a") (Mesh "b" (showing FALSE)) (Mesh "c") (Mesh "d" (showing FALSE))
    (WorldCrowd "near" (showing FALSE)) (WorldCrowd "far"))");
  const auto showing = [&] {
    String names;
    for (const char* name : {"a", "b", "c", "d", "near", "far"}) {
      if (Get<RndDrawable>(name).Showing()) names += name;
    }
    return names;
  };
  shot.StartAnim();
  EXPECT_EQ(showing(), "cdnear");
  shot.EndAnim();
  EXPECT_EQ(showing(), "acnear");
}

TEST_F(CamShotTest, ACopyHasKeyframesOfItsOwn) {
  Start(R"((category wide) (keyframes (10 (placement (pos 1 0 0)) (parent "crane"))))");
  CamShot* copy = mVenue->New<CamShot>("copy");
  copy->Copy(&Shot(), Vtn::Object::kCopyDeep);
  delete &Shot();
  copy->SetFrame(5, 1);
  EXPECT_THAT(Cam().WorldXfm().v, IsAt(6, 0, 0));
  EXPECT_EQ(copy->Category(), "wide");
  EXPECT_EQ(copy->EndFrame(), 10);
}

TEST_F(CamShotTest, ReadsEveryRevision) {
  for (int rev = 0; rev <= 38; ++rev) {
    SCOPED_TRACE(rev);
    const char* target = R"((int 38) (string "left") (symbol))";
    const String layout = RecordAt(
        rev,
        {{"(base Object) (base Anim)", 1},
         {"(int 1) (float 10) (float 5) (float) (float 1) (transform) (vec2) (float 0.25)", 13},
         {"(int)", 13, 22},
         {"(float 0.75)", 24},
         {"(float)", 29},
         {"(float)", 21},
         {"(int)", 13, 22},
         {"(int 1)", 13},
         {target, 13},
         {target, 27},
         {target, 13},
         {"(bool)", 13},
         {"(float 3) (float 2) (vec2 4 5)", 18},
         {"(float)", 22},
         {"(bool)", 13},
         {"(int)", 31},
         {"(float) (float 7) (float 70) (bool) (float) (float)", 13},
         {"(string)"},
         {"(float)", 2},
         {"(symbol \"wide\")", 3},
         {"(int)", 3, 37},
         {"(int 2)", 34},
         {"(int 1) (int 0) (int 3)", 5},
         {"(int 9)"},
         {"(int)", 6},
         {"(int)", 28},
         {"(string)", 12},
         {"(int)", 33},
         {"(vec3)", 14, 14},
         {"(float 2) (float 3)", 16, 17},
         {"(vec2 4 5)", 17, 17},
         {"(string)", 20},
         {"(int)", 30},
         {"(int)", 32},
         {"(bool)", 36},
         {"(int 6)", 37}});
    CamShot& shot =
        *LoadVenue(MakeString(R"(%s (CamShot "shot" %s))", kMarks, layout)).Find<CamShot>("shot");
    EXPECT_EQ(shot.Category(), rev >= 3 ? "wide" : "");
    EXPECT_EQ(shot.Flags(), rev >= 37 ? 6 : 0);
    EXPECT_EQ(shot.Property("platform_only"), rev < 34 ? 0 : rev == 34 ? 4 : 2);
    EXPECT_EQ(shot.Selected3DCrowd().size(), rev >= 5 && rev < 8 ? 1 : 0) << "Its stamp is stale";
    EXPECT_EQ(shot.EndFrame(), rev >= 13 ? 15 : 0);
    if (rev < 13) continue;
    EXPECT_EQ(Run("{shot get (keyframes 0 blur_depth)}"), rev < 23 ? 0.75f : 0.25f);
    EXPECT_EQ(Run("{shot get (keyframes 0 max_blur)}"), rev < 24 ? 1 : 0.75f);
    EXPECT_EQ(Run("{shot get (keyframes 0 shake_noiseamp)}"), rev >= 16 ? 3 : 0);
    EXPECT_EQ(Run("{shot get (keyframes 0 shake_maxangle y)}"), rev >= 17 ? 5 : 0);
  }
}

}  // namespace
