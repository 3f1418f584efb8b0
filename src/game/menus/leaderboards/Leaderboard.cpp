#include "game/menus/leaderboards/Leaderboard.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Locale.h"
#include "engine/ui/UIManager.h"
#include "game/menus/leaderboards/LeaderboardsMgr.h"

namespace {

/// The low score of a board that has room.
constexpr int64_t kAnyScore = 1;

}  // namespace

Leaderboard::Leaderboard(std::unique_ptr<LeaderboardData> data, const EntityID& entry,
                         Symbol emptyText)
    : mData(std::move(data)), mEntry(entry), mEmptyText(emptyText) {}

DataNode Leaderboard::Handle(DataArray* msg, bool warn) {
  using Self = Leaderboard;
  static const MessageTable<Self> kMessages{
      {"num_data", [](Self& self) { return self.NumData(); }},
      {"get_user_pos", &Self::mUserPos},
      {"set_user_pos", [](Self& self, int listRow) { self.mUserPos = std::max(listRow, 0); }},
      {"get_champ_text",
       [](Self& self, Symbol slot) { return GetTextFromRow(self.Champion(), slot); }},
      {"get_shortcut_provider", &Self::GetShortcutProvider},
      {"get_current_shortcut", &Self::IxCurrentLandmark},
      {"request_new_page", &Self::RequestNewPage},
      {"next_landmark", &Self::OnNextLandmark},
      {"enumerate_landmark", &Self::EnumerateLandmark},
      {"select_row", &Self::OnSelectRow},
      {"can_rows_be_selected",
       [](Self& self) { return self.mDisplayedRows > 0 && self.mData->CanRowsBeSelected(); }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

int Leaderboard::PageSize() { return TheLeaderboards->GetPageSize(); }

// The rows

void Leaderboard::InitData(RndDir* dir) {
  mSongMat = dir ? dir->Find<RndMat>("song.mat", false) : nullptr;
}

String Leaderboard::Text(int, int listRow, Symbol slot) const {
  return GetTextFromRow(RowAt(listRow), slot);
}

RndMat* Leaderboard::Mat(int, int, Symbol slot) const {
  return slot == "song_bg" ? mSongMat.Get() : nullptr;
}

String Leaderboard::GetTextFromRow(const Row* row, Symbol slot) {
  if (!row) return {};
  if (slot == "rank") return std::to_string(row->rank);
  if (slot == "name" || slot == "shortcut") {
    return row->entry.kind == EntityID::kPlayer ? PlatformMgr::ConvertUsername(row->name)
                                                : row->name;
  }
  return slot == "score" ? LocalizeSeparatedInt(static_cast<int>(row->score)) : String();
}

Symbol Leaderboard::OnSelectRow(int listRow) {
  const Row* row = RowAt(listRow);
  if (!row) return {};
  mEntry = row->entry;
  return mData->OnSelectRow(*row);
}

// Getting a page

bool Leaderboard::PollPage() {
  const LeaderboardData::State state = mData->GetEnumState();
  if (state == LeaderboardData::kFailed) ReportFailure();
  return state == LeaderboardData::kArrived ? OnEnumComplete() : state == LeaderboardData::kDone;
}

void Leaderboard::ReportFailure() {
  CancelEnumerate();
  LeaderboardsMgr::HandleIOError();
}

bool Leaderboard::OnEnumComplete() {
  if (mData->NumRows() == 0) return LayOutNothing();
  mMode == Mode::kAroundEntry ? LayOutAroundEntry() : LayOutByRank();
  mData->SetDone();
  if (TheLeaderboards->GetCurrentBoard() == this) ShowData();
  return true;
}

// A full page may have been the last, which only asking for the next can tell.
bool Leaderboard::LayOutNothing() {
  if (mMode == Mode::kByRank && mUserPos > 0 && mFirstRank > PageSize()) {
    mCursorRank = mFirstRank - 1;
    mFirstRank -= PageSize();
    mData->EnumerateFromRank(mFirstRank, PageSize());
    return false;
  }
  mDisplayedRows = mDisplayOffset = mUserPos = mFirstRank = 0;
  mData->SetDone();
  return true;
}

void Leaderboard::LayOutAroundEntry() {
  const std::span<const Row> rows = mData->Rows();
  const auto own =
      std::ranges::find_if(rows, [this](const Row& row) { return row.entry.Matches(mEntry); });
  int cursor = static_cast<int>(own - rows.begin());
  if (own == rows.end()) {
    const bool isFull = rows.back().rank >= TheLeaderboards->GetBoardLimit();
    mLowScore = isFull ? rows.back().score + 1 : kAnyScore;
    mMode = Mode::kByRank;
    --cursor;
  }
  mDisplayedRows = std::min(mData->NumRows(), PageSize());
  mDisplayOffset = std::clamp(cursor - PageSize() / 2, 0, mData->NumRows() - mDisplayedRows);
  mUserPos = cursor - mDisplayOffset;
  mFirstRank = rows[mDisplayOffset].rank;
}

void Leaderboard::LayOutByRank() {
  mDisplayedRows = std::min(mData->NumRows(), PageSize());
  mDisplayOffset = 0;
  const int64_t row = std::exchange(mCursorRank, 1) - mData->Rows().front().rank;
  mUserPos = static_cast<int>(std::clamp<int64_t>(row, 0, mDisplayedRows - 1));
}

// Showing it

void Leaderboard::ShowData() const {
  const auto send = [](const Message& msg) { TheUI->Handle(msg, false); };
  const bool isEmpty = mData->NumRows() == 0;
  send(Message("update_warning", isEmpty ? Localize(mEmptyText) : String()));
  send(Message("update_unranked", isEmpty ? String() : UnrankedText()));
  send(Message("update_leaderboard"));
  TheLeaderboards->UpdateFilter();
}

String Leaderboard::UnrankedText() const {
  const int64_t lowScore = TheLeaderboards->GetLowScore();
  if (lowScore == 0) return {};
  if (lowScore == kAnyScore) return Localize("not_on_board_any");
  return MakeString(Localize("leaderboards_not_ranked"),
                    LocalizeSeparatedInt(static_cast<int>(lowScore)), mData->Unit());
}

DataNode LandmarkProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LandmarkProvider> kMessages{
      {"num_data", [](LandmarkProvider& self) { return self.NumData(); }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
