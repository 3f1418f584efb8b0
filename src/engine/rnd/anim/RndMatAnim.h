#pragma once

#include "engine/rnd/anim/KeyAnimator.h"
#include "engine/rnd/anim/RefKeys.h"
#include "engine/rnd/anim/Rescaler.h"

class RndMat;
class RndTex;

struct MatAnimKeys {
  explicit MatAnimKeys(Vtn::Object* owner) : textures(owner) {}

  Keys<Vtn::Color> colors;  ///< Their alpha has no effect.
  Keys<float> alphas;
  Keys<Vector3> trans;
  Keys<Vector3> scale;
  Keys<Vector3> rot;  ///< Euler angles in radians.
  RefKeys<RndTex> textures;
};

/// Animates a material's colour, alpha, texture and texture transform. Lives in a scene.
class RndMatAnim : public KeyAnimator<RndMatAnim, MatAnimKeys> {
 public:
  OBJ_CLASS_NAME("MatAnim")

  using TexKeys = RefKeys<RndTex>;

  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  float EndFrame() override;
  Vtn::Object* AnimTarget() override { return mMat.Target(); }
  void SetKey(float frame) override;

  // The keys owner's lists
  Keys<Vtn::Color>& ColorKeys() const { return PlayedKeys().colors; }
  Keys<float>& AlphaKeys() const { return PlayedKeys().alphas; }
  Keys<Vector3>& TransKeys() const { return PlayedKeys().trans; }
  Keys<Vector3>& ScaleKeys() const { return PlayedKeys().scale; }
  Keys<Vector3>& RotKeys() const { return PlayedKeys().rot; }
  TexKeys& GetTexKeys() const { return PlayedKeys().textures; }

 private:
  void AnimateTexXfm(float frame, float blend);

  ObjPtr<RndMat> mMat{this};
  Rescaler mRescaler;
};
