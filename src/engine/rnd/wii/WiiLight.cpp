#include "engine/rnd/wii/WiiLight.h"

#include "engine/rnd/wii/WiiCam.h"
#include "engine/rnd/wii/WiiRnd.h"

namespace {

/// So far that the light's direction is the same everywhere, yet the square still fits a float.
constexpr float kDirectionalDistance = 1e18f;

}  // namespace

void WiiLight::Update(int slot) {
  mDeviceLight.color = ToGpu(Color());
  mDeviceLight.intensity = Intensity();
  mDeviceLight.halfDistance = Range() / 2;
  UpdatePosition();
  TheWiiRnd->Device().SetLight(slot, mDeviceLight);
  ++TheWiiRnd->Stats().lights;
}

void WiiLight::UpdatePosition() {
  if (!RndCam::Current()) return;
  const Transform& view = WiiCam::View();
  if (LightType() == kPoint) {
    mDeviceLight.position = ToGpu(WorldXfm().v * view);
  } else if (LightType() == kDirectional) {
    mDeviceLight.position = ToGpu(Normalized(WorldXfm().m.y * view.m) * -kDirectionalDistance);
  }
}
