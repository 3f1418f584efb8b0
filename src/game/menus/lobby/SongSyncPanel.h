#pragma once

#include <span>
#include <vector>

#include "engine/ui/UIPanel.h"

/// A panel that does not finish loading until the session's machines agree on the songs that all of
/// them have. The leader's asks for each one's list, and sends back what is left of its own.
class SongSyncPanel : public UIPanel {
 public:
  OBJ_CLASS_NAME("SongSyncPanel")

  /// Null while there is none.
  static SongSyncPanel* Instance() { return sInstance; }

  SongSyncPanel() { sInstance = this; }
  ~SongSyncPanel() override { sInstance = nullptr; }

  DataNode Handle(DataArray* msg, bool warn) override;
  using UIPanel::Load;
  void Load() override;
  bool IsLoaded() override;
  void FinishLoad() override;
  void Unload() override;

  // What other machines send. The catalogue has taken their lists already.

  void ReadyForSongs() { mReadyForSongs |= !mSynced; }
  void ProcessedSongs(std::span<const int> players);
  void SyncedSongs() { mSynced = true; }

 private:
  static inline SongSyncPanel* sInstance = nullptr;

  void SendOwnPart();
  void CheckForAdvance();
  void GiveUp() { mSynced = mSent = true; }
  bool OnRemotePlayerLeft(int player);

  bool mDiskError = false;
  bool mSent = false;           ///< This machine has done its part.
  bool mReadyForSongs = false;  ///< The leader has asked.
  bool mSynced = false;
  std::vector<int> mPendingUsers;  ///< Those whose lists the leader awaits.
};
