#include "engine/obj/Object.h"

#include <algorithm>
#include <atomic>
#include <unordered_map>

#include "engine/obj/MessageTable.h"
#include "engine/obj/MsgSource.h"
#include "engine/obj/ObjUtil.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"
#include "engine/system/SystemConfig.h"

using Vtn::Object;

namespace {

constexpr int32_t kRevision = 1;

constinit std::atomic<uint64_t> sNextSerial = 0;

std::unordered_map<Symbol, Object::Factory>& Factories() {
  static std::unordered_map<Symbol, Object::Factory> sFactories;
  return sFactories;
}

/// The property that a message's first argument gives: a name, or a path in parentheses.
DataArrayPtr PathArgument(const DataNode& argument) {
  if (argument.Type() == kDataArray) return argument.LiteralArray()->Clone(false, true);
  return DataArray::Of({argument.ForceSym()});
}

DataArrayPtr WithIndex(const DataArray* path, int index) {
  DataArrayPtr longer = path->Clone(false);
  longer->Append(index);
  return longer;
}

/// {object get name [fallback]}
DataNode OnGet(Object& self, DataArray* msg) {
  const DataArrayPtr path = PathArgument(msg->Evaluate(2));
  if (msg->Size() <= 3) return self.Property(path);
  const std::optional<DataNode> value = self.FindProperty(path);
  return value ? *value : msg->Evaluate(3);
}

/// {object set name value [name value ...]}
void OnSet(Object& self, DataArray* msg) {
  for (int i = Message::kFirstArg; i < msg->Size(); i += 2) {
    const DataArrayPtr path = PathArgument(msg->Evaluate(i));
    self.SetProperty(path, msg->Evaluate(i + 1));
  }
}

void OnAppend(Object& self, const DataNode& list, const DataNode& value) {
  const DataArrayPtr path = PathArgument(list);
  self.InsertProperty(WithIndex(path, self.PropertySize(path)), value);
}

void OnClear(Object& self, const DataNode& list) {
  const DataArrayPtr path = PathArgument(list);
  for (int i = self.PropertySize(path) - 1; i >= 0; --i) self.RemoveProperty(WithIndex(path, i));
}

void OnCopy(Object& self, Object* from, std::optional<Object::CopyType> type) {
  if (from) self.Copy(from, type.value_or(Object::kCopyDeep));
}

void OnSetName(Object& self, std::string_view name, std::optional<ObjectDir*> dir) {
  self.SetName(name, dir.value_or(self.Dir() ? self.Dir() : ObjectDir::sMainDir));
}

}  // namespace

void ObjectInit() { Object::Register<Object, MsgSource>(); }

void ObjectTerminate() { Factories().clear(); }

Object::Object() : mSerial(sNextSerial++) {}

Object::~Object() {
  if (mScriptHandle) mScriptHandle->object = nullptr;
  Object::SetName({}, nullptr);
  while (ObjRef* ref = mFirstRef) {
    ref->Replace(this, nullptr);
    if (ref == mFirstRef) ref->Link(nullptr);
  }
  if (mScriptHandle) {
    // A holder may have made a script value of this object just now.
    mScriptHandle->object = nullptr;
    mScriptHandle->Release();
  }
}

void Object::RegisterFactory(Symbol className, Factory factory) {
  Factories()[className] = factory;
}

bool Object::IsRegistered(Symbol className) { return Factories().contains(className); }

std::unique_ptr<Object> Object::NewObject(Symbol className) {
  const auto found = Factories().find(className);
  return found == Factories().end() ? nullptr : found->second();
}

std::unique_ptr<Object> Object::NewRequired(Symbol className) {
  if (!IsRegistered(className)) Fatal("The class %s is not registered", className);
  return NewObject(className);
}

Symbol Object::StaticClassName() {
  static const Symbol kName("Object");
  return kName;
}

void Object::SetName(std::string_view name, ObjectDir* dir) {
  String newName(dir ? name : "");  // `name` may be a view of mName.
  if (mDir) mDir->RemoveEntry(this);
  mName = std::move(newName);
  mDir = mName.empty() ? nullptr : dir;
  if (mDir) mDir->AddEntry(this);
}

ObjectDir* Object::DataDir() { return mDir ? mDir : ObjectDir::sMainDir; }

String Object::FindPathName() const {
  const String name = mName.empty() ? MakeString("<%s>", ClassName()) : mName;
  if (!mDir || mDir == this || mDir == ObjectDir::sMainDir) return name;
  return MakeString("%s (%s)", name, mDir->FindPathName());
}

String PathName(const Object* object) { return object ? object->FindPathName() : String(); }

void Object::SetType(Symbol type) {
  DataArray* def = nullptr;
  if (!type.Null()) {
    def = FindSystemConfig("objects", ClassName(), "types", type);
    if (!def) Warn("%s:%s couldn't find type %s", ClassName(), PathName(this), type);
  }
  SetTypeDef(def);
}

void Object::SetTypeDef(DataArray* def) { mTypeDef = def; }

Symbol Object::Type() const {
  const bool named = mTypeDef && mTypeDef->Size() > 0 && mTypeDef->Type(0) == kDataSymbol;
  return named ? mTypeDef->Sym(0) : Symbol();
}

DataNode Object::Handle(DataArray* msg, bool warn) {
  static const MessageTable<Object> kMessages{
      {"get", [](Object& self, DataArray* msg) { return OnGet(self, msg); }},
      {"set", [](Object& self, DataArray* msg) { OnSet(self, msg); }},
      {"has", [](Object& self,
                 DataNode path) { return self.FindProperty(PathArgument(path)).has_value(); }},
      {"size", [](Object& self, DataNode path) { return self.PropertySize(PathArgument(path)); }},
      {"insert", [](Object& self, DataNode path,
                    DataNode value) { self.InsertProperty(PathArgument(path), value); }},
      {"remove", [](Object& self, DataNode path) { self.RemoveProperty(PathArgument(path)); }},
      {"append", [](Object& self, DataNode list, DataNode value) { OnAppend(self, list, value); }},
      {"clear", [](Object& self, DataNode list) { OnClear(self, list); }},
      {"name", &Object::mName},
      {"set_name", [](Object& self, std::string_view name,
                      std::optional<ObjectDir*> dir) { OnSetName(self, name, dir); }},
      {"dir", &Object::mDir},
      {"class_name", &Object::ClassName},
      {"is_a", [](Object& self, Symbol base) { return IsASubclass(self.ClassName(), base); }},
      {"get_type", &Object::Type},
      {"set_type", &Object::SetType},
      {"copy",
       [](Object& self, Object* from, std::optional<CopyType> type) { OnCopy(self, from, type); }},
  };
  DataNode result = kMessages.Dispatch<>(*this, msg, false);
  if (result.IsUnhandled()) result = HandleType(msg);
  if (result.IsUnhandled() && warn) ReportUnhandled(this, msg);
  return result;
}

DataNode Object::HandleType(DataArray* msg) {
  if (!mTypeDef) return DataNode::Unhandled();
  // The handler may change the type, or delete this object, while it runs.
  const DataArrayPtr handler = mTypeDef->FindArray(msg->Sym(Message::kNameIndex), false);
  if (!handler) return DataNode::Unhandled();
  return handler->ExecuteScript(1, this, msg, Message::kFirstArg);
}

void Object::Save(BinStream& out) {
  out << kRevision << Type();
  mTypeProps.Save(out);
  out << mNote;
}

void Object::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  const auto type = in.Get<Symbol>();
  if (!in.Fail()) SetType(type);
  mTypeProps.Load(in);
  if (rev >= 1) in >> mNote;
}

void Object::Copy(const Object* from, CopyType type) {
  if (type == kCopyMerge || from == this) return;
  mNote = from->mNote;
  if (from->ClassName() != ClassName()) return;
  SetTypeDef(from->mTypeDef);
  mTypeProps = from->mTypeProps;
}

void Object::Replace(Object*, Object*) {}

std::vector<ObjRef*> Object::Refs() const {
  std::vector<ObjRef*> refs;
  for (ObjRef* ref = mFirstRef; ref; ref = ref->mNext) refs.push_back(ref);
  return refs;
}

void Object::ReplaceRefs(Object* to) {
  if (to == this) return;
  // Any holder may drop other references as it reacts, so each is looked for again before its turn.
  for (ObjRef* wanted : Refs()) {
    ObjRef* ref = mFirstRef;
    while (ref && ref != wanted) ref = ref->mNext;
    if (ref) ref->Replace(this, to);
  }
}

const DataObjectHandle* Object::ScriptHandle() {
  if (!mScriptHandle) {
    mScriptHandle = new DataObjectHandle;
    mScriptHandle->AddRef();
    mScriptHandle->object = this;
  }
  return mScriptHandle;
}
