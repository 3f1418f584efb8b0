#include "engine/rnd/anim/RndLightAnim.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndLight.h"

DataNode RndLightAnim::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndLightAnim> kMessages{
      {"copy_keys", &RndLightAnim::OnCopyKeys},
  };
  return kMessages.Dispatch<KeyAnimatorBase>(*this, msg, warn);
}

void RndLightAnim::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndLightAnim*>(from);
  if (!source) return;
  mLight = source->mLight;
  CopyKeys(*source, type);
}

void RndLightAnim::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 2) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  Keys<Vtn::Color> obsolete;
  in >> mLight;
  if (rev == 0) in >> obsolete;
  in >> OwnKeys();
  if (rev == 0) in >> obsolete;
  LoadKeysOwner(in);
}

void RndLightAnim::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mLight || PlayedKeys().empty()) return;
  mLight->SetColor(BlendKeys(PlayedKeys(), frame, mLight->Color(), blend));
}

float RndLightAnim::EndFrame() { return PlayedKeys().LastFrame(); }

void RndLightAnim::SetKey(float frame) {
  if (mLight) PlayedKeys().Add(mLight->Color(), frame, true);
}

void RndLightAnim::OnCopyKeys(const RndLightAnim* source, float brightness) {
  if (!source) return;
  CopyKeys(*source, kCopyDeep);
  for (Key<Vtn::Color>& key : OwnKeys()) key.value *= brightness;
}
