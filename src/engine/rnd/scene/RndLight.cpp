#include "engine/rnd/scene/RndLight.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/texture/RndTex.h"

RndLight::RndLight() { mColorOwner = this; }

DataNode RndLight::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndLight> kMessages{{"set_showing", &RndLight::SetShowing}};
  return kMessages.Dispatch<RndTransformable, Vtn::Object>(*this, msg, warn);
}

bool RndLight::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndLight> kProperties{
      {"animate_color_from_preset", &RndLight::mAnimateColorFromPreset},
      {"animate_position_from_preset", &RndLight::mAnimatePositionFromPreset},
      {"type", &RndLight::mType, &RndLight::SetLightType},
      {"range", &RndLight::mRange, &RndLight::SetRange},
      {"falloff_start", &RndLight::mFalloffStart, &RndLight::SetFalloffStart},
      {"color", &RndLight::PackedColor,
       [](RndLight& self, int packed) { self.SetPackedColor(packed, self.Intensity()); }},
      {"intensity", &RndLight::Intensity,
       [](RndLight& self, float intensity) { self.SetPackedColor(self.PackedColor(), intensity); }},
      {"topradius", &RndLight::TopRadius, &RndLight::SetTopRadius},
      {"botradius", &RndLight::BotRadius, &RndLight::SetBotRadius},
      {"softness", &RndLight::ConeSoftness, &RndLight::SetConeSoftness},
      {"displacement", [](RndLight& self) -> float& { return self.mCone.displacement; }},
      {"color_owner", &RndLight::ColorOwner, &RndLight::SetColorOwner},
      {"texture", &RndLight::mTexture},
  };
  return kProperties.Sync<RndTransformable>(*this, value, path, index, op);
}

void RndLight::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  const auto* source = dynamic_cast<const RndLight*>(from);
  if (!source) return;
  mColor = source->mColor;
  mType = source->mType;
  mAnimateColorFromPreset = source->mAnimateColorFromPreset;
  mAnimatePositionFromPreset = source->mAnimatePositionFromPreset;
  if (type != kCopyMerge) mRange = source->mRange;
  mFalloffStart = source->mFalloffStart;
  mCone = source->mCone;
  mTexture = source->mTexture;
  mShadowCasters = source->mShadowCasters;
  const bool sharesColor =
      type == kCopyShallow || (type == kCopyMerge && source->ColorOwner() != source);
  SetColorOwner(sharesColor ? source->ColorOwner() : this);
}

void RndLight::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 4) Vtn::Object::Load(in);
  RndTransformable::Load(in);
  in >> mColor;
  if (rev < 2) in.Skip(8 * sizeof(float));
  if (rev < 3) in.Skip(2 * sizeof(float));
  in >> mRange;
  if (rev < 3) in.Skip(3 * sizeof(float));
  if (rev >= 1) in >> mType;
  if (rev >= 12) in >> mFalloffStart;
  if (rev >= 6) in >> mAnimateColorFromPreset >> mAnimatePositionFromPreset;
  if (rev >= 7) in >> mCone.topRadius >> mCone.botRadius >> mCone.softness >> mCone.displacement;
  if (rev >= 8) in >> mTexture;
  // These two revisions named the shadow casters.
  if (rev == 8) ObjPtr<RndDrawable>(this).Load(in, false);
  if (rev == 9) ObjPtrList<RndDrawable>(this).Load(in, false);
  if (rev >= 11) {
    in >> mColorOwner;
    SetColorOwner(mColorOwner);
  }
}

void RndLight::Replace(Vtn::Object* from, Vtn::Object* to) {
  RndTransformable::Replace(from, to);
  if (!mColorOwner.Is(from)) return;
  const auto* light = dynamic_cast<RndLight*>(to);
  SetColorOwner(light ? light->ColorOwner() : this);
}

float RndLight::Intensity() const { return std::max({1.0f, Color().r, Color().g, Color().b}); }

int RndLight::PackedColor() const { return (Color() * (1 / Intensity())).Pack(); }

void RndLight::SetPackedColor(int packed, float intensity) {
  const Vtn::Color color = Vtn::Color::FromPacked(packed);
  SetColor({color.r * intensity, color.g * intensity, color.b * intensity, Color().a});
}

Vector2 RndLight::CalcCosines() const {
  constexpr float kHardEdge = 0.001f;
  if (mCone.softness <= kHardEdge) return {};
  return {-1 / mCone.softness, 1 / mCone.softness};
}
