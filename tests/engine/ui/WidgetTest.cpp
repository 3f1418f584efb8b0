#include "engine/rnd/texture/RndMat.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UILabel.h"
#include "engine/ui/widgets/UIProxy.h"
#include "engine/ui/widgets/UISlider.h"
#include "support/scene/RecordAt.h"
#include "support/ui/UITest.h"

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

TEST_F(WidgetTest, AScaledLabelFillsItsBox) {
  Show(R"((UILabel "a.lbl" (text_token ab) (text_size 1) (width 20) (height 8) (fit_type scale)))");
  Draw([] { TheUI->Draw(); });
  EXPECT_THAT(At(-9.5f, 3.5f), IsColor(255, 255, 255));
  EXPECT_THAT(At(9.5f, -3.5f), IsColor(255, 255, 255));
  EXPECT_THAT(At(10.5f, 0), IsBlack());
  EXPECT_THAT(At(0, 4.5f), IsBlack());
}

TEST_F(WidgetTest, ALabelReadsEveryRevision) {
  for (int rev = 0; rev <= 12; ++rev) {
    SCOPED_TRACE(rev);
    LoadScene(R"((UILabel "a.lbl")" +
              RecordAt(rev, {{"(base UIComponent)"},
                             {"(bool localize TRUE)", 1},
                             {"(symbol token hi)"},
                             {"(float size 4) (int align 17) (int)", 2},
                             {"(bool)", 8},
                             {"(float leading 1) (float)", 2},
                             {"(float italics 0.5)", 5},
                             {"(int) (float width 9) (float)", 3},
                             {"(int fixed 6)", 6},
                             {"(int reserve 2)", 7},
                             {"(bool hyphens TRUE) (int a -1) (int b -1) (int c -1)", 9},
                             {"(string)", 10},
                             {"(float alpha 0.5)", 11}}) +
              ")");
    const UILabel::Settings& settings = Get<UILabel>("a.lbl").GetSettings();
    EXPECT_EQ(settings.textToken, "hi");
    EXPECT_EQ(settings.textSize, rev >= 2 ? 4 : 30);
    EXPECT_EQ(settings.width, rev >= 3 ? 9 : 0);
    EXPECT_EQ(settings.reserveLines, rev >= 7 ? 2 : 0);
    EXPECT_EQ(settings.alpha, rev >= 11 ? 0.5f : 1);
    EXPECT_EQ(settings.autoHyphenation, rev >= 12);
  }
}

TEST_F(WidgetTest, AListReadsEveryRevision) {
  for (int rev = 0; rev <= 14; ++rev) {
    SCOPED_TRACE(rev);
    LoadScene(R"((UIList "a.lst")" +
              RecordAt(rev, {{"(base UIComponent) (float spacing 3) (float)"},
                             {"(bool when_focused TRUE)", 5, 6},
                             {"(int arrows 2) (bool)", 7},
                             {"(bool)", 9},
                             {"(int)", 11},
                             {"(int) (int count 4) (bool) (float speed 0.5)"},
                             {"(bool)", 13},
                             {"(bool past_max)", 8},
                             {"(bool paginate TRUE)", 3},
                             {"(bool)", 4},
                             {"(int min 1)", 10},
                             {"(int max 2)", 6},
                             {"(int) (int)", 1, 1},
                             {"(int rows 7)", 12},
                             {"(float)", 14}}) +
              ")");
    const auto read = [&](Symbol name) { return Get<UIList>("a.lst").Property(name).Int(); };
    EXPECT_EQ(read("arrow_showing"), rev >= 7 ? 2 : rev >= 5);
    EXPECT_EQ(read("display_num"), 4);
    EXPECT_EQ(read("scroll_past_max_display"), rev < 8);
    EXPECT_EQ(read("paginate"), rev >= 3);
    EXPECT_EQ(read("min_display"), rev >= 10);
    EXPECT_EQ(read("max_display"), rev >= 6 ? 2 : -1);
    EXPECT_EQ(read("num_data"), rev >= 12 ? 7 : 100);
  }
}

TEST_F(WidgetTest, APanelSceneReadsEveryRevision) {
  for (int rev = 0; rev <= 7; ++rev) {
    SCOPED_TRACE(rev);
    const auto scene = mScenes.Load<PanelDir>(R"((PanelDir "old")" +
                                              RecordAt(rev, {{"(base RndDir)"},
                                                             {R"((ref cam "a.cam"))", 1},
                                                             {"(symbol)", 2, 2},
                                                             {"(bool can_end_world)", 4},
                                                             {"(int) (int)", 5},
                                                             {"(bool)", 6}}) +
                                              R"() (Cam "a.cam"))");
    ASSERT_TRUE(scene);
    EXPECT_EQ(scene->Cam() != nullptr, rev >= 1);
    EXPECT_EQ(scene->CanEndWorld(), rev < 4);
  }
}

TEST_F(WidgetTest, AProviderDressesMeshAndCustomSlots) {
  struct Rows : ListProvider {
    int NumData() const override { return 3; }
    void InitData(RndDir* look) override {
      mats = {look->Find<RndMat>("red.mat"), nullptr, look->Find<RndMat>("green.mat")};
    }
    String Text(int, int, Symbol) const override { return {}; }
    RndMat* Mat(int, int data, Symbol) const override { return mats[data]; }
    void Custom(int, int data, Symbol, Vtn::Object* slider) const override {
      slider->Handle(Message("set_current", 3 * data), true);
    }
    std::vector<RndMat*> mats;
  } rows;
  Show(R"((UIList "a.lst" (type mixed) (spacing 3) (display_num 3)))");
  UIList& list = Widget<UIList>("a.lst");
  list.SetProvider(&rows);
  Draw([] { TheUI->Draw(); });
  EXPECT_THAT(At(0, 0), IsColor(255, 0, 0));
  EXPECT_THAT(At(0, -3), IsBlack()) << "a slot without a material is hidden";
  EXPECT_THAT(At(0, -6), IsColor(0, 255, 0));
  for (int row = 0; row < 3; ++row) EXPECT_THAT(At(7 + 3 * row, -3 * row), IsColor(0, 0, 255));
  list.SetProvider(nullptr);
}

TEST_F(WidgetTest, APageTurnGoesToTheWindowsEdgeAndThenByWindows) {
  Show(R"((UIList "a.lst" (type plain) (display_num 4) (num_data 10) (scroll_time 0)))");
  UIList& list = Widget<UIList>("a.lst");
  for (const auto& [direction, row] :
       {std::pair{1, 3}, {1, 7}, {1, 9}, {-1, 6}, {-1, 2}, {-1, 0}}) {
    list.GetListState().PageScroll(direction);
    Frames();
    EXPECT_EQ(list.Selected(), row);
  }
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
