#include <set>

#include "engine/system/ScopedValue.h"
#include "engine/ui/list/ListElement.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UILabel.h"
#include "support/ui/UITest.h"

namespace {

/// Rows that show their own numbers. Being asked about one that it lacks fails the test.
struct Numbers : ListProviderObject {
  explicit Numbers(int count) : count(count) {}

  int NumData() const override { return count; }
  String Text(int, int data, Symbol) const override {
    ++fills;
    return MakeString("%d", Checked(data));
  }
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
  ListProvider* Provider(int, int, Symbol) const override { return nested; }
  Symbol DataSymbol(int data) const override { return MakeString("row%d", Checked(data)); }
  bool IsActive(int data) const override { return !inactive.contains(Checked(data)); }
  bool IsHidden(int data) const override { return hidden.contains(Checked(data)); }
  void PreDraw(int data) override { inView.push_back(Checked(data)); }

  int Checked(int data) const {
    EXPECT_TRUE(data >= 0 && data < count) << "asked about row " << data;
    return data;
  }

  int count = 0;
  std::set<int> inactive;
  std::set<int> hidden;
  ListProvider* nested = nullptr;
  mutable int fills = 0;
  std::vector<int> inView;
};

class ListTest : public UITest {
 protected:
  static constexpr int kStepFrames = 4;

  UIList& ShowList(Numbers& rows, std::string_view fields = "") {
    Show(MakeString(R"((UIList "a.lst" (type plain) (scroll_time 0.05) %s))", fields));
    List().SetProvider(&rows);
    return List();
  }
  static UIList& List() { return Widget<UIList>("a.lst"); }
  void Step(JoypadButton button) {
    Tap(button);
    Frames(kStepFrames);
  }
  static Lines Texts() {
    Lines texts;
    const ListDisplay& display = List().GetListDisplay();
    for (int slot = 0; slot < display.NumDisplay(); ++slot) {
      texts.push_back(dynamic_cast<UILabel&>(*display.Element(slot)->SlotObject("name")).Text());
    }
    return texts;
  }
};

TEST_F(ListTest, AHeldStrumRepeatsAndEachStepFillsOneRow) {
  Numbers rows(1000);
  const UIList& list = ShowList(rows);
  rows.fills = 0;
  mPad.Press(kPadDown);
  Frames(60);  // The press, and from 400 ms on a repeat every 80.
  mPad.Release(kPadDown);
  Frames(kStepFrames);
  EXPECT_EQ(list.Selected(), 11);
  EXPECT_EQ(Texts(), (Lines{"7", "8", "9", "10", "11"}));
  EXPECT_EQ(rows.fills, 7);
  EXPECT_EQ(Notes(), Lines(11, "scroll a.lst"));
}

TEST_F(ListTest, OnlyACircularListWraps) {
  Numbers rows(1000);
  UIList& list = ShowList(rows);
  Step(kPadUp);
  EXPECT_EQ(list.Selected(), 0);
  EXPECT_EQ(Notes(), Lines{});
  list.SetCircular(true);
  Frames();
  Step(kPadUp);
  EXPECT_EQ(list.SelectedSym(true), "row999");
  EXPECT_EQ(Texts(), (Lines{"997", "998", "999", "0", "1"}));
}

TEST_F(ListTest, ListsOfNoRowAndOfOneStandStill) {
  Numbers rows(0);
  UIList& list = ShowList(rows, "(paginate TRUE)");
  for (const bool circular : {false, true}) {
    for (rows.count = 0; rows.count <= 1; ++rows.count) {
      list.SetCircular(circular);
      list.SetProvider(&rows);
      for (const JoypadButton button : {kPadDown, kPadUp, kPadOrange, kPadGreen}) Step(button);
      Draw([] { TheUI->Draw(); });
      EXPECT_EQ(list.SelectedSym(true), rows.count ? "row0" : "");
    }
  }
}

TEST_F(ListTest, HiddenRowsAreLeftOutAndInactiveOnesPassedOver) {
  Numbers rows(5);
  rows.hidden = {1};
  rows.inactive = {2, 4};
  UIList& list = ShowList(rows);
  Step(kPadDown);
  Step(kPadDown);
  EXPECT_EQ(list.SelectedData(), 3);
  list.PreDraw();
  EXPECT_EQ(rows.inView, (std::vector{0, 2, 3, 4}));
}

TEST_F(ListTest, AutoScrollRunsToTheEndPausesAndReturns) {
  Numbers rows(10);
  UIList& list = ShowList(rows, "(display_num 4) (max_display 0) (auto_scroll_pause 1)");
  list.AutoScroll();
  Frames(45);
  EXPECT_EQ(list.Selected(), 0);
  Frames(50);
  EXPECT_EQ(list.Selected(), 6);
  Frames(50);
  EXPECT_EQ(list.Selected(), 0);
}

TEST_F(ListTest, ScriptsFillAndSelectBySymbol) {
  Show(R"((UIList "a.lst" (type plain)))");
  InPanel("{a.lst disable_data b} {a.lst set_data (skip a b (c extra)) 1} {a.lst disable_data b}");
  Frames();
  Step(kPadDown);
  EXPECT_EQ(InPanel("{a.lst selected_sym}"), DataNode(Symbol("c")));
  EXPECT_EQ(InPanel("{a.lst set_selected z FALSE}"), DataNode(0));
  EXPECT_EQ(InPanel("{a.lst set_selected a} {a.lst selected_pos}"), DataNode(0));
}

TEST_F(ListTest, ConfirmEntersANestedListAndCancelLeavesIt) {
  Numbers choices(3);
  Numbers rows(2);
  rows.nested = &choices;
  UIList& list = ShowList(rows, "(type nested)");
  for (const JoypadButton button : {kPadGreen, kPadDown, kPadRed}) Step(button);
  EXPECT_EQ(Focus(), "a.lst");
  list.MakeDirty();
  Frames();
  EXPECT_EQ(list.ChildList()->Selected(), 1);
}

TEST_F(ListTest, AMissingLookTemplateOrProviderIsReportedOnceAndTheListStillScrolls) {
  Show(R"((UIList "a.lst" (type plain)))");
  for (const char* fault :
       {"{a.lst set_provider $this}", "{a.lst set_type lost}", "{a.lst set_type slotless}"}) {
    SCOPED_TRACE(fault);
    InPanel(fault);
    List().SetSelected(0);
    Step(kPadDown);
    Draw([] { TheUI->Draw(); });
    EXPECT_EQ(List().Selected(), 1);
    EXPECT_EQ(mWarnings.Take().size(), 1);
  }
}

TEST_F(ListTest, AListEmptiesWhenItsProviderDies) {
  {
    Numbers rows(3);
    ShowList(rows);
  }
  Step(kPadDown);
  EXPECT_EQ(List().SelectedData(), -1);
}

class ListStateTest : public EngineTest {
 protected:
  ScrollState Place() const { return {mState.FirstShowing(), mState.SelectedDisplay()}; }
  void Scroll(int steps) {
    mState.SetSpeed(0);
    mState.Scroll(steps, false);
    mState.Poll(0);
  }

  Numbers mRows{10};
  ListState mState{&mRows};
};

TEST_F(ListStateTest, AJumpPlacesTheWindowRoundTheSelection) {
  const struct {
    int minDisplay, row, first;
    ScrollState expected;
  } kCases[] = {{0, 7, -1, {5, 2}}, {0, 2, -1, {2, 0}}, {2, 4, -1, {2, 2}},
                {0, 9, 0, {5, 4}},  {0, 1, 4, {1, 0}},  {0, 3, -50, {0, 3}}};
  for (const auto& [minDisplay, row, first, expected] : kCases) {
    mState.SetMinDisplay(minDisplay);
    mState.SetSelected(row, first);
    EXPECT_EQ(Place(), expected) << row << " from " << first;
  }
}

TEST_F(ListStateTest, AStepAboveMinDisplayMovesTheWindowByThatMany) {
  mState.SetMinDisplay(2);
  mState.SetSelected(7, -1);
  Scroll(-1);
  EXPECT_EQ(Place(), (ScrollState{3, 3}));
  mState.SetMinDisplay(4);
  mState.SetSelected(7, 4);
  Scroll(-1);
  EXPECT_EQ(Place(), (ScrollState{2, 4})) << "The selection stays in sight";
}

TEST_F(ListStateTest, ScrollsThatCannotArriveEnd) {
  mRows.inactive = {0};
  mState.SetMinDisplay(2);
  mState.SetScrollPastMinDisplay(true);
  mState.SetSelected(1, -1);
  Scroll(-1);
  EXPECT_EQ(mState.Selected(), 1);
  mState.SetSelectedSimulateScroll(9);
  EXPECT_EQ(mState.Selected(), 7);

  mState.SetCircular(true, true);
  mState.SetSelectedSimulateScroll(1);
  EXPECT_EQ(mState.Selected(), 1);

  const ScopedValue credits(gCreditsPanelLoaded, true);
  Scroll(1);
  EXPECT_TRUE(mState.IsScrolling());
}

}  // namespace
