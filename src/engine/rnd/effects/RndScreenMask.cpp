#include "engine/rnd/effects/RndScreenMask.h"

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"

void RndScreenMask::DrawShowing() {
  RndCam* cam = RndCam::Current();
  if (TheRnd->GetDrawMode() != Rnd::kDrawNormal || !cam) return;
  const RndTex* target = cam->TargetTex();
  const float width = target ? target->Width() : TheRnd->Width();
  const float height = target ? target->Height() : TheRnd->Height();
  if (mUseCamRect || target) {
    const Vtn::Rect& view = cam->ScreenRect();
    Fill({view.x * width, view.y * height, view.w * width, view.h * height});
  } else {
    // Only the default camera is sure to reach the whole screen.
    TheRnd->DefaultCam()->Select();
    Fill({0, 0, width, height});
    cam->Select();
  }
}

void RndScreenMask::Fill(const Vtn::Rect& area) const {
  TheRnd->DrawRect(
      {area.x + mRect.x * area.w, area.y + mRect.y * area.h, mRect.w * area.w, mRect.h * area.h},
      mColor, mMat);
}

DataNode RndScreenMask::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndScreenMask>::DispatchToBases<RndDrawable, Vtn::Object>(*this, msg, warn);
}

bool RndScreenMask::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<RndScreenMask> kProperties{
      {"mat", &RndScreenMask::mMat},
      {"color", &RndScreenMask::mColor},
      {"alpha", [](RndScreenMask& self) -> float& { return self.mColor.a; }},
      {"screen_rect", &RndScreenMask::mRect},
      {"use_cam_rect", &RndScreenMask::mUseCamRect},
  };
  return kProperties.Sync<RndDrawable>(*this, value, path, index, op);
}

void RndScreenMask::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndScreenMask*>(from)) {
    mMat = source->mMat;
    mColor = source->mColor;
    mRect = source->mRect;
    mUseCamRect = source->mUseCamRect;
  }
}

void RndScreenMask::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  RndDrawable::Load(in);
  in >> mMat >> mColor;
  if (rev >= 1) in >> mRect;
  if (rev >= 2) in >> mUseCamRect;
}
