#pragma once

// The choice of a venue, which is also open to scripts.

#include <vector>

#include "engine/system/Symbol.h"

/// Registers the script functions.
void VenuesInit();

/// One of the game mode's venues, or at times a video that suits every song of the set.
Symbol RandomVenue();
/// In alphabetical order.
std::vector<Symbol> GetVideoVenuesFromCurrentPerformer();
