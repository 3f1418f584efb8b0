#include "engine/rnd/wii/WiiMultiMesh.h"

#include "engine/rnd/wii/WiiCam.h"
#include "engine/rnd/wii/WiiMat.h"
#include "engine/rnd/wii/WiiMesh.h"
#include "engine/rnd/wii/WiiRnd.h"

void WiiMultiMesh::DrawShowing() {
  RndMesh* mesh = Mesh();
  gpu::Geometry* geometry = mesh && !Instances().empty() ? WiiMesh::GeometryOf(*mesh) : nullptr;
  if (!geometry) return;

  gpu::Device& device = TheWiiRnd->Device();
  device.SetReflectNormals(false);
  WiiMat::Select(mesh->Mat() ? *mesh->Mat() : *TheRnd->DefaultMat());
  const bool facesCamera = mesh->TransConstraint() == RndTransformable::kFastBillboardXYZ;
  const Vtn::Matrix3 facing = mesh->WorldXfm().m;
  for (const Transform& instance : Instances()) {
    const Transform world = facesCamera ? Transform{facing, instance.v} : instance;
    device.SetModelView(MakeWiiMtx(world * WiiCam::View()));
    device.Draw(*geometry);
  }

  NgStats& stats = TheWiiRnd->Stats();
  ++stats.multiMesh;
  stats.faces += static_cast<int>(geometry->NumTriangles() * Instances().size());
}
