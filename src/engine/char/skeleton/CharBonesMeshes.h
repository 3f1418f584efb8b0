#pragma once

#include <list>
#include <vector>

#include "engine/char/skeleton/CharBones.h"
#include "engine/obj/ObjPtr.h"

class RndTransformable;

/// Channels that are bound to the transforms of its directory, "bone_head.quat" to "bone_head.mesh"
/// or "bone_head.trans". Name it before it gets channels; each then starts as its bone stands.
class CharBonesMeshes : public CharBones, public virtual Vtn::Object {
 public:
  CharBonesMeshes();
  ~CharBonesMeshes() override;

  /// Adds a position and a rotation channel for each of the objects that is a transform.
  void StuffMeshes(const std::list<Vtn::Object*>& objects);
  /// Looks its bones up again, after the directory has gained some.
  void BindMeshes();
  /// Writes the channels into the bones' local transforms.
  void PoseMeshes();
  /// Reads the channels from the bones' local transforms.
  void AcquirePose();

  /// A driver has mixed clips of this total weight into the channels.
  virtual void ClipsBlended([[maybe_unused]] float weight) {}

 protected:
  void AppendMeshes(std::list<Vtn::Object*>& objects) const;

 private:
  void ChannelAdded(Channel& channel) override;
  void LayoutChanged() override { BindMeshes(); }
  RndTransformable* FindMesh(Symbol channel) const;

  ObjVector<ObjPtr<RndTransformable>> mMeshes{this};  ///< One for each channel; may be null.
};
