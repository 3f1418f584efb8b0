#include "engine/rnd/anim/RndMatAnim.h"

#include "engine/os/MathStream.h"
#include "engine/rnd/anim/ReadObject.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"

void RndMatAnim::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const RndMatAnim*>(from);
  if (!source) return;
  mMat = source->mMat;
  CopyKeys(*source, type);
}

void RndMatAnim::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 6) Vtn::Object::Load(in);
  RndAnimatable::Load(in);
  in >> mMat;
  LoadKeysOwner(in);
  MatAnimKeys& keys = OwnKeys();
  if (rev >= 2) in >> keys.colors >> keys.alphas;
  if (rev >= 7) {
    in >> keys.trans >> keys.scale >> keys.rot;
    keys.textures.Load(in, [&] { return ReadObject<RndTex>(in, this); });
  }
}

void RndMatAnim::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mMat) return;
  AnimateTexXfm(frame, blend);
  if (!GetTexKeys().empty()) mMat->SetDiffuseTex(GetTexKeys().BracketAt(frame).prev->value);
  if (!ColorKeys().empty()) mMat->SetColor(BlendKeys(ColorKeys(), frame, mMat->GetColor(), blend));
  if (!AlphaKeys().empty()) mMat->SetAlpha(BlendKeys(AlphaKeys(), frame, mMat->Alpha(), blend));
}

void RndMatAnim::AnimateTexXfm(float frame, float blend) {
  const bool turns = !RotKeys().empty();
  const bool scales = !ScaleKeys().empty();
  if (!turns && !scales && TransKeys().empty()) return;

  Transform xfm = mMat->TexXfm();
  Vector3 angles;
  Vector3 scale;
  if (blend != 1 && scales) {
    MakeEulerScale(xfm.m, angles, scale);
  } else if (blend != 1) {
    angles = MakeEuler(xfm.m);
  }

  xfm.v = BlendKeys(TransKeys(), frame, xfm.v, blend);
  if (turns) xfm.m = MakeRotMatrix(BlendKeys(RotKeys(), frame, angles, blend), true);
  if (scales) {
    scale = BlendKeys(ScaleKeys(), frame, scale, blend);
    xfm.m = turns ? Scaled(xfm.m, scale) : mRescaler.WithScale(xfm.m, scale);
  }
  mMat->SetTexXfm(xfm);
}

float RndMatAnim::EndFrame() {
  return std::max({ColorKeys().LastFrame(), AlphaKeys().LastFrame(), TransKeys().LastFrame(),
                   ScaleKeys().LastFrame(), RotKeys().LastFrame(), GetTexKeys().LastFrame()});
}

void RndMatAnim::SetKey(float frame) {
  if (!mMat) return;
  Vector3 angles;
  Vector3 scale;
  MakeEulerScale(mMat->TexXfm().m, angles, scale);
  TransKeys().Add(mMat->TexXfm().v, frame, true);
  RotKeys().Add(angles, frame, true);
  ScaleKeys().Add(scale, frame, true);
  GetTexKeys().Add(mMat->DiffuseTex(), frame, true);
  ColorKeys().Add(mMat->GetColor(), frame, true);
  AlphaKeys().Add(mMat->Alpha(), frame, true);
}
