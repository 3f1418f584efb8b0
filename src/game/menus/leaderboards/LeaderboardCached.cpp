#include "game/menus/leaderboards/LeaderboardCached.h"

#include <algorithm>

#include "game/menus/leaderboards/LeaderboardsMgr.h"

int LeaderboardCached::NumData() const {
  return std::clamp(mData->NumRows() - mDisplayOffset, 0, mDisplayedRows);
}

bool LeaderboardCached::EnumComplete() {
  if (mData->GetEnumState() != LeaderboardData::kIdle) return PollPage();
  mMode = mEntry.IsEmpty() ? Mode::kByRank : Mode::kAroundEntry;
  SpecializedEnumerate();
  return false;
}

void LeaderboardCached::RequestNewPage(bool forward) {
  if (forward ? mDisplayOffset + PageSize() >= mData->NumRows() : mDisplayOffset == 0) return;
  const int before = mDisplayOffset;
  mDisplayOffset = std::max(before + (forward ? PageSize() : -PageSize()), 0);
  mUserPos = forward ? 0 : before - 1 - mDisplayOffset;
  mMode = Mode::kByRank;
  ShowData();
}

int LeaderboardCached::IxCurrentLandmark(int listRow) const {
  const Row* row = RowAt(listRow);
  return row ? mData->GetRowIxFromRank(row->rank) : 0;
}

void LeaderboardCached::EnumerateLandmark(int index) {
  const Row* landmark = mData->GetRowFromIndex(index);
  if (!landmark) return;
  mEntry = landmark->entry;
  mMode = Mode::kAroundEntry;
  OnEnumComplete();
}

void LeaderboardCached::OnNextLandmark(int listRow) {
  if (mData->NumRows() > 0) EnumerateLandmark((listRow + mDisplayOffset + 1) % mData->NumRows());
}

void LeaderboardFriends::SpecializedEnumerate() {
  mData->EnumerateFriendStats(TheLeaderboards->GetFriends());
}
