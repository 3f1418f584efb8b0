#pragma once

#include <string_view>

#include "engine/rnd/scene/RndDir.h"
#include "game/hud/meters/SceneParts.h"
#include "game/hud/meters/TrackInstrument.h"

class EventTrigger;
class UILabel;

/// One player's mark on the crowd meter or the head-to-head meter, in whose scene it lives. All
/// that it shows is up to its triggers.
class CrowdMeterIcon : public RndDir {
 public:
  OBJ_CLASS_NAME("CrowdMeterIcon")

  DataNode Handle(DataArray* msg, bool warn) override;
  void PreLoad(BinStream& in) override;
  void SyncObjects() override;

  void Reset();
  void SetIcon(std::string_view text);
  void SetState(CrowdMeterState state);
  void SetGlowing(bool glowing);
  /// Fires only when that is a change.
  void ArrowShow(bool show);
  void Deploy();
  void StopDeploy();

 private:
  SceneParts mParts{*this};
  ObjPtr<EventTrigger> mResetTrig{this};
  ObjPtr<EventTrigger> mArrowHideTrig{this};
  ObjPtr<EventTrigger> mArrowShowTrig{this};
  ObjPtr<EventTrigger> mDeployTrig{this};
  ObjPtr<EventTrigger> mStopDeployTrig{this};
  ObjPtr<EventTrigger> mFailedTrig{this};
  ObjPtr<EventTrigger> mFailingTrig{this};
  ObjPtr<EventTrigger> mNormalTrig{this};
  ObjPtr<EventTrigger> mGlowTrig{this};
  ObjPtr<EventTrigger> mGlowStopTrig{this};
  ObjPtr<UILabel> mIconLabel{this};
  bool mArrowShown = false;
};
