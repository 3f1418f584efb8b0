#pragma once

#include "engine/rnd/scene/RndDir.h"
#include "game/hud/meters/TrackInstrument.h"

/// Shows who has made a unison phrase or the coda. It lives in the track panel's scene.
class EndingBonus : public RndDir {
 public:
  OBJ_CLASS_NAME("EndingBonusDir")

  void PlayerSuccess(TrackInstrument instrument);
  void Success();
};
