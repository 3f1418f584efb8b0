#include "engine/beatmatch/chart/PlayerTrackConfig.h"
#include "engine/beatmatch/chart/SongData.h"
#include "engine/beatmatch/chart/SongParser.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/os/file/File.h"
#include "engine/os/file/StreamChecksum.h"
#include "engine/os/stream/MemStream.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"

struct SongData::Loading {
  PlayerTrackConfigList* configs = nullptr;
  std::optional<MemStream> chart;
  std::optional<SongParser> parser;
};

SongData::SongData()
    : mTempoMap(std::make_shared<MultiTempoTempoMap>()),
      mMeasureMap(std::make_shared<MeasureMap>()) {}

SongData::~SongData() = default;

void SongData::SetSectionBounds(int startTick, int endTick) {
  mSectionStartTick = startTick;
  mSectionEndTick = endTick;
}

void SongData::Load(DataArray* song, int numDifficulties, PlayerTrackConfigList* configs,
                    std::span<MidiReceiver* const> receivers, bool sync, SongDataValidate validate,
                    Symbol suffix) {
  int hopoThreshold = SystemConfig("beatmatcher", "parser")->Find<int>("hopo_threshold");
  mLoading = std::make_unique<Loading>();
  mLoading->configs = configs;
  SongParser& parser =
      mLoading->parser.emplace(static_cast<InternalSongParserSink&>(*this), numDifficulties,
                               mSeparateParts, suffix, mTempoMap, mMeasureMap);
  for (MidiReceiver* receiver : receivers) parser.AddReceiver(receiver);
  parser.SetNumPlayers(configs->NumActivePlayers());
  parser.SetSectionBounds(mSectionStartTick, mSectionEndTick);
  {
    // The record may come from a song pack.
    const DataErrorTrap trap;
    song->FindData("midi_file", mChartPath);
    song->FindData("hopo_threshold", hopoThreshold, false);
    const DataArrayPtr tracks = song->Find<DataArrayPtr>("tracks");
    if (!trap.Failed() && !ReadChartFile(validate)) return SetFailed("the chart cannot be read");
    if (!trap.Failed()) parser.ReadMidiFile(*mLoading->chart, mChartPath, tracks);
    if (trap.Failed()) return SetFailed(trap.Error());
  }

  for (int i = 0; i < numDifficulties; ++i) {
    mLevels.push_back({GameGemDB(this, hopoThreshold), GameGemInfoDB(configs->NumConfigs())});
  }
  SetTheBeatMap(&mBeatMap);
  mVocals.SetSongName(SongName());
  while (sync && !Poll()) {
  }
}

bool SongData::ReadChartFile(SongDataValidate validate) {
  std::optional<std::vector<uint8_t>> bytes = FileReadAll(mChartPath);
  if (!bytes) return false;
  if (validate != kSongDataNoValidation) {
    StreamChecksum checksum;
    checksum.Begin(mChartPath, validate == kSongDataValidateByName);
    checksum.Update(*bytes);
    checksum.End();
    checksum.Validate();
  }
  mLoading->chart.emplace(std::move(*bytes));
  return true;
}

void SongData::SetFailed(std::string_view why) {
  Warn("Cannot load the song %s: %s", mChartPath, why);
  mFailed = true;
  mLoading.reset();
}

bool SongData::Poll() {
  if (!mLoading) return true;
  SongParser& parser = *mLoading->parser;
  parser.Poll();
  if (parser.IsReading()) return false;
  if (parser.Fail()) {
    SetFailed("the chart is damaged");
  } else {
    PlayerTrackConfigList& configs = *mLoading->configs;
    mLoading.reset();
    PostLoad(configs);
  }
  return true;
}

void SongData::PostLoad(PlayerTrackConfigList& configs) {
  if (!FitTracksToPlayers(configs)) return SetFailed("the chart lacks a player's part");
  for (SongParserSink* sink : mSinks) sink->SetNumTracks(NumTracks());
  for (Level& level : mLevels) {
    level.gems.Finalize();
    level.states.Finalize();
  }
  mTempoMap->Finalize();
  for (int track = 0; track < NumTracks(); ++track) AnnounceTrack(track);
  for (BeatMatcher* matcher : mMatchers) matcher->PostLoad();
  mVocals.NotesDone(*mTempoMap);
  ValidateVocalSPPhrases();
}

bool SongData::FitTracksToPlayers(PlayerTrackConfigList& configs) {
  std::vector<Symbol> instruments;
  for (const Track& track : mTracks) instruments.push_back(track.info.instrument);
  if (!configs.Process(instruments)) return false;
  while (NumTracks() < configs.NumTracks()) DuplicateTrack(configs.SourceTrack(NumTracks()));
  for (int track = 0; track < NumTracks(); ++track) {
    mTracks[track].difficulty =
        std::clamp(configs.TrackDifficulty(track), 0, NumDifficulties() - 1);
  }
  return true;
}

void SongData::DuplicateTrack(int source) {
  mTracks.emplace_back(mTracks[source]).info.lyrics = {};
  for (Level& level : mLevels) {
    level.gems.CopyTrack(source);
    level.states.CopyTrack(source);
    level.mixes.CopyTrack(source);
    level.phrases.CopyTrack(source);
  }
}

void SongData::AnnounceTrack(int track) {
  const TrackInfo& info = GetTrackInfo(track);
  for (BeatMatcher* matcher : mMatchers) {
    matcher->AddTrack(track, info.name, info.instrument, info.drumStyle);
  }
  for (SongParserSink* sink : mSinks) {
    sink->AddTrack(track, info.name, info.instrument, info.drumStyle);
  }
  for (const auto type : {kCommonPhrase, kSoloPhrase, kPlayer1Phrase, kPlayer2Phrase}) {
    for (const Phrase& phrase : GetPhraseList(track, type)->Phrases()) {
      for (SongParserSink* sink : mSinks) sink->AddPhrase(type, track, phrase);
    }
  }
  for (const GameGem& gem : GetGemList(track)->Gems()) {
    for (SongParserSink* sink : mSinks) sink->AddMultiGem(track, gem);
  }
}

// An energy phrase of the vocals should cover exactly one sung phrase.
void SongData::ValidateVocalSPPhrases() const {
  int track = 0;
  while (track < NumTracks() && GetTrackInfo(track).instrument != "vocals") ++track;
  if (track == NumTracks()) return;

  const std::vector<VocalNote>& notes = mVocals.GetNotes();
  for (const Phrase& energy : GetPhraseList(track, kCommonPhrase)->Phrases()) {
    const auto check = [&](bool holds, std::string_view otherwise) {
      if (!holds) WarnAt(energy.tick, MakeString("the vocal energy phrase %s", otherwise));
    };
    const int index = mVocals.NextNoteIndex(energy.ms);
    check(index != -1, "has no notes");
    if (index == -1) continue;
    check(energy.tick <= notes[index].tick, "starts inside a note");
    if (notes[index].phrase == -1) continue;
    const VocalPhrase& sung = mVocals.GetPhrases()[notes[index].phrase];
    check(index == sung.firstNote, "misses the first note of its phrase");
    check(energy.EndTick() >= notes[sung.endNote - 1].tick, "misses the last note of its phrase");
    check(sung.endNote == std::ssize(notes) || energy.EndTick() <= notes[sung.endNote].tick,
          "reaches into the next phrase");
  }
}

void SongData::WarnAt(int tick, std::string_view what) const {
  Warn("%s: %s at %s", SongName(), what, TickFormat(tick, *mMeasureMap));
}

void SongData::AddTrack(int track, Symbol name, Symbol instrument, bool drumStyle) {
  mTracks.push_back({.info = {name, instrument, drumStyle}});
  for (Level& level : mLevels) {
    level.gems.AddTrack(track);
    level.states.AddTrack(track);
    level.mixes.AddTrack();
    level.phrases.AddTrack();
  }
}

void SongData::AddMultiGem(int difficulty, const MultiGemInfo& info) {
  Level& level = mLevels[difficulty];
  if (!level.gems.AddMultiGem(info)) return WarnAt(info.tick, "a gem overlaps a later one");
  level.states.AddMultiGem(info);
}

void SongData::AddVocalNote(const VocalNote& note) { mVocals.AddNote(note); }

void SongData::OnTambourineGem(int tick) { mVocals.AddTambourineGem(tick); }

void SongData::StartVocalPlayerPhrase(int tick, int player) {
  mVocals.StartPlayerPhrase(tick, player);
}

void SongData::EndVocalPlayerPhrase(int tick, int player) { mVocals.EndPlayerPhrase(tick, player); }

void SongData::AddPhrase(BeatmatchPhraseType type, int difficulty, int track,
                         const Phrase& phrase) {
  for (int i = 0; i < NumDifficulties(); ++i) {
    if (difficulty == i || difficulty == kAllDifficulties) {
      mLevels[i].phrases.AddPhrase(type, track, phrase);
    }
  }
}

void SongData::AddDrumFill(int track, int lanes, int startTick, int endTick) {
  DrumFillInfo& fills = mTracks[track].fills;
  const bool added = fills.AddFill(startTick, endTick - startTick);
  if (!fills.AddLanes(startTick, lanes) || !added) WarnAt(startTick, "fills overlap");
}

void SongData::AddMix(int track, int tick, int difficulty, std::string_view name) {
  if (!mLevels[difficulty].mixes.AddMix(track, tick, name)) WarnAt(tick, "a mix is out of order");
}

void SongData::AddLyricEvent(int track, int tick, std::string_view text) {
  if (!mTracks[track].info.lyrics.AddInfo(tick, String(text))) {
    WarnAt(tick, "a lyric is out of order");
  }
}

void SongData::DrumMapLane(int track, int tick, int lane, bool on) {
  DrumMap& map = mTracks[track].drumMap;
  if (!(on ? map.LaneOn(tick, lane) : map.LaneOff(tick, lane))) {
    WarnAt(tick, "a lane of the drum map is switched twice");
  }
}

void SongData::AddBeat(int tick, int level) {
  if (!mBeatMap.AddBeat(tick, level)) WarnAt(tick, "a beat is out of order");
}
