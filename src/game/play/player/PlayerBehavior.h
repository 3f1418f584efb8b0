#pragma once

#include "engine/beatmatch/TrackType.h"

/// The rules that follow from a player's instrument and the game mode.
struct PlayerBehavior {
  bool canDeployStarPower = true;
  bool tiltDeploysDuviEnergy = false;
  bool fillsDeployDuviEnergy = false;
  bool requireAllCodaLanes = false;
  bool canFreestyleBeforeGems = false;
  bool hasSolos = false;
  Symbol streakType = "default";
  int maxMultiplier = 2;
};

/// The highest streak multiplier of a part that is played in gems.
constexpr int MaxGemMultiplier(TrackType type) { return type == kTrackBass ? 6 : 4; }
