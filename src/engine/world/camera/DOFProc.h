#pragma once

#include "engine/obj/Object.h"

class RndCam;

/// The frame's depth of field, which camera shots set. This class keeps nothing: the back end
/// registers a subclass under its name. There is one shared object, Params().
class DOFProc : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("DOFProc")

  /// Made on first use, and again after Terminate.
  static DOFProc* Params();
  static void Terminate();
  static void SetDepthOfField(RndCam* cam, float focalPlane, float blurDepth, float maxBlur,
                              float minBlur) {
    Params()->Set(cam, focalPlane, blurDepth, maxBlur, minBlur);
  }
  static void UnSetDepthOfField() { Params()->UnSet(); }

  /// Takes the camera, the focal plane, the blur depth and the largest and smallest blur.
  virtual void Set(RndCam*, float, float, float, float) {}
  virtual void UnSet() {}
  virtual bool Enabled() const { return false; }
  virtual float FocalPlane() const { return 1; }
  virtual float BlurDepth() const { return 1; }
  virtual float MaxBlur() const { return 0; }
  virtual float MinBlur() const { return 0; }
};
