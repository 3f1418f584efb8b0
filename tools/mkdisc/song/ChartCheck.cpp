#include "mkdisc/song/ChartCheck.h"

#include <algorithm>
#include <array>
#include <map>

#include "engine/beatmatch/chart/ChartNotes.h"
#include "engine/beatmatch/chart/MidiReader.h"
#include "engine/math/Scalar.h"
#include "engine/os/stream/BufStream.h"
#include "engine/system/data/DataArray.h"
#include "mkdisc/Converter.h"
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
constexpr int kNumLanes = 5;
/// The game rounds a free ending up to these.
constexpr int kSixtyFourth = kBeatTicks / 16;

struct PartNotes {
  static constexpr int kNone = -1;

  bool IsEmpty() const { return std::ranges::count(lastGems, kNone) == kNumLevels; }

  std::array<int, kNumLevels> lastGems{kNone, kNone, kNone, kNone};  ///< Ticks.
  TickSpan lastFill;
  bool isSung = false;
};

/// Gathers what the game needs of a chart.
class ChartSurvey : public MidiReceiver {
 public:
  const PartNotes& Part(const char* track) { return mParts[track]; }
  bool HasEnd() const { return mHasEnd; }
  /// Whether the part's last fill is the free ending.
  bool EndsFreely(const PartNotes& part) const {
    return mCodaTick && part.lastFill.end > 0 && part.lastFill.start >= *mCodaTick;
  }

  void OnText(int tick, std::string_view text, uint8_t type) override {
    if (type == kMidiTrackName) mTrack = text;
    if (mTrack != "EVENTS") return;
    if (text.starts_with("[end]")) mHasEnd = true;
    if (text.starts_with("[coda]")) mCodaTick = tick;
  }

  void OnMidiMessage(int tick, uint8_t status, uint8_t note, uint8_t) override {
    PartNotes& part = mParts[mTrack];
    const int fillLane = note - chart_notes::kFirstFillLane;
    if (fillLane >= 0 && fillLane < kNumLanes) {
      (MidiCommandOf(status) == kMidiNoteOn ? part.lastFill.start : part.lastFill.end) = tick;
    } else if (MidiCommandOf(status) == kMidiNoteOn) {
      AddNote(part, tick, note);
    }
  }

 private:
  static void AddNote(PartNotes& part, int tick, int note) {
    constexpr int kLowestPitch = 36;
    constexpr int kHighestPitch = 83;
    if ((note >= kLowestPitch && note <= kHighestPitch) || note == chart_notes::kTambourine) {
      part.isSung = true;
    }
    const int level = (note - chart_notes::kFirstGem) / chart_notes::kOctave;
    const int lane = (note - chart_notes::kFirstGem) % chart_notes::kOctave;
    if (note >= chart_notes::kFirstGem && level < kNumLevels && lane < kNumLanes) {
      part.lastGems[level] = tick;
    }
  }

  std::map<String, PartNotes> mParts;  ///< By track.
  String mTrack;
  bool mHasEnd = false;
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

}  // namespace

void CheckChart(Job& job, std::span<const uint8_t> chart, DataArray& record) {
  BufStream stream(chart);
  ChartSurvey survey;
  MidiReader reader(stream, survey, job.Source());
  reader.ReadAllTracks();
  if (reader.Fail()) return job.Fail("The chart is not a sound MIDI file");
  if (!survey.HasEnd()) return job.Fail("The chart lacks the text [end] on a track EVENTS");

  const DataArray* ranks = record.FindArray("rank", false);
  const DataArrayPtr lacks = DataArray::Of({Symbol("lacks")});
  for (const auto& [name, track] : kPartTracks) {
    if (!ranks || ranks->FindOr(name, 0.0f) == 0) continue;
    const PartNotes& part = survey.Part(track);
    const bool isVocals = name == std::string_view("vocals");
    if (isVocals ? !part.isSung : part.IsEmpty()) {
      return job.Fail(
          MakeString("The rank names %s, but the chart has no notes on a track %s", name, track));
    }
    if (isVocals) continue;
    if (survey.EndsFreely(part) && !LeavesALastGem(part)) {
      return job.Fail(MakeString("On %s, the free ending reaches the last gem", track));
    }
    const DataArrayPtr missing = MissingLevels(name, part);
    if (missing->Size() == 1) continue;
    lacks->Append(missing);
    for (const DataNode& level : missing->Nodes(1)) {
      job.Remark(MakeString("%s has no gems for %s", track, level.LiteralText()));
    }
  }
  if (lacks->Size() > 1) record.Append(lacks);
}

}  // namespace mkdisc
