#include "engine/ui/widgets/UIPicture.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/Debug.h"
#include "engine/ui/EntryPath.h"

UIPicture::UIPicture() : mTex(New<RndTex>()) {}

UIPicture::~UIPicture() { FinishLoading(); }

DataNode UIPicture::Handle(DataArray* msg, bool warn) {
  static const MessageTable<UIPicture> kMessages{
      {"tex", &UIPicture::Tex},
      {"set_hook_tex", &UIPicture::SetHookTex},
  };
  return kMessages.Dispatch<UIComponent>(*this, msg, warn);
}

bool UIPicture::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<UIPicture> kProperties{
      {"tex_file", [](UIPicture& self) { return self.mTexFile.Str(); },
       [](UIPicture& self, const String& file) { self.SetTex(FilePath(file)); }},
      {"mesh", &UIPicture::mMesh, &UIPicture::HookupMesh},
  };
  return kProperties.Sync<UIComponent>(*this, value, path, index, op);
}

void UIPicture::SetTypeDef(DataArray* def) {
  UIComponent::SetTypeDef(def);
  const DataArray* entry = def ? def->FindArray("tex_file", false) : nullptr;
  if (const FilePath file = entry ? EntryPath(entry) : FilePath(); !file.Empty()) SetTex(file);
}

void UIPicture::Copy(const Vtn::Object* from, CopyType type) {
  UIComponent::Copy(from, type);
  if (const auto* source = dynamic_cast<const UIPicture*>(from)) mMesh = source->mMesh;
}

void UIPicture::PreLoad(BinStream& in) {
  if (in.Get<int32_t>() >= 1) in >> mTexFile >> mMesh;
  UIComponent::PreLoad(in);
}

void UIPicture::PostLoad(BinStream& in) {
  UIComponent::PostLoad(in);
  FinishLoading();
}

void UIPicture::Poll() {
  UIComponent::Poll();
  if (mLoader && mLoader->IsLoaded()) FinishLoading();
}

void UIPicture::Exit() {
  UIComponent::Exit();
  FinishLoading();
}

void UIPicture::SetTex(const FilePath& file) {
  if (file == mLoadedFile && file == mTexFile) return;
  FinishLoading();
  mTexFile = file;
  if (!file.Empty() && !Contains(file, "_keep")) {
    Warn("%s will not be included on a disc build", file.Str());
  }
  mLoader = TheLoadMgr->AddLoader<FileLoader>(file, kLoadFront);
  if (mMesh) mMesh->SetShowing(false);
}

void UIPicture::SetHookTex(bool hook) {
  mHookTex = hook;
  if (hook) mLoadedFile = {};
}

void UIPicture::FinishLoading() {
  std::unique_ptr<FileLoader> loader = std::move(mLoader);
  if (!loader || !loader->IsLoaded()) return;
  mTex->SetBitmap(std::move(loader));
  HookupMesh();
  mLoadedFile = mTexFile;
}

void UIPicture::HookupMesh() {
  if (!mMesh || !mHookTex) return;
  if (RndMat* mat = mMesh->Mat()) mat->SetDiffuseTex(mTex.get());
  mMesh->SetShowing(true);
}
