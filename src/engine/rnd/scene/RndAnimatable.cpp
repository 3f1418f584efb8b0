#include "engine/rnd/scene/RndAnimatable.h"

#include <array>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/AnimTask.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"

namespace {

using Rate = RndAnimatable::Rate;

// By rate.
constexpr std::array gRateUnits{kTaskSeconds, kTaskBeats, kTaskUISeconds, kTaskBeats,
                                kTaskTutorialSeconds};
constexpr std::array gRateFpu{kAnimFramesPerSecond, 480.0f, kAnimFramesPerSecond, 1.0f,
                              kAnimFramesPerSecond};

Rate Checked(Rate rate, const Vtn::Object* user) {
  if (rate >= 0 && rate < std::ssize(gRateUnits)) return rate;
  Warn("%s: unknown rate %d", PathName(user), static_cast<int>(rate));
  return RndAnimatable::k30Fps;
}

/// What a task is to play.
struct Playback {
  float start = 0;
  float end = 0;
  bool loop = false;
  float framesPerUnit = 0;
  float period = 0;  ///< Unless 0, this sets the speed instead.
  float blend = 0;

  std::unique_ptr<AnimTask> MakeTask(RndAnimatable* anim) const {
    const float speed = period != 0 ? std::abs(end - start) / period : framesPerUnit;
    return std::make_unique<AnimTask>(anim, start, end, speed, loop, blend);
  }
};

Playback WholeOf(RndAnimatable& anim) {
  return {anim.StartFrame(), anim.EndFrame(), anim.Loop(), anim.FramesPerUnit()};
}

/// The keywords of "animate" that say which frames to play, and how fast.
Playback ReadPlayback(RndAnimatable& anim, const DataArray* msg) {
  Playback play = WholeOf(anim);
  if (const DataArray* range = msg->FindArray("range", false)) {
    play.start = range->Float(1);
    play.end = range->Float(2);
    play.loop = false;
  }
  if (const DataArray* loop = msg->FindArray("loop", false)) {
    play.start = loop->Size() > 1 ? loop->Float(1) : anim.StartFrame();
    play.end = loop->Size() > 2 ? loop->Float(2) : anim.EndFrame();
    play.loop = true;
  }
  if (msg->FindData("dest", play.end, false)) {
    play.start = anim.Frame();
    play.loop = false;
  }
  msg->FindData("period", play.period, false);
  msg->FindData("blend", play.blend, false);
  return play;
}

AnimTask* Start(std::unique_ptr<AnimTask> task, TaskUnits units, bool wait, float delay) {
  if (wait && task->BlendSource()) delay += task->BlendSource()->TimeUntilEnd();
  return TheTaskMgr->Start(std::move(task), units, delay);
}

}  // namespace

DataNode RndAnimatable::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndAnimatable> kMessages{
      {"set_frame", [](RndAnimatable& self, float frame) { self.SetFrame(frame, 1); }},
      {"frame", &RndAnimatable::mFrame},
      {"end_frame", &RndAnimatable::EndFrame},
      {"animate", &RndAnimatable::OnAnimate},
      {"stop_animation", &RndAnimatable::StopAnimation},
      {"is_animating", &RndAnimatable::IsAnimating},
      {"convert_frames", &RndAnimatable::OnConvertFrames},
  };
  return kMessages.Dispatch<>(*this, msg, warn);
}

bool RndAnimatable::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndAnimatable> kProperties{
      {"rate", &RndAnimatable::mRate, &RndAnimatable::SetRate},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void RndAnimatable::Copy(const Vtn::Object* from, CopyType) {
  if (const auto* source = dynamic_cast<const RndAnimatable*>(from)) {
    mFrame = source->mFrame;
    mRate = source->mRate;
  }
}

void RndAnimatable::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 2) in >> mFrame;
  if (rev >= 4) {
    SetRate(in.Get<Rate>());
  } else if (rev == 3) {
    const bool inSeconds = in.Get<bool>();
    mRate = inSeconds ? k30Fps : k480Fpb;
  }
}

void RndAnimatable::SetRate(Rate rate) { mRate = Checked(rate, this); }

TaskUnits RndAnimatable::Units() const { return gRateUnits[mRate]; }

float RndAnimatable::FramesPerUnit() const { return gRateFpu[mRate]; }

bool RndAnimatable::ConvertFrames(float& value) const {
  value /= FramesPerUnit();
  return Units() != kTaskBeats;
}

/// {object convert_frames $frames}
bool RndAnimatable::OnConvertFrames(DataArray* msg) const {
  float value = msg->Float(Message::kFirstArg);
  const bool inSeconds = ConvertFrames(value);
  msg->Var(Message::kFirstArg) = value;
  return inSeconds;
}

AnimTask* RndAnimatable::Animate(float blend, bool wait, float delay) {
  Playback play = WholeOf(*this);
  play.blend = blend;
  return Start(play.MakeTask(this), Units(), wait, delay);
}

AnimTask* RndAnimatable::Animate(float blend, bool wait, float delay, Rate rate, float start,
                                 float end, float period, float scale, Symbol type) {
  rate = Checked(rate, this);
  const Playback play{.start = type == Symbol("dest") ? mFrame : start,
                      .end = end,
                      .loop = type == Symbol("loop"),
                      .framesPerUnit = scale * gRateFpu[rate],
                      .period = period,
                      .blend = blend};
  return Start(play.MakeTask(this), gRateUnits[rate], wait, delay);
}

AnimTask* RndAnimatable::Animate(float start, float end, TaskUnits units, float period,
                                 float blend) {
  const Playback play{.start = start,
                      .end = end,
                      .framesPerUnit = gRateFpu[units == kTaskBeats ? k480Fpb : k30Fps],
                      .period = period,
                      .blend = blend};
  return TheTaskMgr->Start(play.MakeTask(this), units, 0);
}

/// {object animate (range start end) (loop [start [end]]) (dest end) (period time) (blend time)
///                 (delay time) (units clock) (name "name") (wait TRUE)}, all of them optional
AnimTask* RndAnimatable::OnAnimate(DataArray* msg) {
  float delay = msg->FindOr("delay", 0.0f);
  const TaskUnits units = msg->FindOr("units", Units());
  const String name = msg->FindOr("name", String());
  const bool wait = msg->FindOr("wait", false);

  std::unique_ptr<AnimTask> task = ReadPlayback(*this, msg).MakeTask(this);
  task->SetName(name, ::DataDir());
  const AnimTask* before = task->BlendSource();
  if (wait && before && before->Anim()->GetRate() == mRate) delay = before->TimeUntilEnd();
  return TheTaskMgr->Start(std::move(task), units, delay);
}

bool RndAnimatable::IsAnimating() const { return AnimTask::NewestOn(this) != nullptr; }

void RndAnimatable::StopAnimation() {
  while (const AnimTask* task = AnimTask::NewestOn(this)) delete task;
}
