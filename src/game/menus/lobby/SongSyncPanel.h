#pragma once

#include <vector>

#include "engine/ui/UIPanel.h"
#include "game/band/songs/SongSync.h"

/// A panel that does not finish loading until the session's machines agree on the songs that all of
/// them have. The leader's asks for each one's list, and sends back what is left of its own.
class SongSyncPanel : public UIPanel, public SongSync {
 public:
  OBJ_CLASS_NAME("SongSyncPanel")

  DataNode Handle(DataArray* msg, bool warn) override;
  using UIPanel::Load;
  void Load() override;
  bool IsLoaded() override;
  void FinishLoad() override;
  void Unload() override;

  void ReadyForSongs() override;
  void ProcessedSongs(std::span<const int> players) override;
  /// The leader may also share a list later, which the panel does not wait for.
  void SyncedSongs() override { mSynced = NumLoadHolds() > 0; }

 private:
  void SendOwnPart();
  void SendAnew();
  void CheckForAdvance();
  void GiveUp() { mSynced = mSent = true; }
  bool OnRemotePlayerLeft(int player);

  bool mDiskError = false;
  bool mSent = false;           ///< This machine has done its part.
  bool mReadyForSongs = false;  ///< The leader has asked.
  bool mHasAsked = false;       ///< This machine has, as the leader's.
  bool mSynced = false;
  std::vector<int> mPendingUsers;  ///< Those whose lists the leader awaits.
};
