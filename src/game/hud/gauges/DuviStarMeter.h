#pragma once

#include "game/hud/gauges/Gauge.h"

class RndGroup;

/// A bar of star power that glides to the amount it is given. It lives in a scene whose scripts set
/// "value", from 0 to 1, and broadcast "sp_engage".
class DuviStarMeter : public Gauge {
 public:
  OBJ_CLASS_NAME("DuviStarMeterDir")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void Enter() override;
  void Exit() override;
  void Poll() override;

 private:
  void OnEngage(int which, bool on) { (which == 0 ? mEngaging1 : mEngaging2) = on; }
  void ChaseValue(float target, float elapsedMs);
  void PollReadyGroup();

  float mValue = 0;
  float mShownValue = 0;
  bool mUsingStarPower = false;
  ObjPtr<RndGroup> mMainGroup{this};  ///< The bar, from frame 0 to 100.
  ObjPtr<RndGroup> mFillGroup{this};  ///< Shows while the bar moves.
  ObjPtr<RndGroup> mReadyGroup{this};
  ObjPtr<RndGroup> mAnimGroup{this};  ///< Always runs.
  ObjPtr<RndAnimatable> mEngageAnim1{this};
  ObjPtr<RndAnimatable> mEngageAnim2{this};
  bool mEngaging1 = false;
  bool mEngaging2 = false;
  int mPlayer = -1;  ///< For scripts.
};
