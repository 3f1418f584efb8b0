#pragma once

#include <vector>

#include "engine/obj/MsgSource.h"

class ListProvider;
class RndDir;

/// While true, every list rests before each row step, so that the credits can be read.
extern bool gCreditsPanelLoaded;

/// A step of one row begins.
struct ListScrollStartMsg : Message {
  static constexpr char kType[] = "list_scroll_start";
  using Message::Message;
  ListScrollStartMsg() : Message(kType) {}
};

/// A step has ended, or the selection has moved without one.
struct ListScrollMsg : Message {
  static constexpr char kType[] = "list_scroll";
  using Message::Message;
  ListScrollMsg() : Message(kType) {}
};

/// A place for a list's window and selection.
struct ScrollState {
  int firstShowing = 0;
  int selectedDisplay = 0;

  bool operator==(const ScrollState&) const = default;
};

/// Where a list's window and selection are, and how they move: a row at a time, on the UI clock.
/// It sends its list, which owns it, the two messages above.
///
/// A row goes by three numbers: its data index in the provider, its showing position among the rows
/// that are not hidden, and its display slot on the screen.
class ListState : public MsgSource {
 public:
  static constexpr int kNone = -1;

  explicit ListState(ListProvider* provider) : mProvider(provider) {}

  // Settings

  ListProvider* Provider() const { return mProvider; }
  /// Selects the first row. `dir` goes to the provider's InitData.
  void SetProvider(ListProvider* provider, RndDir* dir);
  int NumDisplay() const { return mNumDisplay; }
  /// With `reset`, these two select the first row.
  void SetNumDisplay(int count, bool reset);
  void SetCircular(bool circular, bool reset);
  /// A circular list wraps round, and keeps its selection in the middle slot.
  bool Circular() const { return mCircular; }
  /// Seconds for each row.
  float Speed() const { return mSpeed; }
  void SetSpeed(float seconds) { mSpeed = seconds; }
  /// The slots between which the selection moves before the window does. The last may be kNone.
  int MinDisplay() const { return mMinDisplay; }
  void SetMinDisplay(int slot);
  int MaxDisplay() const { return mMaxDisplay; }
  void SetMaxDisplay(int slot);
  /// Whether the selection keeps to them at the ends of the list too, leaving slots empty.
  bool ScrollPastMinDisplay() const { return mScrollPastMinDisplay; }
  void SetScrollPastMinDisplay(bool past);
  bool ScrollPastMaxDisplay() const { return mScrollPastMaxDisplay; }
  void SetScrollPastMaxDisplay(bool past) { mScrollPastMaxDisplay = past; }

  // Rows. A slot without a row gives kNone.

  int NumShowing() const;
  int WrapShowing(int showing) const;
  int Showing2Data(int showing) const;
  int Display2Showing(int display) const;
  int Display2Data(int display) const;
  /// False too for kNone.
  bool IsActive(int data) const;
  /// How many slots lie empty above the first row when the list is at its start.
  int LeadingSlots() const { return mScrollPastMinDisplay && !mCircular ? mMinDisplay : 0; }

  // The selection

  int FirstShowing() const { return mFirstShowing; }
  int SelectedDisplay() const { return mCircular ? mNumDisplay / 2 : mSelectedDisplay; }
  int Selected() const { return Display2Showing(SelectedDisplay()); }
  int SelectedData() const { return Display2Data(SelectedDisplay()); }
  int SelectedNoWrap() const { return UnwrappedShowing(SelectedDisplay()); }
  /// Jumps, and sends nothing. For a `firstShowing` of kNone the state places the window.
  void SetSelected(int showing, int firstShowing);
  /// Jumps to where scrolling would have brought the window, and sends one "list_scroll".
  void SetSelectedSimulateScroll(int showing);

  // Scrolling

  /// Does nothing during another scroll. Unless simulated, it goes on past inactive rows.
  void Scroll(int steps, bool simulate);
  void PageScroll(int direction);
  /// `now` is in UI seconds.
  void Poll(float now);

  bool IsScrolling() const { return mFirstShowing != mTargetShowing; }
  /// The signed number of rows to a first showing, the shorter way round.
  int ScrollToTarget(int target) const;
  int CurrentScroll() const { return ScrollToTarget(mTargetShowing); }
  /// From 0 at the start of a step to 1 at its end.
  float StepPercent() const { return mStepPercent; }
  int MaxFirstShowing() const;
  int ScrollMaxDisplay() const;
  /// Whether there is more that way: beyond the selection, or else beyond the window.
  bool CanScrollBack(bool fromSelection) const;
  bool CanScrollNext(bool fromSelection) const;

  /// Moves `state` by `steps`, and returns false when only the selection moved in the window.
  bool BuildScroll(int steps, ScrollState& state) const;
  int State2Data(const ScrollState& state) const;

 private:
  bool BuildCircularScroll(int steps, ScrollState& state) const;
  bool BuildLinearScroll(int steps, ScrollState& state) const;
  /// The showing position of a slot, unwrapped; kNone for an empty slot above or below the rows.
  int UnwrappedShowing(int display) const;
  /// Ends a scroll at its target.
  void Settle();
  /// Returns whether a row went by.
  bool PollStep(float now);

  ListProvider* mProvider = nullptr;
  std::vector<int> mHidden;  ///< Data indices, ascending.

  bool mCircular = false;
  int mNumDisplay = 5;
  float mSpeed = 0.25f;
  int mMinDisplay = 0;
  bool mScrollPastMinDisplay = false;
  int mMaxDisplay = kNone;
  bool mScrollPastMaxDisplay = true;

  int mFirstShowing = 0;
  int mTargetShowing = 0;
  int mSelectedDisplay = 0;
  float mStepPercent = 0;
  std::optional<float> mStepStart;  ///< In UI seconds, while a step runs.
};
