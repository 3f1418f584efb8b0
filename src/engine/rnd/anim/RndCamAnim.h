#pragma once

#include "engine/rnd/anim/KeyAnimator.h"

class RndCam;

/// Animates a camera's vertical field of view, in radians. Lives in a scene.
class RndCamAnim : public KeyAnimator<RndCamAnim, Keys<float>> {
 public:
  OBJ_CLASS_NAME("CamAnim")

  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  float EndFrame() override;
  Vtn::Object* AnimTarget() override { return mCam.Target(); }
  void SetKey(float frame) override;

 private:
  ObjPtr<RndCam> mCam{this};
};
