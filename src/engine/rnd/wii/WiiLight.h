#pragma once

#include "engine/rnd/scene/RndLight.h"
#include "platform/gpu/Types.h"

/// The light of the back end, which an environment loads into one of the device's slots.
class WiiLight : public RndLight {
 public:
  void Update(int slot);

 private:
  void UpdatePosition();

  platform::gpu::Light mDeviceLight;
};
