#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/synth/sequence/Sequence.h"
#include "game/hud/widgets/DuviLabel.h"
#include "game/hud/widgets/DuviList.h"
#include "game/hud/widgets/EventCompleteDir.h"
#include "game/hud/widgets/LayerDir.h"
#include "game/hud/widgets/RenderDir.h"
#include "game/hud/widgets/WidgetsTest.h"
#include "support/scene/RecordAt.h"

namespace {

class LayerDirTest : public WidgetsTest {
 protected:
  LayerDirTest() {
    mLogo = mScenes.Load<LayerDir>(R"(
      (LayerDir "logo"
        (layers (back "a.mat" (color_palette "inks") (allow_alpha TRUE) (alpha_min 0.2)
                  (alpha_max 0.6) (bitmap_list "x_keep_spec.png" "x_keep.png" "y_keep.png"))
                (bare "b.mat" (color_palette "a.mat") (bitmap_list "y_keep.png"))))
      (Object "inks" (props colors (0x0000ff 0x00ff00 0xff0000)))
      (Tex "a.tex") (Mat "a.mat" (diffuse_tex "a.tex")) (Mat "b.mat"))");
  }

  DataNode Run(std::string_view script) { return Data(script)->ExecuteScript(0, mLogo.get()); }
  RndMat& Mat(std::string_view name = "a.mat") { return *mLogo->Find<RndMat>(name); }

  std::unique_ptr<LayerDir> mLogo;
};

TEST_F(LayerDirTest, ALayerSetsItsMaterialsColourAndOpacity) {
  const std::tuple<const char*, int, float> kSteps[] = {
      {"(layers 0 color_idx) 2", 0xff0000, 0.6f},
      {"(layers 0 color_idx) 3", 0xff0000, 0.6f},
      {"(layers 0 color_idx) -1", 0xff0000, 0.6f},
      {"(layers 0 alpha) 0.5", 0xff0000, 0.4f},
      {"(layers 0 active) FALSE", 0xff0000, 0},
      {"(layers 0 color) 0x00ff00", 0xff0000, 0},
      {"(layers 0 active) TRUE", 0x00ff00, 0.4f},
      {"(layers 0 allow_color) FALSE", 0x00ff00, 0.4f},
      {"(layers 0 color) 0x0000ff", 0x00ff00, 0.4f},
  };
  for (const auto& [change, color, alpha] : kSteps) {
    Run(MakeString("{$this set %s}", change));
    EXPECT_EQ(Mat().GetColor().Pack(), color) << change;
    EXPECT_FLOAT_EQ(Mat().GetColor().a, alpha) << change;
  }
}

TEST_F(LayerDirTest, RandomColoursComeFromThePalettesThatHaveAny) {
  Run("{$this randomize_colors}");
  EXPECT_THAT(Mat().GetColor().Pack(), testing::AnyOf(0x0000ff, 0x00ff00, 0xff0000));
  EXPECT_EQ(Mat("b.mat").GetColor().Pack(), 0xffffff);
}

TEST_F(LayerDirTest, ABitmapIsTheFirstListedFileOfThatName) {
  WriteImage("x_keep_spec.png", {16, 8}, [](int, int) { return Picture::Color{}; });
  Run(R"({$this set (layers 0 bitmap) "x_keep"} {$this set (layers 0 bitmap) "lost"}
         {$this set (layers 1 bitmap) "y_keep"})");
  EXPECT_EQ(Mat().DiffuseTex()->Width(), 16);

  EXPECT_EQ(Run("{size {$this get_bitmap_list}}").Int(), 0);
  EXPECT_EQ(Run("{set $vesk_prop_path (layers 1 bitmap)} {elem {$this get_bitmap_list} 0}").Str(),
            "y_keep");
}

TEST_F(LayerDirTest, ItDrawsWithTheSharedCameraUnlessToldOtherwise) {
  Draw([&] {
    mLogo->DrawShowing();
    EXPECT_EQ(RndCam::Current(), LayerDir::sCam);
  });
  Run("{$this set use_free_cam TRUE}");
  EXPECT_EQ(mLogo->CamOverride(), nullptr);
}

TEST_F(LayerDirTest, ReadsEveryRevision) {
  for (int rev = 0; rev <= 7; ++rev) {
    SCOPED_TRACE(rev);
    mLogo = mScenes.Load<LayerDir>(
        R"((LayerDir "old")" +
        RecordAt(rev, {{"(bool use_free_cam TRUE) (base RndDir)", 5},
                       {R"((int count 1) (string) (ref mat "a.mat") (bool active TRUE) (vec4))"},
                       {"(string)", 4},
                       {"(float alpha 0.5) (string) (bool) (bool) (bool) (vec2) (int)"},
                       {"(bool)", 1, 1},
                       {"(string)", 2},
                       {"(int color_idx 2)", 7},
                       {"(bool use_free_cam TRUE)", 1, 4},
                       {"(base RndDir)", 0, 4}}) +
        R"() (Mat "a.mat"))");
    ASSERT_TRUE(mLogo);
    EXPECT_EQ(Run("{$this get (layers 0 mat)}").GetObj(), &Mat());
    EXPECT_EQ(Run("{$this get (layers 0 alpha)}").Float(), 0.5f);
    EXPECT_EQ(Run("{$this get (layers 0 color_idx)}").Int(), rev >= 7 ? 2 : 0);
    EXPECT_EQ(Run("{$this get use_free_cam}").Int(), rev >= 1);
  }
}

using RenderDirTest = WidgetsTest;

TEST_F(RenderDirTest, ItLeavesFocusAndMessagesToItsPanelDirWhileThatLasts) {
  mScenes.Write("inner.vesk", R"((PanelDir "inner")
                                 (DuviButton "a.btn" (nav_down "b.btn")) (DuviButton "b.btn"))");
  ShowScene(R"((RenderDir "front" (type answers) (panel_dir "inner"))
               (PanelDir "inner" (proxy_file "inner.vesk") (type answers)) (Mat "own.mat"))");
  PanelDir& front = Shown();
  Tap(kPadDown);
  EXPECT_EQ(Focus(), "b.btn");
  EXPECT_EQ(front.FindComponent("b.btn"), front.FocusComponent());
  EXPECT_EQ(front.Handle(Message("ask"), true).Int(), 1);
  EXPECT_EQ(front.Handle(Message("other"), true).Int(), 3);
  EXPECT_EQ(front.Handle(Message("is_proxy"), true).Int(), 0);
  EXPECT_NE(front.Handle(Message("find_self", "own.mat"), true).GetObj(), nullptr);

  delete front.DataDir();
  EXPECT_EQ(front.Handle(Message("ask"), true).Int(), 2);
  EXPECT_EQ(front.FocusComponent(), nullptr);
}

TEST_F(RenderDirTest, APanelDirThatWouldCloseALoopIsNone) {
  LoadScene(R"((RenderDir "a" (panel_dir "b")) (RenderDir "b" (panel_dir "a"))
               (RenderDir "c" (panel_dir "c")))");
  EXPECT_EQ(Get<RenderDir>("a").DataDir(), &Get<RenderDir>("b"));
  EXPECT_EQ(Get<RenderDir>("b").DataDir(), &Scene());
  EXPECT_EQ(Get<RenderDir>("c").DataDir(), &Scene());
}

class AwardsTest : public WidgetsTest {
 protected:
  /// Counts how often it is played.
  struct Chime : Sequence {
    std::unique_ptr<SeqInst> MakeInstImpl() override {
      ++plays;
      return nullptr;
    }
    int plays = 0;
  };

  AwardsTest() {
    ShowScene(R"(
      (EventCompleteDir "awards" (challenge_list "next.lst")
        (items {foreach_int $i 0 2
          ((anim {sprintf "%d.tnm" $i}) (text_label {sprintf "%d.lbl" $i}) (moment_state 1)
           (moment_success_group "won.grp") (moment_fail_group {if_else $i "lost.grp" ""})
           (moment_fail_label "moment.lbl"))}))
      {foreach_int $i 0 2
        (TransAnim {sprintf "%d.tnm" $i} (trans_keys ((0 0 0) 0) ((1 0 0) 10)))
        (DuviLabel {sprintf "%d.lbl" $i})}
      (Group "won.grp") (Group "lost.grp") (DuviLabel "moment.lbl")
      (DuviList "next.lst" (type slide) (display_num 1)))");
    Awards().SetMoment("early", "", 0, nullptr, true);
    Awards().Handle(Message("add_item", "U", "Gig", &mChime, 5), true);
    Awards().AddItem("U", "%s fans", &mChime, 1000, 2000);
    Awards().AddItem("U", "One too many", nullptr);
    Awards().Handle(Message("set_moment", Symbol("gamble"), "%s left", 500, &mChime, false), true);
    Awards().Play();
  }

  static EventCompleteDir& Awards() { return dynamic_cast<EventCompleteDir&>(Shown()); }
  /// The text of a row, or nothing while it is hidden.
  static String Row(int row) {
    const DuviLabel& label = Widget<DuviLabel>(MakeString("%d.lbl", row));
    return label.Showing() ? label.Text() : "";
  }
  static bool Shows(std::string_view name) { return Widget<RndDrawable>(name).Showing(); }

  Chime mChime;
};

TEST_F(AwardsTest, RowsMomentAndListFollowOneAnother) {
  struct Step {
    int ms;
    const char* first;
    const char* second;
    int chimes;
    bool moment;
    bool list;
  };
  constexpr Step kSteps[] = {
      {60, "", "", 0, false, false},
      {560, "Gig", "", 0, false, false},
      {1060, "Gig", "1,000 fans", 1, false, false},
      {1700, "Gig", "2,000 fans", 2, true, false},
      {2560, "Gig", "2,000 fans", 2, true, false},
      {3200, "Gig", "500 left", 3, true, true},
  };
  int now = 0;
  for (const Step& step : kSteps) {
    SCOPED_TRACE(step.ms);
    RunMs(step.ms - std::exchange(now, step.ms));
    EXPECT_EQ(Row(0), step.first);
    EXPECT_EQ(Row(1), step.second);
    EXPECT_EQ(mChime.plays, step.chimes);
    EXPECT_EQ(Shows("lost.grp"), step.moment);
    EXPECT_EQ(Shows("next.lst"), step.list);
    EXPECT_FALSE(Shows("won.grp"));
  }
  EXPECT_EQ(Widget<DuviLabel>("moment.lbl").TextToken(), "gamble");
  EXPECT_FALSE(Widget<DuviList>("next.lst").IsAutoScrolling());
  RunMs(500);
  EXPECT_TRUE(Widget<DuviList>("next.lst").IsAutoScrolling());
}

TEST_F(AwardsTest, SkippingShowsTheEndAndIsUsedUpByThat) {
  RunMs(200);
  EXPECT_TRUE(Awards().Skip());
  EXPECT_FALSE(Awards().Skip());
  Frames();
  EXPECT_EQ(Row(0), "Gig");
  EXPECT_EQ(Row(1), "500 left");
  EXPECT_EQ(Widget<RndAnimatable>("1.tnm").Frame(), 10);
  EXPECT_TRUE(Shows("lost.grp"));
  EXPECT_TRUE(Shows("next.lst"));
  EXPECT_TRUE(Widget<DuviList>("next.lst").IsAutoScrolling());
  EXPECT_EQ(mChime.plays, 0);
}

TEST_F(AwardsTest, ReadsEveryRevision) {
  for (int rev = 0; rev <= 4; ++rev) {
    SCOPED_TRACE(rev);
    const auto scene = mScenes.Load<EventCompleteDir>(
        R"((EventCompleteDir "old")" +
        RecordAt(rev, {{"(base PanelDir) (int count 1) (array 5 string texts) (int) (int end 7)"},
                       {"(string)", 3},
                       {"(bool active TRUE)"},
                       {"(string) (string)", 1},
                       {"(symbol) (string) (string)", 4},
                       {"(string) (int moment_end 8)", 1},
                       {"(string)", 3},
                       {"(int moment_state 2)", 1},
                       {"(bool)", 2},
                       {"(vec3)"},
                       {"(float moment_time 3)", 1},
                       {"(string)"}}) +
        ")");
    ASSERT_TRUE(scene);
    EXPECT_EQ(scene->Property(Data("items 0 text_label_end")).Int(), 7);
    EXPECT_EQ(scene->Property(Data("items 0 moment_end")).Int(), rev >= 1 ? 8 : -1);
    EXPECT_EQ(scene->Property("moment_time").Float(), rev >= 1 ? 3 : 1);
    EXPECT_EQ(scene->Property("enabled").Int(), 1);
  }
}

}  // namespace
