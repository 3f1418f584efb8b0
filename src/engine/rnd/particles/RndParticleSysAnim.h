#pragma once

#include "engine/rnd/anim/KeyAnimator.h"

class RndParticleSys;

/// A colour key is the low bound, and the high one keeps its distance. The others are whole ranges.
struct ParticleSysKeys {
  Keys<Vtn::Color> startColor;
  Keys<Vtn::Color> endColor;
  Keys<Vector2> emitRate;
  Keys<Vector2> speed;
  Keys<Vector2> life;
  Keys<Vector2> startSize;
};

/// Animates what a particle system's new particles are born with. Lives in a scene.
class RndParticleSysAnim : public KeyAnimator<RndParticleSysAnim, ParticleSysKeys> {
 public:
  OBJ_CLASS_NAME("ParticleSysAnim")

  DataNode Handle(DataArray* msg, bool warn) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  float EndFrame() override;
  Vtn::Object* AnimTarget() override { return mParticleSys.Target(); }
  void SetKey(float frame) override;

  void SetParticleSys(RndParticleSys* system);
  Keys<Vtn::Color>& StartColorKeys() const { return PlayedKeys().startColor; }
  Keys<Vtn::Color>& EndColorKeys() const { return PlayedKeys().endColor; }
  Keys<Vector2>& EmitRateKeys() const { return PlayedKeys().emitRate; }
  Keys<Vector2>& SpeedKeys() const { return PlayedKeys().speed; }
  Keys<Vector2>& LifeKeys() const { return PlayedKeys().life; }
  Keys<Vector2>& StartSizeKeys() const { return PlayedKeys().startSize; }

 private:
  void LoadSingleEmitRates(BinStream& in, int rev);

  ObjPtr<RndParticleSys> mParticleSys{this};
};
