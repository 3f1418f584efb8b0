#pragma once

#include "engine/obj/ObjPtr.h"
#include "engine/ui/list/ListProvider.h"
#include "game/menus/leaderboards/LeaderboardData.h"

/// One page of a data set's rows, as a list shows them, with a cursor that starts on the entry of
/// the player or band. A landmark is a row to which the cursor can jump. The LeaderboardsMgr owns
/// it, and sets the size of the page.
///
/// A list row is counted from the top of the page. Its slots are "rank", "name" and "score".
class Leaderboard : public ListProviderObject {
 public:
  using Row = LeaderboardResultRow;

  DataNode Handle(DataArray* msg, bool warn) override;

  void InitData(RndDir* dir) override;
  String Text(int, int listRow, Symbol slot) const override;
  RndMat* Mat(int, int, Symbol slot) const override;
  static String GetTextFromRow(const Row* row, Symbol slot);

  /// Takes the next step towards having the page, and says whether it has it.
  virtual bool EnumComplete() = 0;
  virtual void CancelEnumerate() { mData->CleanUp(); }
  /// Sends the interface "update_warning", "update_unranked" and "update_leaderboard".
  void ShowData() const;

  const LeaderboardData& Data() const { return *mData; }
  /// The score that would enter the board, once the entry has been found to be off it; else 0.
  int64_t LowScore() const { return mLowScore; }

 protected:
  enum class Mode { kAroundEntry, kByRank };

  /// `emptyText` is the token to show in place of no rows.
  Leaderboard(std::unique_ptr<LeaderboardData> data, const EntityID& entry, Symbol emptyText);

  static int PageSize();
  const Row* RowAt(int listRow) const { return mData->GetRowFromIndex(listRow + mDisplayOffset); }
  /// EnumComplete for a page that has been asked for.
  bool PollPage();
  void ReportFailure();
  /// Lays out the rows. False when it has had to ask for others.
  bool OnEnumComplete();

  std::unique_ptr<LeaderboardData> mData;
  EntityID mEntry;
  Mode mMode = Mode::kAroundEntry;
  int mFirstRank = 1;
  int64_t mCursorRank = 1;  ///< Where the cursor goes on the page that has been asked for.
  int mDisplayOffset = 0;   ///< The data set's index of list row 0.
  int mDisplayedRows = 0;
  int mUserPos = 0;  ///< The list row of the cursor.

 private:
  virtual void RequestNewPage(bool forward) = 0;
  /// Null while it is not known.
  virtual const Row* Champion() const = 0;
  virtual ListProviderObject* GetShortcutProvider() = 0;
  virtual int IxCurrentLandmark(int listRow) const = 0;
  virtual void EnumerateLandmark(int index) = 0;
  virtual void OnNextLandmark(int listRow) = 0;

  bool LayOutNothing();
  void LayOutAroundEntry();
  void LayOutByRank();
  String UnrankedText() const;
  Symbol OnSelectRow(int listRow);

  Symbol mEmptyText;
  int64_t mLowScore = 0;
  ObjPtr<RndMat> mSongMat{this};
};

/// A list of a board's landmarks, which is a member of that board.
class LandmarkProvider : public ListProviderObject {
 public:
  DataNode Handle(DataArray* msg, bool warn) override;
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
};
