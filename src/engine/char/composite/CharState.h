#pragma once

#include <cstdint>

#include "engine/system/String.h"

/// What a band member is doing, and how. A clip suits a state when its flags hold all these bits.
/// Scripts see the word as a signed integer.
enum CharStateBits : uint32_t {
  kCharSlow = 0x10,
  kCharMedium = 0x20,
  kCharFast = 0x40,
  kCharTempoMask = 0x70,

  kCharRocker = 0x100,
  kCharDramatic = 0x200,
  kCharBanger = 0x400,
  kCharSpazz = 0x800,
  kCharAttitudeMask = 0xF00,

  kCharIdleRealtime = 0x1000,
  kCharIdle = 0x2000,
  kCharIdleIntense = 0x4000,
  kCharPlayMellow = 0x8000,
  kCharPlayNormal = 0x10000,
  kCharPlayIntense = 0x20000,
  kCharPlaySolo = 0x40000,
  kCharPlayingMask = 0x78000,
  kCharActivityMask = 0x7F000,

  /// Marks the face clips that open a group.
  kCharFirstFace = 0x80000,

  kCharGuitar = 0x100000,
  kCharBass = 0x200000,
  kCharInstrumentMask = 0x300000,

  kCharH2hLeft = 0x20000000,
  kCharH2hRight = 0x40000000,
  kCharCoop = 0x80000000,
  kCharSideMask = 0xE0000000,
};

// The words for the names of clips and files; empty for any other value.
const char* AttitudeString(uint32_t attitude);
const char* TempoString(uint32_t tempo);

/// For reports: "BANG|MED".
String FlagString(uint32_t flags);
