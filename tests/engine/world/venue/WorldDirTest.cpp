#include "engine/obj/TaskMgr.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/wii/WiiPostProc.h"
#include "engine/rnd/wii/WiiRnd.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/lighting/LightPreset.h"
#include "engine/world/venue/WorldDir.h"
#include "support/scene/RecordAt.h"
#include "support/world/WorldTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

/// Notes how long each poll says that the frame was.
struct Stopwatch : RndPollable {
  void Poll() override { deltas.push_back(TheTaskMgr->DeltaSeconds()); }

  std::vector<float> deltas;
};

/// Takes two milliseconds to draw, and notes the frame's commands.
struct SlowDraw : RndDrawable {
  void DrawShowing() override {
    EngineTest::StepMs(2);
    commands.push_back(TheRnd->ProcCommands());
  }

  std::vector<int> commands;
};

constexpr char kQuads[] = R"(
  {foreach ($name $color $x) ((red (1 0 0) -8) (green (0 1 0) 0) (blue (0 0 1) 8))
    (Mat {sprintf "%s.mat" $name} (color $color) (use_environ FALSE))
    (Mesh $name (mat {sprintf "%s.mat" $name}) (local (pos $x 0 4)) (shape quad 4 4))})";

class WorldDirTest : public WorldTest {
 protected:
  WorldDirTest() : WorldTest({.other = "(timers (world))"}) {}

  template <class T>
  T& Add(std::string_view name) {
    auto* object = new T;
    object->SetName(name, mVenue.get());
    mVenue->SyncObjects();
    return *object;
  }
  void RunFrames(int count) {
    for (int i = 0; i < count; ++i) {
      Frames();
      TheTaskMgr->SetDeltaTime(kTaskSeconds, 1);
      mVenue->Poll();
      EXPECT_EQ(TheTaskMgr->DeltaSeconds(), 1);
      TheRnd->BeginDrawing();
      mVenue->Draw();
      TheRnd->EndDrawing();
    }
  }
  /// The colour of a finished picture where the camera sees (x, 0, z).
  Picture::Color Seen(float x, float z) {
    RunFrames(4);
    return Picture(TheWiiRnd->ReadScreen()).At(0.5f + x / 32, 0.5f - z / 18);
  }
};

TEST_F(WorldDirTest, TheLastVenueToLoadIsCurrentUntilItGoes) {
  LoadVenue(R"((CamShot "a" (category wide)))");
  auto second = mScenes.Load<WorldDir>(R"((WorldDir "second"))");
  EXPECT_EQ(Script("$world").GetObj(), TheWorld);
  EXPECT_EQ(TheWorld, second.get());
  second.reset();
  EXPECT_EQ(TheWorld, nullptr);
  EXPECT_EQ(Script("$world").GetObj(), nullptr);
  EXPECT_NE(Run("{$this pick_shot wide}").GetObj(), nullptr);
}

TEST_F(WorldDirTest, InGameItPollsOnceInACycleWithAllOfItsTime) {
  LoadVenue("");
  Stopwatch& watch = Add<Stopwatch>("watch");
  TheRnd->SetInGame(true);
  mVenue->Enter();
  RunFrames(6);
  EXPECT_THAT(std::exchange(watch.deltas, {}), ElementsAre(1, 1, 2, 2));
  TheRnd->SetInGame(false);
  RunFrames(3);
  EXPECT_THAT(watch.deltas, ElementsAre(1, 1, 1));
}

TEST_F(WorldDirTest, DrawsEachObjectOnceInACycleAndSharesThemOutByTime) {
  LoadVenue("");
  std::vector<SlowDraw*> draws;
  for (const char* name : {"a", "b", "c", "d"}) draws.push_back(&Add<SlowDraw>(name));
  mVenue->Enter();
  RunFrames(7);
  for (const int i : {0, 1}) EXPECT_THAT(draws[i]->commands, ElementsAre(7, 1, 1, 1));
  for (const int i : {2, 3}) EXPECT_THAT(draws[i]->commands, ElementsAre(7, 6, 6, 6));
}

TEST_F(WorldDirTest, AShotReplacesWhatIsDrawnAndAddsItsGlow) {
  LoadVenue(String(kQuads) + R"(
    (Spotlight "spot")
    (CamShot "a" (draw_overrides "" "red") (postproc_overrides "blue" "") (glow_spot "spot")))");
  Run("{spot set color 0x00ff00} {spot set intensity 0}");
  Get<CamShot>("a").StartAnim();
  EXPECT_THAT(Seen(-8, 4), IsColor(255, 0, 0));
  EXPECT_THAT(Seen(0, 4), IsBlack());
  EXPECT_THAT(Seen(8, 4), IsColor(0, 0, 255));

  Run("{spot set intensity 1}");
  EXPECT_THAT(Seen(-8, 4), IsColor(191, 64, 0));
  EXPECT_THAT(Seen(0, 4), IsColor(0, 64, 0));
  EXPECT_THAT(Seen(8, 4), IsColor(0, 0, 255));
}

TEST_F(WorldDirTest, OverridesApplyOnLoadingAndAreWithdrawnAsTheyChange) {
  mScenes.Write("set.vesk", String(R"((RndDir "set") (Tex "plain") (Tex "spare")
    (Mat "shared.mat" (diffuse_tex "plain")) (LightPreset "preset"))") +
                                kQuads);
  LoadVenue(R"((Tex "poster") (Mat "own.mat" (diffuse_tex "plain")) (LightHue "hue"))",
            R"((subdirs "set.vesk") (hide_overrides "" "red") (bitmap_overrides ("plain" "poster"))
               (mat_overrides ("blue" "own.mat")) (preset_overrides ("preset" "hue")))");
  const auto texOf = [&](const char* mat) { return Get<RndMat>(mat).DiffuseTex()->Name(); };
  EXPECT_EQ(texOf("shared.mat") + texOf("own.mat"), "posterplain");
  EXPECT_FALSE(Get<RndMesh>("red").Showing());
  EXPECT_EQ(Get<RndMesh>("blue").Mat()->Name(), "own.mat");
  EXPECT_NE(Get<LightPreset>("preset").Hue(), nullptr);

  Run(R"({$this set (bitmap_overrides 0 replacement) spare} {$this remove (hide_overrides 1)}
         {$this set (mat_overrides 0 mesh) green} {$this set (preset_overrides 0 preset) ""})");
  EXPECT_EQ(texOf("shared.mat") + texOf("own.mat"), "plainspare");
  EXPECT_TRUE(Get<RndMesh>("red").Showing());
  EXPECT_EQ(Get<RndMesh>("blue").Mat()->Name(), "blue.mat");
  EXPECT_EQ(Get<LightPreset>("preset").Hue(), nullptr);

  Run(R"({$this set (bitmap_overrides 0 replacement) ""})");
  EXPECT_EQ(texOf("own.mat"), "plain") << "The override has kept its original";
}

TEST_F(WorldDirTest, ReadsEveryRevision) {
  const char* placement = "(int 9) (transform) (transform) (int) (string) (bool) (string)";
  for (int rev = 0; rev <= 17; ++rev) {
    SCOPED_TRACE(rev);
    const String layout =
        RecordAt(rev, {{"(string \"cam\")", 1, 4},
                       {"(float 0.5) (float 0.25)", 2},
                       {"(string)", 10},
                       {"(int 1) (string \"figure.vesk\")", 3, 7},
                       {"(base RndDir)", 0, 3},
                       {"(base PanelDir)", 4},
                       {"(string \"cam\")", 5, 5},
                       {"(string \"singer\")", 3, 7},
                       {placement, 3, 7},
                       {"(bool) (float 3) (string \"env\")", 3, 7},
                       {placement, 7, 10},
                       {"(transform (pos 1 2 3))", 11},
                       {"(int 1) (string \"quad\") (int 1) (string \"plain\")", 12},
                       {"(string \"art/poster\")", 12, 12},
                       {"(string \"poster\")", 13},
                       {"(int)", 14},
                       {"(int)", 15},
                       {"(int)", 16},
                       {"(int) (int)", 17}});
    mVenue = mScenes.Load<WorldDir>(MakeString(
        R"((WorldDir "venue" %s %s) (Cam "cam") (Mesh "quad") (Environ "env") (Tex "plain")
           (Tex "poster"))",
        layout, rev >= 6 ? "(cam \"cam\")" : ""));
    ASSERT_TRUE(mVenue);
    EXPECT_EQ(mVenue->Property("blur_alpha"), rev >= 2 ? 0.25f : 1);
    EXPECT_EQ(mVenue->Cam() != nullptr, rev >= 5);
    EXPECT_EQ(Cam().LocalXfm().v.z, rev >= 11 ? 3 : 0);
    EXPECT_EQ(mVenue->FindObject("singer/body.mesh") != nullptr, rev >= 3 && rev <= 7);
    EXPECT_EQ(Get<RndMesh>("quad").Showing(), rev < 12);
    if (rev >= 12) {
      EXPECT_EQ(Run("{$this get (bitmap_overrides 0 replacement)}").GetObj()->Name(), "poster");
    }
  }
  EXPECT_FALSE(mScenes.Load(R"((WorldDir "venue" (revision 18)))"));
  EXPECT_THAT(mWarnings.Take(), testing::Contains(HasSubstr("Couldn't load")));
}

TEST_F(WorldDirTest, AReflectionShowsTheFrontsOfItsObjectsBeyondItsPlane) {
  LoadVenue(String(kQuads) + R"(
    (WorldReflection "mirror" (local (pos 0 0 1)) (draws "red" "" "mirror")))");
  RndTransformable& mount = *mVenue->New<RndTransformable>("mount");
  mount.SetLocalPos({0, 0, 3});
  Cam().SetTransParent(&mount, true);
  WiiPostProc::SetFullEffects(false);
  EXPECT_THAT(Seen(-8, -2), IsBlack());
  WiiPostProc::SetFullEffects(true);
  EXPECT_THAT(Seen(-8, -2), IsColor(255, 0, 0));
  EXPECT_THAT(Seen(-8, -6), IsBlack());
  EXPECT_THAT(Seen(0, -2), IsBlack());
  EXPECT_THAT(Seen(-8, 4), IsColor(255, 0, 0)) << "What is drawn next is the right way up";

  Run("{mirror set vertical_stretch 2}");
  EXPECT_THAT(Seen(-8, -8), IsColor(255, 0, 0));
  Run("{mirror set vertical_stretch 0}");
  EXPECT_THAT(Seen(-8, -2), IsBlack());
}

class VideoScreenTest : public WorldDirTest {
 protected:
  VideoScreenTest() {
    LoadVenue(R"(
      (Character "singer" (proxy_file "figure.vesk"))
      (Tex "logo") (Tex "film") (Tex "snow") (Movie "film.mov" (tex "film"))
      (Movie "snow.mov" (tex "snow")) (Mat "screen.mat")
      (VideoScreen "video" (screen_material "screen.mat") (movie "film.mov") (target "singer")
        (target_part "spot_head.trans")))");
  }

  RndMat& Screen() { return Get<RndMat>("screen.mat"); }
  /// Its sphere is 0.4 of half the screen high.
  void PutHeadAt(float x, float y) {
    Get<RndDir>("singer").SetSphere({{0, 0, 8}, 3.6f});
    Get<RndDir>("singer").SetLocalPos({x, y, -8});
    PollAt(2);
  }
};

TEST_F(VideoScreenTest, ShowsACloseUpWhileThereIsRoomForOneAndOtherwiseTheMovie) {
  PutHeadAt(8, 0);
  EXPECT_EQ(Screen().DiffuseTex()->GetType(), RndTex::kBackBuffer);
  EXPECT_THAT(Screen().TexXfm().m.x, IsAt(0.2f, 0, 0));
  EXPECT_THAT(Screen().TexXfm().v, IsAt(-0.25f / 0.2f, 0, 0, 0.01f));
  PutHeadAt(-14.4f, 0);
  EXPECT_THAT(Screen().TexXfm().m.x, IsAt(0.178f, 0, 0, 0.003f));

  for (const auto [x, y] : {Vector2{-15.6f, 0}, {0, -500}, {90, 0}}) {
    PutHeadAt(x, y);
    EXPECT_EQ(Screen().DiffuseTex()->Name(), "film");
  }
  EXPECT_EQ(Run("{film.mov frame}"), 60);
}

TEST_F(VideoScreenTest, AFixedTextureHoldsTheMovieAndSnowLiesOverAll) {
  Run("{video set override_tex logo} {video set snow_movie snow.mov} {video set snow_blend 0.5}");
  PollAt(5);
  EXPECT_EQ(Screen().DiffuseTex()->Name(), "logo");
  EXPECT_EQ(Run("{film.mov frame}"), 0);
  EXPECT_EQ(Screen().NextPass()->DiffuseTex()->Name(), "snow");
  EXPECT_EQ(Screen().NextPass()->GetBlend(), RndMat::kBlendSrcAlpha);
  Run(R"({video set override_tex ""})");
  PollAt(6);
  EXPECT_EQ(Run("{film.mov frame}"), 30);
}

}  // namespace
