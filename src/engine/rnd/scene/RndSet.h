#pragma once

#include <vector>

#include "engine/obj/ObjPtr.h"

/// Stands for several objects in scripts: a property that is set on it, or a message that it does
/// not take itself, goes to each member. It lives in a scene and does not own them. The "editor"
/// block of its type names the properties that a member must have.
class RndSet : public virtual Vtn::Object {
 public:
  OBJ_CLASS_NAME("Set")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;
  /// Drops the members that the new type does not allow.
  void SetTypeDef(DataArray* def) override;

  bool AllowedObject(const Vtn::Object* object) const;

 private:
  DataArrayPtr AllowedObjects() const;
  template <class Visit>
  void ForEachMember(Visit visit) const;

  ObjPtrList<Vtn::Object> mObjects{this};
  std::vector<Symbol> mRequiredProperties;
};
