#include "engine/ui/UIResource.h"

#include <algorithm>

#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/text/RndFont.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/ScopedValue.h"
#include "engine/ui/EntryPath.h"

namespace {

/// The pairs (state object) of an entry from `first` on, but for objects that the scene lacks.
template <class Pair, class T>
std::vector<Pair> ReadStates(const DataArray* entry, int first, RndDir& scene) {
  std::vector<Pair> pairs;
  for (const DataNode& node : entry->Nodes(first)) {
    const DataArrayPtr pair = node.Array(entry);
    if (T* object = scene.Find<T>(pair->Str(1))) pairs.push_back({pair->Sym(0), object});
  }
  return pairs;
}

}  // namespace

UIResource::UIResource(DataArray* config, std::shared_ptr<UIResource> classResource)
    : mConfig(config), mClassResource(std::move(classResource)) {
  mID = mClassResource ? MakeID(mClassResource->mID, config->Sym(0)) : config->Sym(0);
  if (const DataArray* file = config->FindArray("resource_file", false)) {
    mFile = EntryPath(file);
  } else if (mClassResource) {
    mFile = mClassResource->mFile;
  }
}

UIResource::~UIResource() { ForceRelease(); }

Symbol UIResource::MakeID(Symbol className, Symbol type) {
  return type.Null() ? className : Symbol(MakeString("%s:%s", className, type));
}

void UIResource::Load() {
  if (mFailed || mWaiting || mDir.HasDir() || mDir.PendingLoader()) return;
  mDir.LoadFile(mFile, true);
  mFailed = !mDir.HasDir() && !mDir.PendingLoader();
}

bool UIResource::PostLoad() {
  if (mUseCount > 0) {
    ++mUseCount;
    return true;
  }
  // A widget inside the scene cannot wait for that scene.
  if (mWaiting) return false;
  Load();
  const ScopedValue waiting(mWaiting, true);
  mDir.Finish();
  mFailed = !mDir.HasDir();
  if (mFailed) return false;

  const DataArray* meshes = mConfig->FindArray("meshes", false);
  const DataArray* texts = mConfig->FindArray("texts", false);
  if (meshes) ReadMeshes(meshes);
  if (texts) ReadTexts(texts);
  if (mClassResource && (!meshes || !texts)) InheritFromClass(!meshes, !texts);
  mUseCount = 1;
  return true;
}

/// (meshes (mesh (state material) ...) ...)
void UIResource::ReadMeshes(const DataArray* entries) {
  for (const DataNode& node : entries->Nodes(1)) {
    const DataArrayPtr entry = node.Array(entries);
    if (auto* mesh = mDir->Find<RndMesh>(entry->Str(0))) {
      mMeshes.push_back({mesh, ReadStates<UIMat, RndMat>(entry, 1, *mDir)});
    }
  }
}

/// (texts (name text (state font) ...) ...)
void UIResource::ReadTexts(const DataArray* entries) {
  for (const DataNode& node : entries->Nodes(1)) {
    const DataArrayPtr entry = node.Array(entries);
    mTexts.push_back({entry->Sym(0), mDir->Find<RndText>(entry->Str(1)),
                      ReadStates<UIFont, RndFont>(entry, 2, *mDir)});
  }
}

// The class's scene is not loaded for this alone, unless it is the type's own.
void UIResource::InheritFromClass(bool meshes, bool texts) {
  UIResource& base = *mClassResource;
  mUsesClassResource = (base.mUseCount > 0 || base.mFile == mFile) && base.PostLoad();
  if (meshes) mMeshes = base.mMeshes;
  if (texts) mTexts = base.mTexts;
}

void UIResource::Release() {
  if (mUseCount > 0 && --mUseCount == 0) ForceRelease();
}

void UIResource::ForceRelease() {
  mUseCount = 0;
  mMeshes.clear();
  mTexts.clear();
  mDir.Reset();
  if (std::exchange(mUsesClassResource, false)) mClassResource->Release();
}

RndDir* UIResource::Dir() const { return mUseCount > 0 ? mDir.Get() : nullptr; }

void UIResource::UpdateMeshes(Symbol state) const {
  for (const auto& [mesh, mats] : mMeshes) {
    const auto found = std::ranges::find(mats, state, &UIMat::state);
    if (found != mats.end() && mesh->Mat() != found->mat) mesh->SetMat(found->mat);
  }
}

const UIText* UIResource::FindTextTemplate(Symbol name) const {
  const auto found = std::ranges::find(mTexts, name, &UIText::name);
  return found == mTexts.end() ? nullptr : &*found;
}

RndFont* UIResource::StateFont(Symbol name, Symbol state) const {
  const UIText* text = FindTextTemplate(name);
  if (!text) return nullptr;
  const auto found = std::ranges::find(text->fonts, state, &UIFont::state);
  if (found != text->fonts.end()) return found->font;
  return text->text ? text->text->Font() : nullptr;
}
