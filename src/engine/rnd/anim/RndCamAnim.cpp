#include "engine/rnd/anim/RndCamAnim.h"

#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndUtl.h"

namespace {

/// The oldest records hold the field of view across a 4:3 picture.
constexpr float kOldHeightPerWidth = 0.75f;

}  // namespace

void RndCamAnim::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndCamAnim*>(from);
  if (!source) return;
  mCam = source->mCam;
  CopyKeys(*source, type);
}

void RndCamAnim::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 1) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  in >> mCam >> OwnKeys();
  LoadKeysOwner(in);
  if (rev < 2) {
    for (Key<float>& key : OwnKeys()) key.value = ConvertFov(key.value, kOldHeightPerWidth);
  }
}

void RndCamAnim::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mCam || PlayedKeys().empty()) return;
  const float fov = BlendKeys(PlayedKeys(), frame, mCam->YFov(), blend);
  mCam->SetFrustum(mCam->NearPlane(), mCam->FarPlane(), fov);
}

float RndCamAnim::EndFrame() { return PlayedKeys().LastFrame(); }

void RndCamAnim::SetKey(float frame) {
  if (mCam) PlayedKeys().Add(mCam->YFov(), frame, true);
}
