// The utilities that need meshes and what else draws with a material.

#include "engine/math/Rand.h"
#include "engine/rnd/effects/RndFlare.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/MatShaderOptions.h"
#include "engine/rnd/texture/RndMat.h"

void CalcBox(RndMesh* mesh, Box& box) {
  if (!mesh->Verts().empty()) box = BoundingBox(mesh->Verts(), mesh->WorldXfm());
}

void RandomPointOnMesh(const RndMesh* mesh, Vector3& position, Vector3& normal) {
  position = normal = {};
  if (mesh->Faces().empty()) return;
  const RndMesh::Face& face = RandomElement(mesh->Faces());
  float u = RandomFloat();
  float v = RandomFloat();
  if (u + v > 1) {
    u = 1 - u;
    v = 1 - v;
  }
  const auto blend = [&](Vector3 RndMesh::Vert::*part) {
    const RndMesh::VertVector& verts = mesh->Verts();
    return u * (verts[face[0]].*part) + v * (verts[face[1]].*part) +
           (1 - u - v) * (verts[face[2]].*part);
  };
  position = blend(&RndMesh::Vert::pos);
  normal = Normalized(blend(&RndMesh::Vert::norm));
}

MatShaderOptions GetDefaultMatShaderOpts(const Vtn::Object* owner, const RndMat* mat) {
  if (const auto* mesh = dynamic_cast<const RndMesh*>(owner); mesh && mesh->Mat() == mat) {
    return {kShaderStandard, mesh->NumBones() > 0};
  }
  if (const auto* multiMesh = dynamic_cast<const RndMultiMesh*>(owner)) {
    const RndMesh* mesh = multiMesh->Mesh();
    if (mesh && mesh->Mat() && mesh->Mat() == mat) {
      const bool billboard = mesh->TransConstraint() == RndTransformable::kFastBillboardXYZ;
      return {billboard ? kShaderMultiMeshBillboard : kShaderMultiMesh};
    }
  }
  if (const auto* system = dynamic_cast<const RndParticleSys*>(owner);
      system && system->Mat() == mat) {
    return {kShaderParticles};
  }
  if (const auto* flare = dynamic_cast<const RndFlare*>(owner); flare && flare->Mat() == mat) {
    return {kShaderDrawRect};
  }
  return {};
}

void ListOwnMat(const Vtn::Object* owner, RndMat* mat, std::vector<RndMat*>& mats) {
  if (!mat) return;
  mat->SetShaderOptions(GetDefaultMatShaderOpts(owner, mat));
  mats.push_back(mat);
}
