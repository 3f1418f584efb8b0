#include "engine/rnd/texture/RndTexRenderer.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/ScopedValue.h"

void RndTexRenderer::SetOutputTexture(RndTex* texture) {
  mOutputTexture = texture;
  Invalidate();
}

void RndTexRenderer::SetDraw(RndDrawable* draw) {
  mDraw = draw;
  mFirstRender = true;
  Invalidate();
}

void RndTexRenderer::SetDrawPreClear(bool preClear) {
  mDrawPreClear = preClear;
  UpdatePreClearState();
}

void RndTexRenderer::AddPreClearDraw() { TheRnd->AddPreClearDraw(this); }

void RndTexRenderer::RemovePreClearDraw() { TheRnd->RemovePreClearDraw(this); }

void RndTexRenderer::UpdatePreClearState() {
  if (mDrawPreClear) {
    AddPreClearDraw();
  } else {
    RemovePreClearDraw();
  }
  Invalidate();
}

void RndTexRenderer::DrawShowing() {
  if (!mDrawPreClear) DrawToTexture();
}

bool RndTexRenderer::MayDraw() const {
  if (TheRnd->GetDrawMode() != Rnd::kDrawNormal) return false;
  if (mDrawing) return false;  // It is in the group that it draws.
  if (Dir() && (mDraw.Is(Dir()) || Dir()->IsLoading())) return false;
  return !mDrawWorldOnly || (TheRnd->ProcCommands() & kProcFirstSlice);
}

void RndTexRenderer::DrawToTexture() {
  if (!MayDraw()) return;
  if (mNeedsRender && mDraw && mOutputTexture) {
    if (!mOutputTexture->IsRenderTarget()) return;
    if (!mForce) HandleType(Message("pre_render"));
    if (mDraw && mOutputTexture) Render();
  }
  if (!mForce) mNeedsRender = false;
}

void RndTexRenderer::Render() {
  const ScopedValue drawing(mDrawing, true);
  auto* dir = dynamic_cast<RndDir*>(mDraw.Get());
  const bool impostor = dir && mImpostorHeight != 0 && RndCam::Current();
  RndCam& cam = *(impostor ? RndCam::Current() : ChooseCam(dir));
  const bool borrowed = impostor || &cam == TheRnd->DefaultCam();
  const Transform place = cam.WorldXfm();
  const float fov = cam.YFov();
  RndCam* previous = RndCam::Current();

  if (impostor) {
    AimImpostor(cam, *dir);
  } else if (borrowed && dir) {
    cam.SetWorldXfm(dir->CurViewport());
  }
  DrawThrough(cam);
  if (borrowed) cam.SetWorldXfm(place);
  if (impostor) cam.SetFrustum(cam.NearPlane(), cam.FarPlane(), fov);
  if (previous) previous->Select();
}

RndCam* RndTexRenderer::ChooseCam(const RndDir* dir) const {
  if (mCam) return mCam;
  if (RndCam* cam = mDraw->CamOverride()) return cam;
  if (auto* cam = dir ? dynamic_cast<RndCam*>(dir->CurCam()) : nullptr) return cam;
  return TheRnd->DefaultCam();
}

void RndTexRenderer::AimImpostor(RndCam& cam, RndDir& dir) const {
  const float halfHeight = mImpostorHeight / 2;
  const Vector3 middle = dir.WorldXfm().v + Vector3{0, 0, halfHeight};
  const float distance = std::max(Length(cam.WorldXfm().v - middle), cam.NearPlane() + halfHeight);
  const Vtn::Matrix3 rotation = cam.WorldXfm().m * dir.WorldXfm().m;
  cam.SetWorldXfm({rotation, middle - distance * rotation.y});
  cam.SetFrustum(cam.NearPlane(), cam.FarPlane(), 2 * std::atan(halfHeight / distance));
}

void RndTexRenderer::DrawThrough(RndCam& cam) {
  cam.SetTargetTex(mOutputTexture);
  cam.Select();
  for (int passes = mFirstRender && mPrimeDraw ? 2 : 1; passes > 0; --passes) {
    DrawBefore();
    mDraw->DrawShowing();
    DrawAfter();
  }
  cam.SetTargetTex(nullptr);
  mFirstRender = false;
}

void RndTexRenderer::ListDrawChildren(std::vector<RndDrawable*>& children) {
  if (mDraw && mDrawResponsible) children.push_back(mDraw);
}

RndAnimatable* RndTexRenderer::GetAnim() const { return dynamic_cast<RndAnimatable*>(mDraw.Get()); }

void RndTexRenderer::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (RndAnimatable* anim = GetAnim()) {
    anim->SetFrame(frame, blend);
    Invalidate();
  }
}

float RndTexRenderer::StartFrame() { return GetAnim() ? GetAnim()->StartFrame() : 0; }

float RndTexRenderer::EndFrame() { return GetAnim() ? GetAnim()->EndFrame() : 0; }

void RndTexRenderer::ListAnimChildren(std::vector<RndAnimatable*>& children) const {
  if (RndAnimatable* anim = GetAnim()) children.push_back(anim);
}

void RndTexRenderer::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  if (rev >= 3) {
    RndAnimatable::Load(in);
    RndDrawable::Load(in);
  }
  if (rev >= 1) {
    mDraw.Load(in, false);
  } else {
    in.Get<FilePath>();
  }
  mCam = nullptr;
  if (rev >= 4) in >> mCam;
  in >> mOutputTexture;
  if (rev >= 2) in >> mForce >> mImpostorHeight;
  mDrawResponsible = rev < 5 || in.Get<bool>();
  mDrawPreClear = rev >= 6 && in.Get<bool>();
  if (rev >= 7) in >> mDrawWorldOnly;
  if (rev >= 8) in >> mPrimeDraw;
  Invalidate();
}

void RndTexRenderer::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* source = dynamic_cast<const RndTexRenderer*>(from);
  if (!source) return;
  mDraw = source->mDraw;
  mCam = source->mCam;
  mOutputTexture = source->mOutputTexture;
  mForce = source->mForce;
  mDrawWorldOnly = source->mDrawWorldOnly;
  mDrawResponsible = source->mDrawResponsible;
  mImpostorHeight = source->mImpostorHeight;
  mDrawPreClear = source->mDrawPreClear;
  mPrimeDraw = source->mPrimeDraw;
  Invalidate();
}

DataNode RndTexRenderer::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndTexRenderer>::DispatchToBases<RndAnimatable, RndDrawable, Vtn::Object>(
      *this, msg, warn);
}

bool RndTexRenderer::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = RndTexRenderer;
  static const PropertyTable<Self> kProperties{
      {"draw", &Self::mDraw, &Self::SetDraw},
      {"cam", &Self::mCam, &Self::Invalidate},
      {"output_texture", &Self::mOutputTexture, &Self::Invalidate},
      {"force", &Self::mForce, &Self::Invalidate},
      {"imposter_height", &Self::mImpostorHeight, &Self::Invalidate},
      {"prime_draw", &Self::mPrimeDraw, &Self::Invalidate},
      {"draw_pre_clear", &Self::mDrawPreClear, &Self::UpdatePreClearState},
      {"draw_world_only", &Self::mDrawWorldOnly},
      {"draw_responsible", &Self::mDrawResponsible},
  };
  return kProperties.Sync<RndAnimatable, RndDrawable, Vtn::Object>(*this, value, path, index, op);
}
