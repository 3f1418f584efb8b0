#include "engine/obj/DirLoader.h"

#include <algorithm>

#include "engine/obj/ObjectDir.h"
#include "engine/os/file/File.h"
#include "engine/os/stream/BufStream.h"
#include "engine/system/Debug.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/data/DataContext.h"

namespace {

/// Making an object is far cheaper than reading its record.
constexpr size_t kCreationsPerStep = 64;

std::vector<DirLoader*> sLoaders;
/// The innermost loader that is doing a step.
DirLoader* sWorkingLoader = nullptr;

/// Returns why the scene does not read, or nothing.
String ReadScene(BinStream& in, SceneContainer& scene) {
  scene.Load(in);
  return in.FailReason();
}

String ReadScene(const FilePath& path, SceneContainer& scene) {
  const std::optional<std::vector<uint8_t>> bytes = FileReadAll(path);
  if (!bytes) return "the file cannot be read";
  BufStream in(*bytes);
  return ReadScene(in, scene);
}

}  // namespace

DirLoader::DirLoader(const FilePath& path, LoaderPos pos, Callback* callback, BinStream* stream,
                     ObjectDir* dir)
    : Loader(path, pos), mCallback(callback), mStream(stream), mDir(dir), mOwnsDir(!dir) {
  if (mDir) mDir->mActiveLoader = this;
  if (sWorkingLoader) {
    mHolders = sWorkingLoader->mHolders;
    mHolders.push_back(sWorkingLoader->Path());
  }
  sLoaders.push_back(this);
}

DirLoader::~DirLoader() {
  std::erase(sLoaders, this);
  DropDir();
}

std::unique_ptr<ObjectDir> DirLoader::LoadObjects(const FilePath& path, BinStream* stream) {
  DirLoader loader(path, kLoadFront, nullptr, stream);
  loader.Finish();
  return loader.GetDir();
}

std::shared_ptr<DirLoader> DirLoader::FindShared(const FilePath& path) {
  for (DirLoader* loader : sLoaders) {
    const bool hasNothing = loader->IsLoaded() && !loader->mDir;
    if (loader->mShared && loader->Path() == path && !hasNothing) return loader->shared_from_this();
  }
  return nullptr;
}

Symbol DirLoader::GetDirClass(const FilePath& path) {
  SceneContainer scene;
  return ReadScene(path, scene).empty() ? scene.records.front().className : Symbol();
}

bool DirLoader::Finish() {
  while (!IsLoaded() && !mWorking) Work();
  return mStage == kDone;
}

std::unique_ptr<ObjectDir> DirLoader::GetDir() {
  if (mStage != kDone || !std::exchange(mOwnsDir, false)) return nullptr;
  return std::unique_ptr<ObjectDir>(std::exchange(mDir, nullptr));
}

void DirLoader::PollLoading() {
  if (IsLoaded() || mWorking) return;
  // The scene's scripts may drop the last reference that waits for it.
  const std::shared_ptr<DirLoader> keepAlive = weak_from_this().lock();
  Work();
  if (!IsLoaded() || !mCallback) return;

  const std::unique_ptr<DirLoader> self(this);
  const ScopedValue<DirLoader*> outsideAnyLoad(sWorkingLoader, nullptr);
  if (Failed()) {
    mCallback->FailedLoading(this);
  } else {
    mCallback->FinishLoading(this);
  }
}

void DirLoader::Work() {
  {
    const ScopedValue working(mWorking, true);
    const ScopedValue workingLoader(sWorkingLoader, this);
    const ScopedValue loadingProxy(gLoadingProxyFromDisk, false);
    const FileRootScope root(FileGetPath(Path()));
    const DataErrorTrap trap;
    mStage = Step();
    if (trap.Failed()) mStage = Fail(trap.Error());
  }
  if (IsLoaded()) Conclude();
}

DirLoader::Stage DirLoader::Step() {
  if (!mError.empty()) return kFailed;
  switch (mStage) {
    case kOpen:
      return Open();
    case kCreateObjects:
      return CreateObjects();
    case kPreLoadRoot:
      return PreLoadRoot();
    case kLoadSubDirs:
      return LoadSubDirs();
    case kLoadObjects:
      return mProxyLoader ? LoadProxy() : LoadObjects();
    case kPostLoadRoot:
      return PostLoadRoot();
    case kDone:
    case kFailed:
      break;
  }
  return mStage;
}

DirLoader::Stage DirLoader::Open() {
  if (std::ranges::count(mHolders, Path()) > 0) return Fail("it contains itself");
  const String error = mStream ? ReadScene(*mStream, mScene) : ReadScene(Path(), mScene);
  return error.empty() ? CreateRoot() : Fail(error);
}

DirLoader::Stage DirLoader::CreateRoot() {
  const SceneRecord& root = mScene.records.front();
  if (!mDir) {
    std::unique_ptr<Vtn::Object> object = Vtn::Object::NewObject(root.className);
    if (!dynamic_cast<ObjectDir*>(object.get())) {
      return Fail(MakeString("%s is no class of directory", root.className));
    }
    mDir = dynamic_cast<ObjectDir*>(object.release());
    mDir->mActiveLoader = this;
    mDir->SetName(root.name, mDir);
  } else if (mDir->ClassName() != root.className) {
    return Fail(MakeString("it is a %s, not a %s", root.className, mDir->ClassName()));
  }
  mDir->mSceneFile = Path();
  mDir->mNameInFile = root.name;
  mDir->Reserve(mScene.records.size());
  mNextRecord = 1;
  return kCreateObjects;
}

DirLoader::Stage DirLoader::CreateObjects() {
  const size_t end = std::min(mNextRecord + kCreationsPerStep, mScene.records.size());
  for (; mNextRecord < end; ++mNextRecord) {
    const SceneRecord& record = mScene.records[mNextRecord];
    if (mDir->FindOwn(record.name)) return Fail(MakeString("\"%s\" is there twice", record.name));
    std::unique_ptr<Vtn::Object> object = Vtn::Object::NewObject(record.className);
    if (!object) {
      return Fail(MakeString("\"%s\" is of the unknown class %s", record.name, record.className));
    }
    object.release()->SetName(record.name, mDir);
  }
  return mNextRecord < mScene.records.size() ? kCreateObjects : kPreLoadRoot;
}

DirLoader::Stage DirLoader::PreLoadRoot() {
  mRootRecord = std::make_unique<BufStream>(mScene.records.front().bytes);
  mDir->ReadAsRoot(&Vtn::Object::PreLoad, *mRootRecord);
  mNextRecord = 1;
  return kLoadSubDirs;
}

DirLoader::Stage DirLoader::LoadSubDirs() {
  const bool finished = mRootRecord->Fail() || mDir->AdvanceSubDirs(*mRootRecord);
  if (mRootRecord->Fail()) return FailRecord(mScene.records.front(), *mRootRecord);
  return finished ? kLoadObjects : kLoadSubDirs;
}

DirLoader::Stage DirLoader::LoadObjects() {
  if (mNextRecord == mScene.records.size()) return kPostLoadRoot;
  return LoadObject(mScene.records[mNextRecord++]);
}

DirLoader::Stage DirLoader::LoadObject(const SceneRecord& record) {
  // An earlier record may have had the object deleted.
  Vtn::Object* object = mDir->FindOwn(record.name);
  if (!object) return kLoadObjects;

  // Script data in the record finds the objects that it names as the object's own scripts would.
  const DataThisScope self(object);
  BufStream in(record.bytes);
  object->PreLoad(in);
  object->PostLoad(in);
  if (in.Fail() || !in.Eof()) return FailRecord(record, in);

  auto* proxy = dynamic_cast<ObjectDir*>(object);
  if (proxy && !proxy->ProxyFile().Empty()) {
    mProxyLoader = std::make_unique<DirLoader>(proxy->ProxyFile(), Pos(), nullptr, nullptr, proxy);
  }
  return kLoadObjects;
}

DirLoader::Stage DirLoader::LoadProxy() {
  mProxyLoader->PollLoading();
  if (mProxyLoader->Failed()) {
    return Fail(MakeString("its proxy \"%s\" did not load", mScene.records[mNextRecord - 1].name));
  }
  if (mProxyLoader->IsLoaded()) mProxyLoader.reset();
  return kLoadObjects;
}

DirLoader::Stage DirLoader::PostLoadRoot() {
  mDir->ReadAsRoot(&Vtn::Object::PostLoad, *mRootRecord);
  if (mRootRecord->Fail() || !mRootRecord->Eof()) {
    return FailRecord(mScene.records.front(), *mRootRecord);
  }
  mDir->mActiveLoader = nullptr;
  mDir->SyncObjects();
  return kDone;
}

DirLoader::Stage DirLoader::Fail(std::string_view why) {
  if (mError.empty()) mError = why;
  return kFailed;
}

DirLoader::Stage DirLoader::FailRecord(const SceneRecord& record, const BinStream& in) {
  const String why = in.Fail()
                         ? in.FailReason()
                         : MakeString("only %d of its %d bytes were read", in.Tell(), in.Size());
  return Fail(MakeString("the record of %s \"%s\": %s", record.className, record.name, why));
}

void DirLoader::Conclude() {
  mRootRecord.reset();
  mScene = {};
  if (Failed()) {
    Warn("Couldn't load %s: %s", Path().Str(), mError);
    if (mDir && !mOwnsDir) {
      mProxyLoader.reset();
      mDir->Clear();
    }
    DropDir();
  } else if (!mOwnsDir) {
    mDir = nullptr;
  }
}

void DirLoader::DropDir() {
  mProxyLoader.reset();
  ObjectDir* dir = std::exchange(mDir, nullptr);
  if (!dir) return;
  if (dir->mActiveLoader == this) dir->mActiveLoader = nullptr;
  if (std::exchange(mOwnsDir, false)) delete dir;
}

void DirLoader::OnDirDeleted() {
  mProxyLoader.reset();
  mDir = nullptr;
  mOwnsDir = false;
  Fail("its directory was deleted");
}
