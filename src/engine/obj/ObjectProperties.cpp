#include <algorithm>

#include "engine/obj/Object.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataRestricted.h"

using Vtn::Object;

namespace {

String PathText(const DataArray* path) {
  String text;
  for (const DataNode& node : path->Nodes()) {
    if (!text.empty()) text += ' ';
    text += node.Type() == kDataInt ? std::to_string(node.Int()) : String(node.LiteralText());
  }
  return text;
}

void ReportMissing(const Object* object, const DataArray* path) {
  Warn("%s has no property %s", PathName(object), PathText(path));
}

/// Follows the indices of `path` from element 1 up to `end` into the nested arrays of `value`.
DataNode* Descend(DataNode& value, const DataArray* path, int end) {
  DataNode* node = &value;
  for (int i = 1; i < end; ++i) {
    if (node->Type() != kDataArray || path->Type(i) != kDataInt) return nullptr;
    DataArray* array = node->LiteralArray();
    const int index = path->Int(i);
    if (index < 0 || index >= array->Size()) return nullptr;
    node = &array->Node(index);
  }
  return node;
}

}  // namespace

const DataNode* TypeProps::KeyValue(Symbol key) const {
  for (const auto& [name, value] : mEntries) {
    if (name == key) return &value;
  }
  return nullptr;
}

void TypeProps::SetKeyValue(Symbol key, DataNode value) {
  if (const DataNode* known = KeyValue(key)) {
    const_cast<DataNode&>(*known) = std::move(value);
  } else {
    mEntries.emplace_back(key, std::move(value));
  }
}

void TypeProps::ClearKeyValue(Symbol key) {
  std::erase_if(mEntries, [key](const auto& entry) { return entry.first == key; });
}

void TypeProps::Save(BinStream& out) const {
  const DataArrayPtr pairs = mEntries.empty() ? nullptr : DataArray::New();
  for (const auto& [key, value] : mEntries) {
    pairs->Append(key);
    pairs->Append(value);
  }
  out << pairs;
}

void TypeProps::Load(BinStream& in) {
  Clear();
  const auto pairs = in.Get<DataArrayPtr>();
  if (!pairs) return;
  for (int i = 0; i < pairs->Size(); i += 2) {
    if (i + 1 == pairs->Size() || pairs->Type(i) != kDataSymbol) {
      return in.SetFailed("type properties must be pairs of a name and a value");
    }
    // Whoever reads a property evaluates it, so a command here would let a song pack run scripts.
    const DataNode& value = pairs->Node(i + 1);
    if (value.Type() != kDataObject && !DataIsPlain(value)) {
      return in.SetFailed("a type property must be a plain value");
    }
    SetKeyValue(pairs->Sym(i), value);
  }
}

bool Object::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Object> kProperties{
      {"name", &Object::mName,
       [](Object& self, const String& name) { self.SetName(name, self.mDir); }},
      {"note", &Object::mNote},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

std::optional<DataNode> Object::FindScriptProperty(Symbol name) const {
  if (const DataNode* value = mTypeProps.KeyValue(name)) return *value;
  const DataArray* entry = mTypeDef ? mTypeDef->FindArray(name, false) : nullptr;
  if (!entry || entry->Size() < 2) return std::nullopt;
  const DataThisScope scope(const_cast<Object*>(this));
  return entry->Evaluate(1);
}

std::optional<DataNode> Object::FindProperty(Symbol name) const {
  // Properties are read every frame; the path is reused unless a getter is still using it.
  thread_local DataArrayPtr sSparePath;
  if (!sSparePath || sSparePath->RefCount() > 1) sSparePath = DataArray::New(1);
  const DataArrayPtr path = sSparePath;
  path->Node(0) = name;
  return FindProperty(path);
}

std::optional<DataNode> Object::FindProperty(DataArray* path) const {
  DataNode value;
  if (const_cast<Object*>(this)->SyncProperty(value, path, 0, kPropGet)) return value;
  std::optional<DataNode> whole = FindScriptProperty(path->ForceSym(0));
  const DataNode* element = whole ? Descend(*whole, path, path->Size()) : nullptr;
  return element ? std::optional(*element) : std::nullopt;
}

DataNode Object::Property(Symbol name) const {
  std::optional<DataNode> value = FindProperty(name);
  if (!value) ReportMissing(this, DataArray::Of({name}));
  return value.value_or(0);
}

DataNode Object::Property(DataArray* path) const {
  std::optional<DataNode> value = FindProperty(path);
  if (!value) ReportMissing(this, path);
  return value.value_or(0);
}

void Object::SetProperty(Symbol name, const DataNode& value) {
  SetProperty(DataArray::Of({name}), value);
}

void Object::SetProperty(DataArray* path, const DataNode& value) {
  DataNode offered = value;
  if (SyncProperty(offered, path, 0, kPropSet)) return;
  if (path->Size() == 1) {
    mTypeProps.SetKeyValue(path->ForceSym(0), value);
  } else {
    EditScriptArray(path, kPropSet, value);
  }
}

int Object::PropertySize(DataArray* path) const {
  DataNode size;
  if (const_cast<Object*>(this)->SyncProperty(size, path, 0, kPropSize)) return size.Int();
  const DataNode list = Property(path);
  return list.Type() == kDataArray ? list.LiteralArray()->Size() : 0;
}

void Object::InsertProperty(DataArray* path, const DataNode& value) {
  DataNode offered = value;
  if (!SyncProperty(offered, path, 0, kPropInsert)) EditScriptArray(path, kPropInsert, value);
}

void Object::RemoveProperty(DataArray* path) {
  DataNode unused;
  if (!SyncProperty(unused, path, 0, kPropRemove)) EditScriptArray(path, kPropRemove, unused);
}

void Object::EditScriptArray(DataArray* path, PropOp op, const DataNode& value) {
  const Symbol name = path->ForceSym(0);
  const std::optional<DataNode> old = FindScriptProperty(name);
  const int last = path->Size() - 1;
  if (!old || old->Type() != kDataArray || last < 1) return ReportMissing(this, path);

  // The old array may be the type's default, or be held by a script.
  DataNode whole = old->LiteralArray()->Clone();
  const DataNode* parent = Descend(whole, path, last);
  if (!parent || parent->Type() != kDataArray) return ReportMissing(this, path);
  DataArray* list = parent->LiteralArray();
  const std::optional<int> position = PropListIndex(path, last, op, list->Size());
  if (!position) return;

  if (op == kPropInsert) {
    list->Insert(*position, value);
  } else if (op == kPropRemove) {
    list->Remove(*position);
  } else {
    list->Node(*position) = value;
  }
  mTypeProps.SetKeyValue(name, std::move(whole));
}
