#pragma once

/// The time signatures of a song, which is in 4/4 until the first. The song data owns its map.
/// Measures count from 0, and a beat is a quarter note whatever the signature.

#include <string>
#include <vector>

#include "engine/math/SongPos.h"

class MeasureMap {
 public:
  /// A signature at the measure of the last one replaces it. An earlier one is refused, and so is
  /// one whose measure would be shorter than a tick or would not fit the range of ticks.
  bool AddTimeSignature(int measure, int numerator, int denominator);

  int MeasureBeatTickToTick(int measure, int beat, int tick) const;

  /// Before tick 0 the measure is negative; the beat and the tick within it never are.
  void TickToMeasureBeatTick(int tick, int& measure, int& beat, int& tickInBeat) const;

  /// `beatsPerMeasure` is the numerator of the signature in force.
  void TickToMeasureBeatTick(int tick, int& measure, int& beat, int& tickInBeat,
                             int& beatsPerMeasure) const;

 private:
  struct Signature {
    int measure = 0;
    int tick = 0;
    int numerator = 4;
    int ticksPerMeasure = 4 * kTicksPerBeat;
  };

  const Signature& SignatureInForce(int Signature::*position, int value) const;

  std::vector<Signature> mSignatures{Signature{}};
};

/// "measure:beat:tick" as a sequencer shows it, with measures and beats counted from 1.
std::string TickFormat(int tick, const MeasureMap& map);
