#include "engine/rnd/scene/RndEnviron.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndLight.h"
#include "engine/system/data/DataContext.h"

namespace {

auto HasType(RndLight::Type type) {
  return [type](const RndLight* light) { return light && light->LightType() == type; };
}

}  // namespace

RndEnviron::RndEnviron() { mAmbientFogOwner = this; }

RndEnviron::~RndEnviron() {
  if (sCurrent != this) return;
  sCurrent = nullptr;
  sCurrentPos = nullptr;
}

DataNode RndEnviron::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndEnviron> kMessages{
      {"remove_all_lights", [](RndEnviron& self) { self.mLights.clear(); }},
      {"remove_light", &RndEnviron::RemoveLight},
      {"allowable_lights", &RndEnviron::AllowableLights},
      {"num_lights", &RndEnviron::NumLights},
      {"dir_lights", &RndEnviron::DirLights},
      {"num_proj_lights", &RndEnviron::NumProjLights},
      {"select", [](RndEnviron& self) { self.Select(nullptr); }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

/// What an editor offers for an entry of "lights": those not listed, and the entry's own.
DataArrayPtr RndEnviron::AllowableLights() const {
  DataArrayPtr lights = DataArray::New();
  for (RndLight* light : ObjDirItr<RndLight>(Dir(), true)) {
    if (!mLights.contains(light)) lights->Append(light);
  }
  const DataArray* edited = DataVariable("vesk_prop_path").LiteralArray();
  if (edited && edited->Size() == 2) {
    if (RndLight* light = mLights.At(edited->Int(1))) lights->Append(light);
  }
  return lights;
}

bool RndEnviron::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Env = RndEnviron;
  static const PropertyTable<Env> kProperties{
      {"lights", &Env::mLights},
      {"ambient_color", [](Env& self) -> Vtn::Color& { return self.Shared().ambientColor; }},
      {"ambient_alpha", [](Env& self) -> float& { return self.Shared().ambientColor.a; }},
      {"fog_enable", &Env::FogEnable, &Env::SetFogEnable},
      {"fog_start", [](Env& self) -> float& { return self.Shared().fogStart; }},
      {"fog_end", [](Env& self) -> float& { return self.Shared().fogEnd; }},
      {"fog_color", &Env::FogColor, &Env::SetFogColor},
      {"ambient_fog_owner", &Env::AmbientFogOwner, &Env::SetAmbientFogOwner},
      {"fade_out", &Env::FadeOut, &Env::SetFadeOut},
      {"fade_start", [](Env& self) -> float& { return self.mFade.start; }},
      {"fade_end", [](Env& self) -> float& { return self.mFade.end; }},
      {"fade_max", [](Env& self) -> float& { return self.mFade.max; }},
      {"fade_ref", &Env::mFadeRef},
      {"left_out", [](Env& self) -> float& { return self.mFade.leftOut; }},
      {"left_opaque", [](Env& self) -> float& { return self.mFade.leftOpaque; }},
      {"right_opaque", [](Env& self) -> float& { return self.mFade.rightOpaque; }},
      {"right_out", [](Env& self) -> float& { return self.mFade.rightOut; }},
      {"use_color_adjust", &Env::mUseColorAdjust},
      {"animate_from_preset", &Env::mAnimateFromPreset},
  };
  return kProperties.Sync<>(*this, value, path, index, op) ||
         mColorXfm.SyncProperty(value, path, index, op);
}

void RndEnviron::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const RndEnviron*>(from);
  if (!source || type == kCopyMerge) return;
  mLights = source->mLights;
  mFade = source->mFade;
  mFadeRef = source->mFadeRef;
  mUseColorAdjust = source->mUseColorAdjust;
  mColorXfm = source->mColorXfm;
  mAnimateFromPreset = source->mAnimateFromPreset;
  if (type == kCopyShallow) {
    SetAmbientFogOwner(source->AmbientFogOwner());
  } else {
    mAmbientFog = source->Shared();
    SetAmbientFogOwner(this);
  }
}

void RndEnviron::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 2) Vtn::Object::Load(in);
  in >> mLights >> mAmbientFog.ambientColor;
  in >> mAmbientFog.fogStart >> mAmbientFog.fogEnd >> mAmbientFog.fogColor >> mAmbientFog.fogEnable;
  if (rev >= 4) in >> mAnimateFromPreset;
  if (rev >= 5) in >> mFade.enabled >> mFade.start >> mFade.end;
  if (rev >= 6) in >> mFade.max;
  if (rev >= 9) {
    in >> mFadeRef >> mFade.leftOut >> mFade.leftOpaque >> mFade.rightOpaque >> mFade.rightOut;
  }
  if (rev >= 7) {
    in >> mAmbientFogOwner;
    SetAmbientFogOwner(mAmbientFogOwner);
  }
  if (rev >= 8) {
    in >> mUseColorAdjust;
    mColorXfm.Load(in);
  }
}

void RndEnviron::Replace(Vtn::Object* from, Vtn::Object* to) {
  if (!mAmbientFogOwner.Is(from)) return;
  const auto* env = dynamic_cast<RndEnviron*>(to);
  SetAmbientFogOwner(env ? env->AmbientFogOwner() : this);
}

void RndEnviron::Select(const Vector3* position) {
  sCurrent = this;
  sCurrentPos = position;
}

void RndEnviron::AddLight(RndLight* light) {
  if (light && !mLights.contains(light)) mLights.push_back(light);
}

void RndEnviron::RemoveLight(RndLight* light) { mLights.remove(light); }

int RndEnviron::NumProjLights() const {
  return std::count_if(mLights.begin(), mLights.end(), HasType(RndLight::kProjected));
}

RndLight* RndEnviron::FirstPointLight() const {
  const auto found = std::find_if(mLights.begin(), mLights.end(), HasType(RndLight::kPoint));
  return found == mLights.end() ? nullptr : *found;
}

void RndEnviron::SetFogRange(float start, float end) {
  Shared().fogStart = start;
  Shared().fogEnd = end;
}

void RndEnviron::SetFadeRange(float start, float end) {
  mFade.start = start;
  mFade.end = end;
}

RndEnvironScope::RndEnvironScope(RndEnviron* env, const Vector3* position) {
  if (env && env != RndEnviron::sCurrent) env->Select(position);
}

RndEnvironScope::~RndEnvironScope() {
  if (mOuter && mOuter != RndEnviron::sCurrent) mOuter->Select(mOuterPosition);
}
