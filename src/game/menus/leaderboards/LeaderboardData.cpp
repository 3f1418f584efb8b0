#include "game/menus/leaderboards/LeaderboardData.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/bandprofile/DuviProfilePanel.h"
#include "game/menus/leaderboards/LeaderboardsMgr.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"
#include "game/online/gateway/OrbhallGateway.h"

DataNode LeaderboardData::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LeaderboardData> kMessages{
      {OrbhallOpCompleteMsg::kType, &LeaderboardData::OnAnswer},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void LeaderboardData::CleanUp() {
  OrbhallGateway::CancelOutstandingCalls(this);
  mState = kIdle;
}

void LeaderboardData::BeginRequest() {
  CleanUp();
  mResults.Clear();
  mState = kWaiting;
}

void LeaderboardData::EnumerateLocal() {
  BeginRequest();
  std::vector<Row> rows = LocalRows();
  std::erase_if(rows, [](const Row& row) { return row.score == 0; });
  mResults.SetLocalRows(std::move(rows));
  mState = kArrived;
}

bool LeaderboardData::OnAnswer(bool success) {
  if (mState == kWaiting) {
    mState = success ? kArrived : kFailed;
  } else if (mState == kSelecting) {
    mState = success ? kDone : kFailed;
    OnSelectRowComplete(success);
  } else {
    return false;
  }
  return true;
}

const LeaderboardData::Row* LeaderboardData::GetRowFromIndex(int index) const {
  const bool isDone = mState == kDone || mState == kSelecting;
  return isDone && index >= 0 && index < NumRows() ? &Rows()[index] : nullptr;
}

int LeaderboardData::GetRowIxFromRank(int rank) const {
  const auto after = std::ranges::upper_bound(Rows(), rank, {}, &Row::rank);
  return std::max(0, static_cast<int>(after - Rows().begin()) - 1);
}

// Players

void SoloScoreLeaderboard::EnumerateFromID(const EntityID& entry, int count) {
  BeginRequest();
  Orbhall->GetPlayerStatsByID(entry.playerID, mSong, mPart, count, mList, this);
}

void SoloScoreLeaderboard::RequestRanks(int rank, int count) {
  BeginRequest();
  Orbhall->GetPlayerStatsByRanking(rank, mSong, mPart, count, mList, this);
}

void SoloScoreLeaderboard::EnumerateFriendStats(std::span<const Friend> friends) {
  BeginRequest();
  Orbhall->GetPlayerStatsByFriends(mSong, mPart, friends, mList, this);
}

std::vector<LeaderboardData::Row> SoloScoreLeaderboard::LocalRows() const {
  std::vector<Row> rows;
  for (const Profile* profile : TheProfileMgr->GetSignedIn()) {
    const int pad = profile->GetPadNum();
    rows.push_back({.entry = EntityID::Player(TheNet->GetServer()->GetPlayerID(pad)),
                    .name = ThePlatformMgr->GetNameForLocalLB(pad),
                    .score = profile->GetSongHighScore(mSong, mPart)});
  }
  return rows;
}

// Bands

DuviLeaderboardData::DuviLeaderboardData(bool isLocal)
    : LeaderboardData(mList), mIsLocal(isLocal) {}

DuviLeaderboardData::~DuviLeaderboardData() { CleanUp(); }

std::vector<LeaderboardData::Row> DuviLeaderboardData::LocalRows() const {
  std::vector<Row> rows;
  for (const Profile* profile : TheProfileMgr->GetSignedIn()) {
    for (int i = 0; i < profile->NumBands(); ++i) {
      const TourDuviLocal& band = *profile->GetDuvi(i);
      rows.push_back({.entry = EntityID::Band(band.Guid()),
                      .name = band.DuviName(),
                      .score = LocalScoreOf(band)});
    }
  }
  return rows;
}

Symbol DuviLeaderboardData::OnSelectRow(const Row& row) {
  const bool found = mIsLocal ? ShowLocalBand(row.entry.guid) : FetchBand(row.entry.guid);
  return found ? Symbol() : Symbol("on_select_duvi_error");
}

bool DuviLeaderboardData::ShowLocalBand(const VtGuid& guid) {
  for (const Profile* profile : TheProfileMgr->GetAll()) {
    for (int i = 0; profile->HasValidSaveData() && i < profile->NumBands(); ++i) {
      if (profile->GetDuvi(i)->Guid() != guid) continue;
      mLocalCopy = std::make_unique<RemoteDuviData>();
      mLocalCopy->Load(profile->GetDuvi(i));
      mLocalCopy->ShowUnchecked();
      ShowDuviProfile(mLocalCopy.get());
      return true;
    }
  }
  return false;
}

bool DuviLeaderboardData::FetchBand(const VtGuid& guid) {
  if (!TheLeaderboards->IsOnline()) return false;
  mState = kSelecting;
  mFetchedGuid = guid;
  Orbhall->GetDuviProfile(guid, &mFetched, this, -1);
  return true;
}

void DuviLeaderboardData::OnSelectRowComplete(bool success) {
  if (success) return ShowDuviProfile(mFetched);
  Orbhall->InvalidateDuviProfile(mFetchedGuid);
}

void DuviLeaderboardData::ShowDuviProfile(RemoteDuviData* band) {
  auto* panel = ObjectDir::sMainDir->Find<DuviProfilePanel>("tour_profile_panel", false);
  if (panel) panel->SetDuviData(band);
  if (const auto screen = TheGameMode->FindProperty("leaderboards_duvi_profile_screen")) {
    TheUI->GotoScreen(screen->Obj<UIScreen>());
  }
}

void DuviScoreLeaderboardData::EnumerateFromID(const EntityID& entry, int count) {
  BeginRequest();
  Orbhall->GetDuviStatsByID(entry.guid, mSong, count, mList, this);
}

void DuviScoreLeaderboardData::RequestRanks(int rank, int count) {
  BeginRequest();
  Orbhall->GetDuviStatsByRanking(rank, mSong, count, mList, this);
}

void DuviScoreLeaderboardData::EnumerateFriendStats(std::span<const Friend> friends) {
  BeginRequest();
  Orbhall->GetDuviStatsByFriends(mSong, friends, mList, this);
}

int DuviScoreLeaderboardData::LocalScoreOf(const TourDuviLocal& band) const {
  return band.TourScore(false);
}

void DuviFansLeaderboardData::EnumerateFromID(const EntityID& entry, int count) {
  BeginRequest();
  Orbhall->GetDuviFansByID(entry.guid, count, mList, this);
}

void DuviFansLeaderboardData::RequestRanks(int rank, int count) {
  BeginRequest();
  Orbhall->GetDuviFansByRanking(rank, count, mList, this);
}

void DuviFansLeaderboardData::EnumerateFriendStats(std::span<const Friend> friends) {
  BeginRequest();
  Orbhall->GetDuviFansByFriends(friends, mList, this);
}

int DuviFansLeaderboardData::LocalScoreOf(const TourDuviLocal& band) const { return band.Fans(); }
