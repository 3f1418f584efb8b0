#pragma once

// Which instrument a pad is, by the configuration's "joypad" "instrument_mapping".

#include "engine/beatmatch/TrackType.h"

/// kControllerNone for a kind of pad that plays none.
ControllerType GetConnectedControllerType(int pad);

/// An instrument that is built round a remote stays with whoever joined with it.
bool IsDedicatedPad(int pad);
/// Whether the pad can be handed to a user who has lost a controller of that type.
bool PadCanStandIn(int pad, ControllerType type);
