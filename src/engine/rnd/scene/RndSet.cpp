#include "engine/rnd/scene/RndSet.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/ChildList.h"

/// Walks a copy of the list, since a member's script may delete members.
template <class Visit>
void RndSet::ForEachMember(Visit visit) const {
  ChildList<Vtn::Object> members;
  for (Vtn::Object* member : mObjects) {
    if (member != this) members.Offer(member);
  }
  members.ForEach(visit);
}

DataNode RndSet::Handle(DataArray* msg, bool) {
  static const MessageTable<RndSet> kMessages{{"allowed_objects", &RndSet::AllowedObjects}};
  DataNode result = kMessages.Dispatch<Vtn::Object>(*this, msg, false);
  if (result.IsUnhandled()) ForEachMember([&](Vtn::Object& member) { member.Handle(msg, true); });
  return result;
}

bool RndSet::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  if (index == path->Size()) return true;
  if (path->Node(index) == DataNode(Symbol("objects"))) {
    return mObjects.SyncProperty(value, path, index + 1, op);
  }
  if (op == kPropSet) ForEachMember([&](Vtn::Object& member) { member.SetProperty(path, value); });
  return false;
}

void RndSet::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  if (const auto* source = dynamic_cast<const RndSet*>(from)) mObjects = source->mObjects;
}

void RndSet::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  in >> mObjects;
}

void RndSet::SetTypeDef(DataArray* def) {
  Vtn::Object::SetTypeDef(def);
  mRequiredProperties.clear();
  if (!def) return;
  if (const DataArray* editor = def->FindArray("editor", false)) {
    for (int i = 1; i < editor->Size(); ++i)
      mRequiredProperties.push_back(editor->Array(i)->Sym(0));
  }
  for (auto member = mObjects.begin(); member != mObjects.end();) {
    member = AllowedObject(*member) ? std::next(member) : mObjects.erase(member);
  }
}

bool RndSet::AllowedObject(const Vtn::Object* object) const {
  return object && object != this && std::ranges::all_of(mRequiredProperties, [&](Symbol name) {
           return object->FindProperty(name).has_value();
         });
}

DataArrayPtr RndSet::AllowedObjects() const {
  DataArrayPtr allowed = DataArray::New();
  for (Vtn::Object* object : ObjDirItr<Vtn::Object>(Dir(), true)) {
    if (AllowedObject(object)) allowed->Append(object);
  }
  return allowed;
}
