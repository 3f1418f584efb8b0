#include "engine/rnd/mesh/RndMultiMesh.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"

namespace {

// Scripts read a rotation in degrees and write it in radians.
Vector3 GetPos(const Transform& xfm) { return xfm.v; }
Vector3 GetRot(const Transform& xfm) { return MakeEuler(xfm.m) * kDegreesPerRadian; }
Vector3 GetScale(const Transform& xfm) { return MakeScale(xfm.m); }
void SetPos(Transform& xfm, const Vector3& pos) { xfm.v = pos; }
void SetRot(Transform& xfm, const Vector3& radians) { xfm.m = MakeRotMatrix(radians, true); }
void SetScale(Transform& xfm, const Vector3& scale) { xfm.m = Scaled(Normalized(xfm.m), scale); }

}  // namespace

std::list<std::pair<std::unique_ptr<RndMultiMeshProxy>, int>> RndMultiMesh::sProxyPool;

void RndMultiMesh::Terminate() { sProxyPool.clear(); }

void RndMultiMesh::SetMesh(RndMesh* mesh) { mMesh = mesh; }

void RndMultiMesh::InvalidateProxies(const Transform* instance) {
  for (ObjRef* ref : Refs()) {
    auto* proxy = dynamic_cast<RndMultiMeshProxy*>(ref->RefOwner());
    if (!proxy || proxy->MultiMesh() != this) continue;
    if (!instance || instance == &*proxy->Instance()) proxy->SetMultiMesh(nullptr);
  }
}

void RndMultiMesh::DrawShowing() {
  if (!mMesh) return;
  for (const Transform& instance : mInstances) {
    mMesh->SetWorldXfm(instance);
    mMesh->DrawShowing();
  }
}

void RndMultiMesh::ListDrawChildren(std::vector<RndDrawable*>& children) {
  if (mMesh) children.push_back(mMesh);
}

void RndMultiMesh::Mats(std::vector<RndMat*>& mats) {
  if (mMesh) ListOwnMat(this, mMesh->Mat(), mats);
}

void RndMultiMesh::UpdateSphere() {
  Sphere sphere;
  MakeWorldSphere(sphere, true);
  SetSphere(sphere);
}

bool RndMultiMesh::MakeWorldSphere(Sphere& sphere, bool full) {
  if (!full) return PlaceSphere(GetSphere(), Transform(), sphere);
  sphere = {};
  if (!mMesh) return true;
  Sphere one;
  mMesh->MakeWorldSphere(one, true);
  const Vector3 center = one.center * Inverse(mMesh->WorldXfm());
  for (const Transform& instance : mInstances)
    sphere.GrowToContain({center * instance, one.radius});
  return true;
}

void RndMultiMesh::Load(BinStream& in) {
  if (in.Get<int32_t>() > 0) Vtn::Object::Load(in);
  RndDrawable::Load(in);
  InvalidateProxies();
  in >> mMesh;
  mInstances.resize(in.ReadCount(sizeof(Transform)));
  for (Transform& instance : mInstances) in >> instance;
}

void RndMultiMesh::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* source = dynamic_cast<const RndMultiMesh*>(from);
  if (!source) return;
  if (type != kCopyMerge) mMesh = source->mMesh;
  InvalidateProxies();
  mInstances = source->mInstances;
}

Transform* RndMultiMesh::FindInstance(int index) {
  if (index >= 0 && index < std::ssize(mInstances)) return &*std::next(mInstances.begin(), index);
  Warn("%s has no instance %d", PathName(this), index);
  return nullptr;
}

template <Vector3 (*kRead)(const Transform&)>
void RndMultiMesh::OnGet(DataArray* msg) {
  const Transform* instance = FindInstance(msg->Int(2));
  if (!instance) return;
  const Vector3 value = kRead(*instance);
  for (int axis = 0; axis < 3; ++axis) msg->Var(3 + axis) = value[axis];
}

template <void (*kWrite)(Transform&, const Vector3&)>
void RndMultiMesh::OnSet(int index, float x, float y, float z) {
  if (Transform* instance = FindInstance(index)) kWrite(*instance, {x, y, z});
}

void RndMultiMesh::OnAddXfm(RndMultiMesh* source, int index) {
  if (!source) return Warn("%s can only add an instance of a multimesh", PathName(this));
  if (const Transform* instance = source->FindInstance(index)) mInstances.push_back(*instance);
}

void RndMultiMesh::OnAddXfms(int count) {
  if (count > 0) mInstances.resize(mInstances.size() + count);
}

void RndMultiMesh::OnRemoveXfm(int index) {
  const Transform* instance = FindInstance(index);
  if (!instance) return;
  InvalidateProxies(instance);
  mInstances.erase(std::next(mInstances.begin(), index));
}

DataNode RndMultiMesh::Handle(DataArray* msg, bool warn) {
  static const MessageTable<RndMultiMesh> kMessages{
      {"get_pos", &RndMultiMesh::OnGet<GetPos>},
      {"set_pos", &RndMultiMesh::OnSet<SetPos>},
      {"get_rot", &RndMultiMesh::OnGet<GetRot>},
      {"set_rot", &RndMultiMesh::OnSet<SetRot>},
      {"get_scale", &RndMultiMesh::OnGet<GetScale>},
      {"set_scale", &RndMultiMesh::OnSet<SetScale>},
      {"mesh", &RndMultiMesh::mMesh},
      {"set_mesh", &RndMultiMesh::SetMesh},
      {"add_xfm", &RndMultiMesh::OnAddXfm},
      {"add_xfms", &RndMultiMesh::OnAddXfms},
      {"remove_xfm", &RndMultiMesh::OnRemoveXfm},
      {"num_xfms", [](RndMultiMesh& multi) { return multi.mInstances.size(); }},
  };
  return kMessages.Dispatch<RndDrawable, Vtn::Object>(*this, msg, warn);
}

void RndMultiMeshProxy::SetMultiMesh(RndMultiMesh* multiMesh,
                                     RndMultiMesh::InstanceList::iterator instance) {
  mMultiMesh = nullptr;
  if (multiMesh) SetLocalXfm(*instance);
  mMultiMesh = multiMesh;
  mInstance = instance;
}

void RndMultiMeshProxy::Replace(Vtn::Object* from, Vtn::Object* to) {
  RndTransformable::Replace(from, to);
  // No other multimesh has this instance.
  if (mMultiMesh.Is(from)) mMultiMesh = nullptr;
}

void RndMultiMeshProxy::UpdatedWorldXfm() {
  if (mMultiMesh) *mInstance = WorldXfm();
}

void RndMultiMeshProxy::DrawShowing() {
  RndMesh* mesh = mMultiMesh ? mMultiMesh->Mesh() : nullptr;
  if (!mesh) return;
  mesh->SetWorldXfm(*mInstance);
  mesh->Draw();
}

DataNode RndMultiMeshProxy::Handle(DataArray* msg, bool warn) {
  return MessageTable<RndMultiMeshProxy>::DispatchToBases<>(*this, msg, warn);
}

bool RndMultiMeshProxy::SyncProperty(DataNode&, DataArray* path, int index, PropOp) {
  return index == path->Size();
}
