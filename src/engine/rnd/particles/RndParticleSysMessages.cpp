// What scripts can send to a particle system and set on it.

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/texture/RndMat.h"

namespace {

using Sys = RndParticleSys;

/// A range of angles, which scripts see in degrees, one bound at a time.
bool AngleVectorSync(Vector2& angles, DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Vector2> kBounds{
      {"x", [](Vector2& range) { return range.x * kDegreesPerRadian; },
       [](Vector2& range, float degrees) { range.x = degrees * kRadiansPerDegree; }},
      {"y", [](Vector2& range) { return range.y * kDegreesPerRadian; },
       [](Vector2& range, float degrees) { range.y = degrees * kRadiansPerDegree; }},
  };
  return kBounds.Sync<>(angles, value, path, index, op);
}

}  // namespace

DataNode RndParticleSys::Handle(DataArray* msg, bool warn) {
  using Vtn::Color;
  static const MessageTable<Sys> kMessages{
      {"hi_emit_rate", [](Sys& self) { return std::max(self.EmitRate().x, self.EmitRate().y); }},
      {"set_start_color", &Sys::SetStartColor},
      {"set_end_color", &Sys::SetEndColor},
      {"set_start_color_int",
       [](Sys& self, Color low, Color high, float lowAlpha, float highAlpha) {
         self.SetStartColor(WithAlpha(low, lowAlpha), WithAlpha(high, highAlpha));
       }},
      {"set_end_color_int",
       [](Sys& self, Color low, Color high, float lowAlpha, float highAlpha) {
         self.SetEndColor(WithAlpha(low, lowAlpha), WithAlpha(high, highAlpha));
       }},
      {"set_emit_rate", &Sys::SetEmitRate},
      {"add_emit_rate", &Sys::AddEmitRate},
      {"set_burst_interval",
       [](Sys& self, int maxBursts, float low, float high) {
         self.mEmitter.maxBursts = maxBursts;
         self.mEmitter.timeBetweenBursts = {low, high};
       }},
      {"set_burst_peak",
       [](Sys& self, float low, float high) {
         self.mEmitter.burstPeakRate = {low, high};
       }},
      {"set_burst_length",
       [](Sys& self, float low, float high) {
         self.mEmitter.burstDuration = {low, high};
       }},
      {"launch_part", [](Sys& self) { self.ExplicitParticles(1, false); }},
      {"launch_parts",
       [](Sys& self, int count, std::optional<bool> now) {
         self.ExplicitParticles(count, now.value_or(false));
       }},
      {"set_life", &Sys::SetLife},
      {"set_speed", &Sys::SetSpeed},
      {"set_rotate", &Sys::OnSetRotate},
      {"set_swing_arm",
       [](Sys& self, float startLow, float startHigh, float endLow, float endHigh) {
         self.mEmitter.startOffset = {startLow, startHigh};
         self.mEmitter.endOffset = {endLow, endHigh};
       }},
      {"set_start_size", &Sys::SetStartSize},
      {"set_mat", &Sys::SetMat},
      {"set_pos",
       [](Sys& self, DataArray* msg) {
         self.mEmitter.boxExtent1 = DataConvert<Vector3>::FromElements(msg, 2);
         self.mEmitter.boxExtent2 = DataConvert<Vector3>::FromElements(msg, 5);
       }},
      {"set_mesh", &Sys::SetMesh},
      {"active_particles", [](Sys& self) { return self.mFirst != nullptr; }},
      {"max_particles", &Sys::mMaxParticles},
      {"set_relative_parent", &Sys::SetRelativeParent},
  };
  return kMessages.Dispatch<RndDrawable, RndAnimatable, RndTransformable, RndPollable, Vtn::Object>(
      *this, msg, warn);
}

bool RndParticleSys::AddEmitRate(float delta) {
  SetEmitRate(std::max(EmitRate().x + delta, 0.0f), std::max(EmitRate().y + delta, 0.0f));
  return EmitRate() == Vector2{};
}

void RndParticleSys::OnSetRotate(bool spin, float low, float high, std::optional<float> drag) {
  mEmitter.spin = spin;
  mEmitter.rpm = {low, high};
  mEmitter.rpmDrag = drag.value_or(high);
}

bool RndParticleSys::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Sys> kProperties{
      {"mat", &Sys::mMat},
      {"max_parts", &Sys::mMaxParticles, [](Sys& self, int max) { self.SetPool(max, self.mType); }},
      {"bounce", &Sys::mBounce},
      {"preserve", &Sys::mPreserve},
      {"mesh_emitter", &Sys::mMesh, &Sys::SetMesh},
      {"relative_parent", &Sys::mRelativeParent, &Sys::SetRelativeParent},
      {"relative_motion", &Sys::mRelativeMotion,
       [](Sys& self, float fraction) { self.SetRelativeMotion(fraction, self.mRelativeParent); }},
      {"subsamples", &Sys::mSubSamples, &Sys::SetSubSamples},
      {"frame_drive", &Sys::mFrameDrive, &Sys::SetFrameDrive},
      {"pause_offscreen", &Sys::mPauseOffscreen, &Sys::SetPauseOffscreen},
  };
  return mEmitter.SyncProperty(value, path, index, op) ||
         kProperties.Sync<RndAnimatable, RndTransformable, RndDrawable>(*this, value, path, index,
                                                                        op);
}

bool RndParticleSys::Emitter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Emitter> kProperties{
      {"emit_rate", &Emitter::emitRate},
      {"screen_aspect", &Emitter::screenAspect},
      {"life", &Emitter::life},
      {"speed", &Emitter::speed},
      {"start_size", &Emitter::startSize},
      {"delta_size", &Emitter::deltaSize},
      {"force_dir", &Emitter::force},
      {"start_color_low", &Emitter::startColorLow},
      {"start_color_high", &Emitter::startColorHigh},
      {"start_alpha_low", [](Emitter& self) -> float& { return self.startColorLow.a; }},
      {"start_alpha_high", [](Emitter& self) -> float& { return self.startColorHigh.a; }},
      {"end_color_low", &Emitter::endColorLow},
      {"end_color_high", &Emitter::endColorHigh},
      {"end_alpha_low", [](Emitter& self) -> float& { return self.endColorLow.a; }},
      {"end_alpha_high", [](Emitter& self) -> float& { return self.endColorHigh.a; }},
      {"max_burst", &Emitter::maxBursts},
      {"time_between", &Emitter::timeBetweenBursts},
      {"peak_rate", &Emitter::burstPeakRate},
      {"duration", &Emitter::burstDuration},
      {"spin", &Emitter::spin},
      {"rpm", &Emitter::rpm},
      {"rpm_drag", &Emitter::rpmDrag},
      {"start_offset", &Emitter::startOffset},
      {"end_offset", &Emitter::endOffset},
      {"random_direction", &Emitter::randomDirection},
      {"box_extent_1", &Emitter::boxExtent1},
      {"box_extent_2", &Emitter::boxExtent2},
      {"pitch", [](Emitter& self, DataNode& value, DataArray* path, int index,
                   PropOp op) { return AngleVectorSync(self.pitch, value, path, index, op); }},
      {"yaw", [](Emitter& self, DataNode& value, DataArray* path, int index,
                 PropOp op) { return AngleVectorSync(self.yaw, value, path, index, op); }},
      {"pre_spawn", &Emitter::preSpawn},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}
