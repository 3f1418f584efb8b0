#pragma once

#include <cstdint>

#include "engine/obj/Object.h"

/// The settings of an envelope, as sound effects and stream channels carry them. Rates are in
/// seconds. Only the attack and release rates shape the sound.
struct ADSR {
  /// A record of a newer revision changes nothing.
  void Load(BinStream& in);
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

  float attackRate = 0.001f;
  float decayRate = 0.0001f;
  float sustainRate = 0.001f;
  float releaseRate = 0.005f;
  float sustainLevel = 1.0f;
  int32_t attackMode = 1;
  int32_t sustainMode = 0;
  int32_t releaseMode = 0;
};

BinStream& operator>>(BinStream& in, ADSR& adsr);
