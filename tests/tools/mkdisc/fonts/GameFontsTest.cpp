#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/text/RndText.h"
#include "mkdisc/Converter.h"
#include "mkdisc/fonts/FontConverters.h"
#include "support/rnd/PictureTest.h"

namespace {

class GameFontsTest : public PictureTest {
 protected:
  GameFontsTest() : PictureTest({}, {1920, 1080}) {
    mkdisc::AddFontConverters(mToolset);
    for (const auto& [key, hook] : mToolset.hooks) mScenes.Writer().AddHook(key, hook);
  }

  /// Gives the error.
  String Convert(const String& source, const String& dataFolder = DUVI_DATA_DIR) {
    mkdisc::Job job(source, dataFolder, mDisc.Path());
    mToolset.converters.front().convert(job);
    job.Finish();
    return job.Error();
  }

  mkdisc::Toolset mToolset;
};

TEST_F(GameFontsTest, CoverLatin1WithKerningAndStandInTheMiddleOfTheLine) {
  ASSERT_EQ(Convert("fonts/display.face") + Convert("fonts/text.face"), "");
  mScenes.Write("fonts/fonts.vesk", "#include fonts/fonts.scene");
  const auto page = mScenes.Load<RndDir>(R"(
    (RndDir "page" (subdirs "/fonts/fonts.vesk"))
    (Text "h" (font "display.font") (text "H") (size 4) (align middle center) (color 1 0 0))
    (Text "heading" (font "display.font") (size 3.5) (local (pos -15 0 8)) (color 1 1 0))
    (Text "body" (font "text.font") (size 1.1) (local (pos -15 0 -3)) (wrap_width 30)))");
  ASSERT_TRUE(page);
  for (const char* name : {"display.font", "text.font"}) {
    const RndFont& font = *page->Find<RndFont>(name);
    EXPECT_LT(font.Kerning('A', 'V'), 0) << name;
    for (const char c : String("!09AZaz~\xA1\xBF\xC0\xD1\xDF\xE9\xFC\xFF")) {
      EXPECT_GT(font.CharWidth(c), 0) << name << " lacks " << c;
    }
  }

  page->Find<RndText>("heading")->SetText("Play a Wav\xE9 Tour, 1,024,567!");
  page->Find<RndText>("body")->SetText(
      "Four players take to the stage: just enjoy the jam. To\xF1o AVATAR f\xFCr G\xE4ste, "
      "d\xE9j\xE0 vu, \xBF"
      "qu\xE9? (1/2) \xC5ngstr\xF6m & \"Quick, brown fox\" jumps.");
  const Picture& picture = Draw([&] { page->DrawShowing(); });
  const Picture::Region capital = picture.BoundsOf(IsColor(255, 0, 0));
  EXPECT_NEAR(capital.x + capital.width / 2, 0.5f, 0.004f);
  EXPECT_NEAR(capital.y + capital.height / 2, 0.5f, 0.004f);
  EXPECT_GT(capital.height, 0.1f);
}

TEST_F(GameFontsTest, AFileThatIsNoTypefaceIsAnError) {
  mUserFolder.Write("a.face", R"((file "a.face") (line_height 32))");
  EXPECT_THAT(Convert("a.face", mUserFolder.Path()), testing::HasSubstr("no typeface"));
}

}  // namespace
