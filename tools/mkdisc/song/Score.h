#pragma once

// A song as its source gives it, with its patterns laid end to end. The chart and the sound are
// both made from this, so they cannot disagree. docs/songs.md describes the source.

#include <array>
#include <vector>

#include "engine/system/data/DataArray.h"

namespace mkdisc {

inline constexpr int kBeatTicks = 480;
inline constexpr int kBarTicks = 4 * kBeatTicks;

/// In the order of the song's audio channels. Nobody plays the keys.
enum Part : int { kDrum, kBass, kGuitar, kVocals, kKeys, kNumParts };
inline constexpr const char* kPartNames[kNumParts] = {"drum", "bass", "guitar", "vocals", "keys"};

struct TickSpan {
  int start = 0;
  int end = 0;

  bool Contains(int tick) const { return tick >= start && tick < end; }
};

struct Note {
  static constexpr int kNoLane = -1;

  int tick = 0;
  int length = 0;
  std::vector<int> keys;  ///< MIDI keys, lowest first; several make a chord.
  bool accent = false;
  int lane = kNoLane;  ///< A drum's pad, if it has one.
  String syllable;
};

/// One playing of one pattern.
struct Figure {
  TickSpan span;
  std::vector<Note> notes;
  bool tambourine = false;
};

struct PartScore {
  int program = 0;  ///< General MIDI, from 0.
  std::vector<Figure> figures;
  std::vector<TickSpan> energy;
  std::vector<TickSpan> solos;
  std::vector<TickSpan> fills;
};

struct Section {
  /// The players of a duel change this often. In a longer turn, whoever began would reach the
  /// greatest lead, and lose what they played beyond it.
  static constexpr int kTurnTicks = 2 * kBarTicks;

  /// Which player of a duel plays there: 1, 2, or 0 for both.
  int TurnAt(int tick) const {
    const bool isOthers = (tick - span.start) / kTurnTicks % 2 == 1;
    return turn != 0 && isOthers ? 3 - turn : turn;
  }

  Symbol name;
  TickSpan span;
  float beatsPerMinute = 120;
  int turn = 0;  ///< Which player of a duel begins it, or 0 if both play throughout.
  bool coda = false;
  std::vector<String> texts;  ///< For the chart's events, at the start of the section.
};

struct Score {
  std::array<PartScore, kNumParts> parts;
  std::vector<Section> sections;

  int EndTick() const { return sections.empty() ? 0 : sections.back().span.end; }
  /// The tick lies within the song.
  const Section& SectionAt(int tick) const;
  double Seconds(int tick) const;
};

/// Mistakes are script errors, at their line of the source.
Score ReadScore(const DataArray* source);

}  // namespace mkdisc
