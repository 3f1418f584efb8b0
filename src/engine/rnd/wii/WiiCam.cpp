#include "engine/rnd/wii/WiiCam.h"

#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/wii/WiiEnviron.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiRnd.h"

namespace {

/// From y forward and z up to y up and -z forward.
constexpr Transform kWiiXfm{{{1, 0, 0}, {0, 0, -1}, {0, 1, 0}}};

}  // namespace

void WiiCam::Select() {
  RndCam::Select();
  if (RndTex* target = TargetTex()) {
    target->MakeDrawTarget();
  } else {
    TheWiiRnd->MakeDrawTarget();
  }
  sView = InverseWorldXfm() * kWiiXfm;
  TheWiiRnd->Device().SetProjection(DeviceProjection());
  TheWiiRnd->Device().SetMirrored(Determinant(sView.m) < 0);
  TheWiiRnd->SetViewport(DeviceViewport());
  ++TheWiiRnd->Stats().cams;

  // Lights, and some texture coordinates, are worked out in view space.
  WiiMat::Forget();
  if (auto* env = dynamic_cast<WiiEnviron*>(RndEnviron::sCurrent)) env->UpdateLights();
}

gpu::Matrix44 WiiCam::DeviceProjection() const {
  const float near = NearPlane();
  const float far = FarPlane();
  const float range = far - near;
  gpu::Matrix44 m{};
  m[0][0] = LocalProjection().m.x.x * ScreenRect().w;
  m[1][1] = -LocalProjection().m.z.y * ScreenRect().h;
  if (YFov() == 0) {
    m[2] = {0, 0, 1 / range, -near / range};
    m[3] = {0, 0, 0, 1};
  } else {
    m[2] = {0, 0, -near / range, -far * near / range};
    m[3] = {0, 0, -1, 0};
  }
  return m;
}

gpu::Viewport WiiCam::DeviceViewport() const {
  const gpu::Rect frame = TheWiiRnd->Device().Target()->Bounds();
  const Vtn::Rect& rect = ScreenRect();
  return {
      {rect.x * frame.width, rect.y * frame.height, rect.w * frame.width, rect.h * frame.height},
      ZRange().x,
      ZRange().y};
}

uint32_t WiiCam::ProjectZ(float depth) const {
  const float unit = FarPlane() / (FarPlane() - NearPlane()) * (depth - NearPlane()) / depth;
  return std::max(TruncateToInt(gpu::Device::kFarDepth * Interp(ZRange().x, ZRange().y, unit)), 0);
}
