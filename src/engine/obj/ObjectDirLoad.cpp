// A directory's scene record, and how its subdirectories and proxy file come in.

#include "engine/math/Transform.h"
#include "engine/obj/DirLoader.h"
#include "engine/obj/ObjDirPtr.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/BinStream.h"
#include "engine/os/MathStream.h"
#include "engine/system/ScopedValue.h"
#include "engine/system/data/DataContext.h"

namespace {

constexpr int kRevision = 1;

}  // namespace

bool gLoadingProxyFromDisk = false;

void ObjectDir::Load(BinStream& in) {
  PreLoad(in);
  PostLoad(in);
  if (IsProxy() && !in.Fail() && !mProxyFile.Empty()) LoadProxyFile();
}

void ObjectDir::PreLoad(BinStream& in) {
  if (in.Get<int32_t>() != kRevision) in.SetFailed("unknown directory revision");
  if (gLoadingProxyFromDisk) {
    LoadKeepingOverrides(in);
  } else {
    Vtn::Object::Load(in);
  }
  if (IsProxy()) {
    in >> mProxyFile;
  } else {
    in >> mSubDirs;
  }
}

void ObjectDir::PostLoad(BinStream& in) {
  if (IsProxy()) return;
  while (!AdvanceSubDirs(in)) {
  }
  in >> mViewports >> mCurViewport >> mCurCam;
}

/// The type and the script properties that the holding scene gave a proxy win over its file's.
void ObjectDir::LoadKeepingOverrides(BinStream& in) {
  const DataArrayPtr typeDef = TypeDef();
  const TypeProps props = GetTypeProps();
  Vtn::Object::Load(in);
  if (typeDef && typeDef != TypeDef()) SetTypeDef(typeDef);
  GetTypeProps().Overlay(props);
}

void ObjectDir::ReadAsRoot(void (Vtn::Object::*read)(BinStream&), BinStream& in) {
  const ScopedValue loadingProxy(gLoadingProxyFromDisk, IsProxy());
  // Not through SetName: the holder must not see its proxy leave and come back.
  const ScopedValue<ObjectDir*> ownDir(mDir, this);
  const DataThisScope self(this);
  (this->*read)(in);
}

bool ObjectDir::AdvanceSubDirs(BinStream& record) {
  for (ObjDirPtr<ObjectDir>& subDir : mSubDirs) {
    if (!subDir.Advance()) return false;
    if (!subDir.HasDir() || subDir->Reaches(this)) {
      record.SetFailed("a subdirectory did not load");
      mSubDirs.clear();
      break;
    }
    if (!subDir->IsSubDir()) subDir->SetSubDir();
  }
  return true;
}

void ObjectDir::SetProxyFile(const FilePath& path, bool keepObjects) {
  if (!IsProxy()) return;
  mProxyFile = path;
  if (!keepObjects) LoadProxyFile();
}

void ObjectDir::LoadProxyFile() {
  Clear();
  if (!mProxyFile.Empty()) DirLoader(mProxyFile, kLoadFront, nullptr, nullptr, this).Finish();
}
