#pragma once

#include "engine/math/Transform.h"

struct ShakeSettings;

/// The wobble of a hand-held camera: random impulses move a goal, and a spring follows it. Each
/// camera shot has one.
class CameraShake {
 public:
  /// Takes one step, unless the song's clock stands still.
  void Poll(const ShakeSettings& settings);
  Transform Shaken(const Transform& pose) const;

 private:
  struct Spring {
    /// `rate` is the length of the step, in sixtieths of a second.
    void Step(float rate);

    Vector3 value;
    Vector3 goal;
    Vector3 velocity;
  };

  void AddImpulse(float amplitude, const Vector2& maxAngles);

  Spring mOffset;
  Spring mAngles;
};
