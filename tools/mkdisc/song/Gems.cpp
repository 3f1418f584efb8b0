#include "mkdisc/song/Gems.h"

#include <algorithm>
#include <set>

namespace mkdisc {
namespace {

constexpr int kSixteenth = kBeatTicks / 4;
constexpr int kEighth = kBeatTicks / 2;
constexpr int kHalf = 2 * kBeatTicks;
constexpr int kShortestSustain = kBeatTicks + kEighth;
constexpr int kKickLane = 0;
constexpr int kSnareLane = 1;

struct LevelRules {
  int frets;
  bool chords;
  // The least ticks from one stroke to the next.
  int strumGap;
  int handGap;
  int kickGap;
};

constexpr LevelRules kRules[kNumLevels] = {
    {3, false, kHalf, kBeatTicks, kBarTicks},
    {4, false, kBeatTicks, kBeatTicks, kHalf},
    {5, true, kEighth, kEighth, kBeatTicks},
    {5, true, 1, 1, 1},
};

/// Keeps notes at least `gap` apart, and of two that are too close, the one on the stronger beat.
std::vector<Note> Thin(const std::vector<Note>& notes, int gap) {
  std::vector<Note> kept;
  for (const Note& note : notes) {
    const int nextPulse = (note.tick + gap - 1) / gap * gap;
    const bool givesWay = nextPulse != note.tick &&
                          std::any_of(notes.begin(), notes.end(),
                                      [&](const Note& other) { return other.tick == nextPulse; });
    const bool crowded =
        !kept.empty() && note.tick != kept.back().tick && note.tick - kept.back().tick < gap;
    if (!givesWay && !crowded) kept.push_back(note);
  }
  return kept;
}

/// Drops the off-beat before each strong beat where it only repeats a note.
void DropRepeats(std::vector<Note>& notes) {
  for (size_t i = notes.size(); i-- > 1;) {
    const bool weak = notes[i].tick % kHalf == kHalf - kEighth;
    if (weak && notes[i].keys == notes[i - 1].keys) notes.erase(notes.begin() + i);
  }
}

/// A lane for each note. With few pitches each has its own; a longer run walks up and down the
/// frets, and starts again from the far side when it runs out.
std::vector<int> Lanes(const std::vector<Note>& notes, int frets) {
  std::set<int> pitches;
  for (const Note& note : notes) pitches.insert(note.keys[0]);
  const int count = std::ssize(pitches);
  std::vector<int> lanes;
  for (size_t i = 0; i < notes.size(); ++i) {
    const int rank = std::distance(pitches.begin(), pitches.find(notes[i].keys[0]));
    if (count <= frets || i == 0) {
      lanes.push_back(count <= frets ? rank : rank * frets / count);
      continue;
    }
    const int interval = notes[i].keys[0] - notes[i - 1].keys[0];
    const int lane = lanes.back() + (interval > 0) - (interval < 0);
    lanes.push_back(lane < 0 ? frets - 2 : lane >= frets ? 1 : lane);
  }
  return lanes;
}

template <class Test>
std::vector<Note> NotesWhere(const Figure& figure, Test test) {
  std::vector<Note> notes;
  std::copy_if(figure.notes.begin(), figure.notes.end(), std::back_inserter(notes), test);
  return notes;
}

}  // namespace

std::vector<Gem> GuitarGems(const PartScore& part, Level level) {
  const LevelRules& rules = kRules[level];
  std::vector<Gem> gems;
  for (const Figure& figure : part.figures) {
    std::vector<Note> notes = Thin(figure.notes, rules.strumGap);
    if (level == kHard) DropRepeats(notes);
    const auto isChord = [&](const Note& note) { return rules.chords && note.keys.size() > 1; };
    // A chord takes its own fret and the next, so the last fret is kept free for it.
    const bool anyChord = std::any_of(notes.begin(), notes.end(), isChord);
    const std::vector<int> lanes = Lanes(notes, rules.frets - anyChord);
    for (size_t i = 0; i < notes.size(); ++i) {
      const Note& note = notes[i];
      const int length = note.length >= kShortestSustain ? note.length - kEighth : kSixteenth / 2;
      gems.push_back({note.tick, length, lanes[i]});
      if (isChord(note)) gems.push_back({note.tick, length, lanes[i] + 1});
    }
  }
  return gems;
}

std::vector<Gem> DrumGems(const PartScore& part, Level level) {
  const LevelRules& rules = kRules[level];
  std::vector<Gem> gems;
  for (const Figure& figure : part.figures) {
    std::vector<Note> strokes = Thin(
        NotesWhere(figure, [](const Note& note) { return note.lane == kKickLane; }), rules.kickGap);
    const std::vector<Note> hands =
        Thin(NotesWhere(figure, [](const Note& note) { return note.lane >= kSnareLane; }),
             rules.handGap);
    strokes.insert(strokes.end(), hands.begin(), hands.end());
    // At one tick the kick comes first, then the snare; an easy chart has only that first stroke.
    std::set<int> struck;
    for (const Note& note : strokes) {
      const bool first = struck.insert(note.tick).second;
      if (first || level != kEasy) gems.push_back({note.tick, kSixteenth / 2, note.lane});
    }
  }
  return gems;
}

}  // namespace mkdisc
