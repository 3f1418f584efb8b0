#include "engine/ui/list/ListState.h"

#include <algorithm>
#include <cstdlib>

#include "engine/ui/list/ListProvider.h"

bool gCreditsPanelLoaded = false;

namespace {

constexpr float kCreditsRestSeconds = 3.7f;
/// Far more than a screen can show; it keeps a damaged count from making that many rows.
constexpr int kMaxSlots = 256;
/// A simulated scroll walks this many windows, and jumps the rest of the way.
constexpr int kSimulatedWindows = 2;

/// Zero counts as backwards.
int Direction(int steps) { return steps > 0 ? 1 : -1; }

}  // namespace

void ListState::SetProvider(ListProvider* provider, RndDir* dir) {
  provider->InitData(dir);
  mProvider = provider;
  mHidden.clear();
  for (int data = 0; data < provider->NumData(); ++data) {
    if (provider->IsHidden(data)) mHidden.push_back(data);
  }
  SetSelected(0, kNone);
}

void ListState::SetNumDisplay(int count, bool reset) {
  mNumDisplay = std::clamp(count, 1, kMaxSlots);
  if (reset) SetSelected(0, kNone);
}

void ListState::SetCircular(bool circular, bool reset) {
  mCircular = circular;
  if (reset) SetSelected(0, kNone);
}

void ListState::SetMinDisplay(int slot) { mMinDisplay = std::clamp(slot, 0, kMaxSlots); }

void ListState::SetMaxDisplay(int slot) { mMaxDisplay = std::min(slot, kMaxSlots); }

void ListState::SetScrollPastMinDisplay(bool past) {
  mScrollPastMinDisplay = past;
  if (past) mSelectedDisplay = std::max(mSelectedDisplay, mMinDisplay);
}

int ListState::NumShowing() const {
  return std::max(mProvider->NumData() - static_cast<int>(mHidden.size()), 0);
}

int ListState::WrapShowing(int showing) const {
  const int count = NumShowing();
  if (count == 0) return 0;
  const int wrapped = showing % count;
  return wrapped < 0 ? wrapped + count : wrapped;
}

int ListState::Showing2Data(int showing) const {
  if (NumShowing() == 0) return kNone;
  int data = WrapShowing(showing);
  for (const int hidden : mHidden) {
    if (data < hidden) break;
    ++data;
  }
  return data;
}

int ListState::UnwrappedShowing(int display) const {
  const int showing = mFirstShowing + display - LeadingSlots();
  const bool mayBeEmpty = mScrollPastMinDisplay && !mCircular;
  return mayBeEmpty && (showing < 0 || showing >= NumShowing()) ? kNone : showing;
}

int ListState::Display2Showing(int display) const {
  const int showing = UnwrappedShowing(display);
  return mScrollPastMinDisplay && !mCircular ? showing : WrapShowing(showing);
}

int ListState::Display2Data(int display) const {
  const int showing = Display2Showing(display);
  return showing == kNone ? kNone : Showing2Data(showing);
}

int ListState::State2Data(const ScrollState& state) const {
  const int display = mCircular ? SelectedDisplay() : state.selectedDisplay;
  return Showing2Data(state.firstShowing + display - LeadingSlots());
}

bool ListState::IsActive(int data) const { return data != kNone && mProvider->IsActive(data); }

int ListState::ScrollToTarget(int target) const {
  const int direct = target - mFirstShowing;
  if (!mCircular) return direct;
  const int wayRound = direct - Direction(direct) * NumShowing();
  return std::abs(wayRound) < std::abs(direct) ? wayRound : direct;
}

int ListState::MaxFirstShowing() const {
  int first = std::max(NumShowing() - mNumDisplay, 0);
  if (mMaxDisplay != kNone && mScrollPastMaxDisplay) {
    first += std::min(mNumDisplay, NumShowing()) - std::clamp(mMaxDisplay, 0, mNumDisplay) - 1;
    if (mScrollPastMinDisplay) first += mMinDisplay;
  }
  return std::max(first, 0);
}

int ListState::ScrollMaxDisplay() const {
  const int last = std::max(std::min(mNumDisplay, NumShowing()) - 1, 0);
  return mMaxDisplay == kNone ? last : std::clamp(mMaxDisplay, 0, last);
}

bool ListState::CanScrollBack(bool fromSelection) const {
  if (mCircular) return true;
  const int start = fromSelection ? SelectedData() : Showing2Data(mFirstShowing);
  for (int data = start - 1; data >= 0; --data) {
    if (IsActive(data)) return true;
  }
  return false;
}

bool ListState::CanScrollNext(bool fromSelection) const {
  if (mCircular) return true;
  if (!fromSelection) return mFirstShowing < MaxFirstShowing();
  for (int data = SelectedData() + 1; data < mProvider->NumData(); ++data) {
    if (IsActive(data)) return true;
  }
  return false;
}

void ListState::SetSelected(int showing, int firstShowing) {
  showing = WrapShowing(showing);
  if (mCircular) {
    mTargetShowing = WrapShowing(showing - SelectedDisplay());
  } else {
    const int lead = LeadingSlots();
    const int reach = std::max(mNumDisplay - lead - 1, 0);
    if (firstShowing == kNone) firstShowing = showing - (mMinDisplay - lead);
    firstShowing = std::clamp(firstShowing, showing - reach, showing);
    mTargetShowing = std::clamp(firstShowing, 0, MaxFirstShowing());
    mSelectedDisplay = lead + std::min(showing - mTargetShowing, reach);
  }
  Settle();
}

void ListState::SetSelectedSimulateScroll(int showing) {
  showing = WrapShowing(showing);
  Settle();
  const auto remaining = [&] { return showing - (mCircular ? Selected() : SelectedNoWrap()); };
  if (remaining() == 0) return;
  const int walk = kSimulatedWindows * mNumDisplay;
  if (std::abs(remaining()) > walk) SetSelected(showing - Direction(remaining()) * walk, kNone);
  for (int before = remaining(); before != 0; before = remaining()) {
    Scroll(Direction(before), true);
    Settle();
    if (std::abs(remaining()) >= std::abs(before)) break;
  }
  Export(ListScrollMsg());
}

void ListState::Settle() {
  mFirstShowing = mTargetShowing;
  mStepStart.reset();
  mStepPercent = 0;
}

bool ListState::BuildScroll(int steps, ScrollState& state) const {
  const bool turnsBack = state.firstShowing != mFirstShowing &&
                         Direction(steps) != Direction(ScrollToTarget(state.firstShowing));
  if (turnsBack) return false;
  return mCircular ? BuildCircularScroll(steps, state) : BuildLinearScroll(steps, state);
}

bool ListState::BuildCircularScroll(int steps, ScrollState& state) const {
  const int first = WrapShowing(state.firstShowing + steps);
  const int soFar = ScrollToTarget(state.firstShowing);
  if (soFar != 0 && Direction(ScrollToTarget(first)) != Direction(soFar)) return false;
  state.firstShowing = first;
  return true;
}

bool ListState::BuildLinearScroll(int steps, ScrollState& state) const {
  const ScrollState from = state;
  const int wanted = from.selectedDisplay + steps;
  const int lastSlot = std::max(ScrollMaxDisplay(), LeadingSlots());
  state.selectedDisplay = std::clamp(wanted, LeadingSlots(), lastSlot);

  if (state.selectedDisplay != wanted) {
    const int first = from.firstShowing + wanted - state.selectedDisplay;
    state.firstShowing = std::clamp(first, 0, MaxFirstShowing());
    return state.selectedDisplay == from.selectedDisplay || state.firstShowing != from.firstShowing;
  }
  if (wanted < mMinDisplay) {
    const int room = lastSlot - wanted;  // The selection moves down as the window moves up.
    state.firstShowing = std::max(from.firstShowing - std::min(mMinDisplay, room), 0);
    state.selectedDisplay += from.firstShowing - state.firstShowing;
  }
  return state.firstShowing != from.firstShowing;
}

void ListState::Scroll(int steps, bool simulate) {
  if (IsScrolling()) return;
  ScrollState state{mTargetShowing, mSelectedDisplay};
  bool windowMoves = BuildScroll(steps, state);
  while (!simulate && !IsActive(State2Data(state))) {
    const ScrollState before = state;
    if (mCircular && state.firstShowing == mTargetShowing) return;
    windowMoves = BuildScroll(Direction(steps), state);
    if (state == before) return;
  }
  mTargetShowing = state.firstShowing;
  mSelectedDisplay = state.selectedDisplay;
  if (!mCircular && !windowMoves && !simulate) Export(ListScrollMsg());
}

void ListState::PageScroll(int direction) {
  direction = Direction(direction);
  const int toEdge = direction > 0 ? mNumDisplay - 1 - mSelectedDisplay : -mSelectedDisplay;
  Scroll(mCircular || toEdge == 0 ? direction * mNumDisplay : toEdge, false);
}

void ListState::Poll(float now) {
  while (PollStep(now) && mSpeed == 0) {
  }
}

bool ListState::PollStep(float now) {
  if (mCircular) mTargetShowing = WrapShowing(mTargetShowing);  // Rows may have gone meanwhile.
  if (!IsScrolling()) {
    Settle();
    return false;
  }
  float start = mStepStart.value_or(now);
  if (!std::exchange(mStepStart, start)) Export(ListScrollStartMsg());

  const bool stepEnds = now >= start + mSpeed + (gCreditsPanelLoaded ? kCreditsRestSeconds : 0);
  if (stepEnds) {
    mFirstShowing += Direction(CurrentScroll());
    if (mCircular) mFirstShowing = WrapShowing(mFirstShowing);
    Export(ListScrollMsg());
    if (!IsScrolling()) {
      Settle();
      return false;
    }
    start += mSpeed;
    mStepStart = start;
    Export(ListScrollStartMsg());
  }
  mStepPercent = mSpeed != 0 ? (now - start) / mSpeed : 0;
  return stepEnds;
}
