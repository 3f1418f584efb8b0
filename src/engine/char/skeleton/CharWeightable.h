#pragma once

#include "engine/obj/ObjPtr.h"

/// The mix-in of the parts of a character whose effect can be faded, from 0 (none) to 1 (full).
/// Several fade together by sharing a weight owner.
class CharWeightable : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("CharWeightable")

  CharWeightable();

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  // These three cover the weight and its owner; the subclass looks after its Object.
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Replace(Vtn::Object* from, Vtn::Object* to) override;

  float Weight() const { return mWeightOwner->mWeight; }
  /// Sets its own weight, which counts only for those whose owner it is.
  virtual void SetWeight(float weight) { mWeight = weight; }
  /// Never null.
  CharWeightable* WeightOwner() const { return mWeightOwner; }
  /// With null, it is its own owner.
  void SetWeightOwner(CharWeightable* owner) { mWeightOwner = owner ? owner : this; }

 protected:
  float OwnWeight() const { return mWeight; }

 private:
  float mWeight = 1;
  ObjOwnerPtr<CharWeightable> mWeightOwner{this};
};
