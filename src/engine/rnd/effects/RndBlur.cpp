#include "engine/rnd/effects/RndBlur.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndMat.h"

void RndBlur::SetMesh(RndMesh* mesh) { mMesh = mesh; }

void RndBlur::SetLength(int length) {
  mLength = std::max(length, 0);
  mHistory.clear();
}

void RndBlur::SetRate(int rate) {
  mRate = std::max(rate, 1);
  mHistory.clear();
}

void RndBlur::ListDrawChildren(std::vector<RndDrawable*>& children) {
  if (mText) children.push_back(mText);
  if (mMesh) children.push_back(mMesh);
}

void RndBlur::DrawShowing() {
  if (TheRnd->GetDrawMode() != Rnd::kDrawNormal) return;
  if (RndText* text = mText) {
    DrawWithTrail(*text, *text, text->Font() ? text->Font()->Mat() : nullptr);
  } else if (RndMesh* mesh = mMesh) {
    DrawWithTrail(*mesh, *mesh, mesh->Mat());
  }
}

void RndBlur::DrawWithTrail(RndDrawable& drawable, RndTransformable& place, RndMat* mat) {
  drawable.Draw();
  if (mLength == 0 || !mat) return;

  const float fullAlpha = mat->Alpha();
  const RndMat::ZMode zMode = mat->GetZMode();
  const Transform current = place.WorldXfm();
  if (zMode != RndMat::kZModeDisable) mat->SetZMode(RndMat::kZModeTransparent);

  // Between samples every copy fades a little, so nothing jumps when the history shifts.
  --mCountdown;
  const float step = fullAlpha * mFalloff / mLength;
  // Counted in steps, so that rounding cannot keep the last copy from reaching zero.
  float stepsLeft = mLength - static_cast<float>(mRate - mCountdown) / mRate;
  const Transform* previous = &current;
  for (const Transform& xfm : mHistory) {
    const float alpha = step * stepsLeft--;
    if (xfm != *previous && alpha != 0) {
      mat->SetAlpha(alpha);
      place.SetWorldXfm(xfm);
      drawable.Draw();
    }
    previous = &xfm;
  }

  mat->SetAlpha(fullAlpha);
  mat->SetZMode(zMode);
  place.SetWorldXfm(current);
  if (mCountdown == 0) Remember(current);
}

void RndBlur::Remember(const Transform& xfm) {
  if (std::ssize(mHistory) == mLength) mHistory.pop_back();
  mHistory.push_front(xfm);
  mCountdown = mRate;
}

DataNode RndBlur::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndBlur> kMessages{
      {"set_length", &RndBlur::SetLength},
      {"set_rate", &RndBlur::SetRate},
      {"set_falloff", &RndBlur::SetFalloff},
  };
  return kMessages.Dispatch<RndDrawable, Vtn::Object>(*this, msg, warn);
}

void RndBlur::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndBlur*>(from)) {
    mMesh = source->mMesh;
    mText = source->mText;
    mLength = source->mLength;
    mRate = source->mRate;
    mFalloff = source->mFalloff;
  }
  mHistory.clear();
}

void RndBlur::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 3) Vtn::Object::Load(in);
  RndDrawable::Load(in);
  in >> mMesh;
  SetLength(in.Get<int32_t>());
  SetRate(in.Get<int32_t>());
  if (rev >= 1) in >> mFalloff;
  if (rev >= 2) in >> mText;
}
