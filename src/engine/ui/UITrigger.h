#pragma once

#include "engine/rnd/trigger/EventTrigger.h"

/// A trigger whose animations run on the UI clock, and which can hold a screen's transition up
/// until they have played. It lives in a panel's scene.
class UITrigger : public EventTrigger {
 public:
  OBJ_CLASS_NAME("UITrigger")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;

  void Trigger() override;
  DataArray* SupportedEvents() override;
  /// Puts every animation on the UI clock.
  void CheckAnims() override;

  /// Its scene enters: forgets the last firing.
  void Enter();
  bool IsBlocking();
  /// When the last firing's animations end, in UI seconds; 0 when there has been none.
  float EndTime() const { return mEndTime; }

 private:
  void LoadAsComponent(BinStream& in);

  bool mBlockTransition = false;
  float mStartTime = 0;  ///< When the scene entered. A clock that reads less has been reset.
  float mEndTime = 0;
};
