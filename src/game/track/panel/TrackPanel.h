#pragma once

#include "engine/ui/UIPanel.h"

/// The panel that holds every player's note track during a song.
class TrackPanel : public UIPanel {};

/// The one that the game mode names. Null, and reported, when it is missing.
TrackPanel* GetTrackPanel();
