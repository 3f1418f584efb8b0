#pragma once

#include <cstdint>
#include <limits>

#include "engine/beatmatch/BeatMatchUtil.h"
#include "engine/system/String.h"

/// A sung or spoken syllable, or the glide that connects two of them.
struct VocalNote {
  float GetMs() const { return ms; }
  float GetEndMs() const { return ms + durationMs; }
  int EndTick() const { return tick + durationTicks; }
  const String& GetText() const { return text; }
  bool GetUnpitchedNote() const { return unpitched; }
  bool PlayableBy(int player) const { return players & SlotBit(player); }

  int phrase = -1;
  int startPitch = 0;  ///< MIDI note numbers, which differ only in a glide.
  int endPitch = 0;
  float ms = 0;
  int tick = 0;
  float durationMs = 0;
  uint16_t durationTicks = 0;
  String text;                   ///< Without its marker characters.
  bool phraseUnpitched = false;  ///< Marked "$", which makes its whole phrase spoken.
  bool unpitched = false;        ///< Spoken: marked "#" or "^", or in such a phrase.
  bool caretMarked = false;
  bool percentMarked = false;
  uint8_t players = 0;  ///< Its phrase's.
};

/// Notes that are judged together, a tambourine section, or a rest between those.
struct VocalPhrase {
  static constexpr int kOpen = -1;

  float EndMs() const { return ms + durationMs; }
  int EndTick() const { return tick + durationTicks; }
  bool HasNotes() const { return firstNote != endNote; }
  bool PlayableBy(int player) const { return players & SlotBit(player); }

  float ms = 0;
  float durationMs = 0;
  int tick = -1;
  int durationTicks = kOpen;
  int firstNote = -1;
  int endNote = -1;  ///< One past the last.
  bool percentMarked = false;
  float minPitch = std::numeric_limits<float>::max();  ///< Of its pitched notes.
  float maxPitch = std::numeric_limits<float>::lowest();
  uint8_t players = 0;  ///< Bit n is singer n.
  bool tambourine = false;
  float freestylePadMs = 0;  ///< Set when a freestyle follows singing, not a rest.
  float freestyleMs = 0;     ///< How long the singer may improvise at its start.
};
