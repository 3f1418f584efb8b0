#pragma once

#include "engine/rnd/anim/KeyAnimator.h"

class RndLight;

/// Animates a light's colour. Lives in a scene.
class RndLightAnim : public KeyAnimator<RndLightAnim, Keys<Vtn::Color>> {
 public:
  OBJ_CLASS_NAME("LightAnim")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  float EndFrame() override;
  Vtn::Object* AnimTarget() override { return mLight.Target(); }
  void SetKey(float frame) override;

 private:
  void OnCopyKeys(const RndLightAnim* source, float brightness);

  ObjPtr<RndLight> mLight{this};
};
