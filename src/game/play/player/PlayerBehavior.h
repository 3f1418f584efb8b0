#pragma once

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
