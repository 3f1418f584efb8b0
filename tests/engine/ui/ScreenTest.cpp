#include "engine/os/user/PlatformMgr.h"
#include "engine/ui/UIPanel.h"
#include "support/ui/UITest.h"

namespace {

/// Screens a, b and c, each with a panel of its own. The first two share another.
class ScreenTest : public UITest {
 protected:
  ScreenTest() {
    mScenes.Write("one.vesk", R"((PanelDir "one") (UIButton "go.btn"))");
    for (const char* name : {"a", "b", "c", "shared"}) {
      Script(MakeString(R"({new UIPanel %s_panel (file "one.vesk")
        (load {note load $this}) (unload {note unload $this})
        (enter {note enter $this}) (exit {note exit $this})})",
                        name));
    }
    Script(R"({new UIScreen a (panels a_panel shared_panel)}
              {new UIScreen b (panels b_panel shared_panel) (back a)}
              {new UIScreen c (panels c_panel)}
              {ui goto_screen a})");
    Settle();
    Notes();
  }
};

TEST_F(ScreenTest, APanelThatBothScreensHaveStaysUp) {
  Script("{ui goto_screen b}");
  Settle();
  EXPECT_EQ(Notes(), (Lines{"load b_panel", "exit a_panel", "unload a_panel", "enter b_panel",
                            "complete b a"}));
}

TEST_F(ScreenTest, CancelGoesBack) {
  Script("{ui goto_screen b}");
  Settle();
  Tap(kPadRed);
  Settle();
  EXPECT_EQ(Current(), "a");
  EXPECT_TRUE(TheUI->WentBack());
}

TEST_F(ScreenTest, GoingElsewhereDuringALoadAbandonsIt) {
  Script("{ui goto_screen b}");
  Notes();
  Script("{ui goto_screen c}");
  Settle();
  EXPECT_EQ(Notes(), (Lines{"unload b_panel", "enter a_panel", "load c_panel", "exit a_panel",
                            "exit shared_panel", "unload shared_panel", "unload a_panel",
                            "enter c_panel", "complete c a"}));
}

TEST_F(ScreenTest, AScreenThatGoesOnByItselfLetsAnAbandonedLoadRest) {
  Script(R"({new UIPanel slow (file "one.vesk") (is_loaded FALSE)
              (load {note load $this}) (unload {note unload $this})}
            {new UIScreen stage (panels slow)}
            {new UIScreen d (panels shared_panel) (poll {unless {ui in_transition} {ui goto_screen stage}})}
            {ui goto_screen d})");
  Frames(10);
  Notes();
  Script("{ui goto_screen c}");
  Settle();
  EXPECT_EQ(Notes(),
            (Lines{"unload slow", "enter shared_panel", "load c_panel", "exit shared_panel",
                   "unload shared_panel", "enter c_panel", "complete c d"}));
}

TEST_F(ScreenTest, APushedScreenNeitherExitsNorEntersAgain) {
  Script("{ui push_screen c}");
  Settle();
  EXPECT_EQ(TheUI->BottomScreen()->Name(), "a");
  Script("{ui pop_screen}");
  Settle();
  EXPECT_EQ(Notes(), (Lines{"load c_panel", "enter c_panel", "complete c none", "exit c_panel",
                            "unload c_panel", "complete a c"}));
}

TEST_F(ScreenTest, PushingAndPoppingDuringALoadKeepTheStackWhole) {
  Script("{ui push_screen b} {ui push_screen c}");
  EXPECT_EQ(TheUI->PushedScreens().size(), 1);
  Script("{ui pop_screen}");
  Settle();
  EXPECT_EQ(Notes(), (Lines{"load b_panel", "unload b_panel", "load c_panel", "unload c_panel",
                            "complete a none"}));
}

TEST_F(ScreenTest, AResetPopsAndGoesOn) {
  Script("{ui push_screen c}");
  Settle();
  Script("{ui reset_screen b}");
  Settle();
  EXPECT_EQ(Current(), "b");
  EXPECT_TRUE(TheUI->PushedScreens().empty());
}

struct DrawnPanel : UIPanel {
  OBJ_CLASS_NAME("DrawnPanel")
  void Draw() override { ++sDraws; }

  static inline int sDraws = 0;
};

TEST_F(ScreenTest, APoppedScreenStaysInSightUntilAnotherTakesItsPlace) {
  Vtn::Object::Register<DrawnPanel>();
  Script(R"({new DrawnPanel menu} {new UIScreen menu_screen (panels menu)}
            {new UIPanel slow (file "one.vesk") (is_loaded $ready)} {new UIScreen d (panels slow)}
            {ui push_screen menu_screen})");
  const auto isInSight = [this] {
    DrawnPanel::sDraws = 0;
    Draw([] { TheUI->Draw(); });
    return DrawnPanel::sDraws > 0;
  };
  Settle();
  Script("{ui pop_screen d}");
  Frames(5);
  EXPECT_TRUE(isInSight());
  Script("{set $ready TRUE}");
  Settle();
  EXPECT_FALSE(isInSight());
}

TEST_F(ScreenTest, ATransitionWaitsForItsPanelsAndTheSystemMenuAndSwallowsInput) {
  Script(R"({new UIPanel slow (file "one.vesk") (is_loaded $ready)}
            {new UIScreen d (panels slow)} {ui goto_screen d})");
  Notes();
  Tap(kPadGreen);
  Frames(10);
  Script("{set $ready TRUE}");
  ThePlatformMgr->SetHomeMenuActive(true);
  Frames(10);
  EXPECT_EQ(Notes(), Lines{});
  ThePlatformMgr->SetHomeMenuActive(false);
  Frames();
  EXPECT_EQ(Current(), "d");
}

TEST_F(ScreenTest, ABlockingTriggerHoldsTheTransitionUntilItHasPlayed) {
  Show(R"((TransAnim "out.tnm" (trans_keys ((0 0 0) 0) ((1 0 0) 30)))
          (UITrigger "out.trig" (trigger_events ui_exit_forward) (anims ("out.tnm"))
            (block_transition TRUE)))");
  Script("{ui goto_screen c}");
  Frames(49);
  EXPECT_EQ(Current(), "menu_screen");
  Frames(2);
  EXPECT_EQ(Current(), "c");
}

TEST_F(ScreenTest, AMissingSceneIsReportedOnceAndItsScreenStillWorks) {
  Script(R"({new UIPanel lost (file "lost.vesk")} {new UIScreen d (panels lost) (back a)}
            {ui goto_screen d})");
  Settle();
  Draw([] { TheUI->Draw(); });
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("lost.vesk")));
  Tap(kPadRed);
  Settle();
  EXPECT_EQ(Current(), "a");
}

using FocusTest = UITest;

constexpr char kColumn[] =
    R"((UIButton "a.btn" (nav_down "b.btn")) (UIButton "b.btn" (nav_down "c.btn"))
                              (UIButton "c.btn" (nav_right "d.btn")) (UIButton "d.btn"))";

TEST_F(FocusTest, SkipsDisabledComponentsAndAStrumGoesSidewaysToo) {
  Show(kColumn);
  InPanel("{$this disable b.btn}");
  Lines visited;
  for (const JoypadButton button : {kPadDown, kPadDown, kPadDown, kPadLeft, kPadUp}) {
    Tap(button);
    visited.push_back(Focus());
  }
  EXPECT_EQ(visited, (Lines{"c.btn", "d.btn", "d.btn", "c.btn", "a.btn"}));
}

TEST_F(FocusTest, StaysPutBeforeARingOfDisabledComponents) {
  Show(kColumn);
  InPanel("{c.btn set nav_down b.btn} {$this disable b.btn} {$this disable c.btn}");
  Tap(kPadDown);
  EXPECT_EQ(Focus(), "a.btn");
}

TEST_F(FocusTest, LeavesAComponentThatIsDisabledOrDeleted) {
  Show(kColumn);
  InPanel("{$this disable a.btn}");
  EXPECT_EQ(Focus(), "b.btn");
  InPanel("{$this enable a.btn} {delete b.btn}");
  EXPECT_EQ(Focus(), "a.btn");
}

TEST_F(FocusTest, ASelectLastsItsFramesAndSwallowsInputMeanwhile) {
  Show(kColumn);
  Tap(kPadGreen);
  Tap(kPadDown);
  EXPECT_EQ(Notes(), Lines{"select a.btn"});
  Frames(kSelectFrames - 2);
  EXPECT_EQ(Notes(), Lines{"done a.btn"});
  EXPECT_EQ(Focus(), "a.btn");
}

TEST_F(FocusTest, AButtonThatLosesTheFocusDuringItsSelectStaysDark) {
  Show(kColumn);
  Tap(kPadGreen);
  InPanel("{$this set_focus b.btn}");
  Frames(kSelectFrames);
  EXPECT_EQ(InPanel("{a.btn get_state}"), UIComponent::kNormal);
}

}  // namespace
