#pragma once

#include "engine/rnd/scene/RndDir.h"
#include "game/hud/meters/TrackInstrument.h"

class CrowdMeterIcon;

/// Shows how the band and each player stand with the crowd. It lives in the track panel's scene.
class DuviCrowdMeter : public RndDir {
 public:
  OBJ_CLASS_NAME("DuviCrowdMeterDir")

  /// Not disabled, and with at least one icon.
  bool IsUsable() const;
  /// May be null.
  CrowdMeterIcon* GetIcon(TrackInstrument instrument) const;
  void SetVal(TrackInstrument instrument, float rating);
  void SetPlayerIconState(TrackInstrument instrument, CrowdMeterState state);
  void Deploy(TrackInstrument instrument);
  void StopDeploy(TrackInstrument instrument);
};
