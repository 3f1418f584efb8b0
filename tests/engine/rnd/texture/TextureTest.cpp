#include "engine/obj/Message.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/os/stream/MemStream.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndCubeTex.h"
#include "engine/rnd/texture/RndFur.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/texture/RndTexRenderer.h"
#include "support/rnd/RndTest.h"

namespace {

using testing::HasSubstr;

class TextureTest : public RndTest {
 protected:
  /// True colour, with every byte 255.
  void WriteWhiteImage(std::string_view name, uint16_t width, uint16_t height) {
    MemStream out(true);
    out << uint8_t{2} << uint8_t{32} << RndBitmap::kTiled << uint8_t{0} << width << height;
    out << static_cast<uint16_t>(4 * width);
    out.Resize(32);
    mDisc.Write(MakeString("gen/%s_wii", name), String(out.Bytes().begin(), out.Bytes().end()) +
                                                    String(4 * width * height, '\xFF'));
  }

  static Rgba FirstPixel(RndTex& tex) {
    RndBitmap bitmap;
    tex.LockBitmap(bitmap, RndTex::kLockRead);
    const Rgba pixel = bitmap.PixelColor(0, 0);
    tex.UnlockBitmap();
    return pixel;
  }
};

TEST_F(TextureTest, TakesItsShapeFromItsFileAndReportsABadOne) {
  WriteWhiteImage("big.png", 1024, 512);
  mDisc.Write("gen/bad.png_wii", "not an image");
  LoadScene(R"((Tex "big" (file "big.png")) (Tex "bad" (width 8) (file "bad.png")) (Tex "copy")
               (Tex "missing" (file "typo.png")))");
  EXPECT_EQ(mWarnings.Take("typo.png not found"), 1);
  EXPECT_EQ(mWarnings.Take("bad.png is a damaged image"), 1);
  EXPECT_EQ(Get<RndTex>("bad").Width(), 0);

  RndTex& copy = Get<RndTex>("copy");
  copy.Copy(&Get<RndTex>("big"), Vtn::Object::kCopyDeep);
  EXPECT_EQ(copy.Handle(Message("size_kb"), true), 2048);
  EXPECT_EQ(FirstPixel(copy), (Rgba{255, 255, 255, 255}));
}

TEST_F(TextureTest, ReadsOlderRecords) {
  LoadScene(R"(
    {template old ($name $rev $rest)
      (Tex $name (with_layout (revision $rev) (int 8) (int 8) (int 32) (path) (int 8) $rest))}
    {old four 4 ()} {old five 5 ((bool TRUE))} {old six 6 ((int 4))} {old unknown 6 ((int 5))})");
  EXPECT_EQ(Get<RndTex>("four").MipMapK(), 0.5f);
  EXPECT_EQ(Get<RndTex>("five").GetType(), RndTex::kRendered);
  EXPECT_EQ(Get<RndTex>("six").Width(), TheRnd->Width());
  EXPECT_EQ(Get<RndTex>("unknown").GetType(), RndTex::kRegular);
  EXPECT_EQ(mWarnings.Take("unknown type 5"), 1);
}

TEST_F(TextureTest, CacheModeReadsTheImageFromTheRecord) {
  TheLoadMgr->SetCacheMode(true);
  LoadScene(R"((Tex "tex" (with_layout (revision 10) (base Object) (int 1) (int 1) (int 24)
      (path "none.png") (float) (int 1) (bool)
      (bytes "00 18 01 00 0001 0001 0003 000000000000" 1 2 3))))");
  EXPECT_EQ(FirstPixel(Get<RndTex>("tex")), (Rgba{1, 2, 3, 255}));
}

TEST_F(TextureTest, ChecksShapesMadeAtRunTime) {
  using enum RndTex::Type;
  EXPECT_FALSE(RndTex::CheckSize(256, 256, 32, 6, kRegular, true));
  EXPECT_FALSE(RndTex::CheckSize(3, 9000, 5, 9, kDepthTarget, true));
  EXPECT_THAT(RndTex::CheckSize(8, 16, 4, 0, kMovie, false), HasSubstr("multiple of 16"));
  EXPECT_THAT(RndTex::CheckSize(8, 2049, 4, 0, kRegular, false), HasSubstr("than 2048"));
  EXPECT_THAT(RndTex::CheckSize(24, 8, 4, 0, kRegular, true), HasSubstr("power-of-2"));
  EXPECT_THAT(RndTex::CheckSize(512, 256, 32, 0, kRegular, false), HasSubstr("size over"));

  RndTex target;
  target.SetBitmap(256, 64, 32, kRendered, true);
  EXPECT_EQ(target.NumMips(), 2);
}

TEST_F(TextureTest, ACubeNeedsSixSquareFacesAlike) {
  WriteWhiteImage("a.png", 16, 16);
  WriteWhiteImage("wide.png", 32, 16);
  LoadScene(R"((CubeTex "cube" (right "a.png") (left "a.png") (top "a.png") (bottom "a.png")
                 (front "a.png") (back "wide.png")))");
  RndCubeTex& cube = Get<RndCubeTex>("cube");
  EXPECT_EQ(cube.Width(), 0);
  EXPECT_EQ(cube.Property("back"), "");
  cube.SetProperty("back", "a.png");
  EXPECT_EQ(cube.Width(), 16);
}

TEST_F(TextureTest, MaterialsAndFurLoadTheirSettings) {
  LoadScene(R"((Tex "tex")
    (Mat "mat" (blend add) (color 1 0 0 0.5) (alpha_threshold 7) (diffuse_tex "tex") (cull FALSE)
      (stencil_mode 2) (color2 0 1 0) (fade_out TRUE))
    (Mat "old" (with_layout (revision 24) (base Object) (int 3) (color) (bool) (bool TRUE) (int 2)
      (bool TRUE) (bool)))
    (Fur "fur" (fluidity 2) (fur_detail "tex") (fur_tiling 4)))");
  RndMat mat;
  mat.Copy(&Get<RndMat>("mat"), Vtn::Object::kCopyDeep);
  const std::pair<const char*, DataNode> settings[] = {
      {"blend", 2},           {"color", 0xFF},       {"alpha", 0.5f}, {"cull", 0},
      {"stencil_mode", 2},    {"color2", 0xFF00},    {"fade_out", 1}, {"fog", 0},
      {"diffuse_tex", "tex"}, {"alpha_threshold", 7}};
  for (const auto& [name, value] : settings) EXPECT_EQ(mat.Property(name), value) << name;

  const RndMat& old = Get<RndMat>("old");
  EXPECT_TRUE(old.Prelit() && old.AlphaCut() && old.Cull() && !old.UseEnviron());
  RndFur fur;
  fur.Copy(&Get<RndFur>("fur"), Vtn::Object::kCopyMerge);
  EXPECT_EQ(fur.Property("fluidity"), 2);
  EXPECT_EQ(fur.Property("fur_tiling"), 4);
}

TEST_F(TextureTest, AMaterialNotesWhatHasChanged) {
  const std::pair<const char*, int> cases[] = {
      {"fog", 0}, {"alpha", RndMat::kDirtyColor}, {"cull", RndMat::kDirtyState}};
  for (const auto& [name, dirty] : cases) {
    RndMat mat;
    mat.ClearDirty();
    mat.SetProperty(name, mat.Property(name));
    EXPECT_EQ(mat.Dirty(), dirty) << name;
  }
}

TEST_F(TextureTest, OffersOnlyNextPassesThatMakeNoRing) {
  LoadScene(R"((Mat "a" (next_pass "b")) (Mat "b" (next_pass "a")) (Mat "c"))");
  const DataArrayPtr allowed = Get<RndMat>("a").Handle(Message("allowed_next_pass"), true).Array();
  EXPECT_THAT(allowed->Nodes(), testing::ElementsAre(nullptr, "b", "c"));
  EXPECT_EQ(RndMat::LookupOrCreateMat("art/c.png", &Scene()), &Get<RndMat>("c"));
  EXPECT_EQ(RndMat::LookupOrCreateMat("art/d.png", &Scene())->Name(), "d.mat");
}

TEST_F(TextureTest, TwoColorsAreTintedInAndThenFrozen) {
  WriteWhiteImage("small.png", 8, 8);
  WriteWhiteImage("large.png", 512, 256);
  LoadScene(R"((Tex "small" (file "small.png")) (Tex "large" (file "large.png")) (Tex "out")
    (Mat "mat" (color 0 0 0) (two_color TRUE) (color2 0 1 0) (diffuse_tex "out")
      (custom_diffuse_map "large")))");
  RndMat& mat = Get<RndMat>("mat");
  mat.CompositeTwoColor();
  EXPECT_EQ(mat.GetColor().r, 0);

  mat.SetProperty("custom_diffuse_map", &Get<RndTex>("small"));
  mat.CompositeTwoColor();
  EXPECT_EQ(FirstPixel(Get<RndTex>("out")), (Rgba{0, 255, 0, 255}));
  mat.FinalizeTwoColor();
  EXPECT_EQ(FirstPixel(Get<RndTex>("out")), (Rgba{0, 252, 0, 255}));
  EXPECT_FALSE(Scene().FindObject("small"));
}

/// A scene that notes how it is looked at.
struct Subject : RndDir {
  void DrawShowing() override {
    ++draws;
    target = RndCam::Current()->TargetTex();
    eye = RndCam::Current()->WorldXfm().v;
    fov = RndCam::Current()->YFov();
  }

  int draws = 0;
  RndTex* target = nullptr;
  Vector3 eye;
  float fov = 0;
};

class TexRendererTest : public RndTest {
 protected:
  RndTexRenderer& LoadRenderer(std::string_view fields) {
    LoadScene(MakeString(R"((Tex "out" (width 8) (height 8) (tex_type rendered)) (Tex "plain")
        (Cam "cam" (local (pos 10 0 1))) (TexRenderer "renderer" (output_texture "out") %s))",
                         fields));
    Get<RndCam>("cam").Select();
    Get<RndTexRenderer>("renderer").SetDraw(&mSubject);
    return Get<RndTexRenderer>("renderer");
  }

  Subject mSubject;
};

TEST_F(TexRendererTest, RendersOnceForEachChange) {
  RndTexRenderer& renderer = LoadRenderer("(prime_draw TRUE)");
  const auto drawsInTwoFrames = [&] {
    renderer.DrawPreClear();
    renderer.DrawPreClear();
    return std::exchange(mSubject.draws, 0);
  };
  EXPECT_EQ(drawsInTwoFrames(), 2);
  EXPECT_EQ(mSubject.target, &Get<RndTex>("out"));
  EXPECT_EQ(RndCam::Current(), &Get<RndCam>("cam"));
  EXPECT_EQ(drawsInTwoFrames(), 0);
  renderer.SetFrame(5, 1);
  EXPECT_EQ(drawsInTwoFrames(), 1);
  renderer.SetProperty("force", true);
  EXPECT_EQ(drawsInTwoFrames(), 2);
  renderer.SetOutputTexture(&Get<RndTex>("plain"));
  EXPECT_EQ(drawsInTwoFrames(), 0);
}

TEST_F(TexRendererTest, AnImpostorBorrowsTheCurrentCamera) {
  LoadRenderer("(imposter_height 2)").DrawPreClear();
  EXPECT_EQ(mSubject.eye, (Vector3{0, -10, 1}));
  EXPECT_FLOAT_EQ(mSubject.fov, 2 * std::atan(0.1f));
  RndCam& cam = Get<RndCam>("cam");
  EXPECT_EQ(cam.WorldXfm().v, (Vector3{10, 0, 1}));
  EXPECT_EQ(cam.YFov(), TheRnd->DefaultCam()->YFov());
  EXPECT_FALSE(cam.TargetTex());
}

TEST_F(TexRendererTest, AnImpostorIsLookedAtWhereItStands) {
  RndTexRenderer& renderer = LoadRenderer("(imposter_height 2)");
  mSubject.SetLocalPos({10, 50, 0});
  renderer.DrawPreClear();
  EXPECT_EQ(mSubject.eye, (Vector3{10, 0, 1}));
}

TEST_F(TexRendererTest, ARendererInsideItsOwnGroupDrawsTheRest) {
  RndTexRenderer& renderer = LoadRenderer("(force TRUE) (draw_pre_clear FALSE)");
  RndGroup& group = *Scene().New<RndGroup>("group");
  group.AddObject(&renderer);
  group.AddObject(&mSubject);
  renderer.SetDraw(&group);
  renderer.DrawShowing();
  EXPECT_EQ(mSubject.draws, 1);
}

}  // namespace
