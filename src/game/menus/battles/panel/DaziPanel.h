#pragma once

#include <map>

#include "engine/obj/Message.h"
#include "game/menus/battles/panel/DaziProviders.h"
#include "game/menus/panels/TabInterfacePanel.h"
#include "game/net/sync/Synchronizable.h"
#include "game/online/records/DaziRecords.h"

class RemoteDuviData;
class TourDuvi;
class UIList;
struct UIComponentScrollMsg;

/// Where the requests about a battle stand.
enum DaziNetProgress : int {
  DaziNetUninitialized,
  DaziNetClientDetailsState,    ///< A machine that leaves the results to the leader's.
  DaziNetClientWaitingForHost,  ///< That machine has the details.
  DaziNetDetailsState,
  DaziNetNewsState,
  DaziNetResultsState,
  DaziNetDuviResultsState,
  DaziNetFriendsState,
  DaziNetOverallState,
  DaziNetTryToPlay,
  DaziNetRequestProfile,
  DaziNetOverallNextPage,
  DaziNetDone,
};

/// One of the online service's battles: its summary, set list, and the results of friends and of
/// all. On entering it fetches the battle that "set_battle_data" has named, one request after the
/// other, and on leaving it keeps a snapshot, which serves for a minute. In a session the leader's
/// machine fetches the results and mirrors them to the others.
///
/// When the service lets the band play, the battle's rules go into the band's event. The panel's
/// script hears "play_now", or else "not_classy" (the service does not know the band) or
/// "timed_out"; "goto_profile_screen" and "client_goto_profile_screen" with a band; and
/// "update_helpbar".
class DaziPanel : public TabInterfacePanel, public Synchronizable {
 public:
  OBJ_CLASS_NAME("DaziPanel")

  // The parts of its state, for mirroring and for snapshots.
  static constexpr uint32_t kSyncIdentity = 0x0000000F;
  static constexpr uint32_t kSyncResults = 0x000000F0;
  static constexpr uint32_t kSyncPlay = 0x00000F00;
  static constexpr uint32_t kSyncProfile = 0x0000F000;
  static constexpr uint32_t kSyncOverallPage = 0x000F0000;
  static constexpr uint32_t kSyncDetails = 0x00F00000;

  DaziPanel();
  ~DaziPanel() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;
  void Unload() override;

  void SyncSave(BinStream& out, uint32_t mask) const override;
  void SyncLoad(BinStream& in, uint32_t mask) override;
  bool HasSyncPermission() const override;
  void OnSynchronized(uint32_t mask) override;

  void SetBattleData(int battleID, DuviData* band);
  /// Drops every snapshot, and forgets where the players were on the page.
  void InvalidateBattleCache();
  /// The tab to open once the battle is shown: "summary", "setlist", "friends" or "overall".
  void ShowTab(Symbol tab);
  DaziNetProgress Progress() const { return mProgress; }

  int SetlistSize() const { return static_cast<int>(mDetails.SetList().size()); }
  bool IsFriendsListEmpty() const { return !mFriendsProvider || mFriendsProvider->NumData() == 0; }
  bool IsOverallListEmpty() const { return !mOverallProvider || mOverallProvider->NumData() == 0; }
  // These two fetch the profile of the row's band, unless the row has yet to arrive.
  void SelectFriendResult(int row) { SelectResult(mFriendsProvider.get(), "friends.lst", row); }
  void SelectOverallResult(int row) { SelectResult(mOverallProvider.get(), "overall.lst", row); }

  /// Whether this machine may ask for the band.
  bool CanPlay() const;
  bool ConditionsMet() const;
  String FailedConditionsMessage() const;

  // These two wait for a page of the ranking, and are dropped during any other request.
  void TryToPlay();
  void RequestDuviProfile(const VtGuid& band);

 private:
  enum Tab : int { kSummaryTab, kSetListTab, kFriendsTab, kOverallTab };

  /// A battle that was left.
  struct DaziResultsCache {
    VtGuid band;
    int64_t resultsMs = 0;
    int64_t detailsMs = 0;
    bool stale = false;
    std::vector<uint8_t> snapshot;
  };
  enum class Snapshot { kNone, kStale, kFresh };

  /// Where the players were on the page.
  struct Bookmark {
    int tab = kSummaryTab;
    String focus;
    int firstShowing = 0;
    int selected = 0;
    bool pending = false;
  };

  DataNode OnFocusOrSelect() const;
  DataNode OnButtonDown(const ButtonDownMsg& msg) const;
  DataNode OnScroll(const UIComponentScrollMsg& msg);
  bool TakesInput() const {
    return mProgress == DaziNetDone || mProgress == DaziNetOverallNextPage;
  }
  void TellScript(const Message& msg) { Handle(msg, true); }

  // Requests

  bool HasOrbhallPermission() const;
  void SetProgress(DaziNetProgress progress);
  void FetchDetails();
  void FetchResults();
  void FetchOverallAroundBand();
  void OnRequestOverallPages(int first, int pages);
  bool OnOpComplete(bool success);
  void TakeAnswer();
  void TakeFailure();
  /// `part` has arrived, and is to be mirrored.
  void FinishRequest(uint32_t part);
  void RunQueuedRequest();
  void OnPlayAnswer();
  void CancelRequests();
  /// The band's place in the overall ranking, from 0.
  int BandRow() const;
  /// Gives the tour's band the rules and the rival. False when it has no event to play.
  bool PrepareEvent();
  void UpdateRivalData(TourDuvi& band) const;

  // Mirroring and snapshots

  void Mirror(uint32_t part);
  void ClientSynchronizeDetails();
  void WriteParts(BinStream& out, uint32_t held, uint32_t mask) const;
  void SetProfile(std::unique_ptr<RemoteDuviData> own);
  int32_t SecondsSinceDetails() const;
  void StoreSnapshot();
  Snapshot RestoreSnapshot();

  // The page

  void Show(std::string_view object, bool showing);
  void SetText(std::string_view label, std::string_view text);
  UIList* FindList(std::string_view name) const;
  void ShowLoading();
  void ProcessSetList();
  std::vector<DaziSetListItem> MissingSongs() const;
  /// The first song with no part for somebody who is to play it; null when there is none.
  const DaziSetListItem* FindSongWithoutPart() const;
  void UpdateDetails();
  void UpdateTimeLeft();
  void UpdateRules();
  void UpdateSetList();
  void UpdateRankings();
  void UpdateBestResult();
  void UpdateStanding();
  void UpdateCover();
  void ShowCover(std::string_view texture);
  void UpdateFocus();
  void UpdateOverall();
  void RefreshOverallList();
  void SelectResult(const DaziScoresProvider* ranking, std::string_view list, int row);

  int mBattleID = 1;
  VtGuid mBandID{0, 0, 0, 1};
  ObjPtr<DuviData> mBand{this};

  DaziNetProgress mProgress = DaziNetUninitialized;
  DaziNetProgress mQueuedRequest = DaziNetUninitialized;
  // On a machine that leaves the results to the leader's.
  bool mDetailsReceived = false;
  bool mResultsReceived = false;
  bool mRequestFailed = false;
  bool mLeftBackwards = false;

  // When they were fetched, by SystemMs.
  int64_t mDetailsMs = 0;
  int64_t mResultsMs = 0;
  bool mShowsTime = false;
  bool mExpired = false;
  int64_t mClosingMs = 0;  ///< When the battle that was shown last ends.

  DaziBattleDetails mDetails;
  DaziBattleResultsList mBandResults;
  DaziBattleResultsList mFriendsResults;
  DaziBattleResultsList mOverallResults;  ///< The pages that came last.
  DaziBattleResultsList mOverallAnswer;   ///< The next ones, while those may yet be mirrored.
  DaziBattleResultsByDuviInfo mBandInfo;
  DaziPlayBattleResponse mPlayResponse;
  std::vector<DaziSetListItem> mSetList;
  DaziRules mRules;

  VtGuid mProfileID;
  RemoteDuviData* mProfile = nullptr;  ///< The gateway's, or the next member.
  std::unique_ptr<RemoteDuviData> mMirroredProfile;

  uint32_t mHeldParts = 0;
  std::map<int, DaziResultsCache> mCache;  ///< By battle.

  std::unique_ptr<DaziSetListProvider> mSetListProvider;
  std::unique_ptr<DaziRulesListProvider> mRulesProvider;
  std::unique_ptr<DaziScoresProvider> mFriendsProvider;
  std::unique_ptr<DaziScoresProvider> mOverallProvider;
  std::unique_ptr<FileLoader> mCoverLoader;
  Bookmark mBookmark;
  bool mOverallRefreshDeferred = false;
};
