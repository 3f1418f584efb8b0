#include "engine/rnd/effects/RndPostProc.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/texture/RndTex.h"

namespace {

/// This one revision has 25 other bytes in place of the object's record.
constexpr int kRevisionWithoutObject = 16;
constexpr int kBytesInPlaceOfObject = 25;

/// Early records give, for each channel, the level at which it blooms; 4 means never.
Vtn::Color BloomColorFromLevels(const Vector3& levels) {
  constexpr float kNever = 4;
  const float lowest = std::min({levels.x, levels.y, levels.z});
  if (lowest >= kNever) return {1, 1, 1, 0};
  const float range = kNever - lowest;
  return {(kNever - levels.x) / range, (kNever - levels.y) / range, (kNever - levels.z) / range, 0};
}

}  // namespace

RndPostProc::RndPostProc() = default;

RndPostProc::~RndPostProc() {
  if (sCurrent == this) Reset();
}

float RndPostProc::StepsPerSecond(bool mayImitate) {
  constexpr float kFewest = 15;
  constexpr float kMost = 60;
  if (mayImitate && sCurrent && sCurrent->EmulateFPS() > 0) return sCurrent->EmulateFPS();
  const float seconds = TheTaskMgr->DeltaSeconds();
  return seconds > 0 ? std::clamp(1 / seconds, kFewest, kMost) : kMost;
}

void RndPostProc::Reset() {
  RndPostProc* old = std::exchange(sCurrent, nullptr);
  if (!old) return;
  if (TheRnd) TheRnd->UnregisterPostProcessor(old);
  old->Handle(Message("unselected"), false);
}

void RndPostProc::Select() {
  if (sCurrent == this) return;
  Reset();
  // The old settings' script may have selected others.
  if (sCurrent) TheRnd->UnregisterPostProcessor(sCurrent);
  sCurrent = this;
  TheRnd->RegisterPostProcessor(this);
  Handle(Message("selected"), false);
}

void RndPostProc::DoPost() {
  UpdateTimeDelta();
  UpdateModulation();
  UpdateBlendPrevious();
}

void RndPostProc::UpdateTimeDelta() {
  const float now = TheTaskMgr->VideoSeconds();
  mDeltaSeconds = std::clamp(now - std::exchange(mLastSeconds, now), 0.0f, 1.0f);
}

void RndPostProc::UpdateModulation() {
  const Vector2& seconds = mLook.flickerSeconds;
  const Vector2& depth = mLook.flickerIntensity;
  if (!(seconds.x > 0 && seconds.y > 0 && depth.y > 0)) {
    mFlicker.factor = 1;
    return;
  }
  if (mFlicker.elapsed >= mFlicker.period) {
    mFlicker.elapsed = 0;
    mFlicker.start = mFlicker.target;
    mFlicker.target = RandomFloat(depth.x, depth.y);
    mFlicker.period = RandomFloat(seconds.x, seconds.y);
  }
  const float t = mFlicker.elapsed / mFlicker.period;
  mFlicker.factor = 1 - Interp(mFlicker.start, mFlicker.target, SmoothStep(t));
  mFlicker.elapsed += mDeltaSeconds;
}

void RndPostProc::UpdateBlendPrevious() {
  if (!BlendPrevious()) return;
  mBlendWeights = {mLook.blendThreshold, mDeltaSeconds / mLook.blendDuration, 1.0f / 3};
}

void RndPostProc::Interpolate(const RndPostProc& start, const RndPostProc& end, float t) {
  const Look& a = start.mLook;
  const Look& b = end.mLook;
  for (float Look::*field :
       {&Look::emulateFps, &Look::numLevels, &Look::minIntensity, &Look::mirror,
        &Look::blendThreshold, &Look::blendDuration, &Look::distortionScale}) {
    mLook.*field = Interp(a.*field, b.*field, t);
  }
  mLook.bloom.intensity = Interp(a.bloom.intensity, b.bloom.intensity, t);
  mLook.bloom.color = Interp(a.bloom.color, b.bloom.color, t);
  mLook.bloom.size = Interp(a.bloom.size, b.bloom.size, t);
  mLook.noise.baseScale = Interp(a.noise.baseScale, b.noise.baseScale, t);
  mLook.noise.layerFactor = Interp(a.noise.layerFactor, b.noise.layerFactor, t);
  mLook.noise.intensity = Interp(a.noise.intensity, b.noise.intensity, t);
  mLook.colorXfm = Interp(a.colorXfm, b.colorXfm, t);
  mFlicker.factor = Interp(start.mFlicker.factor, end.mFlicker.factor, t);
  mBlendWeights = Interp(start.mBlendWeights, end.mBlendWeights, t);
}

void RndPostProc::TakeMaps(const RndPostProc& from) {
  mLook.noise.stationary = from.mLook.noise.stationary;
  mLuminanceMap = from.mLuminanceMap;
  mNoiseMap = from.mNoiseMap;
}

DataNode RndPostProc::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndPostProc> kMessages{{"select", &RndPostProc::Select}};
  const DataNode result = Vtn::Object::Handle(msg, false);
  return result.IsUnhandled() ? kMessages.Dispatch<>(*this, msg, warn) : result;
}

bool RndPostProc::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndPostProc> kMaps{
      {"luminance_map", &RndPostProc::mLuminanceMap},
      {"noise_map", &RndPostProc::mNoiseMap},
  };
  static const PropertyTable<Look> kLook{
      {"bloom_color", [](Look& look) -> auto& { return look.bloom.color; }},
      {"bloom_alpha", [](Look& look) -> auto& { return look.bloom.color.a; }},
      {"bloom_threshold", [](Look& look) -> auto& { return look.bloom.threshold; }},
      {"bloom_size", [](Look& look) -> auto& { return look.bloom.size; }},
      {"bloom_intensity", [](Look& look) -> auto& { return look.bloom.intensity; }},
      {"num_levels", &Look::numLevels},
      {"min_intensity", &Look::minIntensity},
      {"mirror", &Look::mirror},
      {"intensity", [](Look& look) -> auto& { return look.flickerIntensity.y; }},
      {"secs_range", &Look::flickerSeconds},
      {"noise_base_scale", [](Look& look) -> auto& { return look.noise.baseScale; }},
      {"noise_intensity", [](Look& look) -> auto& { return look.noise.intensity; }},
      {"noise_stationary", [](Look& look) -> auto& { return look.noise.stationary; }},
      {"threshold", &Look::blendThreshold},
      {"duration", &Look::blendDuration},
      {"emulate_fps", &Look::emulateFps},
      {"hall_of_time_solid", [](Look& look) -> auto& { return look.trail.solid; }},
      {"hall_of_time_rate", [](Look& look) -> auto& { return look.trail.rate; }},
      {"hall_of_time_color", [](Look& look) -> auto& { return look.trail.color; }},
      {"hall_of_time_mix", [](Look& look) -> auto& { return look.trail.mix; }},
      {"distortion_scale", &Look::distortionScale},
  };
  return kMaps.Sync<>(*this, value, path, index, op) ||
         kLook.Sync<>(mLook, value, path, index, op) ||
         mLook.colorXfm.SyncProperty(value, path, index, op);
}

void RndPostProc::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndPostProc*>(from)) {
    mLook = source->mLook;
    TakeMaps(*source);
  }
}

void RndPostProc::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev == kRevisionWithoutObject) {
    in.Skip(kBytesInPlaceOfObject);
  } else {
    Vtn::Object::Load(in);
  }
  LoadRev(in, rev);
}

void RndPostProc::LoadRev(BinStream& in, int rev) {
  if (rev >= 5) LoadBloom(in, rev);
  if (rev >= 6) in >> mLuminanceMap;
  if (rev >= 7) LoadColorAndGrain(in, rev);
  if (in.Fail()) return;
  if (rev >= 8) in >> mLook.blendThreshold >> mLook.blendDuration >> mLook.emulateFps;
  if (rev >= 10) LoadLevels(in, rev);
  if (rev >= 14) in >> mLook.minIntensity;
  if (rev >= 12) in >> mLook.mirror;
  if (rev >= 15) in >> mLook.distortionScale;
  if (rev == 15 || rev == 16) {
    in.Get<int32_t>();
    in.ReadName();
  }
  if (rev >= 19) in >> mLook.trail.rate >> mLook.trail.color >> mLook.trail.mix;
  if (rev >= 20) in >> mLook.trail.solid;
}

void RndPostProc::LoadBloom(BinStream& in, int rev) {
  Bloom& bloom = mLook.bloom;
  if (rev >= 11) {
    in >> bloom.color >> bloom.size >> bloom.intensity >> bloom.threshold;
    return;
  }
  bloom.color = BloomColorFromLevels(in.Get<Vector3>());
  in >> bloom.threshold >> bloom.size;
  bloom.intensity = std::sqrt(in.Get<float>());
  in.Get<int32_t>();
}

void RndPostProc::LoadColorAndGrain(BinStream& in, int rev) {
  RndColorXfm& color = mLook.colorXfm;
  if (rev < 18) {
    in >> color.colorXfm;
  } else if (!color.Load(in)) {
    return;
  }
  in >> mLook.flickerIntensity >> mLook.flickerSeconds;
  if (rev <= 8) mLook.flickerIntensity = Vector2{1, 1} - mLook.flickerIntensity;
  in >> mLook.noise.baseScale >> mLook.noise.layerFactor >> mLook.noise.intensity;
  if (rev >= 13) in >> mLook.noise.stationary;
  if (rev >= 9) in >> mNoiseMap;
  if (rev < 18) {
    in >> color.hue >> color.saturation >> color.lightness >> color.contrast >> color.brightness;
  }
}

void RndPostProc::LoadLevels(BinStream& in, int rev) {
  RndColorXfm& color = mLook.colorXfm;
  if (rev < 18) in >> color.levelInLo >> color.levelInHi >> color.levelOutLo >> color.levelOutHi;
  in >> mLook.numLevels;
}
