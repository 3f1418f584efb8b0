#pragma once

// What the note numbers of a chart mean.

namespace chart_notes {

// On the track "BEAT"
inline constexpr int kDownbeat = 12;
inline constexpr int kBeat = 13;

// Each difficulty has an octave: its lanes, and then two markers.
inline constexpr int kFirstGem = 60;
inline constexpr int kOctave = 12;
inline constexpr int kForceNoStrum = 5;
inline constexpr int kForceStrum = 6;

inline constexpr int kTambourine = 96;
inline constexpr int kSolo = 103;
inline constexpr int kFirstDrumMapLane = 108;
inline constexpr int kNumDrumMapLanes = 5;
inline constexpr int kCommon = 116;
inline constexpr int kFirstFillLane = 120;

}  // namespace chart_notes
