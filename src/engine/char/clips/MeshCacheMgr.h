#pragma once

#include <optional>
#include <vector>

#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMeshDeform.h"

/// Lets meshes be reshaped without the changes piling up. It keeps what each mesh was like, and at
/// the end of its short life sends the changed arrays to be drawn and then puts the old ones back.
class MeshCacheMgr : public SyncMeshCB {
 public:
  MeshCacheMgr() = default;
  MeshCacheMgr(const MeshCacheMgr&) = delete;
  MeshCacheMgr& operator=(const MeshCacheMgr&) = delete;
  ~MeshCacheMgr() override;

  void SyncMesh(RndMesh* mesh, int flags) override;
  bool HasMesh(RndMesh* mesh) override { return Find(mesh) != nullptr; }
  /// Appends every mesh that it has been told of.
  void StuffMeshes(ObjPtrList<RndMesh>& meshes) const;

 private:
  struct Entry {
    ObjPtr<RndMesh> mesh;
    int flags = 0;
    std::optional<RndMesh::VertVector> verts;
    std::optional<std::vector<RndMesh::Face>> faces;
  };

  Entry* Find(const RndMesh* mesh);

  std::vector<Entry> mEntries;
};
