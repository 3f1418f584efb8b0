#pragma once

#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndPollable.h"
#include "engine/rnd/scene/RndTransformable.h"

class Sfx;
class SfxInst;

/// A source of sound in a scene. While its listener is near it keeps a sound effect playing, at a
/// level and pan that follow where the listener finds it.
class SynthEmitter : public RndTransformable, public RndDrawable, public RndPollable {
 public:
  OBJ_CLASS_NAME("SynthEmitter")

  ~SynthEmitter() override;

  void Poll() override;
  void Highlight() override { RndDrawable::Highlight(); }
  int CollidePlane(const Plane&) override { return 0; }

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;

 private:
  void Silence();
  float VolumeAt(float distance) const;

  ObjPtr<Sfx> mSfx{this};
  ObjPtr<SfxInst> mInstance{this};
  ObjPtr<RndTransformable> mListener{this};
  bool mEnabled = true;
  float mInnerRadius = 10.0f;
  float mOuterRadius = 100.0f;
  float mInnerVolume = 0.0f;  ///< dB
  float mOuterVolume = -40.0f;
};
