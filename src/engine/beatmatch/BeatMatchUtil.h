#pragma once

// Small rules that the chart, the mixer and the matcher share.

#include <bit>
#include <string_view>

#include "engine/system/Symbol.h"

class DataArray;

/// How a chart track is matched, which follows from its instrument.
enum BeatmatchTrackType : int {
  kBeatmatchDrum,
  kBeatmatchGuitar,
  kBeatmatchVocals,
  kBeatmatchOther,
};

BeatmatchTrackType InstrumentToTrackType(Symbol instrument);

/// The bit of a lane or a player in a mask; none for -1.
constexpr int SlotBit(int slot) { return slot >= 0 && slot < 31 ? 1 << slot : 0; }

/// An empty mask admits everybody.
constexpr bool GemPlayableBy(int playerMask, int player) {
  return playerMask == 0 || (playerMask & SlotBit(player));
}

constexpr int GemNumSlots(int mask) { return std::popcount(static_cast<unsigned>(mask)); }

/// Takes the leading decimal digits off `text`. Gives 0 when there are none, and at most INT_MAX.
int ConsumeNumber(std::string_view& text);

/// Searches nested arrays too. False for null.
bool IsNumberAnywhereInArray(const DataArray* array, int number);

/// The level of a drum sample for a hit of this strength.
float VelocityBucketToDb(int bucket);
