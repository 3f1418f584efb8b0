#include "engine/rnd/anim/RndEnvAnim.h"

#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndEnviron.h"

namespace {

Vector2 FogRange(const RndEnviron& env) { return {env.FogStart(), env.FogEnd()}; }

}  // namespace

void RndEnvAnim::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndEnvAnim*>(from);
  if (!source) return;
  mEnviron = source->mEnviron;
  CopyKeys(*source, type == kCopyMerge ? kCopyDeep : type);
}

void RndEnvAnim::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 4) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  in >> mEnviron >> OwnKeys().ambientColor;
  LoadKeysOwner(in);
  if (rev >= 2) in >> OwnKeys().fogColor;
  if (rev >= 3) in >> OwnKeys().fogRange;
}

void RndEnvAnim::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mEnviron) return;
  RndEnviron& env = *mEnviron;
  const EnvAnimKeys& keys = PlayedKeys();

  Vtn::Color ambient = BlendKeys(keys.ambientColor, frame, env.AmbientColor(), blend);
  ambient.a = env.AmbientColor().a;
  env.SetAmbientColor(ambient);
  env.SetFogColor(BlendKeys(keys.fogColor, frame, env.FogColor(), blend));
  const Vector2 range = BlendKeys(keys.fogRange, frame, FogRange(env), blend);
  env.SetFogRange(range.x, range.y);
}

float RndEnvAnim::EndFrame() {
  return std::max(PlayedKeys().fogColor.LastFrame(), PlayedKeys().ambientColor.LastFrame());
}

void RndEnvAnim::SetKey(float frame) {
  if (!mEnviron) return;
  EnvAnimKeys& keys = PlayedKeys();
  keys.fogColor.Add(mEnviron->FogColor(), frame, true);
  keys.fogRange.Add(FogRange(*mEnviron), frame, true);
  keys.ambientColor.Add(mEnviron->AmbientColor(), frame, true);
}
