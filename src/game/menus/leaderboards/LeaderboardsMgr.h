#pragma once

#include <array>
#include <memory>

#include "engine/beatmatch/TrackType.h"
#include "engine/os/user/OnlineService.h"
#include "engine/system/VtGuid.h"
#include "game/menus/songselect/SongOfferProvider.h"

class Leaderboard;
class LeaderboardData;
struct EntityID;

/// The model of the leaderboard screens, which scripts know as "leaderboards". They choose a type,
/// a part and a song, send "enumerate", and then "enum_complete" every frame: it makes everybody's
/// board, the friends' and this machine's, and stands for the one that the filter selects, both as
/// a list's provider and for the messages that it has not of its own.
class LeaderboardsMgr : public ListProviderObject {
 public:
  /// The last two have no boards.
  enum Type : int { kPlayerScore, kDuviFans, kDuviScore, kReserved1, kReserved2 };
  enum Filter : int { kAll, kFriends, kLocal };

  /// Makes TheLeaderboards.
  static void Init();
  static void Terminate();
  ~LeaderboardsMgr() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  int NumData() const override;
  String Text(int showing, int data, Symbol slot) const override;
  RndMat* Mat(int showing, int data, Symbol slot) const override;

  Type GetType() const { return mType; }
  Symbol GetTrackTypeSym() const { return TrackTypeToSym(mTrackType); }
  /// The row of the song list whose boards these are, which that list keeps here.
  SongOfferProvider::RowKey& Highlight() { return mHighlight; }
  Symbol GetSongSym() const { return mHighlight.token; }

  // For the boards

  bool IsOnline() const { return mOnline; }
  int GetPageSize() const { return mPageSize; }
  const std::vector<Friend>& GetFriends() const { return mFriends; }
  /// Null while the filter has none.
  Leaderboard* GetCurrentBoard() const;
  /// The largest rank to which a board of this type and song may be paged.
  int GetBoardLimit() const;
  /// See Leaderboard::LowScore. The friends' board has that of everybody's.
  int64_t GetLowScore() const;
  void UpdateFilter() const;
  /// Tells the interface that the service has failed. The boards must outlive the call.
  static void HandleIOError();

 private:
  enum class Step {
    kIdle,
    kAwaitingFriends,
    kFriendsAnswered,
    kFriendsComplete,
    kFriendsBoard,
    kAllBoard,
    kLocalBoard,
    kComplete,
  };

  /// In the order of "set_limits".
  enum Limit { kDuviSong, kDuviCareer, kFans, kPlayerSong, kPlayerCareer, kNumLimits };

  LeaderboardsMgr();

  void Enumerate();
  bool EnumComplete();
  void CancelEnumerate();
  void Destroy();
  void AskForMoreFriends();
  bool OnFriendsAnswered();

  bool IsCareer() const;
  bool SkipsLocalFilter() const { return mType == kReserved1 || mType == kReserved2; }
  EntityID PlayerEntry() const;
  EntityID OwnEntry() const;
  /// Null for a type without boards.
  std::unique_ptr<LeaderboardData> NewData(bool isLocal) const;
  void CreateFriendsBoard();
  void CreateAllBoard();
  void CreateLocalBoard();

  void RotateFilter();
  void ShowCurrentBoard() const;
  void SetSizeLimits(const DataArrayPtr& limits);
  void SetDuviFromTour();
  Symbol GetTrackTypeChar() const;

  bool mOnline = false;
  Type mType = kPlayerScore;
  Filter mFilter = kAll;
  TrackType mTrackType = kTrackNone;
  SongOfferProvider::RowKey mHighlight;
  int mPlayerNum = -1;
  VtGuid mBand;
  int mPageSize = 1;
  std::array<int, kNumLimits> mLimits;

  Step mStep = Step::kIdle;
  int mPendingUsers = 0;  ///< Whose friends are still to be asked for.
  std::vector<Friend> mFriends;
  std::vector<Friend> mFriendPage;  ///< Filled by the platform's call.

  std::unique_ptr<Leaderboard> mFriendsBoard;
  std::unique_ptr<Leaderboard> mAllBoard;  ///< Relies on the friends'.
  std::unique_ptr<Leaderboard> mLocalBoard;
};

extern LeaderboardsMgr* TheLeaderboards;
