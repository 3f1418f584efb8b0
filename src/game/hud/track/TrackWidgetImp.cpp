#include "game/hud/track/TrackWidgetImp.h"

#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMultiMesh.h"

void ImmediateWidgetImp::DrawInstances(RndMesh& mesh) {
  for (const Transform& instance : mInstances) {
    Place(mesh, instance);
    mesh.DrawShowing();
  }
}

void ImmediateWidgetImp::Place(RndMesh& mesh, const Transform& instance) const {
  if (mesh.HasDynamicConstraint()) {
    mesh.SetLocalXfm(instance);
  } else if (RndTransformable* bone = mesh.NumBones() ? mesh.Bones()[0].bone.Get() : nullptr) {
    // The stretch moves the bone, so that the mesh's ends keep their shape.
    Transform unstretched = instance;
    bone->SetLocalPos({0, std::exchange(unstretched.m.y.y, 1.0f), 0});
    mesh.SetWorldXfm(unstretched);
  } else if (mAllowRotation) {
    mesh.SetWorldXfm({mesh.WorldXfm().m, instance.v});
  } else {
    mesh.SetWorldXfm(instance);
  }
}

MultiMeshWidgetImp::MultiMeshWidgetImp() : mMultiMesh(Vtn::Object::New<RndMultiMesh>()) {}

MultiMeshWidgetImp::~MultiMeshWidgetImp() = default;

std::list<Transform>& MultiMeshWidgetImp::Instances() { return mMultiMesh->Instances(); }

void MultiMeshWidgetImp::DrawInstances(RndMesh& mesh) {
  mMultiMesh->SetMesh(&mesh);
  mMultiMesh->DrawShowing();
}
