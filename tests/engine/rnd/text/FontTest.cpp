#include "BlockFont.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/texture/RndTex.h"
#include "support/rnd/PictureTest.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;

using FontTest = RndTest;

TEST_F(FontTest, KernsPairsOnTopOfTheBaseKerning) {
  LoadScene(kBlockFont);
  RndFont& font = Get<RndFont>("block.font");
  font.SetBaseKerning(0.5f);
  font.SetKerning({{'A', 'V', -1}, {'A', 'V', -0.25f}, {'A', '\xE9', 1}, {'A', '\n', 9}});

  EXPECT_EQ(font.GetKerning().size(), 3u) << "the line feed is not defined";
  EXPECT_EQ(font.Kerning('A', 'V'), 0.25f);
  EXPECT_EQ(font.Kerning('V', 'A'), 0.5f);
  EXPECT_EQ(font.CharAdvance('A', '\xE9'), 2.5f);
  EXPECT_EQ(font.CharAdvance(0, 'A'), 1);
}

TEST_F(FontTest, StoredKeysTakeTheSecondCharacterAsSigned) {
  LoadScene(R"((Font "f" (has_kerning TRUE) (kerning (-5823 0.5))))");  // 65 - 23 * 256
  EXPECT_EQ(Get<RndFont>("f").Kerning('A', '\xE9'), 0.5f);
}

TEST_F(FontTest, BorrowsGlyphsUntilTheirOwnerDies) {
  LoadScene(kBlockFont + R"((Font "mono" (texture_owner "block.font") (monospace TRUE)))");
  RndFont& mono = Get<RndFont>("mono");
  Get<RndFont>("block.font").SetBaseKerning(0.25f);
  Vector2 topLeft;
  Vector2 bottomRight;
  mono.GetTexCoords('A', topLeft, bottomRight);
  EXPECT_EQ(topLeft, (Vector2{0.5f, 0.25f}));
  EXPECT_EQ(bottomRight, (Vector2{0.75f, 0.75f}));
  EXPECT_EQ(mono.CharAdvance('A', '\n'), 1.25f);

  RndFont shallow;
  RndFont deep;
  shallow.Copy(&mono, Vtn::Object::kCopyShallow);
  deep.Copy(&mono, Vtn::Object::kCopyDeep);
  EXPECT_EQ(shallow.TextureOwner(), mono.TextureOwner());
  EXPECT_EQ(deep.TextureOwner(), &deep);
  EXPECT_EQ(deep.BaseKerning(), 0.25f);

  delete mono.TextureOwner();
  EXPECT_EQ(mono.TextureOwner(), &mono);
  EXPECT_EQ(mono.CharAdvance('A', 'B'), 1);
}

TEST_F(FontTest, FontsThatOwnEachOtherDoNotRecurse) {
  LoadScene(R"((Font "a" (texture_owner "b")) (Font "b" (texture_owner "a") (base_kerning 2)))");
  EXPECT_EQ(Get<RndFont>("b").TextureOwner(), &Get<RndFont>("b"));
  EXPECT_EQ(Get<RndFont>("a").Kerning('A', 'B'), 2);
}

TEST_F(FontTest, DamagedRecordsAreRefused) {
  EXPECT_FALSE(mScenes.LoadObjects(R"((Font "f" (cell_size 0 8)))"));
  EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr("cells have no size")));
  EXPECT_FALSE(mScenes.LoadObjects(R"((Font "f" (with_layout
      (revision 7) (ref) (vec2 cell 8 8) (float) (float) (string) (bool kerned TRUE) (int 9999))))"));
  EXPECT_EQ(mWarnings.Take().size(), 1u);
}

/// Old records have their glyphs measured in a texture of 16 by 8 pixels, with ink in columns 10
/// to 13 of the first four rows.
class OldFontTest : public PictureTest {
 protected:
  RndFont& LoadFont(std::string_view layout) {
    WriteImage("art/font.png", {16, 8}, [](int x, int y) {
      return Picture::Color{.alpha = static_cast<uint8_t>(x >= 10 && x <= 13 && y < 4)};
    });
    LoadScene(MakeString(R"((Tex "t" (file "art/font.png")) (Mat "m" (diffuse_tex "t"))
                            (Font "f" (with_layout %s)))",
                         layout));
    return Get<RndFont>("f");
  }
};

TEST_F(OldFontTest, MeasuresTheInkOfAsManyCellsAsFit) {
  const RndFont& font = LoadFont(
      R"((revision 3) (ref mat "m") (float 1) (float 2) (float 4) (float 2) (string " AB"))");
  EXPECT_EQ(font.CellSize(), (Vector2{8, 8}));
  EXPECT_EQ(font.BaseKerning(), 0.5f);
  EXPECT_EQ(font.Chars(), " A");
  EXPECT_FALSE(font.CharDefined('B'));
  EXPECT_EQ(font.CharWidth(' '), 0);
  EXPECT_EQ(font.CharAdvance(' '), 0.25f);
  EXPECT_EQ(font.CharAdvance('\t'), 0.75f);
  Vector2 topLeft;
  Vector2 bottomRight;
  font.GetTexCoords('A', topLeft, bottomRight);
  EXPECT_EQ(topLeft, (Vector2{10 / 16.0f, 0}));
  EXPECT_EQ(bottomRight, (Vector2{14 / 16.0f, 1}));
}

TEST_F(OldFontTest, ZeroDivisorsChangeNothing) {
  const RndFont& font =
      LoadFont(R"((revision 1) (ref mat "m") (int 0) (int 0) (float 0) (float 2))");
  EXPECT_EQ(font.CellSize(), (Vector2{1, 1}));
  EXPECT_EQ(font.BaseKerning(), 2);
  EXPECT_EQ(font.Chars().size(), 95u);
}

TEST_F(OldFontTest, CellsFollowAResizedTexture) {
  const RndFont& font = LoadFont(R"(
      (revision 13) (base Object) (ref mat "m") (vec2 cell 16 8) (float) (float) (string " A")
      (bool) (ref) (bool) (int 32) (int 8))");
  EXPECT_EQ(font.CellSize(), (Vector2{8, 8}));
}

}  // namespace
