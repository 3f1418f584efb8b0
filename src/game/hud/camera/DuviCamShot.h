#pragma once

#include <vector>

#include "engine/world/camera/CamShot.h"
#include "game/hud/camera/DuviShotTarget.h"

class EventTrigger;

/// A camera shot that also stages what it films: it places and prepares its targets, and fires
/// triggers as it starts, runs and ends. Shots can be chained, for scripts to play in turn. Its
/// script type hears "teleport_char" and "play_group". Lives in a venue.
class DuviCamShot : public CamShot {
 public:
  OBJ_CLASS_NAME("DuviCamShot")

  using Target = DuviShotTarget;

  /// Whether so many tracks are on the screen that a shot may ask for fewer pictures of the world.
  static inline bool mShotLOD = false;

  DuviCamShot();
  ~DuviCamShot() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void StartAnim() override;
  void SetFrame(float frame, float blend) override;
  void EndAnim() override;

 private:
  static constexpr float kBeforeAnyFrame = -1e30f;

  /// Fires on the first frame after its own.
  struct TimedTrigger {
    explicit TimedTrigger(Vtn::Object* owner) : trigger(owner) {}

    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);

    float frame = 0;
    ObjPtr<EventTrigger> trigger;
  };

  /// Old records kept these among the script properties.
  void AdoptOldEvent(Symbol name, ObjPtr<EventTrigger>& event);
  void AdoptOldTime(Symbol name, int& time);

  void SortTriggers();
  void ResetCurTrigger(float frame);
  bool TestDelta(float value) const;

  /// This shot and those that follow it, each once.
  std::vector<DuviCamShot*> Chain();
  float GetTotalDuration();
  float GetTotalDurationSeconds();
  /// Cuts the link if it leads back here.
  void CheckNextShot();
  DuviCamShot* PreviousShot() const;
  DuviCamShot* InitialShot();

  // For posing a shot by hand.
  void Store();
  void View();
  void ViewFreeze();
  void Stop();

  ObjList<Target> mTargets{this};
  ObjVector<TimedTrigger> mTriggers{this};  ///< By frame.
  size_t mNextTrigger = 0;
  float mLastFrame = kBeforeAnyFrame;
  ObjPtr<EventTrigger> mEventAtStart{this};
  ObjPtr<EventTrigger> mEventAtEnd{this};
  bool mFpsOverride = false;

  // For scripts.
  ObjPtr<DuviCamShot> mNextShot{this};
  int mMinTime = 0;  ///< These two bound "test_delta", unless they are 0.
  int mMaxTime = 0;
  float mZeroTime = 0;
};
