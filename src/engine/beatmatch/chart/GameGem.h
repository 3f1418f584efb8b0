#pragma once

#include <bit>
#include <cstdint>

#include "engine/beatmatch/BeatMatchUtil.h"

class TempoMap;

enum StrumMode : int { kStrumForceOff, kStrumForceOn, kStrumDefault };

/// One finished note of a chart, as the parser hands it over.
struct MultiGemInfo {
  int track = 0;
  int slots = 0;  ///< Bit n is lane n.
  float ms = 0;
  float durationMs = 0;
  int tick = 0;
  int durationTicks = 0;
  bool ignoreDuration = false;
  int players = 0;
  StrumMode strumMode = kStrumDefault;
};

/// A note or chord that a player must hit.
struct GameGem {
  /// A `players` mask that matches nobody in a band.
  static constexpr uint8_t kNoPlayers = 0x80;

  GameGem() = default;
  explicit GameGem(const MultiGemInfo& info);

  int NumSlots() const { return GemNumSlots(slots); }
  bool HasSlot(int slot) const { return slots & SlotBit(slot); }
  /// -1 for a gem without lanes.
  int LowestSlot() const { return slots ? std::countr_zero(slots) : -1; }
  bool PlayableBy(int player) const { return GemPlayableBy(players, player); }
  float EndMs() const { return ms + durationMs; }

  void RecalculateTimes(const TempoMap* tempoMap);
  /// Takes the other's ticks, lanes and flags. The times in milliseconds are left to be
  /// recalculated.
  void CopyGem(const GameGem* source, int tickOffset);

  float ms = 0;
  int32_t tick = 0;
  uint16_t durationMs = 0;
  uint16_t durationTicks = 0;
  uint8_t slots = 0;            ///< Bit n is lane n.
  bool noStrum = false;         ///< May be played as a hammer-on or pull-off.
  bool ignoreDuration = false;  ///< A plain hit, without a sustain.
  uint8_t players = 0;          ///< Bit n is the player in band slot n; 0 is everybody.
};
