#include "engine/os/stream/MemStream.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/rnd/texture/RndMat.h"
#include "game/hud/widgets/DuviButton.h"
#include "game/hud/widgets/DuviHighlight.h"
#include "game/hud/widgets/DuviLabel.h"
#include "game/hud/widgets/WidgetsTest.h"
#include "support/scene/RecordAt.h"

namespace {

using TextWidgetTest = WidgetsTest;

TEST_F(TextWidgetTest, ColoursComeFromAPresetUntilOneIsSet) {
  Show(R"((DuviButton "a.btn" (text_token x) (text_size 4))
          (DuviLabel "b.lbl" (color_preset short))
          (DuviLabel "c.lbl" (color_preset lost))
          (DuviLabel "d.lbl" (with_layout (revision 15) (base UILabel) (int rev 2) (symbol preset custom_colors)
                                (list int colors 1 2 3 4 5 6 7))))");
  DrawUI();
  EXPECT_THAT(At(0, 0), IsColor(0, 255, 0));
  InPanel("{a.btn set color_focus 0x0000ff}");
  DrawUI();
  EXPECT_THAT(At(0, 0), IsColor(255, 0, 0));
  EXPECT_EQ(InPanel("{a.btn get color_preset}").Sym(), "custom_colors");
  EXPECT_EQ(InPanel("{a.btn get color_normal}").Int(), 0xffffff);

  EXPECT_EQ(InPanel("{b.lbl get color_focus}").Int(), 0) << "a state that the preset lacks";
  EXPECT_EQ(InPanel("{c.lbl get color_preset}").Sym(), "default_colors");
  EXPECT_EQ(InPanel("{d.lbl get color_selecting}").Int(), 4);
}

TEST_F(TextWidgetTest, ColoursOfANewerRevisionFailTheLoad) {
  for (const int32_t rev : {2, 3}) {
    MemStream record;
    record << rev << Symbol("default_colors");
    record.Seek(0);
    DuviTextComp().Load(record);
    EXPECT_EQ(record.Fail(), rev == 3);
  }
}

TEST_F(TextWidgetTest, ALabelCountsAndAnnouncesOnlyAnEndThatItReachesItself) {
  Show(R"((DuviLabel "a.lbl"))");
  DuviLabel& label = Widget<DuviLabel>("a.lbl");
  InPanel(R"({a.lbl start_count -1500 500 400 "%s%% %d %s"})");
  RunMs(100);
  EXPECT_THAT(label.Text(), testing::MatchesRegex("-(999|1,000)% %d %s"));
  RunMs(400);
  EXPECT_EQ(label.Text(), "500% %d %s");
  EXPECT_EQ(Notes(), Lines{"counted a.lbl"});

  InPanel(R"({a.lbl start_count 0 9 400 "%s"} {a.lbl finish_count})");
  RunMs(500);
  EXPECT_EQ(label.Text(), "9");
  EXPECT_EQ(Notes(), Lines{});
}

TEST_F(TextWidgetTest, AButtonGrowsAndAnimatesWithTheFocus) {
  ShowScene(R"((PanelDir "menu" (props focus_scale 2.0))
               (DuviButton "a.btn") (DuviButton "b.btn" (type animated)))");
  DuviButton& button = Widget<DuviButton>("b.btn");
  const auto frameOf = [&](const char* name) {
    return button.ResourceDir()->Find<RndAnimatable>(name)->Frame();
  };
  Shown().SetFocusComponent(&button);
  button.PlayAnim("enter_anim");
  RunMs(100);
  DrawUI();
  EXPECT_NEAR(button.TextObj()->LocalXfm().m.x.x, 1.5f, 0.01f);
  EXPECT_NEAR(frameOf("once.tnm"), 3, 0.01f);
  RunMs(400);
  DrawUI();
  EXPECT_EQ(button.TextObj()->LocalXfm().m.x.x, 2);
  EXPECT_EQ(frameOf("once.tnm"), 6);
  EXPECT_LT(frameOf("loop.tnm"), 6);
  EXPECT_EQ(frameOf("empty.tnm"), 0);

  button.SetSelected(true);
  Shown().SetFocusComponent(&Widget<DuviButton>("a.btn"));
  DrawUI();
  EXPECT_EQ(button.GetState(), UIComponent::kSelected);
  EXPECT_EQ(button.TextObj()->LocalXfm().m.x.x, 1);
  EXPECT_FALSE(button.IsAnimPlaying("focus_anim_loop"));
}

TEST_F(TextWidgetTest, TheHighlightGlidesToTheFocusAndTakesItsWidthAndColour) {
  Show(R"((DuviButton "a.btn" (text_token x) (text_size 2) (nav_down "b.btn"))
          (DuviButton "b.btn" (text_token xxx) (text_size 2) (local (pos 0 0 -8)))
          (DuviHighlight "z.hlit" (type glide)))");
  DuviHighlight& highlight = Widget<DuviHighlight>("z.hlit");
  RndDir& look = *highlight.ResourceDir();
  InPanel("{z.hlit register_focus} {z.hlit unregister_focus}");
  Shown().SetFocusComponent(&Widget<DuviButton>("b.btn"));
  RunMs(100);
  EXPECT_NEAR(highlight.WorldXfm().v.z, -4, 0.01f);
  RunMs(200);
  EXPECT_EQ(highlight.WorldXfm().v.z, -8);
  EXPECT_FLOAT_EQ(look.Find<RndTransformable>("edge.trans")->LocalXfm().v.x, 6);
  EXPECT_EQ(look.Find<RndMat>("mirror.mat")->GetColor().Pack(), 0x00ff00);

  InPanel("{z.hlit unregister_focus}");
  Shown().SetFocusComponent(&Widget<DuviButton>("a.btn"));
  RunMs(300);
  EXPECT_EQ(highlight.WorldXfm().v.z, -8);
}

TEST_F(TextWidgetTest, ALabelReadsEveryRevision) {
  for (int rev = 0; rev <= 15; ++rev) {
    SCOPED_TRACE(rev);
    LoadScene(R"((DuviLabel "a.lbl")" +
              RecordAt(rev, {{"(base Trans) (base Draw)", 0, 6},
                             {"(base UILabel)", 7},
                             {"(bool) (float) (float)", 6, 9},
                             {"(int) (float) (float)", 10, 13},
                             {"(float old_leading 2)", 5, 12},
                             {"(int align 17)", 4, 12},
                             {"(vec4)", 0, 1},
                             {"(vec4)", 11, 14},
                             {"(symbol)", 0, 6},
                             {"(bool caps TRUE)", 1, 12},
                             {"(symbol token hi)", 0, 6},
                             {"(int)", 0, 9},
                             {"(float) (float size 3)", 11, 12},
                             {"(int)", 11, 13},
                             {"(color ink 1 0.5 0)", 9, 14},
                             {"(float) (float size 3)", 10, 10},
                             {"(base DuviTextComp)", 15}}) +
              ")");
    DuviLabel& label = Get<DuviLabel>("a.lbl");
    EXPECT_EQ(label.GetSettings().leading, rev >= 5 && rev <= 12 ? 2 : 1);
    EXPECT_EQ(label.GetSettings().capsMode == RndText::kCapsUpper, rev >= 1 && rev <= 12);
    EXPECT_EQ(label.GetSettings().textSize, rev >= 10 && rev <= 12 ? 3 : 30);
    EXPECT_EQ(label.Property("color").Int(), rev >= 9 && rev <= 14 ? 0x007fff : 0xffffff);
  }
}

TEST_F(TextWidgetTest, AButtonReadsEveryRevision) {
  for (int rev = 0; rev <= 14; ++rev) {
    SCOPED_TRACE(rev);
    LoadScene(R"((DuviButton "a.btn")" +
              RecordAt(rev, {{"(base Trans) (base Draw)", 0, 4},
                             {"(base UIButton)", 5},
                             {"(vec4)", 3, 7},
                             {"(symbol)", 0, 4},
                             {"(bool)", 0, 7},
                             {"(bool caps TRUE)", 1, 7},
                             {"(int)", 8, 11},
                             {"(float old_width 9) (float)", 0, 11},
                             {"(symbol token hi)", 0, 4},
                             {"(float old_leading 1)", 8, 10},
                             {"(int align 17)", 6, 10},
                             {"(vec4)", 8, 13},
                             {"(bool caps TRUE)", 8, 10},
                             {"(vec4)", 8, 8},
                             {"(float) (float size 3)", 8, 10},
                             {"(int)", 0, 11},
                             {"(base DuviTextComp)", 14},
                             {"(string)", 13}}) +
              ")");
    const UILabel::Settings& settings = Get<DuviButton>("a.btn").GetSettings();
    EXPECT_EQ(settings.width, rev <= 8 ? 9 : 0);
    EXPECT_EQ(settings.capsMode == RndText::kCapsUpper, rev >= 1 && rev <= 10);
    EXPECT_EQ(settings.textSize, rev >= 8 && rev <= 10 ? 3 : 30);
  }
}

}  // namespace
