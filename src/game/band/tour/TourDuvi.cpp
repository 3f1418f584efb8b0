#include "game/band/tour/TourDuvi.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/system/SystemConfig.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/SongInPlay.h"
#include "game/band/tour/RemoteDuviData.h"
#include "game/band/tour/Tour.h"
#include "game/hud/meters/BattleUnits.h"

namespace {

TourEvent* FindTourEvent(Symbol name) {
  if (name.Null() || !TheTour) return nullptr;
  TourEvent* event = TheTour->GetChallenge().FindEvent(name);
  return event ? event : TheTour->GetWorld().FindEvent(name);
}

void SaveRules(BinStream& out, const TourEvent::Rules& rules) {
  out << rules.noOverdrive << rules.noCrowdMeter << rules.noBackFromBrink;
  out << static_cast<int32_t>(rules.winMetric) << static_cast<int32_t>(rules.minDifficulty);
  out << rules.requiredPart;
}

TourEvent::Rules LoadRules(BinStream& in) {
  TourEvent::Rules rules;
  in >> rules.noOverdrive >> rules.noCrowdMeter >> rules.noBackFromBrink;
  rules.winMetric = in.GetEnum(kWinMetricStars);
  rules.minDifficulty = in.GetEnum(kNumDifficulties);
  in >> rules.requiredPart;
  return rules;
}

}  // namespace

DataNode TourDuvi::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TourDuvi> kMessages{
      {"high_score", &TourDuvi::HighScore},
      {"has_item", &TourDuvi::HasItem},
      {"cur_event", &TourDuvi::CurEvent},
      {"set_event", &TourDuvi::SetEvent},
      {"event_result", &TourDuvi::mEventResult},
      {"event_stars", &TourDuvi::mEventStars},
      {"rival_name", [](TourDuvi& self) { return self.mRival.name; }},
      {"rival_score", &TourDuvi::GetDaziRivalDuviScore},
      {"rival_logo", &TourDuvi::GetDaziRivalDuviIconPath},
  };
  return kMessages.Dispatch<DuviData, QuickplayPerformer>(*this, msg, warn);
}

bool TourDuvi::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<TourDuvi> kProperties{
      {"is_finalized", &TourDuvi::mFinalized, &TourDuvi::MarkForSync},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void TourDuvi::SyncSave(BinStream& out, uint32_t mask) const {
  RemoteDuviData band;
  band.Load(this);
  if (const auto* own = dynamic_cast<const TourSavable*>(this)) band.CensorUnchecked(*own);
  band.Save(out);
  out << mFinalized << (mEvent ? mEvent->EventName() : Symbol());
  SaveRules(out, Rules());
  QuickplayPerformer::SyncSave(out, mask);
}

void TourDuvi::SyncLoad(BinStream& in, uint32_t mask) {
  RemoteDuviData band;
  band.Load(in);
  const bool finalized = in.Get<bool>();
  TourEvent* event = FindTourEvent(in.Get<Symbol>());
  const TourEvent::Rules rules = LoadRules(in);
  QuickplayPerformer::SyncLoad(in, mask);
  if (in.Fail()) return;
  TakeMirroredBand(band);
  mFinalized = finalized;
  if (event != mEvent) BeginEvent(event);
  if (event) event->EditRules() = rules;
}

void TourDuvi::MarkForSync() {
  if (!GetUniqueTag().empty() && HasSyncPermission()) SetSyncDirty(kSyncAll);
}

bool TourDuvi::HasItem(Symbol item) const {
  const DataArray* price = FindSystemConfig("tour", "items", item);
  return price && Fans() >= price->Int(1);
}

VtGuid TourDuvi::StandInGuid(TrackType part) const {
  return part >= 0 && part < kTrackNone ? mStandIns[part] : VtGuid();
}

TourCharLocal* TourDuvi::StandIn(TrackType part) const {
  const VtGuid character = StandInGuid(part);
  return character.IsNull() ? nullptr : TheProfileMgr->FindCharFromGuid(character);
}

void TourDuvi::SetEvent(TourEvent* event) {
  ResetSongs();
  BeginEvent(event);
  if (event) mSongs = event->Songs();
  MarkForSync();
}

void TourDuvi::BeginEvent(TourEvent* event) {
  mEvent = event;
  mCarried = {};
  mEventResult = mEventStars = 0;
  mRival = {};
}

void TourDuvi::SetDaziRivalDuviData(std::string_view name, int score, int stars) {
  mRival.name = name;
  mRival.score = score;
  mRival.stars = stars;
}

void TourDuvi::Clear() {
  QuickplayPerformer::Clear();
  BeginEvent(nullptr);
  mFinalized = false;
}

void TourDuvi::CompleteSong(int stars, int score, int, int, float, bool noSave) {
  QuickplayPerformer::CompleteSong(stars, score, 0, 0, 0, noSave);
  if (mEvent) AddToEventResult(stars, score);
}

void TourDuvi::AddToEventResult(int stars, int score) {
  if (IsFirstSong()) mEventResult = mEventStars = 0;
  mEventStars += stars;
  PersistentGameData played;
  if (TheSongInPlay) TheSongInPlay->SavePersistentGameData(played);
  switch (GetWinMetric()) {
    case kWinMetricScore:
      mEventResult += score;
      break;
    case kWinMetricStreak:
      mEventResult = std::max(mEventResult, played.longestStreak);
      break;
    case kWinMetricStars:
      mEventResult = static_cast<int>(kBattleUnitsPerStar * played.totalStars);
      break;
  }
}

Symbol TourDuvi::RequiredPart() const {
  const Symbol part = Rules().requiredPart;
  return part.Null() ? RequiredSetPart() : part;
}

float TourDuvi::RivalScoreAfter(int numSongs) const {
  if (!IsInBattle() || NumSongs() == 0) return 0;
  return static_cast<float>(mRival.score) * static_cast<float>(numSongs) /
         static_cast<float>(NumSongs());
}

float TourDuvi::GetDaziTargetStartAccumScore() const {
  return GetWinMetric() == kWinMetricScore ? RivalScoreAfter(NumCompleted()) : 0;
}

float TourDuvi::GetDaziTargetEndAccumScore() const {
  return RivalScoreAfter(GetWinMetric() == kWinMetricScore ? NumCompleted() + 1 : NumSongs());
}

const char* TourDuvi::GetDaziRivalDuviName() const {
  return IsInBattle() ? mRival.name.c_str() : nullptr;
}
