#include "engine/obj/TaskMgr.h"
#include "engine/os/stream/MemStream.h"
#include "engine/rnd/effects/RndBlur.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/texture/RndMat.h"
#include "support/rnd/RndTest.h"

using testing::ElementsAre;

namespace {

/// Keeps the rectangles that it is asked to fill, and the red of their materials.
class RectRecorder : public Rnd {
 public:
  void DrawRect(const Vtn::Rect& rect, const Vtn::Color&, RndMat* mat, const Vtn::Color*,
                const Vtn::Color*) override {
    rects.push_back(rect);
    if (mat) brightness.push_back(mat->GetColor().r);
  }

  std::vector<Vtn::Rect> rects;
  std::vector<float> brightness;
};

class EffectsTest : public RndTest {
 protected:
  EffectsTest()
      : RndTest({.objects = R"((PostProc (types (noisy (selected {push_back $log selected})
                                                       (unselected {push_back $log unselected})))))"},
                NoRenderer{}) {
    auto renderer = std::make_unique<RectRecorder>();
    mRecorder = renderer.get();
    StartRenderer(std::move(renderer));
    TheRnd->DefaultCam()->Select();
  }

  RectRecorder* mRecorder = nullptr;
};

TEST(ColorXfm, AppliesLightnessContrastBrightnessAndLevelsInThatOrder) {
  const struct {
    RndColorXfm settings;
    float quarterBecomes;
  } kCases[] = {
      {{}, 0.25f},
      {{.hue = 40, .lightness = -100}, 0},
      {{.lightness = 100}, 1},
      {{.contrast = 100}, -31.5f},
      {{.contrast = 500}, -31.5f},
      {{.brightness = -100}, -0.25f},
      {{.lightness = 50, .contrast = -100}, 0.5f + 0.125f / 127},
      {{.levelInHi = {0.5f, 0.5f, 0.5f}}, 0.5f},
      {{.levelInHi = {0, 0, 0}, .levelOutLo = {0.1f, 0.1f, 0.1f}}, 0.1f},
  };
  for (auto [settings, expected] : kCases) {
    settings.AdjustColorXfm();
    EXPECT_NEAR((Vector3{0.25f, 0, 0} * settings.colorXfm).x, expected, 1e-5f);
  }
}

TEST(ColorXfm, ANewerRecordFailsItsStream) {
  MemStream stream;
  stream << int32_t{1};
  stream.Seek(0);
  EXPECT_FALSE(RndColorXfm().Load(stream));
  EXPECT_TRUE(stream.Fail());
}

TEST_F(EffectsTest, OneLookIsCurrentAndHearsOfEachChange) {
  Script("{set $log ()}");
  LoadScene("(PostProc a (type noisy)) (PostProc b (type noisy))");
  for (const char* name : {"a", "a", "b"}) Get<RndPostProc>(name).Select();
  EXPECT_EQ(Script("{== $log (selected unselected selected)}"), 1);
  delete &Get<RndPostProc>("b");
  EXPECT_EQ(RndPostProc::Current(), nullptr);
}

TEST_F(EffectsTest, ReadsTheBloomAndFlickerOfARevision8Record) {
  LoadScene(R"((PostProc p (with_layout (revision 8) (base Object)
      (vec4 bloom 1 2 3 0.5) (float size 9) (float squared 0.25) (int) (ref) (transform)
      (vec2 flicker 0.25 0.5) (vec2 seconds 1 1) (array 4 float) (array 5 float) (array 3 float))))");
  const RndPostProc& settings = Get<RndPostProc>("p");
  EXPECT_EQ(settings.GetBloom().color, (Vtn::Color{1, 2.0f / 3, 1.0f / 3, 0}));
  EXPECT_EQ(settings.GetBloom().intensity, 0.5f);
  EXPECT_EQ(settings.Property("intensity"), 0.5f);
}

TEST_F(EffectsTest, FlickerEasesTowardItsRandomDepth) {
  LoadScene("(PostProc p (flicker_intensity 0.4 0.4) (flicker_seconds 1 1))");
  TheTaskMgr->SetSeconds(0.5f, false);
  Get<RndPostProc>("p").DoPost();
  Get<RndPostProc>("p").DoPost();
  EXPECT_FLOAT_EQ(Get<RndPostProc>("p").FlickerFactor(), 0.8f);
}

TEST_F(EffectsTest, ABlendRunsFromTheCurrentLookAndEndsWithItsTarget) {
  LoadScene("(PostProc from (bloom_intensity 1)) (PostProc mix) (PostProc to (bloom_intensity 3))");
  Get<RndPostProc>("from").Select();
  Scene().SetName("scene", ObjectDir::sMainDir);
  Script("{with scene {set $blend {pp_blend_task mix to 2 0 0}} {pp_blend_task mix scene 2 0 0}}");
  EXPECT_EQ(mWarnings.Take("needs two PostProc"), 1);
  TheTaskMgr->SetSeconds(1, false);
  TheTaskMgr->Poll();
  EXPECT_EQ(RndPostProc::Current(), &Get<RndPostProc>("mix"));
  EXPECT_EQ(RndPostProc::Current()->GetBloom().intensity, 2);

  delete &Get<RndPostProc>("to");
  TheTaskMgr->Poll();
  EXPECT_EQ(Script("$blend").GetObj(), nullptr);
}

TEST_F(EffectsTest, AFlareFadesByStepsAndTakesItsFirstAnswerAtOnce) {
  LoadScene("(Mat m (use_environ FALSE)) (Flare f (local (pos 0 100 0)) (mat m) (steps 4))");
  RndFlare& flare = Get<RndFlare>("f");
  for (const bool visible : {true, false, false, true}) {
    flare.SetTestResult(visible);
    flare.Draw();
  }
  flare.SetPointTest(false);
  flare.SetProperty("steps", 0);
  flare.Draw();
  EXPECT_THAT(mRecorder->brightness, ElementsAre(1, 0.75f, 0.5f, 0.75f, 1));
}

TEST_F(EffectsTest, AMaskCoversTheScreenOrItsCamerasPartOfIt) {
  LoadScene(R"((Cam c (screen_rect 0.5 0 0.5 1))
               (ScreenMask whole) (ScreenMask half (use_cam_rect TRUE)))");
  Get<RndCam>("c").Select();
  Get<RndDrawable>("whole").Draw();
  Get<RndDrawable>("half").Draw();
  ASSERT_EQ(mRecorder->rects.size(), 2u);
  EXPECT_EQ(mRecorder->rects[0].w, TheRnd->Width());
  EXPECT_EQ(mRecorder->rects[1].x, TheRnd->Width() / 2.0f);
  EXPECT_EQ(mRecorder->rects[1].w, TheRnd->Width() / 2.0f);
}

/// Keeps the x and the alpha of each of its draws.
struct DrawRecorder : RndMesh {
  void DrawShowing() override { draws.emplace_back(WorldXfm().v.x, Mat()->Alpha()); }

  std::vector<std::pair<float, float>> draws;
};

TEST_F(EffectsTest, ABlurDrawsFadingCopiesWhereItsMeshHasBeen) {
  DrawRecorder mesh;
  LoadScene("(Mat m) (Blur b (length 4) (rate 0))");
  mesh.SetMat(&Get<RndMat>("m"));
  Get<RndBlur>("b").SetMesh(&mesh);
  for (const float x : {1, 2, 2, 3}) {
    mesh.draws.clear();
    mesh.SetLocalPos({x, 0, 0});
    Get<RndBlur>("b").Draw();
  }
  EXPECT_THAT(mesh.draws, ElementsAre(std::pair{3, 1}, std::pair{2, 0.75f}, std::pair{1, 0.25f}));
  EXPECT_EQ(mesh.Mat()->Alpha(), 1);
}

TEST_F(EffectsTest, ABlurSkipsTheCopyThatHasFadedAway) {
  DrawRecorder mesh;
  LoadScene("(Mat m) (Blur b (rate 1))");
  mesh.SetMat(&Get<RndMat>("m"));
  auto& blur = Get<RndBlur>("b");
  blur.SetMesh(&mesh);
  for (const int length : {3, 7, 10}) {
    blur.SetLength(length);
    for (float x = 0; x <= length; ++x) {
      mesh.draws.clear();
      mesh.SetLocalPos({x, 0, 0});
      blur.Draw();
    }
    // The mesh itself, and every copy but the oldest.
    EXPECT_EQ(std::ssize(mesh.draws), length);
  }
}

}  // namespace
