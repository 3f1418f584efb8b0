#pragma once

// The rows of a leaderboard, and how to ask for them. A Leaderboard owns its data sets.

#include <memory>
#include <span>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/Object.h"
#include "game/online/records/LeaderboardResultList.h"

class RemoteDuviData;
class TourDuviLocal;
struct Friend;

/// Holds the rows of its last request. Whoever asks for them polls its state.
class LeaderboardData : public Vtn::Object {
 public:
  enum State : int { kIdle, kWaiting, kSelecting, kFailed, kArrived, kDone };
  using Row = LeaderboardResultRow;

  DataNode Handle(DataArray* msg, bool warn) override;

  // Each takes the place of the request before it.
  virtual void EnumerateFromID(const EntityID& entry, int count) = 0;
  void EnumerateFromRank(int rank, int count) { RequestRanks(rank < 1 ? 1 : rank, count); }
  virtual void EnumerateFriendStats(std::span<const Friend> friends) = 0;
  /// Those of this machine's profiles, which arrive at once.
  void EnumerateLocal();
  void CleanUp();

  State GetEnumState() const { return mState; }
  /// The rows that have arrived may be shown from now on.
  void SetDone() { mState = kDone; }

  std::span<const Row> Rows() const { return mResults.GetRowList(); }
  int NumRows() const { return static_cast<int>(Rows().size()); }
  /// Null until it is done, and if it has no such row.
  const Row* GetRowFromIndex(int index) const;
  /// The last row whose rank is no larger, or else the first.
  int GetRowIxFromRank(int rank) const;
  /// What its scores count.
  virtual Symbol Unit() const { return "points"; }

  virtual bool CanRowsBeSelected() const { return false; }
  /// The empty symbol, or else what has gone wrong.
  virtual Symbol OnSelectRow(const Row&) { return {}; }

 protected:
  /// A subclass lends its list, and cleans up before that is destroyed.
  explicit LeaderboardData(LeaderboardResultList& results) : mResults(results) {}

  void BeginRequest();

  State mState = kIdle;

 private:
  virtual void RequestRanks(int rank, int count) = 0;
  virtual std::vector<Row> LocalRows() const = 0;
  virtual void OnSelectRowComplete([[maybe_unused]] bool success) {}
  bool OnAnswer(bool success);

  LeaderboardResultList& mResults;
};

/// The players' scores on one part.
class SoloScoreLeaderboard : public LeaderboardData {
 public:
  SoloScoreLeaderboard(TrackType part, Symbol song)
      : LeaderboardData(mList), mPart(part), mSong(song) {}
  ~SoloScoreLeaderboard() override { CleanUp(); }

  void EnumerateFromID(const EntityID& entry, int count) override;
  void EnumerateFriendStats(std::span<const Friend> friends) override;

 private:
  void RequestRanks(int rank, int count) override;
  std::vector<Row> LocalRows() const override;

  PlayerResultList mList;
  TrackType mPart = kTrackNone;
  Symbol mSong;
};

/// Rows of bands. Selecting one opens the band's profile.
class DuviLeaderboardData : public LeaderboardData {
 public:
  ~DuviLeaderboardData() override;

  bool CanRowsBeSelected() const override { return true; }
  Symbol OnSelectRow(const Row& row) override;

 protected:
  /// `isLocal` says that its bands are to be found in this machine's profiles.
  explicit DuviLeaderboardData(bool isLocal);

  DuviResultList mList;

 private:
  virtual int LocalScoreOf(const TourDuviLocal& band) const = 0;
  std::vector<Row> LocalRows() const override;

  bool ShowLocalBand(const VtGuid& guid);
  bool FetchBand(const VtGuid& guid);
  void OnSelectRowComplete(bool success) override;
  static void ShowDuviProfile(RemoteDuviData* band);

  bool mIsLocal = false;
  std::unique_ptr<RemoteDuviData> mLocalCopy;
  VtGuid mFetchedGuid;
  RemoteDuviData* mFetched = nullptr;  ///< The gateway's.
};

/// The bands' scores. Its local rows are their totals, whatever the song.
class DuviScoreLeaderboardData : public DuviLeaderboardData {
 public:
  DuviScoreLeaderboardData(Symbol song, bool isLocal) : DuviLeaderboardData(isLocal), mSong(song) {}

  void EnumerateFromID(const EntityID& entry, int count) override;
  void EnumerateFriendStats(std::span<const Friend> friends) override;

 private:
  void RequestRanks(int rank, int count) override;
  int LocalScoreOf(const TourDuviLocal& band) const override;

  Symbol mSong;
};

class DuviFansLeaderboardData : public DuviLeaderboardData {
 public:
  explicit DuviFansLeaderboardData(bool isLocal) : DuviLeaderboardData(isLocal) {}

  void EnumerateFromID(const EntityID& entry, int count) override;
  void EnumerateFriendStats(std::span<const Friend> friends) override;
  Symbol Unit() const override { return "fans"; }

 private:
  void RequestRanks(int rank, int count) override;
  int LocalScoreOf(const TourDuviLocal& band) const override;
};
