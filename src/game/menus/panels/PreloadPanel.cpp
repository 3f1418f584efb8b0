#include "game/menus/panels/PreloadPanel.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/file/FileCache.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/menus/shell/DuviUI.h"

namespace {

constexpr int kCacheBytes = 5 << 20;
constexpr int kOldPriority = 0;
constexpr int kSongPriority = 1;
/// For a song that has no scene of its own.
constexpr char kSubstituteScene[] = "char/blinktrack.vesk";

std::shared_ptr<FileCache> SharedCache() {
  static std::weak_ptr<FileCache> sCache;
  std::shared_ptr<FileCache> cache = sCache.lock();
  if (!cache) sCache = cache = std::make_shared<FileCache>(kCacheBytes);
  return cache;
}

Symbol ChosenSong() { return MetaPerformer::Current()->Song(); }

}  // namespace

PreloadPanel::PreloadPanel() : mCache(SharedCache()) { TheContentMgr->RegisterCallback(this); }

PreloadPanel::~PreloadPanel() { TheContentMgr->UnregisterCallback(this); }

DataNode PreloadPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<PreloadPanel> kMessages{
      {"clear_cache", [](PreloadPanel& self) { self.mCache->Clear(); }},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

bool PreloadPanel::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<PreloadPanel> kProperties{{"preload_ok", &PreloadPanel::mPreloadOk}};
  return kProperties.Sync<UIPanel>(*this, value, path, index, op);
}

void PreloadPanel::Load() {
  UIPanel::Load();
  mCacheStarted = false;
  const Symbol pack = TheSongMgr->ContentName(ChosenSong());
  mPendingContent = pack.Null() ? Symbol() : Symbol(MakeString("%s_song", pack));
  if (pack.Null() || TheContentMgr->MountContent(mPendingContent)) StartCache();
}

void PreloadPanel::StartCache() {
  mPendingContent = {};
  mCacheStarted = true;
  mSubstituteRequested = false;
  mFiles.clear();

  const Symbol song = ChosenSong();
  const String path = TheSongMgr->SongPath(song);
  DataArray* audio = TheSongMgr->SongAudioData(song);
  mPreloadOk = audio != nullptr;
  mCache->Clear();
  if (!audio) return;
  mCache->StartSet(kOldPriority);
  AddFile(TheSongMgr->SongFilePath(song, ".vesk"));
  AddFile(MakeString("%s/gen/%s_weights.bin", FileGetPath(path), FileGetName(path)));
  AddFile(TheSongMgr->GetPanPath(song));
  AddFile(audio->Find<String>("midi_file"), audio);
  mCache->EndSet();
}

void PreloadPanel::AddFile(std::string_view path, DataArray* data) {
  mCache->Add(mFiles.emplace_back(FileRoot(), path), kSongPriority, FilePath::sNull, data);
}

void PreloadPanel::SubstituteScene() {
  mSubstituteRequested = true;
  mCache->StartSet(kSongPriority);
  mCache->Add(mFiles.front(), kSongPriority, FilePath(FileRoot(), kSubstituteScene));
  mCache->EndSet();
}

bool PreloadPanel::IsLoaded() {
  if (!UIPanel::IsLoaded()) return false;
  if (!mCacheStarted) {
    if (mPendingContent.Null()) StartCache();
    return false;
  }
  if (!mCache->DoneCaching()) return false;
  if (!mSubstituteRequested && !mFiles.empty() && !mCache->FileCached(mFiles.front())) {
    SubstituteScene();
    return false;
  }
  for (const FilePath& file : mFiles) mPreloadOk &= mCache->FileCached(file);
  return true;
}

void PreloadPanel::ContentMounted(const char* pack, const char*) {
  if (mPendingContent == pack) mPendingContent = {};
}

void PreloadPanel::ContentFailed(const char* pack) {
  if (mPendingContent.Null() || mPendingContent != pack) return;
  TheDuviUI->TriggerEvent("wii_dlc_failed", Message("init", TheSongMgr->SongName(ChosenSong())));
  mPendingContent = {};
}
