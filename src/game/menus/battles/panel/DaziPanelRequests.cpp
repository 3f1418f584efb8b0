// What the panel asks of the online service. The gateway refuses from inside a request, so each
// step notes its progress first.

#include <algorithm>

#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"
#include "engine/system/Timer.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/battles/panel/DaziPanel.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/session/NetSession.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

constexpr int kPage = DaziScoresProvider::kRowsPerPage;
constexpr unsigned kMaxBandResults = 5;

constexpr char kStatusLabel[] = "net_status_debug.lbl";
constexpr const char* kProgressNames[] = {"DaziNetUninitialized",
                                          "DaziNetClientDetailsState",
                                          "DaziNetClientWaitingForHost",
                                          "DaziNetDetailsState",
                                          "DaziNetNewsState",
                                          "DaziNetResultsState",
                                          "DaziNetDuviResultsState",
                                          "DaziNetFriendsState",
                                          "DaziNetOverallState",
                                          "DaziNetTryToPlay",
                                          "DaziNetRequestProfile",
                                          "DaziNetOverallNextPage",
                                          "DaziNetDone"};
static_assert(std::size(kProgressNames) == DaziNetDone + 1);

}  // namespace

bool DaziPanel::HasOrbhallPermission() const {
  return TheNetSession->IsLocal() || HasSyncPermission() || !TheNetSync->IsEnabled();
}

void DaziPanel::SetProgress(DaziNetProgress progress) {
  mProgress = progress;
  SetText(kStatusLabel, MakeString("Net Status: %s", kProgressNames[progress]));
  Show(kStatusLabel, false);
}

void DaziPanel::FetchDetails() {
  SetProgress(HasOrbhallPermission() ? DaziNetDetailsState : DaziNetClientDetailsState);
  mDetailsMs = SystemMs();
  Orbhall->GetBattleById(mBattleID, SystemLanguage().View(), &mDetails, this);
}

void DaziPanel::FetchResults() {
  ProcessSetList();
  SetProgress(DaziNetResultsState);
  Orbhall->GetBattleResultsByDuvi(mBattleID, mBandID, kMaxBandResults, 0, mBandResults, this);
}

int DaziPanel::BandRow() const {
  const int rank = mBandInfo.OverallRank();
  return std::max(1, rank == 0 ? mBandInfo.TotalRanked() : rank) - 1;
}

void DaziPanel::FetchOverallAroundBand() {
  const int64_t page = DaziScoresProvider::PageOf(BandRow());
  const auto firstRank = static_cast<unsigned>(std::max<int64_t>(page - kPage + 1, 1));
  const auto lastRank =
      static_cast<unsigned>(std::min<int64_t>(page + 2 * kPage, mBandInfo.TotalRanked()));
  SetProgress(DaziNetOverallState);
  Orbhall->GetBattleResultsByRankRange(mBattleID, firstRank, lastRank, mOverallAnswer, this);
}

void DaziPanel::OnRequestOverallPages(int first, int pages) {
  if (mProgress != DaziNetDone || !HasOrbhallPermission()) return;
  const auto before = static_cast<unsigned>(first);
  SetProgress(DaziNetOverallNextPage);
  Orbhall->GetBattleResultsByRankRange(mBattleID, before + 1, before + kPage * pages,
                                       mOverallAnswer, this);
}

void DaziPanel::TryToPlay() {
  if (mProgress == DaziNetOverallNextPage) mQueuedRequest = DaziNetTryToPlay;
  if (mProgress != DaziNetDone) return;
  SetProgress(DaziNetTryToPlay);
  Orbhall->PlayBattle(mBattleID, mBandID, &mPlayResponse, this);
}

void DaziPanel::RequestDuviProfile(const VtGuid& band) {
  if (mProgress == DaziNetOverallNextPage) {
    mProfileID = band;
    mQueuedRequest = DaziNetRequestProfile;
  } else if (mProgress == DaziNetDone && HasOrbhallPermission()) {
    SetProgress(DaziNetRequestProfile);
    SetProfile(nullptr);
    mProfileID = band;
    Orbhall->GetDuviProfile(mProfileID, &mProfile, this, -1);
  }
}

void DaziPanel::CancelRequests() {
  OrbhallGateway::CancelOutstandingCalls(this);
  if (Orbhall && mProgress == DaziNetRequestProfile) Orbhall->InvalidateDuviProfile(mProfileID);
}

bool DaziPanel::OnOpComplete(bool success) {
  success ? TakeAnswer() : TakeFailure();
  if (mProgress == DaziNetDone) RunQueuedRequest();
  return true;
}

void DaziPanel::TakeAnswer() {
  switch (mProgress) {
    case DaziNetClientDetailsState:
      mDetailsReceived = true;
      return ClientSynchronizeDetails();
    case DaziNetDetailsState:
    case DaziNetNewsState:
      return FetchResults();
    case DaziNetResultsState:
      SetProgress(DaziNetDuviResultsState);
      return Orbhall->GetOpenBattleResultsByDuvi(mBattleID, mBandID, &mBandInfo, this);
    case DaziNetDuviResultsState:
      SetProgress(DaziNetFriendsState);
      return Orbhall->GetBattleResultsByFriends(mBattleID, mBandID, mFriendsResults, this);
    case DaziNetFriendsState:
      return FetchOverallAroundBand();
    case DaziNetOverallState:
      mOverallResults = mOverallAnswer;
      FinishRequest(kSyncResults);
      mResultsMs = SystemMs();
      return UpdateDetails();
    case DaziNetTryToPlay:
      FinishRequest(kSyncPlay);
      return OnPlayAnswer();
    case DaziNetRequestProfile:
      FinishRequest(kSyncProfile);
      return TellScript(Message("goto_profile_screen", mProfile));
    case DaziNetOverallNextPage:
      mOverallResults = mOverallAnswer;
      FinishRequest(kSyncOverallPage);
      return UpdateOverall();
    default:
      return;
  }
}

void DaziPanel::FinishRequest(uint32_t part) {
  SetProgress(DaziNetDone);
  Mirror(part);
}

void DaziPanel::TakeFailure() {
  SetText(kStatusLabel, MakeString("Net Failed: %s", kProgressNames[mProgress]));
  if (mProgress == DaziNetRequestProfile) Orbhall->InvalidateDuviProfile(mProfileID);
  mProgress = mQueuedRequest = DaziNetDone;
  mRequestFailed = true;
  SetFocusComponent(nullptr);
  Show("loading.grp", false);
  Show("net_failed.lbl", true);
}

void DaziPanel::RunQueuedRequest() {
  const DaziNetProgress request = std::exchange(mQueuedRequest, DaziNetDone);
  if (request == DaziNetRequestProfile) RequestDuviProfile(mProfileID);
  if (request == DaziNetTryToPlay) TryToPlay();
}

void DaziPanel::OnPlayAnswer() {
  using Response = Dideze::QKDaziPlayBattleResponse;
  if (mPlayResponse.CanPlay()) {
    if (PrepareEvent()) TellScript(Message("play_now"));
  } else if (mPlayResponse.RivalDuviName() == Response::kBandNotFound) {
    TellScript(Message("not_classy"));
  } else if (mPlayResponse.RivalDuviName() == Response::kBattleClosed) {
    TellScript(Message("timed_out"));
  }
}

bool DaziPanel::PrepareEvent() {
  TourDuvi* band = TourBand();
  if (!band || !band->CurEvent()) return false;
  mRules.Apply(band->CurEvent());
  UpdateRivalData(*band);
  band->MarkForSync();
  return true;
}

void DaziPanel::UpdateRivalData(TourDuvi& band) const {
  const DaziPlayBattleResponse& rival = mPlayResponse;
  band.SetDaziRivalDuviData(rival.RivalDuviName(), rival.RivalDuviScore(), rival.RivalDuviStars());
  band.SetRivalDuviLogo(rival.RivalDuviLogoName());
}
