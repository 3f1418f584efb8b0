#include "game/menus/leaderboards/LeaderboardLive.h"

#include <algorithm>

#include "game/menus/leaderboards/LeaderboardsMgr.h"

const Leaderboard::Row* ChampShortcutProvider::GetRow(int index) const {
  return index == 0 ? mChampion.GetRowFromIndex(0) : mFriends.GetRowFromIndex(index - 1);
}

int ChampShortcutProvider::GetRowIxFromRank(int rank) const {
  const Leaderboard::Row* best = mFriends.GetRowFromIndex(0);
  return best && rank < best->rank ? 0 : 1 + mFriends.GetRowIxFromRank(rank);
}

LeaderboardLive::LeaderboardLive(std::unique_ptr<LeaderboardData> page,
                                 std::unique_ptr<LeaderboardData> champion,
                                 const LeaderboardData& friends, const EntityID& entry)
    : Leaderboard(std::move(page), entry, "leaderboard_nobody_ranked"),
      mChampion(std::move(champion)),
      mLandmarks(friends, *mChampion) {}

bool LeaderboardLive::EnumComplete() {
  if (mChampion->GetEnumState() != LeaderboardData::kDone) {
    PollChampion();
    return false;
  }
  return PollPage();
}

void LeaderboardLive::PollChampion() {
  switch (mChampion->GetEnumState()) {
    case LeaderboardData::kIdle:
      return mChampion->EnumerateFromRank(1, 1);
    case LeaderboardData::kFailed:
      return ReportFailure();
    case LeaderboardData::kArrived:
      mChampion->SetDone();
      return mEntry.IsEmpty() ? RequestFromRank(1) : RequestAroundEntry();
    default:
      break;
  }
}

void LeaderboardLive::CancelEnumerate() {
  Leaderboard::CancelEnumerate();
  mChampion->CleanUp();
}

void LeaderboardLive::RequestFromRank(int rank) {
  mMode = Mode::kByRank;
  mFirstRank = rank;
  mData->EnumerateFromRank(rank, PageSize());
}

void LeaderboardLive::RequestAroundEntry() {
  mMode = Mode::kAroundEntry;
  mData->EnumerateFromID(mEntry, PageSize());
}

// The first rank comes from the service, and may be anything.
void LeaderboardLive::RequestNewPage(bool forward) {
  const int64_t rank = int64_t{mFirstRank} + (forward ? PageSize() : -PageSize());
  const bool atEnd = mDisplayedRows < PageSize() || rank > TheLeaderboards->GetBoardLimit();
  if (forward ? atEnd : mFirstRank == 1) return;
  mCursorRank = forward ? 1 : int64_t{mFirstRank} - 1;
  RequestFromRank(static_cast<int>(std::max<int64_t>(rank, 1)));
}

int LeaderboardLive::IxCurrentLandmark(int listRow) const {
  const Row* row = RowAt(listRow);
  return row ? mLandmarks.GetRowIxFromRank(row->rank) : 0;
}

void LeaderboardLive::EnumerateLandmark(int index) {
  const Row* landmark = mLandmarks.GetRow(index);
  if (!landmark) return;
  mEntry = landmark->entry;
  mMode = Mode::kAroundEntry;
  for (int listRow = 0; listRow < mDisplayedRows; ++listRow) {
    if (!RowAt(listRow) || !RowAt(listRow)->entry.Matches(mEntry)) continue;
    mUserPos = listRow;
    return ShowData();
  }
  RequestAroundEntry();
}

void LeaderboardLive::OnNextLandmark(int listRow) {
  if (mData->NumRows() == 0 || mLandmarks.NumData() == 0) return;
  EnumerateLandmark((IxCurrentLandmark(listRow) + 1) % mLandmarks.NumData());
}
