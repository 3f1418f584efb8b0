#include "engine/ui/UITest.h"
#include "engine/ui/widgets/UILabel.h"
#include "engine/ui/widgets/UIProxy.h"
#include "engine/ui/widgets/UISlider.h"

namespace {

using WidgetTest = UITest;

TEST_F(WidgetTest, EveryWidgetDrawsInItsPlaceAndState) {
  WriteImage("art_keep.png", {8, 8}, [](int, int) { return Picture::Color{255, 0, 255, 255}; });
  Show(R"((UIButton "a.btn" (text_token play) (text_size 2) (local (pos -10 0 6)))
          (UILabel "b.lbl" (text_token title) (text_size 2) (local (pos 8 0 6)))
          (UISlider "c.sld" (local (pos -14 0 0)))
          (UIList "d.lst" (type plain) (spacing 2) (display_num 3) (local (pos 8 0 0)))
          (UIProxy "e.pxy" (type knob) (local (pos -14 0 -6)))
          (Mat "art.mat" (use_environ FALSE))
          (Mesh "art.mesh" (mat "art.mat") (shape quad 4 4) (local (pos -4 0 -6)))
          (UIPicture "f.pic" (mesh "art.mesh")))");
  InPanel(R"({c.sld set_current 9} {f.pic set tex_file "art_keep.png"}
             {e.pxy set_proxy_dir "slider.vesk" FALSE})");
  Frames(5);
  Draw([] { TheUI->Draw(); });
  EXPECT_THAT(At(-9, 6), IsColor(0, 255, 0)) << "the focused button";
  EXPECT_THAT(At(8, 6), IsColor(255, 255, 255)) << "the label";
  EXPECT_THAT(At(-5, 0), IsColor(0, 0, 255)) << "the slider's knob";
  EXPECT_THAT(At(11, 0), IsColor(0, 0, 255)) << "the list's highlight";
  EXPECT_THAT(At(8, 0), IsColor(255, 255, 0)) << "its selected row";
  EXPECT_THAT(At(8, -4), IsColor(255, 255, 255)) << "its last row";
  EXPECT_THAT(At(8, -6), IsBlack());
  EXPECT_THAT(At(-14, -6), IsColor(255, 0, 0)) << "the proxy's scene";
  EXPECT_THAT(At(-4, -6), IsColor(255, 0, 255)) << "the picture";
}

TEST_F(WidgetTest, ALabelFitsItsTextIntoItsBox) {
  Show(
      R"((UILabel "cut.lbl" (text_size 1) (width 8.5) (fit_type truncate) (preserve_trunc_text "!"))
          (UILabel "small.lbl" (text_size 3) (width 10.5) (height 3) (fit_type shrink)))");
  InPanel(R"({cut.lbl set_localized "abcdefghijkl!"} {small.lbl set_localized "abcdefghij"})");
  EXPECT_EQ(Widget<UILabel>("cut.lbl").TextObj()->Text(), "abcd...!");
  const RndText& small = *Widget<UILabel>("small.lbl").TextObj();
  EXPECT_LE(small.MaxLineWidth(), 10.5f);
  EXPECT_LE(small.Size() * small.Lines().size(), 3);
  EXPECT_GT(small.Size(), 0.9f);
}

TEST_F(WidgetTest, AnOldLabelRecordKeepsTheLaterDefaults) {
  Show(R"((UILabel "old.lbl"
            (with_layout (revision 2) (base UIComponent) (bool localize) (string text "hi")
              (float size 4) (int align 17) (int) (float leading 1) (float))))");
  const UILabel& label = Widget<UILabel>("old.lbl");
  EXPECT_EQ(label.Text(), "hi");
  EXPECT_EQ(label.GetSettings().textSize, 4);
  EXPECT_EQ(label.Alpha(), 1);
}

TEST_F(WidgetTest, ASharedLookGoesWithItsLastUser) {
  Show(R"((UISlider "a.sld") (UISlider "b.sld"))");
  const ObjPtr<RndDir> look(nullptr, Widget<UISlider>("a.sld").ResourceDir());
  InPanel("{delete a.sld}");
  EXPECT_EQ(look.Get(), Widget<UISlider>("b.sld").ResourceDir());
  InPanel("{delete b.sld}");
  EXPECT_EQ(look.Get(), nullptr);
}

TEST_F(WidgetTest, AMissingLookIsReportedOnceAndTheDefaultStandsIn) {
  Show(
      R"((UILabel "a.lbl" (type lost) (text_token x) (text_size 2)) (UILabel "b.lbl" (type lost)))");
  Draw([] { TheUI->Draw(); });
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("lost.vesk")));
  EXPECT_THAT(At(0, 0), IsColor(255, 255, 255));
}

TEST_F(WidgetTest, CancellingAScrollSelectionRestoresTheSlider) {
  Show(R"((UISlider "a.sld" (select_to_scroll TRUE) (nav_down "b.btn")) (UIButton "b.btn"))");
  for (const JoypadButton button : {kPadGreen, kPadLeft, kPadRight, kPadDown}) Tap(button);
  EXPECT_EQ(Widget<UISlider>("a.sld").Current(), 2);
  Tap(kPadRed);
  EXPECT_EQ(Widget<UISlider>("a.sld").Current(), 0);
  EXPECT_EQ(Notes(), Lines(3, "scroll a.sld"));
  Tap(kPadDown);
  EXPECT_EQ(Focus(), "b.btn");
}

TEST_F(WidgetTest, AProxyLeavesABorrowedSceneToItsOwner) {
  Show(R"((UIProxy "a.pxy" (type lost)))");
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("lost.vesk")));
  const ObjPtr<RndDir> scene(nullptr, &LoadScene(""));
  Widget<UIProxy>("a.pxy").SetProxyDir(scene);
  Frames();
  InPanel("{delete a.pxy}");
  EXPECT_NE(scene.Get(), nullptr);
}

}  // namespace
