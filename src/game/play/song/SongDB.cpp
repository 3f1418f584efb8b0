#include "game/play/song/SongDB.h"

#include <algorithm>

#include "engine/beatmatch/chart/PlayerTrackConfig.h"
#include "engine/beatmatch/conductor/DataEventList.h"
#include "engine/math/MeasureMap.h"
#include "engine/math/SongTime.h"
#include "engine/obj/Message.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/setup/Scoring.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/play/scoring/MultiplayerAnalyzer.h"

SongDB* TheSongDB = nullptr;

namespace {

/// Phrases that start within a beat of each other are a unison.
constexpr int kUnisonToleranceTicks = 480;

/// Empty when the chart's text did not give that element.
std::string_view EventWord(const DataEvent& event, int index) {
  return index < event.message->Size() ? event.message->Node(index).LiteralText() : "";
}

int EventTick(const DataEvent& event) { return TruncateToInt(BeatToTick(event.start)); }

}  // namespace

SongDB::SongDB()
    : mPhrases(kUnisonToleranceTicks), mPoints(std::make_unique<MultiplayerAnalyzer>(&mData)) {
  TheSongDB = this;
  mData.AddSink(this);
  mData.SetSeparateParts(TheGameMode->Rules().separateParts);
}

SongDB::~SongDB() {
  if (TheSongDB == this) TheSongDB = nullptr;
}

void SongDB::PreLoad(PlayerTrackConfigList* configs) { mPoints->Configure(configs); }

void SongDB::AddTrack(int track, Symbol name, Symbol instrument, bool drumStyle) {
  mTracks.push_back({instrument});
  mPoints->AddTrack(track, name, instrument, drumStyle);
}

void SongDB::AddMultiGem(int track, const GameGem& gem) { mPoints->AddMultiGem(track, gem); }

void SongDB::AddPhrase(BeatmatchPhraseType type, int track, const Phrase& phrase) {
  if (type == kSoloPhrase) {
    mTracks[track].solos.push_back({phrase.tick, phrase.EndTick()});
  } else if (type == kCommonPhrase && WantsCommonPhrases(track)) {
    const Extent extent{phrase.tick, phrase.EndTick()};
    const bool sung = mTracks[track].instrument == "vocals";
    // At a low difficulty a part may rest there, and the others could then never complete a unison.
    const auto isInside = [&](const GameGem& gem) { return extent.Contains(gem.tick); };
    if (!sung && std::ranges::none_of(GetGems(track), isInside)) return;
    mPhrases.AddInfo(track, extent.start, extent.end, sung || TheGameConfig->IsMultiplayerVs());
  }
}

bool SongDB::WantsCommonPhrases(int track) const {
  const MetaPerformer* performer = MetaPerformer::Current();
  return ModeHas("allow_overdrive_phrases") && !(performer && performer->GetNoOverdrive()) &&
         TheGameConfig->GetConfigList().TrackUsed(track);
}

void SongDB::PostLoad(const DataEventList* events) {
  mPhrases.Analyze();
  if (events) ParseEvents(*events);
  for (int track = 0; track < GetNumTrackData(); ++track) {
    SetupSoloStates(track);
    SetupCommonPhrases(track);
    DisableCodaGems(track);
  }
  mPoints->PostLoad();
  mNormalization = mPoints->GetNormalizationFactor();
  if (events) SetupPracticeSections(*events);
}

void SongDB::ParseEvents(const DataEventList& events) {
  for (int i = 0; i < events.Size(); ++i) {
    const DataEvent event = events.Event(i);
    const std::string_view name = EventWord(event, Message::kNameIndex);
    if (name == "coda") mCodaStartTick = EventTick(event);
    if (name == "end") {
      mDurationMs = std::min(BeatToMs(event.start), TheGameConfig->GetSongLimitMs());
      return;
    }
  }
}

void SongDB::SetupSoloStates(int track) {
  TrackData& data = mTracks[track];
  if (data.solos.empty()) return;
  const std::span<const GameGem> gems = GetGems(track);
  data.soloStates.resize(gems.size());
  auto solo = data.solos.begin();
  bool open = false;
  for (size_t i = 0; i < gems.size() && solo != data.solos.end(); ++i) {
    uint8_t& state = data.soloStates[i];
    if (gems[i].tick >= solo->start) {
      state = std::exchange(open, true) ? kInPhrase : kInPhrase | kOpensPhrase;
    }
    if (i + 1 == gems.size() || gems[i + 1].tick >= solo->end) {
      state |= kClosesPhrase;
      open = false;
      ++solo;
    }
  }
}

void SongDB::SetupCommonPhrases(int track) {
  TrackData& data = mTracks[track];
  const std::span<const GameGem> gems = GetGems(track);
  if (gems.empty()) return;
  data.gemPhraseIDs.assign(gems.size(), -1);
  data.commonByID.assign(mPhrases.GetPhrases().size(), -1);
  size_t gem = 0;
  for (const RawPhrase& phrase : mPhrases.GetRawPhrases()) {
    if (phrase.track != track) continue;
    if (data.commonByID[phrase.id] < 0) data.commonByID[phrase.id] = std::ssize(data.commons);
    data.commons.push_back({phrase.startTick, phrase.endTick});
    for (; gem < gems.size() && gems[gem].tick < phrase.endTick; ++gem) {
      if (gems[gem].tick >= phrase.startTick) data.gemPhraseIDs[gem] = phrase.id;
    }
  }
}

void SongDB::DisableCodaGems(int track) {
  const std::span<const FillExtent> fills = GetFillInfo(track)->Fills();
  if (fills.empty() || !IsInCoda(fills.back().start)) return;
  for (GameGem& gem : GetGemList(track)->Gems()) {
    if (gem.tick >= fills.back().start && gem.tick <= fills.back().end) {
      gem.players = GameGem::kNoPlayers;
    }
  }
}

void SongDB::SetupPracticeSections(const DataEventList& events) {
  for (int i = 0; i < events.Size(); ++i) {
    const DataEvent event = events.Event(i);
    if (EventWord(event, Message::kNameIndex) != "section") continue;
    if (!mSections.empty()) mSections.back().endTick = EventTick(event);
    mSections.push_back({EventWord(event, Message::kFirstArg), EventTick(event), mCodaStartTick});
  }
}

float SongDB::GetBaseMaxPoints(int player) const { return mPoints->GetMaxPoints(player); }

float SongDB::GetBaseMaxStreakPoints(int player) const {
  return mPoints->GetMaxStreakPoints(player);
}

float SongDB::GetBaseBonusPoints(int player) const { return mPoints->GetBonusPoints(player); }

int SongDB::TotalBasePoints() const { return mPoints->TotalBasePoints(); }

float SongDB::CorrectBasePoints(int player, int maxPoints, int maxStreakPoints, int bonusPoints) {
  mPoints->CorrectBasePoints(player, maxPoints, maxStreakPoints, bonusPoints);
  return mNormalization = mPoints->GetNormalizationFactor();
}

float SongDB::GetScoreNormalizationFactor(int slot) const {
  if (mNormalization == 0) return 1;
  return 0.5f * (1 + (slot == 0 ? 1 / mNormalization : mNormalization));
}

bool SongDB::IsAlternateGem(int track, int tick, int slot) const {
  return mData.GetDrumMap(track)->LanesAt(tick) >> slot & 1;
}

bool SongDB::IsActive(float ms, int track, int player) const {
  if (player != 0 && player != 1) return false;
  const PhraseList* turns =
      mData.GetPhraseList(track, player == 0 ? kPlayer1Phrase : kPlayer2Phrase);
  return turns->Size() == 0 || turns->IsMsInPhrase(ms);
}

MBT SongDB::GetMBT(int tick) const {
  MBT place;
  mData.GetMeasureMap()->TickToMeasureBeatTick(tick, place.measure, place.beat, place.tick);
  return place;
}

int SongDB::GetBeatsPerMeasure(int tick) const {
  MBT place;
  int beats = 0;
  mData.GetMeasureMap()->TickToMeasureBeatTick(tick, place.measure, place.beat, place.tick, beats);
  return beats;
}

bool SongDB::GetPhraseExtents(BeatmatchPhraseType type, int track, int tick, int& start,
                              int& end) const {
  if (type == kNoPhrase) return false;
  const auto& extents = type == kCommonPhrase ? mTracks[track].commons : mTracks[track].solos;
  const auto found = std::partition_point(
      extents.begin(), extents.end(), [tick](const Extent& extent) { return extent.end <= tick; });
  if (found == extents.end()) return false;
  start = found->start;
  end = found->end;
  return found->Contains(tick);
}

bool SongDB::GetCommonPhraseExtent(int track, int phraseID, Extent& out) const {
  const TrackData& data = mTracks[track];
  if (phraseID < 0 || phraseID >= std::ssize(data.commonByID)) return false;
  if (data.commonByID[phraseID] < 0) return false;
  out = data.commons[data.commonByID[phraseID]];
  return true;
}

std::span<const uint8_t> SongDB::GetGemStates(int track, BeatmatchPhraseType type) const {
  if (type == kCommonPhrase) return {};
  return mTracks[track].soloStates;
}

bool SongDB::IsInPhrase(BeatmatchPhraseType type, int track, int gem) const {
  const std::span<const uint8_t> states = GetGemStates(track, type);
  return static_cast<size_t>(gem) < states.size() && states[gem] & kInPhrase;
}

int SongDB::GetCommonPhraseID(int track, int tick) const {
  for (const RawPhrase& phrase : mPhrases.GetRawPhrases()) {
    if (phrase.track == track && phrase.endTick > tick) {
      return phrase.startTick <= tick ? phrase.id : -1;
    }
  }
  return -1;
}

int GetStarsForScore(int score, int userNum) {
  const TrackType part = TheDuviUserMgr->GetDuviUser(userNum)->GetTrackType();
  return TheScoring->GetNumStars(score,
                                 {1 << part, static_cast<int>(TheSongDB->GetBaseMaxPoints(userNum)),
                                  static_cast<int>(TheSongDB->GetBaseBonusPoints(userNum))});
}
