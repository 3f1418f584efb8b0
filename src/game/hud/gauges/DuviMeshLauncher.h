#pragma once

#include <vector>

#include "engine/math/Color.h"
#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndPollable.h"

class RndMultiMesh;
class RndParticleSys;
class RndTransAnim;
class RndTransformable;

/// Sends copies of a mesh flying along animations, and fires bursts of particles, when the scripts
/// of the scene that it lives in say so. It has the multimesh's instances to itself.
class DuviMeshLauncher : public RndPollable {
 public:
  OBJ_CLASS_NAME("DuviMeshLauncher")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void Load(BinStream& in) override;
  void Poll() override;

  /// The copy lasts as long as the animation. `parent`, which carries it, may be null.
  void Launch(RndTransAnim* anim, RndTransformable* parent);
  /// The overrides stay on the particle system afterwards.
  void LaunchParticles();

 private:
  struct MeshInstance {
    Transform Xfm() const;

    ObjPtr<RndTransAnim> anim;
    ObjPtr<RndTransformable> parent;
    float frame = 0;
  };

  /// What a burst changes in the particle system: each value whose flag is set.
  struct Overrides {
    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
    void Load(BinStream& in);
    void ApplyTo(RndParticleSys& system) const;

    bool useLife = false;
    float life = 0;
    bool useSpeed = false;
    float speed = 0;
    bool useSize = false;
    float size = 0;
    bool useDeltaSize = false;
    float deltaSize = 0;
    bool useStartColor = false;
    Vtn::Color startColor{1, 1, 1, 1};
    bool useMidColor = false;  ///< Scenes carry it, but particles have no such colour.
    Vtn::Color midColor{1, 1, 1, 1};
    bool useEndColor = false;
    Vtn::Color endColor{1, 1, 1, 1};
    bool useEmitDirection = false;
    float pitchLow = 0;  ///< Degrees, as are the next three.
    float pitchHigh = 0;
    float yawLow = 0;
    float yawHigh = 0;
  };

  void OnLaunch(RndTransAnim* anim, std::optional<RndTransformable*> parent);
  void UpdateFrames(float frames);
  void ConstructTransforms();

  ObjPtr<RndMultiMesh> mMultiMesh{this};
  std::vector<MeshInstance> mInstances;  ///< In the order of launch.
  ObjPtr<RndParticleSys> mParticles{this};
  ObjPtr<RndTransformable> mEmitPoint{this};
  int mNumParticles = 0;
  Overrides mOverrides;
};
