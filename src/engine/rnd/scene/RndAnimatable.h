#pragma once

#include <vector>

#include "engine/obj/Task.h"

class AnimTask;

/// The pace of every animation that runs on seconds.
inline constexpr float kAnimFramesPerSecond = 30;

/// The mix-in of objects whose state is a function of a frame number. Somebody sets the frame: the
/// scene or group that holds the object, or a task that Animate starts.
class RndAnimatable : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Anim")

  /// The clock that the frames run on, and how fast. Scene records and scripts use these numbers.
  enum Rate : int {
    k30Fps = 0,   ///< 30 frames in a second of the song.
    k480Fpb = 1,  ///< 480 frames in a beat.
    k30FpsUI = 2,
    k1Fpb = 3,
    k30FpsTutorial = 4,
  };

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  /// `blend`, from 0 to 1, is the weight of the frame against the state that the target has now.
  virtual void SetFrame(float frame, [[maybe_unused]] float blend) { mFrame = frame; }
  float Frame() const { return mFrame; }
  virtual float StartFrame() { return 0; }
  virtual float EndFrame() { return 0; }
  virtual bool Loop() { return false; }
  /// A task is about to play the object.
  virtual void StartAnim() {}
  virtual void EndAnim() {}
  /// What the frames change. A new task takes over from the one that has the same target.
  virtual Vtn::Object* AnimTarget() { return this; }
  /// Records the target's present state at a frame.
  virtual void SetKey(float) {}
  /// Appends the objects that this one animates, which their scene then leaves to it.
  virtual void ListAnimChildren(std::vector<RndAnimatable*>&) const {}

  Rate GetRate() const { return mRate; }
  /// An unknown rate is reported and taken as k30Fps.
  void SetRate(Rate rate);
  TaskUnits Units() const;
  float FramesPerUnit() const;
  /// Turns frames into units, and returns whether those are seconds.
  bool ConvertFrames(float& value) const;

  // Playing. Each Animate returns a task that the task manager owns. Times are in the task's units:
  // it takes over within `blend`, after `delay` and, with `wait`, after the task before it has
  // played out. A `period` other than 0 is the time from start to end.

  /// From the start frame to the end frame.
  AnimTask* Animate(float blend, bool wait, float delay);
  /// `type` "dest" plays from the current frame and "loop" loops; `scale` multiplies the rate.
  AnimTask* Animate(float blend, bool wait, float delay, Rate rate, float start, float end,
                    float period, float scale, Symbol type);
  AnimTask* Animate(float start, float end, TaskUnits units, float period, float blend);
  bool IsAnimating() const;
  void StopAnimation();

 private:
  AnimTask* OnAnimate(DataArray* msg);
  bool OnConvertFrames(DataArray* msg) const;

  float mFrame = 0;
  Rate mRate = k30Fps;
};
