#include "game/menus/battles/DaziChallengeLoader.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/system/Locale.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataConvert.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

constexpr char kOpenBattlesFilter[] = "B";

// The kinds of battle.
constexpr char kInWorld = 'W';
constexpr char kAsChallenge = 'S';
constexpr char kAsBoth = 'B';

bool CanAskService() {
  return TheTour->GetDuvi() && Orbhall && Orbhall->IsConnected() &&
         TheDuviUserMgr->GetNumParticipants() > 0;
}

void Identify(TourEvent& event, const DaziOpenBattleRow& battle) {
  event.SetBattleId(battle.battleID);
  event.SetEventName(Symbol(battle.eventName));
  event.SetDisplayName(battle.displayName);
}

std::unique_ptr<TourChallengeEvent> NewChallenge(const DaziOpenBattleRow& battle, Symbol venue) {
  auto event = std::make_unique<TourChallengeEvent>(*TheSongMgr, Symbol(battle.eventName));
  Identify(*event, battle);
  event->SetCoverArt(battle.coverArt);
  event->SetVenueVariants({venue});
  event->SetDiffTier(TheTour->GetChallenge().NumChallengeTiers());
  event->SetShowListName(true);
  return event;
}

}  // namespace

DaziChallengeLoader* TheDaziChallengeLoader = nullptr;

void DaziChallengeLoader::Init() {
  TheDaziChallengeLoader = new DaziChallengeLoader;
  TheDaziChallengeLoader->SetName("dazi_challenge_loader", ObjectDir::sMainDir);
}

void DaziChallengeLoader::Terminate() { delete std::exchange(TheDaziChallengeLoader, nullptr); }

DaziChallengeLoader::~DaziChallengeLoader() { OrbhallGateway::CancelOutstandingCalls(this); }

DataNode DaziChallengeLoader::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DaziChallengeLoader> kMessages{
      {"check_load", &DaziChallengeLoader::CheckLoad},
      {"is_up_to_date", &DaziChallengeLoader::IsUpToDate},
      {"is_waiting_to_retry", &DaziChallengeLoader::IsWaitingToRetry},
      {OrbhallOpCompleteMsg::kType, &DaziChallengeLoader::OnOpComplete},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

bool DaziChallengeLoader::IsUpToDate() const {
  return TheTour && !TheTour->DirtyBattles() && mState == State::kIdle && !mLoaded && !mFailedMs;
}

void DaziChallengeLoader::CheckLoad() {
  if (!TheTour || TheTour->GetMode() == Tour::kRemoteBandSought) return;
  if (TheSessionMgr->GetLeaderNum() == SessionMgr::kNoLeader) return;
  if (mFailedMs && SystemMs() - *mFailedMs > kChallengeLoaderRetryMs) {
    mFailedMs.reset();
    TheTour->SetDirtyBattles(true);
  }

  if (!TheTour->DirtyBattles()) {
    if (!std::exchange(mLoaded, false)) return;
    TheTour->CreateBattles(*this);
    mOpenBattles.Clear();
    mDetails.Clear();
  } else if (mState != State::kIdle) {
    mReloadRequested = true;
  } else if (CanAskService()) {
    StartLoading();
  }
}

void DaziChallengeLoader::StartLoading() {
  TheTour->SetDirtyBattles(false);
  mState = State::kAwaitingBattles;
  mLoaded = mReloadRequested = false;
  mFailedMs.reset();
  mRecords.clear();
  // Some may have been made since the login.
  Orbhall->UpdateFriends(0);
  Orbhall->GetOpenBattles(TheTour->GetDuvi()->Guid(), kOpenBattlesFilter, SystemLanguage().View(),
                          mOpenBattles, this);
}

bool DaziChallengeLoader::OnOpComplete(bool success) {
  if (!success || mReloadRequested || !TheTour) {
    Reset();
  } else if (mState == State::kAwaitingBattles) {
    for (const DaziOpenBattleRow& battle : mOpenBattles.GetRowList()) AddRecord(battle);
    FetchDetails(0);
  } else if (mState == State::kAwaitingDetails) {
    TakeDetails(mRecords[mCurrentRecord].worldEvent.get());
    TakeDetails(mRecords[mCurrentRecord].challengeEvent.get());
    FetchDetails(mCurrentRecord + 1);
  }
  return true;
}

void DaziChallengeLoader::AddRecord(const DaziOpenBattleRow& battle) {
  const std::string_view location = battle.location;
  const size_t parting = location.find('_');
  if (battle.battleID < 0 || parting == location.npos) return;
  const TourTown* town = TheTour->GetWorld().FindTown(Symbol(location.substr(0, parting)));
  const TourVenue* venue = town ? town->FindVenue(Symbol(location.substr(parting + 1))) : nullptr;
  if (!venue) return;

  OpenBattleRecord& record = mRecords.emplace_back();
  record.battleID = battle.battleID;
  const bool both = battle.kind.starts_with(kAsBoth);
  if (both || battle.kind.starts_with(kInWorld)) {
    record.worldEvent =
        std::make_unique<TourWorldEvent>(*TheSongMgr, town->name, venue->name, nullptr);
    Identify(*record.worldEvent, battle);
  }
  if (both || battle.kind.starts_with(kAsChallenge))
    record.challengeEvent = NewChallenge(battle, venue->name);
}

void DaziChallengeLoader::TakeDetails(TourEvent* event) const {
  if (!event) return;
  for (const DaziBattleSongInfo& song : mDetails.SetList())
    event->AddSong(Symbol(song.ShortName()));
  if (event->Songs().empty())
    event->AddSong(SystemConfig("tour")->Find<Symbol>("fallback_battle_song"));
  event->SetTime(mDetails.TimeLeftInSeconds(), mDetails.SecondsUntilStart(),
                 GetDateAndTime().ToCode());
}

void DaziChallengeLoader::FetchDetails(size_t record) {
  mCurrentRecord = record;
  mLoaded = record == mRecords.size();
  mState = mLoaded ? State::kIdle : State::kAwaitingDetails;
  if (mLoaded) return;
  mDetails.Clear();
  Orbhall->GetBattleById(mRecords[record].battleID, SystemLanguage().View(), &mDetails, this);
}

void DaziChallengeLoader::Reset() {
  mState = State::kIdle;
  mLoaded = false;
  mRecords.clear();
  if (!std::exchange(mReloadRequested, false)) mFailedMs = SystemMs();
}

void DaziChallengeLoader::ExtractChallengeEvents(TourChallenge& challenge,
                                                 std::list<Symbol>& names) {
  names.clear();
  for (OpenBattleRecord& record : mRecords) {
    if (!record.challengeEvent) continue;
    names.push_back(record.challengeEvent->EventName());
    challenge.AddChallenge(std::move(record.challengeEvent));
  }
}

void DaziChallengeLoader::ExtractWorldEvents(std::vector<std::unique_ptr<TourWorldEvent>>& events,
                                             std::list<Symbol>& names) {
  names.clear();
  for (OpenBattleRecord& record : mRecords) {
    if (!record.worldEvent) continue;
    names.push_back(record.worldEvent->EventName());
    events.push_back(std::move(record.worldEvent));
  }
}
