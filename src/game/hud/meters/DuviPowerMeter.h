#pragma once

#include <array>

#include "engine/rnd/scene/RndDir.h"
#include "game/hud/meters/SceneParts.h"
#include "game/hud/meters/TrackInstrument.h"

class EventTrigger;
class RndGroup;
class RndMatAnim;
class RndPropAnim;
class Sfx;

/// The gauge of a player's band energy. It lives in a track's scene, and shows what it can with the
/// objects that it has.
class DuviPowerMeter : public RndDir {
 public:
  OBJ_CLASS_NAME("DuviPowerMeterDir")

  ~DuviPowerMeter() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void SyncObjects() override;

  void Reset();
  /// `energy` is from 0 to 1, and `state` is "none", "ready" or "deploying".
  void SetEnergy(float energy, Symbol state, Symbol instrument);
  /// Plays the instrument's cue now, and starts the ready display so that it pulses on the beat.
  void EnergyReady(Symbol instrument);
  void Deploy();
  void StopDeploy();
  void EnergyAdded();
  void SetNoOverdrive();

 private:
  /// The frame that the gauge stands at, which its own animations may have moved.
  float ShownEnergy() const;
  void ShowEnergy();
  void KillBeatTask();

  SceneParts mParts{*this};
  float mTestEnergy = 0;  ///< For scripts.
  float mEnergy = 0;
  Symbol mState = "uninitialized";
  bool mVocalMeter = false;
  ObjPtr<Task> mBeatTask{this};

  ObjPtr<RndMatAnim> mFillMatAnim{this};
  ObjPtr<RndPropAnim> mFillAnim{this};
  ObjPtr<RndGroup> mExtendGroup{this};
  ObjPtr<EventTrigger> mResetTrig{this};
  ObjPtr<EventTrigger> mReadyTrig{this};
  ObjPtr<EventTrigger> mDeployingTrig{this};
  ObjPtr<EventTrigger> mFillingTrig{this};
  ObjPtr<EventTrigger> mPhraseSuccessTrig{this};
  ObjPtr<EventTrigger> mNoOverdriveTrig{this};
  std::array<ObjPtr<Sfx>, kNumTrackInstruments> mReadyCues;
};
