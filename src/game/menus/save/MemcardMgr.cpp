#include "game/menus/save/MemcardMgr.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/ui/UIManager.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/menus/save/SaveImage.h"
#include "game/menus/save/SaveThread.h"
#include "platform/machine/Storage.h"

MemcardMgr* TheMemcardMgr = nullptr;

namespace {

constexpr int kBannerFSBlocks = 3;
constexpr int kBlocksNeeded = kGameFSBlocks + kBannerFSBlocks;
constexpr int kBannerBytes = 47'776;
constexpr std::string_view kBannerText = "Duvi\nSave Data\n";

/// What keeps a save from writing a file that validated as `state`; success if nothing does.
MCResult Obstacle(MCResult state, bool overwrite) {
  if (state == kMCFileNotFound) return kMCSuccess;
  if (state != kMCSuccess && state != kMCCorrupt) return state;
  if (overwrite) return kMCSuccess;
  return state == kMCSuccess ? kMCFileExists : kMCCorrupt;
}

}  // namespace

void MemcardMgr::Init() { TheMemcardMgr = new MemcardMgr; }

void MemcardMgr::Terminate() { delete std::exchange(TheMemcardMgr, nullptr); }

MemcardMgr::MemcardMgr()
    : mContainer(platform::UserFolder()),
      mLock(platform::UserFolder() + '/' + kLockFilename),
      mOwnsFolder(mLock.Acquire()) {
  SetName("memcardmgr", ObjectDir::sMainDir);
}

DataNode MemcardMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MemcardMgr> kMessages{
      {"save_game", &MemcardMgr::OnSaveGame},
      {"load_game", &MemcardMgr::OnLoadGame},
      {"delete_saves", [](MemcardMgr&) {}},  // That is the file manager's business.
      {"saveload_profile_complete", &MemcardMgr::SaveLoadProfileComplete},
      {"saveload_all_complete", &MemcardMgr::SaveLoadAllComplete},
      {"does_save_exist", &MemcardMgr::DoesSaveFileExist},
      {"get_user_blocks", &MemcardMgr::GetFreeUserBlocks},
      {"folder_name", [](MemcardMgr&) { return FolderName(); }},
      // The data folder is always there, whatever the machine shows or has plugged in.
      {"ui_changed", [](MemcardMgr&) {}},
      {"storage_changed", [](MemcardMgr&) {}},
  };
  return kMessages.Dispatch<MsgSource>(*this, msg, warn);
}

void MemcardMgr::OnSaveGame(bool overwrite) {
  TheUI->Handle(MCResultMsg(SaveGame(overwrite)), false);
}

void MemcardMgr::OnLoadGame() { TheUI->Handle(MCResultMsg(LoadGame()), false); }

MCResult MemcardMgr::SaveGame(bool overwrite) {
  FinishSaving();
  const MCResult result = TrySaveGame(overwrite);
  mHasFailed = result != kMCSuccess;
  return result;
}

MCResult MemcardMgr::TrySaveGame(bool overwrite) {
  if (!mOwnsFolder) return kMCBusy;
  const std::vector<uint8_t> image = MakeSaveImage();
  const SaveThread drawing;
  return Write(image, overwrite);
}

bool MemcardMgr::SaveGameInBackground() {
  FinishSaving();
  mHasFailed = !mOwnsFolder;
  if (mHasFailed) return false;
  mWriter.emplace("save", [this, image = MakeSaveImage()](platform::Thread&) {
    mHasFailed = Write(image, true) != kMCSuccess;
  });
  return true;
}

void MemcardMgr::FinishSaving() { mWriter.reset(); }

MCResult MemcardMgr::Write(std::span<const uint8_t> image, bool overwrite) const {
  const MCResult save = mContainer.ValidateFile(kSaveFilename, kSaveFileBytes);
  MCResult result = Obstacle(save, overwrite);
  if (result == kMCSuccess) result = mContainer.CheckContainerSpace(kBlocksNeeded);
  if (result == kMCSuccess && image.empty()) result = kMCGeneralError;
  if (result == kMCSuccess) result = mContainer.WriteFile(kSaveFilename, image);
  if (result == kMCSuccess) EnsureBanner();
  return result;
}

MCResult MemcardMgr::LoadGame() {
  FinishSaving();
  mOwnsFolder = mLock.Acquire();
  const MCResult save = mContainer.ValidateFile(kSaveFilename, kSaveFileBytes);
  if (save == kMCFileNotFound) {
    // Better to hear now than after an evening's play that nothing can be saved.
    const MCResult room = mContainer.CheckContainerSpace(kBlocksNeeded);
    return room == kMCSuccess ? kMCFileNotFound : room;
  }
  return save == kMCSuccess ? StreamLoadGame() : save;
}

MCResult MemcardMgr::StreamLoadGame() {
  std::vector<uint8_t> image;
  const MCResult result = [&] {
    const SaveThread drawing;
    return mContainer.ReadFile(kSaveFilename, image);
  }();
  return result == kMCSuccess ? ApplySaveImage(std::move(image)) : result;
}

// Only people read it, so no save or load depends on it.
void MemcardMgr::EnsureBanner() const {
  if (mContainer.ValidateFile(kBanFilename, kBannerBytes) == kMCSuccess) return;
  std::vector<uint8_t> banner(kBannerBytes);
  std::copy(kBannerText.begin(), kBannerText.end(), banner.begin());
  mContainer.WriteFile(kBanFilename, banner);
}

String MemcardMgr::FolderName() { return platform::DisplayPath(platform::UserFolder()); }

bool MemcardMgr::DoesSaveFileExist() const {
  return mContainer.ValidateFile(kSaveFilename, kSaveFileBytes) == kMCSuccess;
}

void MemcardMgr::SaveLoadProfileComplete(int userNum, ProfileSaveState state) {
  TheProfileMgr->GetProfileFromPad(0)->SaveLoadComplete(state);
  Export(SaveLoadProfileCompleteMsg(userNum));
}

void MemcardMgr::SaveLoadAllComplete() {
  TheProfileMgr->ResyncAllBandsAndChars();
  Export(SaveLoadAllCompleteMsg());
}
