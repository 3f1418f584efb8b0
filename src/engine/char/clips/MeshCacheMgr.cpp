#include "engine/char/clips/MeshCacheMgr.h"

#include <algorithm>

MeshCacheMgr::~MeshCacheMgr() {
  for (Entry& entry : mEntries) {
    if (!entry.mesh) continue;
    entry.mesh->Sync(entry.flags | RndMesh::kSyncFaces | RndMesh::kSyncKeepPatches |
                     RndMesh::kSyncKeepArrays);
    if (entry.verts) entry.mesh->Verts() = std::move(*entry.verts);
    if (entry.faces) entry.mesh->Faces() = std::move(*entry.faces);
  }
}

MeshCacheMgr::Entry* MeshCacheMgr::Find(const RndMesh* mesh) {
  const auto entry =
      std::ranges::find_if(mEntries, [mesh](const Entry& other) { return other.mesh == mesh; });
  return entry == mEntries.end() ? nullptr : &*entry;
}

void MeshCacheMgr::SyncMesh(RndMesh* mesh, int flags) {
  if (!mesh) return;
  Entry* entry = Find(mesh);
  if (!entry) entry = &mEntries.emplace_back(Entry{.mesh = {nullptr, mesh}});
  entry->flags |= flags;
  if (flags & RndMesh::kSyncPositions && !entry->verts) entry->verts = mesh->Verts();
  if (flags & RndMesh::kSyncFaces && !entry->faces) entry->faces = mesh->Faces();
}

void MeshCacheMgr::StuffMeshes(ObjPtrList<RndMesh>& meshes) const {
  for (const Entry& entry : mEntries) {
    if (entry.mesh) meshes.push_back(entry.mesh);
  }
}
