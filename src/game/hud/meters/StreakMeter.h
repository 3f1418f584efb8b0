#pragma once

#include "engine/rnd/scene/RndDir.h"
#include "game/hud/meters/SceneParts.h"

class EventTrigger;
class RndMatAnim;
class RndText;
class RndTransAnim;

/// Shows a player's multiplier and the way to the next one. It lives in a track's scene.
class StreakMeter : public RndDir {
 public:
  OBJ_CLASS_NAME("StreakMeterDir")

  /// The frame of the meter's animation that leaves room for a text such as "10x".
  static float StringToFrame(std::string_view text);

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void PreLoad(BinStream& in) override;
  void SyncObjects() override;

  void Reset();
  /// One above the highest is ignored.
  void SetMultiplier(int multiplier);
  void SetDuviMultiplier(int multiplier);
  void SetMaxMultiplier(int multiplier) { mMaxMultiplier = multiplier; }
  /// Whether the band's multiplier counts in the number shown.
  void SetCombined(bool combined) { mCombined = combined; }
  int GetMultiplierToShow() const { return mStreakMultiplier * (mCombined ? mDuviMultiplier : 1); }
  void BreakStreak();
  void GlowBlue();
  void Overdrive();
  void EndOverdrive();
  void SetWipe(float frame);
  void SetPitch(float degrees);

 private:
  void MultiplierChanged();
  void UpdateMultiplierText(int multiplier);

  SceneParts mParts{*this};
  int mStreakMultiplier = 1;
  int mDuviMultiplier = 1;
  int mMaxMultiplier = 4;
  bool mCombined = false;

  ObjPtr<EventTrigger> mNewStreakTrig{this};
  ObjPtr<EventTrigger> mEndStreakTrig{this};
  ObjPtr<EventTrigger> mShowBlueTrig{this};
  ObjPtr<EventTrigger> mBreakOverdriveTrig{this};
  ObjPtr<RndTransAnim> mMeterAnim{this};
  ObjPtr<RndText> mMultiplierText{this};
  ObjPtr<RndMatAnim> mWipeAnim{this};
  ObjPtr<EventTrigger> mStarDeployTrig{this};
  ObjPtr<EventTrigger> mEndOverdriveTrig{this};
  ObjPtr<EventTrigger> mStarDeployStopTrig{this};
  ObjPtr<EventTrigger> mResetTrig{this};
};
