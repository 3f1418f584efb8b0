#pragma once

#include <array>

#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"

class JoypadData;
class RndCam;
class RndTransformable;

/// Flies the current venue's camera by a pad, over whatever the shot does: the left stick turns,
/// the right stick moves, and the direction pad zooms and focuses. The camera manager owns it.
class FreeCamera {
 public:
  void SetUser(int userNum) { mUserNum = userNum; }
  bool IsActive() const { return mMode != Mode::kOff; }
  /// From off to flying to frozen, and to off again. It starts from where the camera is.
  void AdvanceState();
  void Poll();

  /// A number from 0 to 4 that is kept for scripts.
  int State() const { return mState; }
  void NextState();

  /// Relative to the parent, if there is one.
  void SetPosition(const Vector3& position) { mXfm.v = position; }
  void SetAngles(const Vector3& radians) { mAngles = radians; }
  void SetParent(RndTransformable* parent);
  /// About which axes it turns with its parent.
  void SetParentDof(bool x, bool y, bool z) { mParentDof = {x, y, z}; }

 private:
  enum class Mode { kOff, kFlying, kFrozen };

  void UpdateFromCamera();
  void Turn(const JoypadData& pad, float ms);
  void Move(const JoypadData& pad, float ms);
  void AdjustLens(const JoypadData& pad, float ms);
  Transform WorldPose() const;
  void ApplyTo(RndCam& cam) const;

  Mode mMode = Mode::kOff;
  int mUserNum = 0;
  int mState = 0;

  Vector3 mAngles;
  Transform mXfm;
  float mFov = 0;
  float mFocalPlane = 1;
  ObjPtr<RndTransformable> mParent;
  std::array<bool, 3> mParentDof{true, true, true};
};
