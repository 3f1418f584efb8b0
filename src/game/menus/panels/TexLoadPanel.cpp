#include "game/menus/panels/TexLoadPanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/load/FileLoader.h"
#include "engine/os/load/LoadMgr.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/system/Debug.h"
#include "game/band/songs/SongMgr.h"

DynamicTex::DynamicTex(std::string_view file, std::string_view name, bool ownMat)
    : mName(name), mTex(Vtn::Object::New<RndTex>()) {
  StartLoader(file);
  if (!ownMat) return;
  mMat = Vtn::Object::New<RndMat>();
  mMat->SetZMode(RndMat::kZModeDisable);
  mMat->SetBlend(RndMat::kBlendSrcAlpha);
}

DynamicTex::~DynamicTex() = default;

void DynamicTex::StartLoader(std::string_view file) {
  mLoader = TheLoadMgr->AddLoader<FileLoader>(FilePath(FileRoot(), file), kLoadFront);
}

bool DynamicTex::IsLoaded() const { return !mLoader || mLoader->IsLoaded(); }

void DynamicTex::Finalize(const UIPanel& panel) {
  if (!mLoader) return;
  mTex->SetBitmap(std::move(mLoader));
  if (RndMat* mat = mMat ? mMat.get() : panel.FindInScene<RndMat>(mName, false)) {
    mat->SetDiffuseTex(mTex.get());
  } else {
    Warn("Could not find %s", mName);
  }
}

DLCTex::DLCTex(Symbol song, std::string_view name, RndTex* placeholder, RndTex* failed)
    : DynamicTex({}, name, true), mSong(song), mFailedTex(nullptr, failed) {
  Mat()->SetDiffuseTex(placeholder);
}

bool DLCTex::IsIn(std::string_view pack) const {
  return TheSongMgr->ContentName(mSong).View() == pack;
}

void DLCTex::Poll(const UIPanel& panel) {
  if (mState == kNew) {
    mState = kMounting;
    if (TheContentMgr->MountContent(TheSongMgr->ContentName(mSong))) StartLoading();
  } else if (mState == kReading && IsLoaded()) {
    Finalize(panel);
    mState = kFinished;
  }
}

void DLCTex::StartLoading() {
  if (mState == kMounting) StartLoader(TheSongMgr->GetAlbumArtPath(mSong));
  mState = mState == kMounting ? kReading : kFinished;
}

void DLCTex::Fail() {
  Mat()->SetDiffuseTex(mFailedTex);
  mState = kFinished;
}

TexLoadPanel::~TexLoadPanel() { TheContentMgr->UnregisterCallback(this); }

DataNode TexLoadPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TexLoadPanel> kMessages{
      {"add_tex", [](TexLoadPanel& self, const String& file,
                     const String& mat) { self.AddTex(file, mat, false); }},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void TexLoadPanel::Load() {
  UIPanel::Load();
  if (TypeDef() && TypeDef()->FindOr("register_for_content", false)) {
    TheContentMgr->RegisterCallback(this);
  }
}

void TexLoadPanel::FinishLoad() {
  UIPanel::FinishLoad();
  FinalizeTextures();
}

void TexLoadPanel::Unload() {
  TheContentMgr->UnregisterCallback(this);
  mTexs.clear();
  UIPanel::Unload();
}

void TexLoadPanel::Poll() {
  UIPanel::Poll();
  if (DLCTex* art = NextDLCTex()) art->Poll(*this);
}

DynamicTex* TexLoadPanel::AddTex(std::string_view file, std::string_view name, bool ownMat) {
  return mTexs.emplace_back(std::make_unique<DynamicTex>(file, name, ownMat)).get();
}

DLCTex* TexLoadPanel::AddDLCTex(Symbol song, std::string_view name, RndTex* placeholder,
                                RndTex* failed) {
  mTexs.push_back(std::make_unique<DLCTex>(song, name, placeholder, failed));
  return static_cast<DLCTex*>(mTexs.back().get());
}

const DynamicTex* TexLoadPanel::FindTex(std::string_view name) const {
  const auto found = std::ranges::find(mTexs, name, &DynamicTex::Name);
  return found == mTexs.end() ? nullptr : found->get();
}

bool TexLoadPanel::TexturesLoaded() const {
  return std::ranges::all_of(mTexs, &DynamicTex::IsLoaded);
}

void TexLoadPanel::FinalizeTextures() {
  for (const auto& tex : mTexs) tex->Finalize(*this);
}

DLCTex* TexLoadPanel::NextDLCTex() const {
  for (const auto& tex : mTexs) {
    auto* art = dynamic_cast<DLCTex*>(tex.get());
    if (art && !art->IsFinished()) return art;
  }
  return nullptr;
}

void TexLoadPanel::ContentMounted(const char* pack, const char*) {
  if (DLCTex* art = NextDLCTex(); art && art->IsIn(pack)) art->StartLoading();
}

void TexLoadPanel::ContentFailed(const char* pack) {
  if (DLCTex* art = NextDLCTex(); art && art->IsIn(pack)) art->Fail();
}
