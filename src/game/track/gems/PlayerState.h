#pragma once

/// What a gem player shows of itself on its track. It sends a new one in every frame.
struct PlayerState {
  bool crowdWarning = false;
  float whammy = 0;    ///< Filtered; from 0 at rest to -1.
  bool bonus = false;  ///< Brightens the held tails of an energy phrase.
  int streak = 0;
};
