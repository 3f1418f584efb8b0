#pragma once

#include <vector>

#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"

class RndMesh;
class RndTransformable;

/// Hears of a mesh before its vertices are rewritten, so that it can put them back later.
class SyncMeshCB {
 public:
  virtual ~SyncMeshCB() = default;

  /// `flags` are the RndMesh::SyncFlags of what is about to change.
  virtual void SyncMesh(RndMesh* mesh, int flags) = 0;
  virtual bool HasMesh(RndMesh* mesh) = 0;
};

/// Bends a mesh once and for all by the bones whose names begin with "exo_"; every other bone stays
/// as it was exported. This is how one outfit fits bodies of many shapes. Lives in a scene.
class RndMeshDeform : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("MeshDeform")

  static constexpr int kMaxBones = 64;

  struct BoneDesc {
    explicit BoneDesc(Vtn::Object* owner) : bone(owner) {}

    /// Where the bone stands when its nearest ordinary ancestor is as it was exported.
    Transform ExportWorldXfm() const;

    ObjPtr<RndTransformable> bone;
    Transform offset;     ///< From the mesh's space to the bone's.
    Transform exportXfm;  ///< The world transform of that ancestor, which may be the bone itself.
  };

  static bool IsExoBone(const RndTransformable* bone);
  /// These two reach into subdirectories.
  static void ReskinAll(ObjectDir* dir, SyncMeshCB* callback, bool force);
  static void SetMutableAll(ObjectDir* dir);

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  RndMesh* Mesh() const { return mMesh; }
  int NumBones() const { return static_cast<int>(mBones.size()); }
  /// The bones that stay keep their weights; new ones have none.
  void SetNumBones(int count);
  /// Keeps the mesh's arrays for reskinning.
  void SetMutable();
  /// Rewrites the mesh's positions and normals; the caller syncs it. So that the bending does not
  /// pile up, it is repeated only when forced or when the callback can put the mesh back.
  void Reskin(SyncMeshCB* callback, bool force);

 private:
  void DeformVerts();

  ObjPtr<RndMesh> mMesh{this};
  ObjVector<BoneDesc> mBones{this};
  int mNumVerts = 0;
  std::vector<float> mWeights;  ///< For each vertex, one for each bone.
  Transform mMeshXfm;           ///< Follows the bones' transforms.
  bool mReskinned = false;
};
