#include "engine/rnd/wii/WiiMultiMesh.h"

#include "engine/rnd/wii/WiiCam.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiMesh.h"
#include "engine/rnd/wii/WiiRnd.h"

namespace {

/// It is quicker to place a mesh with no more than these than to draw each instance by itself.
constexpr size_t kFewIndices = 12;

bool IsPlacedHere(const gpu::Geometry& geometry, const RndMat& mat) {
  // The device looks such textures up by normals in the mesh's own space.
  const bool looksUpNormals =
      mat.GetTexGen() == RndMat::kTexGenSphere || mat.GetTexGen() == RndMat::kTexGenEnviron;
  return geometry.Indices().size() <= kFewIndices && !looksUpNormals;
}

/// Nothing shows through what is opaque, so the nearest goes first and spares the rest its pixels.
void OrderForDrawing(std::span<Transform> places, const RndMat& mat) {
  if (mat.GetBlend() != RndMat::kBlendSrc || mat.GetZMode() != RndMat::kZModeNormal) return;
  std::ranges::sort(places, std::greater(), [](const Transform& place) { return place.v.z; });
}

std::span<const gpu::Vertex> MakeTriangles(const gpu::Geometry& geometry,
                                           std::span<const Transform> places) {
  const auto corners =
      TheWiiRnd->GPUMem().Acquire<gpu::Vertex>(places.size() * geometry.Indices().size());
  for (auto corner = corners.begin(); const Transform& place : places) {
    for (const uint16_t index : geometry.Indices()) {
      const gpu::Vertex& vertex = geometry.Vertices()[index];
      *corner++ = {ToGpu(ToVector(vertex.position) * place),
                   ToGpu(ToVector(vertex.normal) * place.m), vertex.uv, vertex.color};
    }
  }
  return corners;
}

}  // namespace

void WiiMultiMesh::DrawShowing() {
  RndMesh* mesh = Mesh();
  gpu::Geometry* geometry = mesh && !Instances().empty() ? WiiMesh::GeometryOf(*mesh) : nullptr;
  if (!geometry) return;

  gpu::Device& device = TheWiiRnd->Device();
  RndMat& mat = mesh->Mat() ? *mesh->Mat() : *TheRnd->DefaultMat();
  device.SetReflectNormals(false);
  WiiMat::Select(mat);
  const std::span<const Transform> places = PlaceInstances(mat);
  if (IsPlacedHere(*geometry, mat)) {
    device.SetModelView(gpu::kIdentity);
    device.DrawTriangles(MakeTriangles(*geometry, places));
  } else {
    for (const Transform& place : places) {
      device.SetModelView(MakeWiiMtx(place));
      device.Draw(*geometry);
    }
  }

  NgStats& stats = TheWiiRnd->Stats();
  ++stats.multiMesh;
  stats.faces += static_cast<int>(geometry->NumTriangles() * Instances().size());
}

std::span<const Transform> WiiMultiMesh::PlaceInstances(const RndMat& mat) const {
  const bool facesCamera = Mesh()->TransConstraint() == RndTransformable::kFastBillboardXYZ;
  const Vtn::Matrix3 facing = Mesh()->WorldXfm().m;
  const auto places = TheWiiRnd->GPUMem().Acquire<Transform>(Instances().size());
  std::ranges::transform(Instances(), places.begin(), [&](const Transform& instance) {
    return (facesCamera ? Transform{facing, instance.v} : instance) * WiiCam::View();
  });
  OrderForDrawing(places, mat);
  return places;
}
