#pragma once

#include "engine/beatmatch/TrackType.h"

/// The highest streak multiplier of a part that is played in gems.
constexpr int MaxGemMultiplier(TrackType type) { return type == kTrackBass ? 6 : 4; }
