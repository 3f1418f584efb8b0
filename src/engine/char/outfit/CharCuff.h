#pragma once

#include <array>
#include <cstdint>
#include <functional>
#include <optional>
#include <vector>

#include "engine/rnd/mesh/RndMesh.h"

class SyncMeshCB;

/// The opening of a garment, as a tapering tube along its z axis. When a body is built it squeezes
/// another outfit into the tube, so that trousers do not poke through a boot. Lives in an outfit's
/// scene.
class CharCuff : public RndTransformable {
 public:
  OBJ_CLASS_NAME("CharCuff")

  struct Ring {
    float offset = 0;  ///< Along the z axis.
    float radius = 0;  ///< Along the x axis.
  };

  /// What a cuff changes in a mesh.
  static constexpr int kSyncFlags =
      RndMesh::kSyncPositions | RndMesh::kSyncFaces | RndMesh::kSyncKeepPatches;

  /// Reaches into subdirectories.
  static void DeformAll(ObjectDir* dir, SyncMeshCB* callback);

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void Highlight() override;

  /// Squeezes the meshes of the cuff's category, unless its bone has a wider cuff. The callback
  /// hears of each mesh before it changes.
  void Deform(SyncMeshCB* callback);
  /// Squeezes the vertices that follow one of the mesh's bones in `boneMask`.
  void DeformMesh(RndMesh* mesh, uint32_t boneMask, SyncMeshCB* callback);
  /// The factor by which the tube is wider in that direction than along its x axis.
  float Eccentricity(const Vector2& direction) const;

 private:
  template <int kRing, float Ring::*kMember>
  float& RingValue() {
    return mRings[kRing].*kMember;
  }

  bool Outranks(const CharCuff& other) const;
  /// The meshes that the bone's other cuffs protect; nothing when one of them does the work.
  std::optional<std::vector<RndMesh*>> MeshesToSkip() const;
  /// Where the cuff is among the mesh's vertices, if that can be told.
  std::optional<Transform> XfmInMesh(const RndMesh& mesh);
  float RadiusAt(float offset) const;
  /// Where a point must go to be inside the tube; nothing when it may stay.
  std::optional<Vector3> Squeeze(const Vector3& point, const Transform& cuff) const;
  void DropCollapsedFaces(RndMesh& mesh, uint32_t boneMask, const Transform& cuff,
                          const std::function<void()>& announceChange) const;

  /// By rising offset. What lies before the first collapses onto it, unless the end is open.
  std::array<Ring, 3> mRings{{{-2.9f, 1.9f}, {0, 2.6f}, {2, 3.5f}}};
  float mOuterRadius = 3.1f;  ///< Ranks the cuffs of a bone.
  bool mOpenEnd = false;
  ObjPtrList<RndMesh> mIgnore{this};  ///< What the bone's other cuffs must leave alone.
  ObjPtr<RndTransformable> mBone{this};
  float mEccentricity = 1;  ///< The ratio of the tube's y radius to its x radius.
  Symbol mCategory;
};
