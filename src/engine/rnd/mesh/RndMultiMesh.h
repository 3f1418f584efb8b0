#pragma once

#include <list>
#include <memory>
#include <utility>

#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndDrawable.h"
#include "engine/rnd/scene/RndTransformable.h"

class RndMesh;
class RndMultiMeshProxy;

/// Draws one mesh at many places: a crowd, or the gems of a track. Lives in a scene.
class RndMultiMesh : public RndDrawable {
 public:
  OBJ_CLASS_NAME("MultiMesh")

  /// World transforms, in the order of drawing.
  using InstanceList = std::list<Transform>;

  /// Proxies that are kept for reuse, each with the number of its instance.
  static std::list<std::pair<std::unique_ptr<RndMultiMeshProxy>, int>> sProxyPool;
  static void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  void UpdateSphere() override;
  bool MakeWorldSphere(Sphere& sphere, bool full) override;
  void Mats(std::vector<RndMat*>& mats) override;
  void DrawShowing() override;
  void ListDrawChildren(std::vector<RndDrawable*>& children) override;
  /// Instances do not collide.
  void CollideList(const Segment&, std::vector<Collision>&) override {}

  RndMesh* Mesh() const { return mMesh; }
  void SetMesh(RndMesh* mesh);
  InstanceList& Instances() { return mInstances; }
  const InstanceList& Instances() const { return mInstances; }
  /// Unbinds the proxies of one instance, or of all. Call it before removing any that may have one.
  void InvalidateProxies(const Transform* instance = nullptr);

 private:
  /// Null, and reported, for an index outside the list.
  Transform* FindInstance(int index);
  template <Vector3 (*kRead)(const Transform&)>
  void OnGet(DataArray* msg);
  template <void (*kWrite)(Transform&, const Vector3&)>
  void OnSet(int index, float x, float y, float z);
  void OnAddXfm(RndMultiMesh* source, int index);
  void OnAddXfms(int count);
  void OnRemoveXfm(int index);

  ObjPtr<RndMesh> mMesh{this};
  InstanceList mInstances;
};

/// A handle on one instance of a multimesh: moving it moves the instance, and drawing it draws that
/// instance alone. Made and bound at run time.
class RndMultiMeshProxy : public RndTransformable, public RndDrawable {
 public:
  OBJ_CLASS_NAME("RndMultiMeshProxy")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object*, CopyType) override {}
  void Load(BinStream&) override {}
  void Replace(Vtn::Object* from, Vtn::Object* to) override;
  void DrawShowing() override;
  void Highlight() override { RndDrawable::Highlight(); }

  /// Starts from where the instance is. A null multimesh unbinds.
  void SetMultiMesh(RndMultiMesh* multiMesh, RndMultiMesh::InstanceList::iterator instance = {});
  RndMultiMesh* MultiMesh() const { return mMultiMesh; }
  /// Valid while there is a multimesh.
  RndMultiMesh::InstanceList::iterator Instance() const { return mInstance; }

 protected:
  void UpdatedWorldXfm() override;

 private:
  ObjOwnerPtr<RndMultiMesh> mMultiMesh{this};
  RndMultiMesh::InstanceList::iterator mInstance;
};
