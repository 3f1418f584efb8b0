#pragma once

/// The places in a band. In a head-to-head game the two sides are slots 0 and 1.
enum GameCoopSlot : int {
  kNoSlot = -1,
  kSlotGuitar,
  kSlotDrum,
  kSlotVocals,
  kSlotBass,
  kNumCoopSlots
};
