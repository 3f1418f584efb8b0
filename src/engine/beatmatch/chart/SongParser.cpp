#include "engine/beatmatch/chart/SongParser.h"

#include <algorithm>

#include "engine/beatmatch/chart/ChartNotes.h"
#include "engine/beatmatch/chart/MidiReader.h"
#include "engine/math/TempoMap.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"

namespace {

constexpr std::string_view kPartPrefix = "PART";
constexpr std::string_view kBeatTrack = "BEAT";
constexpr int kEventsPerPoll = 20;

std::string_view SkipSpace(std::string_view text) {
  return text.substr(std::min(text.find_first_not_of(" \t\n\v\f\r"), text.size()));
}

bool IsListed(const DataArray* config, Symbol list, Symbol instrument) {
  const DataArray* instruments = config->FindArray(list, false);
  if (!instruments) return false;
  // The names may stand after the key, or in an array there.
  const DataArray* nested =
      instruments->Size() == 2 ? instruments->Node(1).LiteralArray() : nullptr;
  return (nested ? nested : instruments)->Contains(instrument);
}

/// Collects the names of a file's tracks, each once.
class MidiTrackLister : public MidiReceiver {
 public:
  const std::vector<Symbol>& Names() const { return mNames; }

  void OnText(int, std::string_view text, uint8_t type) override {
    if (type != kMidiTrackName) return;
    const Symbol name = SkipSpace(text);
    if (std::ranges::find(mNames, name) == mNames.end()) mNames.push_back(name);
    SkipCurrentTrack();
  }

 private:
  std::vector<Symbol> mNames;
};

}  // namespace

SongParser::SongParser(InternalSongParserSink& sink, int numDifficulties, bool separateParts,
                       Symbol suffix, std::shared_ptr<TempoMap>& tempoMap,
                       std::shared_ptr<MeasureMap>& measureMap)
    : mSink(sink),
      mTempoMap(tempoMap),
      mMeasureMap(measureMap),
      mConfig(SystemConfig("beatmatcher", "parser")),
      mNumDifficulties(numDifficulties),
      mSeparateParts(separateParts),
      mSuffix(suffix),
      mNumSlots(mConfig->FindOr("num_slots", 5)),
      mFirstPlayerNote(chart_notes::kFirstGem + chart_notes::kOctave * (numDifficulties - 1) +
                       mConfig->FindOr("player_slot", 9)),
      mLowVocalPitch(mConfig->FindOr("low_vocal_pitch", 36)),
      mHighVocalPitch(mConfig->FindOr("high_vocal_pitch", 84)) {
  if (const DataArray* watcher = FindSystemConfig("beatmatcher", "watcher")) {
    watcher->FindData("ignore_durations", mIgnoreDurations, false);
  }
}

SongParser::~SongParser() = default;

void SongParser::ReadMidiFile(BinStream& stream, std::string_view filename,
                              const DataArray* songTracks) {
  mStream = &stream;
  mFilename = filename;
  MidiTrackLister lister;
  MidiReader reader(stream, lister, filename);
  reader.ReadAllTracks();
  mFailed = reader.Fail();
  if (mFailed) return;
  AnalyzeTrackList(lister.Names(), songTracks);
  StartPass();
}

void SongParser::Poll() {
  if (!mReader || !mReader->ReadSomeEvents(kEventsPerPoll)) return;
  if (!mReader->Fail() && !mHasMaps)
    Error("a chart has a track for the tempo and one for each part (format 1)", -1);
  mFailed = mReader->Fail() || !mHasMaps;
  mReader.reset();
  if (!mFailed && AdvancePass()) StartPass();
}

// A part's name is "PART WORD", or "PART WORD suffix" for a variant.
std::optional<SongParser::PartInfo> SongParser::ParsePartName(Symbol name) const {
  std::string_view rest = name.View();
  if (!rest.starts_with(kPartPrefix)) return std::nullopt;
  rest.remove_prefix(std::min(kPartPrefix.size() + 1, rest.size()));
  const std::string_view word = rest.substr(0, rest.find(' '));
  rest.remove_prefix(std::min(word.size() + 1, rest.size()));

  const DataArray* mapping = mConfig->FindArray("track_mapping")->FindArray(Symbol(word), false);
  if (!mapping) {
    Warn("%s: the track \"%s\" is for no known instrument", mFilename, name);
    return std::nullopt;
  }
  return PartInfo{name, mapping->Sym(1), String(rest)};
}

void SongParser::AnalyzeTrackList(const std::vector<Symbol>& names, const DataArray* songTracks) {
  std::vector<PartInfo> parts;
  for (const Symbol name : names) {
    std::optional<PartInfo> part = ParsePartName(name);
    if (part && songTracks->FindArray(part->instrument, false)) parts.push_back(*part);
  }
  for (const PartInfo& part : parts) {
    const bool hasVariant = std::ranges::any_of(parts, [&](const PartInfo& other) {
      return other.instrument == part.instrument && SuffixMatches(other);
    });
    if (part.suffix.empty() ? !hasVariant : SuffixMatches(part)) mParts.push_back(part);
  }

  auto place = mParts.begin();
  for (const DataNode& entry : songTracks->Nodes()) {
    const Symbol instrument = entry.Array(songTracks)->Sym(0);
    const auto part = std::ranges::find(place, mParts.end(), instrument, &PartInfo::instrument);
    if (part != mParts.end()) std::iter_swap(place++, part);
  }
}

bool SongParser::SuffixMatches(const PartInfo& part) const {
  return !mSuffix.Null() && part.suffix.starts_with(mSuffix.View());
}

void SongParser::StartPass() {
  mPartFound = false;
  mMidiTracksBegun = 0;
  mStream->Seek(0);
  mReader = std::make_unique<MidiReader>(*mStream, static_cast<MidiReceiver&>(*this), mFilename);
}

bool SongParser::AdvancePass() {
  if (mPass == Pass::kParts) ++mPartIndex;
  mPass = mPass == Pass::kBeat ? Pass::kOtherTracks : Pass::kParts;
  return mPass != Pass::kParts || mPartIndex < std::ssize(mParts);
}

bool SongParser::ShouldReadTrack(std::string_view name) const {
  switch (mPass) {
    case Pass::kBeat:
      return name == kBeatTrack;
    case Pass::kOtherTracks:
      return name != kBeatTrack && !name.starts_with(kPartPrefix);
    case Pass::kParts:
      return !mPartFound && name == mParts[mPartIndex].name.View();
  }
  return false;
}

bool SongParser::OnTrackName(std::string_view name) {
  mState.kind = TrackKind::kNone;
  if (const bool isTempoTrack = mMidiTracksBegun == 1; !isTempoTrack) {
    if (!ShouldReadTrack(name)) return false;
    if (mPass == Pass::kBeat) mState.kind = TrackKind::kBeat;
    if (mPass == Pass::kParts) StartPart(mParts[mPartIndex]);
  }
  for (MidiReceiver* receiver : mReceivers) receiver->OnNewTrack(static_cast<uint8_t>(mTrack));
  return true;
}

void SongParser::StartPart(const PartInfo& part) {
  const bool sung = IsListed(mConfig, "vocal_style_instruments", part.instrument);
  mPartFound = true;
  mState = {};
  mState.kind = sung ? TrackKind::kVocals : TrackKind::kGems;
  mState.drumStyle = Contains(mFilename, "drum_trainer") ||
                     IsListed(mConfig, "drum_style_instruments", part.instrument);
  mState.difficulties.assign(mNumDifficulties, {std::vector<GemInProgress>(mNumSlots)});
  mSink.AddTrack(++mTrack, part.name, part.instrument, mState.drumStyle);
}

float SongParser::TimeAt(int tick) const { return mTempoMap->TickToTime(tick); }

void SongParser::OnNewTrack(uint8_t) {
  ++mMidiTracksBegun;
  mState.kind = TrackKind::kNone;
}

void SongParser::OnEndOfTrack() {
  for (MidiReceiver* receiver : mReceivers) receiver->OnEndOfTrack();
}

void SongParser::OnAllTracksRead() {
  for (MidiReceiver* receiver : mReceivers) receiver->OnAllTracksRead();
}

void SongParser::OnMidiMessage(int tick, uint8_t status, uint8_t data1, uint8_t data2) {
  const bool on = MidiCommandOf(status) == kMidiNoteOn;
  if (on || MidiCommandOf(status) == kMidiNoteOff) {
    if (mState.kind == TrackKind::kGems) OnGemTrackNote(tick, data1, on);
    if (mState.kind == TrackKind::kVocals) OnVocalTrackNote(tick, data1, on);
    if (mState.kind == TrackKind::kBeat && on) {
      if (data1 == chart_notes::kDownbeat) mSink.AddBeat(tick, 1);
      if (data1 == chart_notes::kBeat) mSink.AddBeat(tick, 0);
    }
  }
  for (MidiReceiver* receiver : mReceivers) receiver->OnMidiMessage(tick, status, data1, data2);
}

void SongParser::OnText(int tick, std::string_view text, uint8_t type) {
  text = SkipSpace(text);
  if (type == kMidiTrackName) {
    if (!OnTrackName(text)) return SkipCurrentTrack();
  } else if (mState.kind == TrackKind::kGems || mState.kind == TrackKind::kVocals) {
    OnPartText(tick, text);
  }
  for (MidiReceiver* receiver : mReceivers) receiver->OnText(tick, text, type);
}

void SongParser::OnAcceptMaps(std::shared_ptr<TempoMap> tempoMap,
                              std::shared_ptr<MeasureMap> measureMap) {
  mTempoMap = std::move(tempoMap);
  mMeasureMap = std::move(measureMap);
  mHasMaps = true;
  SetTheTempoMap(mTempoMap.get());
}

void SongParser::SetMidiReader(MidiReader* reader) {
  MidiReceiver::SetMidiReader(reader);
  for (MidiReceiver* receiver : mReceivers) receiver->SetMidiReader(reader);
}
