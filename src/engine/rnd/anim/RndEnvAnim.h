#pragma once

#include "engine/rnd/anim/KeyAnimator.h"

class RndEnviron;

struct EnvAnimKeys {
  Keys<Vtn::Color> ambientColor;
  Keys<Vtn::Color> fogColor;
  Keys<Vector2> fogRange;  ///< Start and end. These keys do not count toward the end frame.
};

/// Animates an environment's ambient colour and fog. Lives in a scene.
class RndEnvAnim : public KeyAnimator<RndEnvAnim, EnvAnimKeys> {
 public:
  OBJ_CLASS_NAME("EnvAnim")

  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  float EndFrame() override;
  Vtn::Object* AnimTarget() override { return mEnviron.Target(); }
  void SetKey(float frame) override;

 private:
  ObjPtr<RndEnviron> mEnviron{this};
};
