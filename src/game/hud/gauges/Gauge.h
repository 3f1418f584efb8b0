#pragma once

#include "engine/rnd/scene/RndDir.h"

/// The base of the displays that scripts drive through properties. A gauge sets the frames of its
/// own animations, so the scene that holds it cannot.
///
/// The gauges belong to the scene format, and no scene of the disc has one. What a song shows is in
/// hud/meters.
class Gauge : public RndDir {
 public:
  void SetFrame(float, float) override {}

 protected:
  /// Subscribes to a broadcast of the scene that holds the gauge, if one does.
  void ListenToHolder(Symbol event);
  void StopListeningToHolder();

 private:
  RndDir* Holder() const;
};
