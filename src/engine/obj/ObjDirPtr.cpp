#include "engine/obj/ObjDirPtr.h"

#include "engine/obj/DirLoader.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"

ObjDirPtrBase::ObjDirPtrBase(const ObjDirPtrBase& other) : mCast(other.mCast) { *this = other; }

ObjDirPtrBase& ObjDirPtrBase::operator=(const ObjDirPtrBase& other) {
  std::shared_ptr<DirLoader> loader = other.mLoader;
  Set(other.mDir);
  mLoader = std::move(loader);
  return *this;
}

ObjDirPtrBase::~ObjDirPtrBase() { Reset(); }

void ObjDirPtrBase::LoadFile(const FilePath& path, bool async, bool share, LoaderPos pos) {
  // Before letting go, since `path` may belong to the directory or name the same shared one.
  const FilePath file = path;
  std::shared_ptr<DirLoader> loader = share ? DirLoader::FindShared(file) : nullptr;
  if (!loader && !file.Empty()) {
    loader = std::make_shared<DirLoader>(file, pos);
    loader->mShared = share;
  }
  if (!loader || !loader->IsLoaded()) Reset();
  mLoader = std::move(loader);
  if (!async || IsLoaded()) Finish();
}

void ObjDirPtrBase::Finish() {
  while (!Advance()) {
  }
}

bool ObjDirPtrBase::IsLoaded() const { return !mLoader || mLoader->IsLoaded(); }

const FilePath& ObjDirPtrBase::GetFile() const {
  if (mLoader) return mLoader->Path();
  return mDir ? mDir->SceneFile() : FilePath::sNull;
}

bool ObjDirPtrBase::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  if (index != path->Size() || op == kPropSize) return false;
  if (op == kPropGet) {
    value = GetFile().RelativeToRoot();
  } else {
    LoadFile(FilePath(value.Str(path)));
  }
  return true;
}

ObjectDir* ObjDirPtrBase::Dir() const {
  if (mLoader) const_cast<ObjDirPtrBase*>(this)->Finish();
  return mDir;
}

void ObjDirPtrBase::Set(ObjectDir* dir) {
  mLoader.reset();
  if (dir == mDir) return;
  if (dir) dir->mDirPtrs.push_back(this);
  ObjectDir* old = std::exchange(mDir, dir);
  if (!old) return;
  std::erase(old->mDirPtrs, this);
  if (!old->HasDirPtrs()) delete old;
}

bool ObjDirPtrBase::Advance() {
  if (!mLoader) return true;
  // A loader further up the call stack cannot go on before this returns, and the directory of a
  // shared one may have come and gone meanwhile. Either way, load a copy.
  const bool gone = mLoader->IsLoaded() && !mLoader->Failed() && !mLoader->mDir;
  if (mLoader->mWorking || gone) mLoader = std::make_shared<DirLoader>(mLoader->Path(), kLoadFront);
  mLoader->PollLoading();
  if (mLoader && mLoader->IsLoaded()) TakeFromLoader();
  return !mLoader;
}

void ObjDirPtrBase::TakeFromLoader() {
  const std::shared_ptr<DirLoader> loader = std::move(mLoader);
  ObjectDir* dir = loader->mDir;
  if (dir && !mCast(dir)) {
    Warn("Couldn't load %s: it is a %s", loader->Path().Str(), dir->ClassName());
    dir = nullptr;
  }
  if (dir) {
    // From here on the references own the directory, and the directory its loader.
    loader->mOwnsDir = false;
    dir->mSharedLoader = loader;
  }
  Set(dir);
}

BinStream& operator>>(BinStream& in, ObjDirPtrBase& dir) {
  dir.LoadFile(in.Get<FilePath>(), true);
  return in;
}
