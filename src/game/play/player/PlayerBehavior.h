#pragma once

#include "engine/beatmatch/TrackType.h"
#include "engine/system/Symbol.h"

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

/// Of the parts that are played in gems, a solo on bass earns no bonus.
constexpr bool HasSolos(TrackType type) { return type == kTrackGuitar || type == kTrackDrum; }
