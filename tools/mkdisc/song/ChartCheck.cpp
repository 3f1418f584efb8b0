#include "mkdisc/song/ChartCheck.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <map>

#include "engine/beatmatch/chart/SongParser.h"
#include "engine/beatmatch/chart/VocalNoteList.h"
#include "engine/math/MeasureMap.h"
#include "engine/math/Scalar.h"
#include "engine/math/TempoMap.h"
#include "engine/os/stream/BufStream.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataFile.h"
#include "engine/system/data/DataMacro.h"
#include "mkdisc/Converter.h"
#include "mkdisc/ScriptLock.h"
#include "mkdisc/song/Gems.h"

namespace mkdisc {
namespace {

constexpr const char* kLevelNames[kNumLevels] = {"easy", "medium", "hard", "expert"};
constexpr std::pair<const char*, const char*> kPartTracks[] = {
    {"drum", "PART DRUMS"},
    {"bass", "PART BASS"},
    {"guitar", "PART GUITAR"},
    {"vocals", "PART VOCALS"},
};
/// The game rounds a free ending up to these.
constexpr int kSixtyFourth = kBeatTicks / 16;

struct PartNotes {
  static constexpr int kNone = -1;

  bool IsEmpty() const { return std::ranges::count(lastGems, kNone) == kNumLevels; }

  std::array<int, kNumLevels> lastGems{kNone, kNone, kNone, kNone};  ///< Ticks.
  int lastNote = kNone;  ///< A gem, or the end of a sung note.
  TickSpan lastFill;
};

/// Catches what the game would warn of. One slip may be in every bar, so each kind is kept once.
class ChartWarnings {
 public:
  explicit ChartWarnings(const String& chart)
      : mPrefix(chart + ": "),
        mFormer(SetWarningHandler([this](std::string_view text) { Add(text); })) {}
  ~ChartWarnings() { SetWarningHandler(std::move(mFormer)); }

  String First() const { return mKinds.empty() ? String() : mKinds[0].first; }
  void RemarkOn(Job& job) const {
    for (const Kind& kind : mKinds) {
      job.Remark(kind.count == 1 ? kind.first
                                 : MakeString("%s, and %d more such", kind.first, kind.count - 1));
    }
  }

 private:
  struct Kind {
    String words;  ///< Without the place.
    String first;
    int count = 0;
  };

  void Add(std::string_view text) {
    if (text.starts_with(mPrefix)) text.remove_prefix(mPrefix.size());
    String words(text);
    std::erase_if(words, [](char c) { return (c >= '0' && c <= '9') || c == ':'; });
    const auto known = std::ranges::find(mKinds, words, &Kind::words);
    Kind& kind = known != mKinds.end() ? *known : mKinds.emplace_back(words, String(text));
    ++kind.count;
  }

  String mPrefix;
  std::vector<Kind> mKinds;
  WarningHandler mFormer;
};

/// Gathers what the game needs of a chart, as the game's parser finds it.
class ChartSurvey : public InternalSongParserSink, public MidiReceiver {
 public:
  /// False for a file that the game cannot read.
  bool Read(std::span<const uint8_t> chart, const String& name) {
    const DataArrayPtr tracks = DataArray::New();
    for (const auto& [part, track] : kPartTracks) tracks->Append(DataArray::Of({Symbol(part)}));
    BufStream stream(chart);
    SongParser parser(*this, kNumLevels, /*separateParts=*/false, {}, mTempoMap, mMeasureMap);
    parser.AddReceiver(this);
    parser.ReadMidiFile(stream, name, tracks);
    while (parser.IsReading()) parser.Poll();
    if (parser.Fail()) return false;
    mVocals.SetSongName(name);
    mIsSung = !mVocals.GetNotes().empty() || !mVocals.GetTambourineGems().empty();
    mVocals.NotesDone(*mTempoMap);
    return true;
  }

  const PartNotes& Part(Symbol part) { return mParts[part]; }
  bool IsSung() const { return mIsSung; }
  /// Singers earn by the phrase.
  bool HasSungPhrases() const {
    return std::ranges::any_of(mVocals.GetPhrases(), [](const VocalPhrase& phrase) {
      return phrase.HasNotes() || phrase.tambourine;
    });
  }
  const String& FirstTrack() const { return mFirstTrack; }
  bool HasEnd() const { return mEndTick.has_value(); }
  float EndMs() const { return MsAt(mEndTick.value_or(0)); }
  /// Whether there is time to finish the part.
  bool LetsFinish(const PartNotes& part) const {
    constexpr float kLatestHitMs = 100;
    return MsAt(part.lastNote) + kLatestHitMs <= EndMs();
  }
  float MsAt(int tick) const { return mTempoMap->TickToTime(tick); }
  /// Whether the part's last fill is the free ending.
  bool EndsFreely(const PartNotes& part) const {
    return mCodaTick && part.lastFill.end > 0 && part.lastFill.start >= *mCodaTick;
  }

  void OnText(int tick, std::string_view text, uint8_t type) override {
    if (type == kMidiTrackName) {
      if (mFirstTrack.empty()) mFirstTrack = text;
      mIsEventTrack = text == "EVENTS";
      mIsPart = text.starts_with("PART");
      mTrackName = text;
    }
    if (!mIsEventTrack) return;
    if (text.starts_with("[end]") && !mEndTick) mEndTick = tick;
    if (text.starts_with("[coda]")) mCodaTick = tick;
  }

  void OnNewTrack(uint8_t) override { mSounding.reset(); }
  void OnMidiMessage(int tick, uint8_t status, uint8_t note, uint8_t) override {
    const bool on = MidiCommandOf(status) == kMidiNoteOn;
    if (!mIsPart || (!on && MidiCommandOf(status) != kMidiNoteOff)) return;
    if (on && mSounding[note]) Error("a held note is lost under the same one", tick);
    mSounding[note] = on;
  }
  void OnEndOfTrack() override {
    if (mIsPart && mSounding.any()) Error(mTrackName + " has a note without an end", -1);
  }

  void AddTrack(int, Symbol, Symbol part, bool) override { mPart = &mParts[part]; }
  void AddMultiGem(int level, const MultiGemInfo& gem) override {
    int& last = mPart->lastGems[level];
    if (gem.tick < last) return Error("a held gem is lost behind a later one", gem.tick);
    last = gem.tick;
    AddNoteAt(gem.tick);
  }
  void AddDrumFill(int, int, int startTick, int endTick) override {
    mPart->lastFill = {startTick, endTick};
  }
  void AddVocalNote(const VocalNote& note) override {
    mVocals.AddNote(note);
    AddNoteAt(note.EndTick());  // A phrase counts only once it is over.
  }
  void OnTambourineGem(int tick) override { mVocals.AddTambourineGem(tick); }
  void StartVocalPlayerPhrase(int tick, int player) override {
    mVocals.StartPlayerPhrase(tick, player);
  }
  void EndVocalPlayerPhrase(int tick, int player) override {
    mVocals.EndPlayerPhrase(tick, player);
  }
  void AddPhrase(BeatmatchPhraseType, int, int, const Phrase&) override {}
  void AddMix(int, int, int, std::string_view) override {}
  void AddLyricEvent(int, int, std::string_view) override {}
  void DrumMapLane(int, int, int, bool) override {}
  void AddBeat(int, int) override {}

 private:
  void AddNoteAt(int tick) { mPart->lastNote = std::max(mPart->lastNote, tick); }

  std::shared_ptr<TempoMap> mTempoMap = std::make_shared<MultiTempoTempoMap>();
  std::shared_ptr<MeasureMap> mMeasureMap = std::make_shared<MeasureMap>();
  std::map<Symbol, PartNotes> mParts;
  PartNotes* mPart = nullptr;  ///< Of the track being read.
  VocalNoteList mVocals;
  bool mIsSung = false;
  String mFirstTrack;
  String mTrackName;
  bool mIsPart = false;
  std::bitset<UINT8_MAX + 1> mSounding;  ///< The notes that are on.
  bool mIsEventTrack = false;
  std::optional<int> mEndTick;
  std::optional<int> mCodaTick;
};

/// The names of the difficulties that have no gems, after that of the part.
DataArrayPtr MissingLevels(const char* name, const PartNotes& part) {
  const DataArrayPtr missing = DataArray::Of({Symbol(name)});
  for (int level = 0; level < kNumLevels; ++level) {
    if (part.lastGems[level] == PartNotes::kNone) missing->Append(Symbol(kLevelNames[level]));
  }
  return missing;
}

/// A gem that the lanes reach is nobody's, and without a last gem nobody can finish the ending.
bool LeavesALastGem(const PartNotes& part) {
  return std::ranges::all_of(part.lastGems, [&](int tick) {
    return tick == PartNotes::kNone || tick > RoundUp(part.lastFill.end, kSixtyFourth);
  });
}

/// What keeps the game from letting anyone play the part; empty when nothing does.
String FaultOf(ChartSurvey& survey, const char* name, const char* track) {
  const bool isVocals = name == std::string_view("vocals");
  const PartNotes& part = survey.Part(name);
  if (isVocals ? !survey.IsSung() : part.IsEmpty()) {
    return survey.FirstTrack() == track
               ? MakeString("%s is the first track, which is for the tempo alone", track)
               : MakeString("The rank names %s, but the chart has no notes on a track %s", name,
                            track);
  }
  if (isVocals && !survey.HasSungPhrases()) {
    return MakeString("%s has no phrases: put a note 105 under each line that is sung", track);
  }
  if (!isVocals && survey.EndsFreely(part) && !LeavesALastGem(part)) {
    return MakeString("On %s, the free ending reaches the last gem", track);
  }
  if (!survey.LetsFinish(part)) return MakeString("The text [end] cuts %s short", track);
  return {};
}

}  // namespace

void LoadChartRules() {
  constexpr char kSection[] = "beatmatcher";
  if (FindSystemConfig(kSection)) return;
  const DataMacroScope macros;
  const DataArrayPtr rules = DataReadFile(DUVI_DATA_DIR "/config/beatmatcher.dta");
  if (!rules) return;
  rules->Insert(0, Symbol(kSection));
  SystemConfig()->Append(rules);
}

std::optional<ChartSummary> CheckChart(Job& job, std::span<const uint8_t> chart,
                                       DataArray& record) {
  const auto fail = [&job](std::string_view why) {
    job.Fail(why);
    return std::nullopt;
  };
  // The parser sets the tempo of the whole program.
  const auto lock = LockScripts();
  ChartSurvey survey;
  const ChartWarnings warnings(job.Source());
  if (!survey.Read(chart, job.Source())) {
    return fail("The chart is not a sound MIDI file: " + warnings.First());
  }
  if (!survey.HasEnd()) return fail("The chart lacks the text [end] on a track EVENTS");

  ChartSummary summary{.endMs = survey.EndMs()};
  const DataArray* ranks = record.FindArray("rank", false);
  const DataArrayPtr lacks = DataArray::Of({Symbol("lacks")});
  for (const auto& [name, track] : kPartTracks) {
    if (!ranks || ranks->FindOr(name, 0.0f) == 0) continue;
    if (const String fault = FaultOf(survey, name, track); !fault.empty()) return fail(fault);
    summary.parts.emplace_back(name);
    summary.lastNoteMs = std::max(summary.lastNoteMs, survey.MsAt(survey.Part(name).lastNote));
    if (name == std::string_view("vocals")) continue;
    const DataArrayPtr missing = MissingLevels(name, survey.Part(name));
    if (missing->Size() == 1) continue;
    lacks->Append(missing);
    for (const DataNode& level : missing->Nodes(1)) {
      job.Remark(MakeString("%s has no gems for %s", track, level.LiteralText()));
    }
  }
  warnings.RemarkOn(job);
  if (lacks->Size() > 1) record.Append(lacks);
  return summary;
}

}  // namespace mkdisc
