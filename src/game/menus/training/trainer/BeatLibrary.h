#pragma once

/// The drum trainer's patterns, as the texts of its chart mark them.

#include <span>
#include <vector>

#include "engine/system/Symbol.h"

class DataEventList;
struct GameGem;

struct BeatData {
  int Length() const { return endTick - startTick; }
  bool HasFill() const { return fillStart > 0; }
  /// The trainer's drum sample for a lane.
  int SlotToSample(int slot) const;

  Symbol name = "XXX";
  int startTick = -1;
  int endTick = -1;
  int fillStart = -1;  ///< Both from the pattern's start.
  int fillEnd = -1;
  float trackSpeed = 52;
  int numNotes = -1;      ///< A note on the end tick counts too.
  int numFillNotes = -1;  ///< With one more for the closing crash.
  bool disco = false;     ///< The hi-hat and the snare change pads.
  bool tom = false;       ///< The yellow and blue pads are toms.
};

/// Leaves out the patterns that have no length. `gems` is the track that holds their notes.
std::vector<BeatData> InitBeatData(const DataEventList& events, std::span<const GameGem> gems);
