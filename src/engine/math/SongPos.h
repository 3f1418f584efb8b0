#pragma once

/// Charts count time in ticks; this many make a quarter note.
inline constexpr int kTicksPerBeat = 480;

/// A moment of a song in musical terms.
struct SongPos {
  float totalTick = 0;  ///< from the start of the song
  float totalBeat = 0;  ///< by the beat map
  int measure = 0;      ///< from 0
  int beat = 0;         ///< quarter notes into the measure
  int tick = 0;         ///< ticks into that quarter note

  bool operator==(const SongPos&) const = default;
};
