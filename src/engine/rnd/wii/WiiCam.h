#pragma once

#include "engine/rnd/scene/RndCam.h"
#include "platform/gpu/Types.h"

/// The camera of the back end: selecting it sets the device's target, projection and viewport.
class WiiCam : public RndCam {
 public:
  /// From the world to the device's view space, as of the last Select of any camera.
  static const Transform& View() { return sView; }

  void Select() override;
  /// The depth buffer's value for a point at that distance in front of the camera.
  uint32_t ProjectZ(float depth) const override;

 private:
  platform::gpu::Matrix44 DeviceProjection() const;
  platform::gpu::Viewport DeviceViewport() const;

  static inline constinit Transform sView;
};
