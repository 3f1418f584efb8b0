#pragma once

#include <atomic>
#include <optional>
#include <span>

#include "engine/obj/MsgSource.h"
#include "engine/os/save/MCContainer.h"
#include "game/band/profile/ProfileSaveState.h"
#include "platform/machine/FileLock.h"
#include "platform/machine/Thread.h"

/// A save or a load has ended. It goes to the current screen.
struct MCResultMsg : Message {
  static constexpr char kType[] = "memcard_result";
  using Message::Message;
  explicit MCResultMsg(MCResult result) : Message(kType, result) {}

  MCResult Result() const { return static_cast<MCResult>(Data()->Int(2)); }
};

/// The save screen has finished with the profile of that user, or of nobody for -1.
struct SaveLoadProfileCompleteMsg : Message {
  static constexpr char kType[] = "save_load_profile_complete_msg";
  using Message::Message;
  explicit SaveLoadProfileCompleteMsg(int userNum) : Message(kType, userNum) {}
};

struct SaveLoadAllCompleteMsg : Message {
  static constexpr char kType[] = "save_load_all_complete_msg";
  using Message::Message;
  SaveLoadAllCompleteMsg() : Message(kType) {}
};

/// Writes the saved game to the user's data folder and reads it back; scripts know it as
/// "memcardmgr". An operation ends within its call, and a second thread meanwhile keeps the picture
/// alive; only a save in the background lets the game go on.
class MemcardMgr : public MsgSource {
 public:
  static constexpr char kSaveFilename[] = "kstrova2.dat";
  /// Says whose data the folder holds, to a person who comes across it.
  static constexpr char kBanFilename[] = "banner.bin";
  /// Held by the game that saves to the folder.
  static constexpr char kLockFilename[] = "in_use";

  /// Makes TheMemcardMgr.
  static void Init();
  static void Terminate();

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Without `overwrite`, files that are there already are left alone. A failure never costs the
  /// earlier save.
  MCResult SaveGame(bool overwrite);
  MCResult LoadGame();
  /// Overwrites with what there is now, and tells its outcome by HasFailed. False when the folder
  /// is another game's.
  bool SaveGameInBackground();
  /// Waits for that, as every other operation does.
  void FinishSaving();
  /// False while another game saves to the folder: what this one loaded may be out of date by the
  /// time that it would save, so each save is refused until it has loaded again.
  bool OwnsFolder() const { return mOwnsFolder; }
  /// Whether the latest save has failed, and what it was to hold is still only in memory.
  bool HasFailed() const { return mHasFailed; }
  /// For messages.
  static String FolderName();
  // The same, with the result sent to the interface before they return.
  void OnSaveGame(bool overwrite);
  void OnLoadGame();

  bool DoesSaveFileExist() const;
  int GetFreeUserBlocks() const { return mContainer.GetContainerBlocks(); }

  void SaveLoadProfileComplete(int userNum, ProfileSaveState state);
  void SaveLoadAllComplete();

 private:
  MemcardMgr();

  MCResult TrySaveGame(bool overwrite);
  /// Runs on any thread.
  MCResult Write(std::span<const uint8_t> image, bool overwrite) const;
  void EnsureBanner() const;
  MCResult StreamLoadGame();

  MCContainer mContainer;
  platform::FileLock mLock;
  bool mOwnsFolder = false;
  std::atomic<bool> mHasFailed = false;
  std::optional<platform::Thread> mWriter;
};

extern MemcardMgr* TheMemcardMgr;
