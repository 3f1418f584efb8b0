#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/rnd/mesh/RndMesh.h"
#include "platform/gpu/Geometry.h"

/// The mesh of the back end. Sync packs its arrays for the device, and drops them unless the mesh
/// is mutable. One bone moves the whole mesh; two to four are blended for each vertex.
class WiiMesh : public RndMesh {
 public:
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Sync(int flags) override;
  void DrawShowing() override;

  /// The geometry that `mesh` draws, its own or its owner's. Null when that has no faces.
  static platform::gpu::Geometry* GeometryOf(RndMesh& mesh);

 private:
  static constexpr int kMaxSkinBones = 4;
  using Weights = std::array<float, kMaxSkinBones>;

  static WiiMesh* OwnerOf(const RndMesh& mesh);

  void PackVerts();
  void PackFaces();
  void PackStrips();
  /// From the mesh's space to the world, for vertices that follow that bone.
  Transform SkinXfm(int bone);
  /// In world space, and valid for this frame.
  std::span<const platform::gpu::Vertex> Skin(const WiiMesh& owner);
  void CountDraw(const WiiMesh& owner) const;

  platform::gpu::Geometry mGeometry;
  /// One for each vertex, when the mesh has two bones or more.
  std::vector<Weights> mWeights;
};
