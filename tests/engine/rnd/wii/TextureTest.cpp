#include "Quad.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/texture/RndTexRenderer.h"
#include "engine/rnd/wii/WiiTex.h"
#include "support/rnd/PictureTest.h"

namespace {

using Bytes = std::vector<uint8_t>;

Bytes Repeat(int count, const Bytes& bytes) {
  Bytes result;
  for (; count > 0; --count) result.insert(result.end(), bytes.begin(), bytes.end());
  return result;
}

Bytes operator+(Bytes a, const Bytes& b) {
  a.insert(a.end(), b.begin(), b.end());
  return a;
}

/// A DXT1 block of one 5-6-5 colour.
Bytes Block(uint16_t color) { return {uint8_t(color >> 8), uint8_t(color), 0, 0, 0, 0, 0, 0}; }

constexpr uint16_t kRed565 = 0xF800;
constexpr uint16_t kGreen565 = 0x07E0;
constexpr uint16_t kBlue565 = 0x001F;

class Texture : public PictureTest {
 protected:
  void LoadTextured(std::string_view texFields, std::string_view objects = "") {
    LoadScene(MakeString(R"((Tex "quad.tex" %s) %s
                            (Mat "quad.mat" (use_environ FALSE) (blend src_alpha) (diffuse_tex "quad.tex")))",
                         texFields, objects) +
              Quad{});
  }

  void Show(int bpp, uint32_t order, const Bytes& data, bool alphaBitmap = false) {
    WriteImage("image.png", {8, 8}, bpp, order, data, alphaBitmap);
    LoadTextured(R"((file "image.png"))");
    Draw();
  }
};

TEST_F(Texture, ShowsEveryFormat) {
  struct Case {
    const char* name;
    int bpp;
    uint32_t order;
    Bytes data;
  };
  // Each is blue above and red below.
  const Bytes palette{255, 0, 0, 255, 0, 0, 255, 255};
  const Case kCases[] = {
      {"tiled DXT1", 4, RndBitmap::kTiledDxt1,
       Repeat(2, Block(kBlue565)) + Repeat(2, Block(kRed565))},
      {"tiled true colour", 32, RndBitmap::kTiled,
       Repeat(2, Repeat(16, {255, 0}) + Repeat(16, {0, 255})) +
           Repeat(2, Repeat(16, {255, 255}) + Repeat(16, {0, 0}))},
      {"24 bits", 24, RndBitmap::kBlueFirst, Repeat(32, {255, 0, 0}) + Repeat(32, {0, 0, 255})},
      {"16 bits", 16, RndBitmap::kBlueFirst, Repeat(32, {0x1F, 0x80}) + Repeat(32, {0x00, 0xFC})},
      {"256 colours", 8, RndBitmap::kBlueFirst,
       Repeat(128, palette) + Repeat(32, {0}) + Repeat(32, {1})},
      {"16 colours", 4, RndBitmap::kBlueFirst,
       Repeat(8, palette) + Repeat(16, {0}) + Repeat(16, {0x11})},
  };
  for (const auto& [name, bpp, order, data] : kCases) {
    Show(bpp, order, data);
    EXPECT_THAT(At(0, 2), IsColor(0, 0, 252)) << name;
    EXPECT_THAT(At(0, -2), IsColor(252, 0, 0)) << name;
  }
}

TEST_F(Texture, TakesAlphaFromAnIntensityOrASecondBitmap) {
  Show(8, RndBitmap::kTiledIntensity, Repeat(64, {128}));
  EXPECT_THAT(At(0, 0), IsColor(64, 64, 64));

  constexpr uint16_t kHalfGreen565 = 0x0400;
  Show(4, RndBitmap::kTiledDxt1,
       Repeat(4, Block(kRed565)) + Repeat(2, Block(kGreen565)) + Repeat(2, Block(kHalfGreen565)),
       true);
  EXPECT_THAT(At(0, 2), IsColor(245, 0, 0));
  EXPECT_THAT(At(0, -2), IsColor(124, 0, 0));
}

TEST_F(Texture, IsAveragedWhenItIsFarAway) {
  WriteImage("stripes.png", {1024, 1024}, [](int x, int) {
    return x % 4 < 2 ? Picture::Color{255, 255, 255, 255} : Picture::Color{0, 0, 0, 255};
  });
  LoadTextured(R"((file "stripes.png"))");
  EXPECT_EQ(Draw().Share(IsColor(128, 128, 128), {0.4f, 0.4f, 0.2f, 0.2f}), 1);
}

TEST_F(Texture, ShowsWhatWasWrittenWhileItWasLocked) {
  Show(4, RndBitmap::kTiledDxt1, Repeat(4, Block(kRed565)));
  RndTex& tex = Get<RndTex>("quad.tex");
  RndBitmap view;
  tex.LockBitmap(view, RndTex::kLockWrite);
  ASSERT_EQ(view.Order(), RndBitmap::kTiledDxt1);
  std::ranges::copy(Block(kGreen565), view.Pixels());
  tex.UnlockBitmap();
  Draw();
  EXPECT_THAT(At(-2, 2), IsColor(0, 252, 0));
  EXPECT_THAT(At(2, 2), IsColor(248, 0, 0));
}

TEST_F(Texture, ShowsAMovieFrameOnlyOnceItIsSwappedIn) {
  LoadTextured("(width 16) (height 16) (bpp 4) (tex_type movie)");
  WiiTex& tex = Get<WiiTex>("quad.tex");
  ASSERT_EQ(tex.GetMovieLoadingFramePtr().size(), 128u);
  std::ranges::copy(Repeat(16, Block(kRed565)), tex.GetMovieLoadingFramePtr().begin());
  tex.MovieSwapFrames();
  std::ranges::copy(Repeat(16, Block(kBlue565)), tex.GetMovieLoadingFramePtr().begin());
  Draw();
  EXPECT_THAT(At(0, 0), IsColor(248, 0, 0));
  tex.MovieSwapFrames();
  Draw();
  EXPECT_THAT(At(0, 0), IsColor(0, 0, 248));
}

TEST_F(Texture, OfTheScreenHoldsWhatWasDrawnBeforeIt) {
  LoadTextured("(tex_type back_buffer)");
  Draw([this] {
    TheRnd->DrawRectScreen({0, 0, 0.5f, 0.25f}, {0, 1, 0, 1}, nullptr);
    Scene().DrawShowing();
  });
  EXPECT_THAT(At(-2, 3), IsColor(0, 255, 0));
  EXPECT_THAT(At(2, 3), IsBlack());
  EXPECT_THAT(At(-2, -3), IsBlack());
}

class RenderedTexture : public Texture {
 protected:
  /// The camera sees the subject in the top left quarter of its picture.
  RenderedTexture() {
    TheRnd->SetClearColor({0, 0, 1});
    LoadTextured("(width 64) (height 64) (tex_type rendered)",
                 R"((Cam "subject.cam" (y_fov 1.5707964) (local (pos 0 -8 0)))
                    (Mat "subject.mat" (color 1 0 0) (use_environ FALSE) (alpha_write TRUE))
                    (TexRenderer "subject.rndtex" (draw "subject.mesh") (cam "subject.cam")
                                 (output_texture "quad.tex") (force TRUE) (draw_order -1)))" +
                     Quad{"subject.mesh", "subject.mat", {-4, 0, 4}});
  }

  void ExpectSubjectOnlyInTheQuad() {
    EXPECT_THAT(At(-2, 2), IsColor(255, 0, 0));
    EXPECT_THAT(At(2, 2), IsColor(0, 0, 255));
    EXPECT_THAT(At(-2, -2), IsColor(0, 0, 255));
    EXPECT_THAT(At(-6, 6), IsColor(0, 0, 255));
    EXPECT_THAT(At(-15, 8), IsColor(0, 0, 255));
  }
};

TEST_F(RenderedTexture, IsDrawnBeforeTheFrame) {
  Draw();
  ExpectSubjectOnlyInTheQuad();

  RndBitmap copy;
  Get<RndTex>("quad.tex").LockBitmap(copy, RndTex::kLockRead);
  EXPECT_EQ(copy.PixelColor(8, 8), (Rgba{255, 0, 0, 255}));
  EXPECT_EQ(copy.PixelColor(56, 8), (Rgba{0, 0, 255, 0}));
}

TEST_F(RenderedTexture, CanBeDrawnInTheMiddleOfTheWorldWithoutHarmingIt) {
  Get<RndTexRenderer>("subject.rndtex").SetDrawPreClear(false);
  DrawWorld([this] {
    TheRnd->DrawRectScreen({0.9f, 0, 0.1f, 1}, {0, 1, 0, 1}, nullptr);
    Scene().DrawShowing();
  });
  ExpectSubjectOnlyInTheQuad();
  EXPECT_THAT(At(15, 0), IsColor(0, 255, 0));
}

}  // namespace
