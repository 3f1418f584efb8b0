#include "BlockFont.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/text/RndCursor.h"
#include "engine/rnd/text/RndFont.h"
#include "support/rnd/PictureTest.h"

namespace {

using TextPictureTest = PictureTest;

TEST_F(TextPictureTest, WrappedTextFillsItsLinesUntilItLosesItsFont) {
  LoadScene(kBlockFont + R"(
    (Text "t" (font "block.font") (local (pos -10 0 4)) (size 2) (leading 2) (wrap_width 16)
      (markup TRUE) (text "abc def <color 255 0 0>ghijk")))");
  Draw();
  EXPECT_THAT(At(-9, 3), IsColor(255, 255, 255));
  EXPECT_THAT(At(-3, 3), IsBlack()) << "the space";
  EXPECT_THAT(At(3, 3), IsColor(255, 255, 255));
  EXPECT_THAT(At(7, 3), IsBlack()) << "where the last word would be";
  EXPECT_THAT(At(-9, 1), IsBlack()) << "between the lines";
  EXPECT_THAT(At(-1, -1), IsColor(255, 0, 0));

  delete &Get<RndFont>("block.font");
  EXPECT_EQ(Draw().Share(IsBlack()), 1);
}

TEST_F(TextPictureTest, ACursorTypesItsTextOutAndCarriesItsBlur) {
  LoadScene(kBlockFont + R"(
    (Text "t" (font "block.font") (size 2) (align middle center) (text "abcd"))
    (Mesh "nib") (Blur "blur" (mesh "nib"))
    (Cursor "c" (text "t") (blur "blur")))");
  RndCursor& cursor = Get<RndCursor>("c");
  const RndMesh& nib = Get<RndMesh>("nib");
  EXPECT_EQ(cursor.EndFrame(), 4.8f);
  cursor.SetFrame(2.9f, 1);
  EXPECT_NEAR(cursor.StutterFrame(), 2.5f, 1e-4);

  cursor.SetFrame(2.7f, 1);
  Draw();
  EXPECT_THAT(At(-1, 0), IsColor(255, 255, 255));
  EXPECT_THAT(At(1, 0.7f), IsBlack());
  EXPECT_THAT(At(1, -0.7f), IsBlack());
  EXPECT_EQ(nib.LocalXfm().m.x, kAxisX);

  cursor.SetFrame(9, 1);
  Draw();
  EXPECT_THAT(At(3, 0), IsColor(255, 255, 255));
  EXPECT_EQ(nib.LocalXfm().v.x, 4);
  EXPECT_EQ(nib.LocalXfm().m.x, Vector3{});
}

TEST_F(TextPictureTest, ACursorWithNothingToTypeDrawsNothing) {
  LoadScene(kBlockFont +
            R"((Text "t" (font "block.font")) (Cursor "empty" (text "t")) (Cursor "none"))");
  EXPECT_EQ(Get<RndCursor>("none").EndFrame(), 0.8f);
  EXPECT_EQ(Draw().Share(IsBlack()), 1);
}

}  // namespace
