#include "game/menus/battles/panel/DaziPanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/load/FileLoader.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/Locale.h"
#include "engine/system/Timer.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIMsgs.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/menus/sync/NetSync.h"
#include "game/online/gateway/OrbhallOpCompleteMsg.h"

namespace {

constexpr char kSyncTag[] = "dazi_panel";
constexpr int kPagesAroundBand = 3;

}  // namespace

DaziPanel::DaziPanel() : Synchronizable(kSyncTag) {}

DaziPanel::~DaziPanel() { CancelRequests(); }

DataNode DaziPanel::Handle(DataArray* msg, bool warn) {
  using Self = DaziPanel;
  static const MessageTable<Self> kMessages{
      {UIComponentFocusChangeMsg::kType, &Self::OnFocusOrSelect},
      {UIComponentSelectMsg::kType, &Self::OnFocusOrSelect},
      {NetComponentFocusMsg::kType, &Self::OnFocusOrSelect},
      {UIComponentScrollMsg::kType, &Self::OnScroll},
      {ButtonDownMsg::kType, &Self::OnButtonDown},
      {UITransitionCompleteMsg::kType,
       [](Self& self) { self.TellScript(Message("update_helpbar")); }},
      {UIScreenChangeMsg::kType,
       [](Self& self, const UIScreenChangeMsg& change) { self.mLeftBackwards = change.Back(); }},
      {OrbhallOpCompleteMsg::kType, &Self::OnOpComplete},
      {"set_battle_data", &Self::SetBattleData},
      {"invalidate_cache", &Self::InvalidateBattleCache},
      {"try_to_play", &Self::TryToPlay},
      {"can_play", &Self::CanPlay},
      {"has_ended", [](Self& self) { return SystemMs() >= self.mClosingMs; }},
      {"conditions_met", &Self::ConditionsMet},
      {"failed_conditions_message", &Self::FailedConditionsMessage},
      {"select_friend_result", &Self::SelectFriendResult},
      {"select_overall_result", &Self::SelectOverallResult},
      {"is_friends_list_empty", &Self::IsFriendsListEmpty},
      {"is_overall_list_empty", &Self::IsOverallListEmpty},
      {"setlist_size", &Self::SetlistSize},
      {"show_tab", &Self::ShowTab},
      {"can_cancel", [](Self& self) { return self.mProgress == DaziNetDone; }},
  };
  return kMessages.Dispatch<TabInterfacePanel>(*this, msg, warn);
}

void DaziPanel::SetBattleData(int battleID, DuviData* band) {
  mBattleID = battleID;
  mBand = band;
  mBandID = band ? band->Guid() : VtGuid();
  mShowsTime = false;
  Mirror(kSyncIdentity);
}

// Coming and going

void DaziPanel::Enter() {
  mQueuedRequest = DaziNetDone;
  TabInterfacePanel::Enter();
  mLeftBackwards = false;
  mHeldParts &= kSyncIdentity | kSyncResults;
  const Snapshot snapshot = RestoreSnapshot();
  ShowLoading();

  if (snapshot == Snapshot::kFresh) {
    SetProgress(DaziNetDone);
    if (!mOverallResults.IsUpdated()) {
      OnRequestOverallPages(DaziScoresProvider::PageOf(BandRow()), kPagesAroundBand);
    }
    Mirror(kSyncResults);
    ProcessSetList();
    mBookmark.pending = true;
    return UpdateDetails();
  }

  SetFocusComponent(nullptr);
  mBookmark.pending |= !HasOrbhallPermission();
  if (!mBookmark.pending) ShowTab("summary");
  snapshot == Snapshot::kStale ? FetchResults() : FetchDetails();
}

void DaziPanel::Exit() {
  if (mLeftBackwards) {
    mBookmark = {};
  } else {
    mBookmark.tab = CurrentTabIndex();
    mBookmark.focus = FocusComponent() ? FocusComponent()->Name() : "";
    mBookmark.pending = true;
  }
  // First, so that no answer is written into what the snapshot reads.
  CancelRequests();
  StoreSnapshot();
  mProgress = mQueuedRequest = DaziNetUninitialized;
  mDetailsReceived = mResultsReceived = mRequestFailed = false;
  TabInterfacePanel::Exit();
}

void DaziPanel::Poll() {
  // The leader has gone, and this machine has taken its place.
  if (mProgress == DaziNetClientWaitingForHost && HasOrbhallPermission()) FetchDetails();
  if (mShowsTime) UpdateTimeLeft();
  if (mCoverLoader && mCoverLoader->IsLoaded()) {
    std::unique_ptr<FileLoader> loader = std::move(mCoverLoader);
    if (auto* cover = FindInScene<RndTex>("album_art.tex", false))
      cover->SetBitmap(std::move(loader));
    ShowCover("album_art.tex");
  }
  TabInterfacePanel::Poll();
}

void DaziPanel::Unload() {
  if (mLeftBackwards) SetProfile(nullptr);
  mShowsTime = false;
  mCoverLoader.reset();
  mSetListProvider.reset();
  mRulesProvider.reset();
  mFriendsProvider.reset();
  mOverallProvider.reset();

  mDetails.Clear();
  mBandResults.Clear();
  mFriendsResults.Clear();
  mOverallResults.Clear();
  mPlayResponse.Clear();
  mRules = {};
  mSetList.clear();
  TabInterfacePanel::Unload();
}

// Input

DataNode DaziPanel::OnFocusOrSelect() const { return TakesInput() ? DataNode::Unhandled() : 1; }

DataNode DaziPanel::OnButtonDown(const ButtonDownMsg& msg) const {
  const bool inside = IsFocusInsideTab();
  const bool choosesSong =
      msg.Action() == kActionConfirm && inside && CurrentTabIndex() == kSetListTab;
  // The keyboard's Escape is a start. Either leads away, however long the service takes.
  const bool mayLeave = msg.Action() == kActionCancel || msg.Action() == kActionStart;
  const bool swallowed = !mayLeave && (!TakesInput() || choosesSong);
  return swallowed ? 1 : DataNode::Unhandled();
}

DataNode DaziPanel::OnScroll(const UIComponentScrollMsg& msg) {
  const UIComponent* scrolled = msg.Component();
  if (mOverallRefreshDeferred && scrolled && scrolled->Name() == "overall.lst")
    RefreshOverallList();
  return DataNode::Unhandled();
}

// Who may play

bool DaziPanel::CanPlay() const {
  return TheSessionMgr->IsLeaderLocal() && mBand && mBand->HasWritePermission() &&
         TheNetSync->GetUIState() != kNetUINoBattles && !mExpired;
}

std::vector<DaziSetListItem> DaziPanel::MissingSongs() const {
  std::vector<DaziSetListItem> missing = mSetList;
  std::erase_if(missing, [](const DaziSetListItem& item) { return item.available; });
  return missing;
}

const DaziSetListItem* DaziPanel::FindSongWithoutPart() const {
  const MissingPartType type{TheGameMode->Property("missing_part_type").Int()};
  const auto found = std::ranges::find_if(mSetList, [type](const DaziSetListItem& item) {
    return TheSongMgr->HasMissingParts(item.song, type, *MetaPerformer::Current(), *TheDuviUserMgr);
  });
  return found == mSetList.end() ? nullptr : &*found;
}

bool DaziPanel::ConditionsMet() const {
  return !mRules.FirstFailed(mBand) && MissingSongs().empty() && !FindSongWithoutPart();
}

String DaziPanel::FailedConditionsMessage() const {
  if (TheSessionMgr->IsLeaderLocal() && !CanPlay()) return Localize("dazi_ec_unknown");
  if (const DaziEntryCondition* failed = mRules.FirstFailed(mBand)) return failed->DenyString();
  const std::vector<DaziSetListItem> missing = MissingSongs();
  if (missing.empty()) {
    const DaziSetListItem* unfit = FindSongWithoutPart();
    return unfit ? MakeString(Localize("dazi_missing_part"), unfit->title)
                 : Localize("dazi_ec_unknown");
  }

  const String& title = missing.front().title;
  const size_t others = missing.size() - 1;
  const String problem =
      others > 1
          ? MakeString(Localize("dazi_missing_dlc_multi"), title, others)
          : MakeString(Localize(others ? "dazi_missing_dlc_multi_two" : "dazi_missing_dlc"), title);
  return MakeString("%s %s", problem, Localize(others ? "dazi_buy_dlc_multi" : "dazi_buy_dlc"));
}
