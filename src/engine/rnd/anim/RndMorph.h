#pragma once

#include "engine/math/Keys.h"
#include "engine/rnd/scene/RndAnimatable.h"

class RndMesh;

/// Blends poses of one shape into a mesh; all have the same order of vertices, and must be mutable.
/// The first pose takes the weight that the others leave. Lives in a scene. Its end frame is 0
/// whatever the keys, so whoever plays it gives the range.
class RndMorph : public RndAnimatable {
 public:
  OBJ_CLASS_NAME("Morph")

  struct Pose {
    explicit Pose(Vtn::Object* owner) : mesh(owner) {}

    ObjPtr<RndMesh> mesh;
    Keys<float> weights;
  };

  DataNode Handle(DataArray* msg, bool warn) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void SetFrame(float frame, float blend) override;
  /// 0 for an empty list.
  float InterpWeight(const Keys<float>& keys, float frame) const;

 private:
  /// Adds `weight` of the pose to the target's first `mixed` vertices, and overwrites the others.
  void MixIn(const RndMesh& pose, float weight, size_t& mixed);
  /// Reports an index outside the poses, and gives null.
  Pose* FindPose(int index);

  void OnSetNumPoses(int count);
  RndMesh* OnPoseMesh(int index);
  void OnSetPoseMesh(int index, RndMesh* mesh);
  void OnSetPoseWeight(int index, float frame, float weight);

  ObjVector<Pose> mPoses{this};
  ObjPtr<RndMesh> mTarget{this};
  bool mNormals = false;
  bool mSpline = false;  ///< Weights ease out of and into each key.
  float mIntensity = 1;  ///< Multiplies every weight but the first pose's.
};
