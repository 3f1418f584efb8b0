#pragma once

#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/os/input/JoypadClient.h"

/// A drum kit, or any other pad where pressing a lane's button plays it.
class JoypadController : public BeatMatchController {
 public:
  JoypadController(int user, const DataArray* config, BeatMatchControllerSink* sink, bool disabled,
                   bool lefty);

  int ButtonToSlot(int button) const override;
  int SlotToButton(int slot) const override;
  float GetWhammyBar() const override;
  int GetVelocityBucket(int slot) const override;
  int GetVirtualSlot(int slot) const override;
  void UseAlternateMapping(bool on) override { mAlternateMapping = on; }
  bool IsAlternateMapping() const override { return mAlternateMapping; }

  DataNode Handle(DataArray* msg, bool warn) override;

 private:
  void ConfigureDpad(const DataArray* config);
  /// Mirrors the lanes for a left-handed player.
  int MapSlot(int slot) const;
  void OnButtonDown(const ButtonDownMsg& msg);
  void OnButtonUp(const ButtonUpMsg& msg);

  JoypadClient mJoypadClient;
  DataArrayPtr mVelocityAxes;
  DataArrayPtr mVelocityPressures;
  bool mDpadForNavigation = true;
  bool mAlternateMapping = false;
};
