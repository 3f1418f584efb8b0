#include "engine/rnd/particles/RndParticleSysAnim.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/particles/RndParticleSys.h"

namespace {

void BlendColorRange(const Keys<Vtn::Color>& keys, float frame, float blend, Vtn::Color& low,
                     Vtn::Color& high) {
  if (keys.empty()) return;
  const Vtn::Color spread = high - low;
  low = BlendKeys(keys, frame, low, blend);
  high = low + spread;
}

}  // namespace

void RndParticleSysAnim::SetParticleSys(RndParticleSys* system) { mParticleSys = system; }

void RndParticleSysAnim::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mParticleSys) return;
  RndParticleSys::Emitter& e = mParticleSys->Settings();
  BlendColorRange(StartColorKeys(), frame, blend, e.startColorLow, e.startColorHigh);
  BlendColorRange(EndColorKeys(), frame, blend, e.endColorLow, e.endColorHigh);
  e.emitRate = BlendKeys(EmitRateKeys(), frame, e.emitRate, blend);
  e.speed = BlendKeys(SpeedKeys(), frame, e.speed, blend);
  e.life = BlendKeys(LifeKeys(), frame, e.life, blend);
  e.startSize = BlendKeys(StartSizeKeys(), frame, e.startSize, blend);
}

float RndParticleSysAnim::EndFrame() {
  return std::max({StartColorKeys().LastFrame(), EndColorKeys().LastFrame(),
                   EmitRateKeys().LastFrame(), SpeedKeys().LastFrame(), LifeKeys().LastFrame(),
                   StartSizeKeys().LastFrame()});
}

void RndParticleSysAnim::SetKey(float frame) {
  if (!mParticleSys) return;
  const RndParticleSys::Emitter& e = mParticleSys->Settings();
  StartColorKeys().Add(e.startColorLow, frame, true);
  EndColorKeys().Add(e.endColorLow, frame, true);
  EmitRateKeys().Add(e.emitRate, frame, true);
  SpeedKeys().Add(e.speed, frame, true);
  LifeKeys().Add(e.life, frame, true);
  StartSizeKeys().Add(e.startSize, frame, true);
}

DataNode RndParticleSysAnim::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndParticleSysAnim> kMessages{
      {"set_particle_sys", &RndParticleSysAnim::SetParticleSys},
  };
  return kMessages.Dispatch<KeyAnimatorBase>(*this, msg, warn);
}

void RndParticleSysAnim::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndParticleSysAnim*>(from)) {
    mParticleSys = source->mParticleSys;
    CopyKeys(*source, type);
  }
}

void RndParticleSysAnim::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 3) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  ParticleSysKeys& keys = OwnKeys();
  in >> mParticleSys >> keys.startColor >> keys.endColor;
  if (rev < 2) return LoadSingleEmitRates(in, rev);
  in >> keys.emitRate;
  LoadKeysOwner(in);
  in >> keys.speed >> keys.life >> keys.startSize;
}

void RndParticleSysAnim::LoadSingleEmitRates(BinStream& in, int rev) {
  const auto rates = in.Get<Keys<float>>();
  LoadKeysOwner(in);
  const float highScale = rev == 1 ? in.Get<float>() : 1;
  OwnKeys().emitRate.clear();
  for (const auto& [rate, frame] : rates) {
    OwnKeys().emitRate.push_back({{rate, rate * highScale}, frame});
  }
}
