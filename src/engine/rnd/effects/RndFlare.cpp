#include "engine/rnd/effects/RndFlare.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndMat.h"

RndFlare::RndFlare() = default;

RndFlare::~RndFlare() {
  if (TheRnd) TheRnd->RemovePointTest(this);
}

void RndFlare::SetMat(RndMat* mat) { mMat = mat; }

void RndFlare::SetSteps(int steps) {
  steps = std::max(steps, 1);
  mStep = mStep >= mSteps ? steps : mStep * (steps / mSteps);
  mSteps = steps;
}

void RndFlare::SetPointTest(bool test) {
  if (mPointTest && !test) TheRnd->RemovePointTest(this);
  mPointTest = test;
}

void RndFlare::Mats(std::vector<RndMat*>& mats) { ListOwnMat(this, mMat, mats); }

Vtn::Rect RndFlare::CalcRect(const Vector2& screenPosition) {
  float size = mSizes.x;
  if (mSizes.x != mSizes.y) {
    const float facing = -Dot(RndCam::Current()->WorldXfm().m.y, WorldXfm().m.y);
    size = Interp(mSizes.x, mSizes.y, std::max(facing, 0.0f));
  }
  const float screenWidth = TheRnd->Width();
  const float screenHeight = TheRnd->Height();
  const float width = size * screenWidth;
  const float height = width * screenHeight / (screenWidth * TheRnd->YRatio());
  return {screenPosition.x * screenWidth - width / 2, screenPosition.y * screenHeight - height / 2,
          width, height};
}

bool RndFlare::RectOffscreen(const Vtn::Rect& rect) const {
  return rect.x + rect.w < 0 || rect.y + rect.h < 0 || rect.x > TheRnd->Width() ||
         rect.y > TheRnd->Height();
}

void RndFlare::DrawShowing() {
  if (TheRnd->GetDrawMode() != Rnd::kDrawNormal || !RndCam::Current()) return;
  Vector2 screen;
  const float depth = RndCam::Current()->WorldToScreen(WorldXfm().v, screen);
  const Vtn::Rect rect = CalcRect(screen);
  if (RectOffscreen(rect) || depth <= 0) {
    mStep = 0;
    return ForgetResults();
  }
  const float fade = StepFade();
  if (fade <= 0 || rect.w * rect.h == 0) return;
  const float nearness = mRange.x == mRange.y ? 1 : (depth - mRange.y) / (mRange.x - mRange.y);
  if (mMat) SetUpMat(std::clamp(fade * nearness, 0.0f, 1.0f), screen.x);
  TheRnd->DrawRect(rect, Vtn::Color{}, mMat);
}

float RndFlare::StepFade() {
  // The first answer after a gap is shown at once: there is nothing to fade from.
  const bool firstAnswer = mPointTest && mResultReady && !mLastResultReady;
  if (mPointTest) {
    mLastResultReady = std::exchange(mResultReady, false);
    TheRnd->TestPoint(WorldXfm().v, this);
  } else {
    mVisible = true;
  }
  const int steps = std::max(mSteps, 1);
  if (firstAnswer) {
    mStep = mVisible ? steps : 0;
  } else {
    mStep = mVisible ? std::min(mStep, steps - 1) + 1 : std::clamp(mStep - 1, 0, steps);
  }
  return static_cast<float>(mStep) / steps;
}

void RndFlare::SetUpMat(float brightness, float screenX) {
  Vtn::Color color{brightness, brightness, brightness};
  if (mMat->UseEnviron() && RndEnviron::sCurrent) {
    color = color * RndEnviron::sCurrent->AmbientColor();
  }
  mMat->SetColor(color);
  if (mMat->GetTexGen() == RndMat::kTexGenXfm) {
    // The picture turns as the flare crosses the screen.
    Transform xfm = mMat->TexXfm();
    RotateAboutZ(Vtn::Matrix3{}, screenX - 0.5f, xfm.m);
    mMat->SetTexXfm(xfm);
  }
}

DataNode RndFlare::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndFlare> kMessages{
      {"set_steps", &RndFlare::SetSteps},
      {"set_point_test", &RndFlare::SetPointTest},
  };
  return kMessages.Dispatch<RndTransformable, RndDrawable, Vtn::Object>(*this, msg, warn);
}

bool RndFlare::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndFlare> kProperties{
      {"mat", &RndFlare::mMat},
      {"sizes", &RndFlare::mSizes},
      {"steps", &RndFlare::mSteps},
      {"range", &RndFlare::mRange},
      {"point_test", &RndFlare::mPointTest},
  };
  return kProperties.Sync<RndTransformable, RndDrawable>(*this, value, path, index, op);
}

void RndFlare::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* source = dynamic_cast<const RndFlare*>(from);
  if (!source) return;
  mSizes = source->mSizes;
  mMat = source->mMat;
  mVisible = source->mVisible;
  mRange = source->mRange;
  mSteps = source->mSteps;
  mPointTest = source->mPointTest;
  ForgetResults();
}

void RndFlare::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 4) Vtn::Object::Load(in);
  RndTransformable::Load(in);
  RndDrawable::Load(in);
  if (rev >= 1) in >> mMat;
  in >> mSizes.x;
  mSizes.y = rev >= 3 ? in.Get<float>() : mSizes.x;
  if (rev >= 2) in >> mRange >> mSteps;
  if (rev >= 5) in >> mPointTest;
  ForgetResults();
}
