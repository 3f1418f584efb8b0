#include "engine/ui/list/ListElement.h"
#include "game/hud/widgets/DuviList.h"
#include "game/hud/widgets/DuviSwatch.h"
#include "game/hud/widgets/Label3d.h"
#include "game/hud/widgets/PlayerDiffIcon.h"
#include "game/hud/widgets/WidgetsTest.h"

namespace {

class DuviListTest : public WidgetsTest {
 protected:
  static DuviList& List() { return Widget<DuviList>("a.lst"); }
  static float RowX(int slot) { return List().GetListDisplay().Element(slot)->LocalXfm().v.x; }
};

// A row takes half a second, and the next one starts a tenth of a second after it.
TEST_F(DuviListTest, RowsSlideInOneAfterAnotherAndHoldTheExitUp) {
  Show(R"((DuviList "a.lst" (type slide) (display_num 4) (spacing 2)))");
  List().Enter();
  for (int i = 0; i < 10; ++i) {
    Frames();
    DrawUI();
  }
  EXPECT_NEAR(RowX(0), 6, 0.01f);
  EXPECT_NEAR(RowX(1), 8, 0.01f);
  EXPECT_NEAR(RowX(3), 10, 0.01f);
  EXPECT_THAT(At(7.5f, 0), IsColor(0, 0, 255)) << "the highlight goes with its row";
  RunMs(620);
  EXPECT_EQ(RowX(3), 0);

  List().Exit();
  RunMs(780);
  EXPECT_TRUE(List().Exiting());
  EXPECT_NEAR(RowX(3), -9.6f, 0.01f);
  RunMs(40);
  EXPECT_FALSE(List().Exiting());
}

TEST_F(DuviListTest, TheElementAnimationCanSpareActiveRowsAndBeSkipped) {
  Show(R"((DuviList "a.lst" (type slide) (display_num 2)))");
  EXPECT_FALSE(List().IsAnimatingElements());
  RunMs(1000);
  InPanel("{a.lst set_data (a b)} {a.lst disable_data b} {a.lst animate_elements TRUE}");
  RunMs(200);
  EXPECT_EQ(RowX(0), 0);
  EXPECT_NEAR(RowX(1), 8, 0.01f);
  EXPECT_TRUE(List().IsAnimatingElements());
  List().SkipAnimateElements();
  Frames();
  EXPECT_EQ(RowX(1), 0);
  EXPECT_FALSE(List().IsAnimatingElements());
}

TEST_F(DuviListTest, AnAnimationThatIsMissingOrHasNoRateTakesNoTime) {
  Show(R"((DuviList "a.lst" (type timeless)))");
  RunMs(100);
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("lost.tnm")));
  EXPECT_EQ(RowX(0), 0);
  List().Exit();
  EXPECT_FALSE(List().Exiting());
}

using DuviSwatchTest = WidgetsTest;

TEST_F(DuviSwatchTest, ShowsItsPalettesColoursForAsLongAsItHasOne) {
  Show(R"((ColorPalette "a.pal" (colors (1 0 0) (0 1 0) (0 1 1)))
          (DuviSwatch "a.lst" (type row) (color_palette "a.pal") (display_num 3) (spacing 5)))");
  auto& list = Widget<DuviSwatch>("a.lst");
  list.SetState(UIComponent::kNormal);
  Frames();
  DrawUI();
  EXPECT_THAT(At(0, 0), IsColor(255, 0, 0));
  EXPECT_THAT(At(10, 0), IsColor(0, 255, 255));
  EXPECT_THAT(At(1.5f, 0), IsColor(255, 255, 0));
  list.SetState(UIComponent::kFocused);
  DrawUI();
  EXPECT_THAT(At(1.5f, 0), IsColor(255, 255, 0)) << "its type has no colour for that state";

  InPanel("{a.lst set_colors a.lst}");
  EXPECT_EQ(list.NumData(), 0);
  InPanel("{a.lst set color_palette a.pal}");
  EXPECT_EQ(list.NumData(), 3);
  delete list.Property("color_palette").GetObj();
  DrawUI();
  EXPECT_EQ(list.NumData(), 0);
}

using PlayerDiffIconTest = WidgetsTest;

TEST_F(PlayerDiffIconTest, IconsThatShareALookEachShowTheirOwnValues) {
  Show(R"((PlayerDiffIcon "a.icon" (type band) (diff 1) (local (pos -10 0 0)))
          (PlayerDiffIcon "b.icon" (type band)))");
  Widget<PlayerDiffIcon>("b.icon").SetNumPlayersDiff(9, 4);
  Widget<PlayerDiffIcon>("b.icon").SetAlpha(0.5f);
  DrawUI();
  EXPECT_THAT(At(-10, 0), IsColor(255, 0, 0));
  EXPECT_THAT(At(-7, 0), IsColor(0, 0, 255));
  EXPECT_THAT(At(-10, -3), IsBlack());
  EXPECT_THAT(At(-7, -3), IsColor(255, 255, 255));
  EXPECT_THAT(At(3, 0), IsColor(128, 0, 0));
  EXPECT_THAT(At(3, -3), IsBlack());
}

TEST_F(PlayerDiffIconTest, AMissingMeshKeepsItsPlaceInTheCount) {
  Show(R"((PlayerDiffIcon "a.icon" (type gappy) (num_players 1)))");
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("lost.mesh")));
  DrawUI();
  EXPECT_THAT(At(3, 0), testing::Not(IsColor(255, 0, 0)));
  InPanel("{a.icon set num_players 2}");
  DrawUI();
  EXPECT_THAT(At(3, 0), IsColor(255, 0, 0));
}

class Label3dTest : public WidgetsTest {
 protected:
  // A is red and 2 wide, and B blue and 4 wide; a space is 6, and the box of C is empty.
  Label3dTest() {
    mScenes.Write("font.vesk", R"((RndDir "font")
      {foreach ($code $width $color) ((41 2 (1 0 0)) (42 4 (0 0 1)))
        (Mat {sprintf "%d.mat" $code} (color $color) (use_environ FALSE))
        (Mesh {sprintf "%d.mesh" $code} (mat {sprintf "%d.mat" $code}) (shape quad $width 2))
        (Mesh {sprintf "%d_box.mesh" $code} (mutable all) (shape quad $width 2))}
      (Mesh "20_box.mesh" (mutable all) (shape quad 6 2))
      (Mesh "43.mesh") (Mesh "43_box.mesh"))");
  }

  /// What is at each unit from x = -6 to 6.
  String Row() {
    Draw();
    String row;
    for (float x = -5.5f; x < 6; ++x) row += At(x, 0).red > 0 ? 'A' : At(x, 0).blue > 0 ? 'B' : '.';
    return row;
  }
};

TEST_F(Label3dTest, LinesItsGlyphsUpAboutItsOrigin) {
  LoadScene(R"((Label3d "a.3d" (resource "font.vesk") (text "AB")))");
  Label3d& label = Get<Label3d>("a.3d");
  EXPECT_EQ(Row(), "...AABBBB...");
  EXPECT_FLOAT_EQ(label.GetSphere().radius, 3.3f);

  const std::tuple<Symbol, DataNode, const char*> kSteps[] = {
      {"text", "ACB", "...AABBBB..."}, {"text", "B?A", "BBBB......AA"},
      {"text", "", "BBBB......AA"},    {"text", "b a", "............"},
      {"all_caps", 1, "BBBB......AA"}, {"max_width", 6.0f, "...BB...A..."},
  };
  for (const auto& [property, value, row] : kSteps) {
    label.SetProperty(property, value);
    EXPECT_EQ(Row(), row) << property.Str() << " " << testing::PrintToString(value);
  }
}

TEST_F(Label3dTest, AMissingFontIsReportedAndAnotherCanFollow) {
  LoadScene(R"((Label3d "a.3d" (resource "lost.vesk") (text "A")))");
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("Couldn't load")));
  Get<Label3d>("a.3d").SetProperty("resource", "font.vesk");
  EXPECT_EQ(Row(), ".....AA.....");
  Get<Label3d>("a.3d").SetProperty("resource", "");
  EXPECT_EQ(Row(), "............") << "the glyphs' geometry went with the font";
}

}  // namespace
