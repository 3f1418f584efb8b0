#include "engine/synth/sequence/SynthEmitter.h"

#include <cmath>

#include "engine/math/Scalar.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/synth/sequence/Sfx.h"

namespace {

/// x is to the listener's right and y ahead. The pan is 0 ahead, 2 to the right and 4 behind.
float PanTowards(const Vector3& offset) {
  const float pan = 2.0f - 4.0f / kPi * std::atan2(offset.y, offset.x);
  return pan > 4.0f ? pan - 8.0f : pan;
}

}  // namespace

SynthEmitter::~SynthEmitter() { Silence(); }

void SynthEmitter::Silence() { delete mInstance.Get(); }

void SynthEmitter::Poll() {
  if (!mSfx || !mListener || !mEnabled) return;
  const Transform& listener = mListener->WorldXfm();
  const Vector3 offset = (WorldXfm().v - listener.v) * Inverse(listener.m);
  const float distance = Length(offset);
  if (distance > mOuterRadius) return Silence();

  if (!mInstance) mInstance = static_cast<SfxInst*>(mSfx->MakeInst());
  mInstance->SetVolume(VolumeAt(distance));
  mInstance->SetPan(PanTowards(offset));
  if (!mInstance->Started()) mInstance->Start();
}

float SynthEmitter::VolumeAt(float distance) const {
  if (distance <= mInnerRadius) return mInnerVolume;
  return Interp(mInnerVolume, mOuterVolume,
                (distance - mInnerRadius) / (mOuterRadius - mInnerRadius));
}

DataNode SynthEmitter::Handle(DataArray* msg, bool warn) {
  return MessageTable<SynthEmitter>::DispatchToBases<RndTransformable, RndDrawable, Vtn::Object>(
      *this, msg, warn);
}

bool SynthEmitter::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<SynthEmitter> kProperties{
      {"sfx", &SynthEmitter::mSfx, &SynthEmitter::Silence},
      {"listener", &SynthEmitter::mListener, &SynthEmitter::Silence},
      {"enabled", &SynthEmitter::mEnabled, &SynthEmitter::Silence},
      {"inner_radius", &SynthEmitter::mInnerRadius},
      {"outer_radius", &SynthEmitter::mOuterRadius},
      {"inner_volume", &SynthEmitter::mInnerVolume},
      {"outer_volume", &SynthEmitter::mOuterVolume},
  };
  return kProperties.Sync<RndTransformable, RndDrawable>(*this, value, path, index, op);
}

void SynthEmitter::Load(BinStream& in) {
  constexpr int kRevision = 3;
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) return;
  Vtn::Object::Load(in);
  RndTransformable::Load(in);
  RndDrawable::Load(in);
  in >> mSfx >> mListener >> mEnabled;
  if (rev >= 2) in >> mOuterRadius >> mInnerRadius;
  if (rev >= 3) in >> mOuterVolume >> mInnerVolume;
  Silence();
}

void SynthEmitter::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* emitter = dynamic_cast<const SynthEmitter*>(from);
  if (!emitter) return;
  mSfx = emitter->mSfx;
  mListener = emitter->mListener;
  mEnabled = emitter->mEnabled;
  mInnerRadius = emitter->mInnerRadius;
  mOuterRadius = emitter->mOuterRadius;
  mInnerVolume = emitter->mInnerVolume;
  mOuterVolume = emitter->mOuterVolume;
  Silence();
}
