#include "engine/obj/ObjectDir.h"

#include <algorithm>

#include "engine/math/Transform.h"
#include "engine/obj/DirLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/ObjDirPtr.h"
#include "engine/obj/ObjUtil.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "engine/system/data/DataRestricted.h"

ObjectDir* ObjectDir::sMainDir = nullptr;

void ObjectDir::Init() {
  Register<ObjectDir>();
  TheLoadMgr->RegisterFactory(kSceneExtension,
                              [](const FilePath& path, LoaderPos pos) -> std::unique_ptr<Loader> {
                                return std::make_unique<DirLoader>(path, pos);
                              });
  sMainDir = new ObjectDir;
  sMainDir->SetName("main", sMainDir);
}

void ObjectDir::Terminate() {
  // Destructors may still look things up in the main directory.
  if (sMainDir) sMainDir->DeleteObjects();
  delete std::exchange(sMainDir, nullptr);
}

ObjectDir::ObjectDir() = default;

ObjectDir::~ObjectDir() {
  for (ObjDirPtrBase* reference : mDirPtrs) reference->mDir = nullptr;
  if (mActiveLoader) mActiveLoader->OnDirDeleted();
  if (mSharedLoader) mSharedLoader->OnDirDeleted();
  // The derived class is gone already, so the objects must not reach it as they die.
  ReplaceRefs(nullptr);
  Clear();
  if (Dir() == this) SetName("", nullptr);
}

DataNode ObjectDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<ObjectDir> kMessages{
      {"find",
       [](ObjectDir& self, const String& name, std::optional<bool> required) {
         return self.Find<Vtn::Object>(name, required.value_or(true));
       }},
      {"exists", [](ObjectDir& self, const String& name) { return !!self.FindObject(name); }},
      {"iterate", [](ObjectDir& self, DataArray* call) { return self.OnIterate(call, true); }},
      {"iterate_self",
       [](ObjectDir& self, DataArray* call) { return self.OnIterate(call, false); }},
      {"sync_objects", &ObjectDir::SyncObjects},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

/// {dir iterate Class $object {command} ...}
DataNode ObjectDir::OnIterate(DataArray* msg, bool subdirs) {
  const Symbol className = msg->ForceSym(2);
  DataNode& variable = msg->Var(3);
  const DataVarScope scope(variable);
  for (Vtn::Object* object : ObjDirItr<Vtn::Object>(this, subdirs)) {
    if (!IsASubclass(object->ClassName(), className)) continue;
    variable = object;
    for (const DataNode& command : msg->Nodes(4)) command.Evaluate();
  }
  return 0;
}

bool ObjectDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<ObjectDir> kProperties{
      {"proxy_file", [](ObjectDir& self) { return self.ProxyFile().RelativeToRoot(); },
       [](ObjectDir& self, const String& file) {
         if (DataMayReachSystem(nullptr)) self.SetProxyFile(FilePath(file), false);
       }},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void ObjectDir::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const ObjectDir*>(from);
  if (!source || type == kCopyMerge) return;
  if (!source->ProxyFile().Empty() && source->ProxyFile() != ProxyFile()) {
    SetProxyFile(source->ProxyFile(), false);
  }
  mViewports = source->mViewports;
  mCurViewport = source->mCurViewport;
}

String ObjectDir::FindPathName() const {
  if (mSceneFile.Empty() || (Dir() && Dir() != this)) return Vtn::Object::FindPathName();
  return mSceneFile.Str();
}

Vtn::Object* ObjectDir::FindObject(std::string_view name, bool parentDirs) {
  if (Vtn::Object* object = FindBelow(name)) return object;
  if (Vtn::Object* object = FindThroughProxy(name)) return object;
  if (!parentDirs || this == sMainDir) return nullptr;
  ObjectDir* parent = Dir() && Dir() != this ? Dir() : sMainDir;
  return parent ? parent->FindObject(name, true) : nullptr;
}

Vtn::Object* ObjectDir::FindOwn(std::string_view name) const {
  const auto found = mObjects.find(name);
  return found == mObjects.end() ? nullptr : found->second;
}

Vtn::Object* ObjectDir::FindBelow(std::string_view name) {
  if (Vtn::Object* object = FindOwn(name)) return object;
  if (!name.empty() && name == mNameInFile) return this;
  for (const ObjDirPtr<ObjectDir>& subDir : mSubDirs) {
    if (Vtn::Object* object = subDir.mDir ? subDir.mDir->FindBelow(name) : nullptr) return object;
  }
  return nullptr;
}

Vtn::Object* ObjectDir::FindThroughProxy(std::string_view path) {
  const size_t slash = path.find('/');
  if (slash == std::string_view::npos) return nullptr;
  auto* proxy = dynamic_cast<ObjectDir*>(FindBelow(path.substr(0, slash)));
  return proxy && proxy != this ? proxy->FindObject(path.substr(slash + 1)) : nullptr;
}

void ObjectDir::ReportMissing(std::string_view name) const {
  Warn("Couldn't find %s in %s", name, PathName(this));
}

Vtn::Object* ObjectDir::ObjectAfter(std::string_view name) {
  if (mSorted.empty()) {
    for (const auto& [key, object] : mObjects) mSorted.push_back({key, object});
    std::ranges::sort(mSorted, {}, &Entry::name);
  }
  const auto next = std::ranges::upper_bound(mSorted, name, {}, &Entry::name);
  return next == mSorted.end() ? nullptr : next->object;
}

void ObjectDir::AddEntry(Vtn::Object* object) {
  if (Vtn::Object* namesake = FindOwn(object->Name())) MoveAside(namesake);
  mObjects.emplace(object->Name(), object);
  mSorted.clear();
  AddedObject(object);
}

void ObjectDir::RemoveEntry(Vtn::Object* object) {
  RemovingObject(object);
  const std::string_view name = object->Name();
  mObjects.erase(name);
  if (!mSorted.empty()) mSorted.erase(std::ranges::lower_bound(mSorted, name, {}, &Entry::name));
}

/// Frees an object's name for a newcomer. The object stays, so that it is still deleted in the end.
void ObjectDir::MoveAside(Vtn::Object* object) {
  Warn("%s already exists", PathName(object));
  String name = object->Name();
  while (FindOwn(name)) name += '~';
  object->SetName(name, this);
}

void ObjectDir::DeleteObjects() {
  // Newest first, as members are destroyed, and by name, since one may delete another.
  std::vector<std::pair<uint64_t, String>> doomed;
  do {
    doomed.clear();
    for (const auto& [name, object] : mObjects) {
      if (object != this) doomed.emplace_back(object->Serial(), name);
    }
    std::ranges::sort(doomed, std::greater());
    for (const auto& [serial, name] : doomed) delete FindOwn(name);
  } while (!doomed.empty());
}

void ObjectDir::Clear() {
  DeleteObjects();
  mSubDirs.clear();
  mNameInFile.clear();
}

void ObjectDir::SyncObjects() { HandleType(Message("sync_objects")); }

void ObjectDir::SetSubDir() {
  mIsSubDir = true;
  mNameInFile.clear();
  SetName("", nullptr);
  SetTypeDef(nullptr);
}

void ObjectDir::AppendSubDir(ObjectDir* dir) {
  if (dir->Reaches(this)) {
    Warn("%s cannot be a subdirectory of itself", PathName(this));
    return;
  }
  mSubDirs.emplace_back(dir);
  dir->SetSubDir();
}

std::vector<ObjectDir*> ObjectDir::SubDirs() const {
  std::vector<ObjectDir*> dirs;
  for (const ObjDirPtr<ObjectDir>& subDir : mSubDirs) {
    if (subDir.mDir) dirs.push_back(subDir.mDir);
  }
  return dirs;
}

void ObjectDir::CollectSubDirs(std::vector<ObjectDir*>& dirs) const {
  for (ObjectDir* dir : SubDirs()) {
    if (std::ranges::count(dirs, dir) > 0) continue;
    dirs.push_back(dir);
    dir->CollectSubDirs(dirs);
  }
}

ObjectDir* ObjectDir::NextSubDir(int& cursor) const {
  std::vector<ObjectDir*> dirs;
  CollectSubDirs(dirs);
  return cursor < std::ssize(dirs) ? dirs[cursor++] : nullptr;
}

bool ObjectDir::Reaches(const ObjectDir* dir) const {
  std::vector<ObjectDir*> dirs;
  CollectSubDirs(dirs);
  return dir == this || std::ranges::count(dirs, dir) > 0;
}

void ObjectDir::SetCurViewport(ViewportId id, Vtn::Object* cam) {
  mCurViewport = id;
  mCurCam = cam;
}

Transform ObjectDir::CurViewport() const {
  const bool exists = mCurViewport >= 0 && mCurViewport < std::ssize(mViewports);
  return exists ? mViewports[mCurViewport] : Transform();
}
