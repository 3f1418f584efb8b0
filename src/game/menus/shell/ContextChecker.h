#pragma once

// Picks tips that suit what is being played. An item is (symbol condition ...), such as
//
//   (tip_kick_pedal (instrument drum) (not (diff expert)) (weight 30))

#include "engine/system/Symbol.h"

class DataArray;

/// Registers "random_context" and "seed_random_context".
void ContextCheckerInit();

/// The item's weight, or 0 when a condition fails.
int CheckContext(const DataArray* item);
/// One of the list's items, by weight; the empty symbol when none suits.
Symbol RandomContextSensitiveItem(const DataArray* list);
void SeedRandomContext(int seed);
