#include "game/menus/lobby/SongSyncPanel.h"

#include "engine/obj/MessageTable.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/songs/SongMessages.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/overlays/ContentLoadingPanel.h"
#include "game/net/session/NetSession.h"

namespace {

void AllowProgressBar(bool allowed) {
  auto* panel = ObjectDir::sMainDir->Find<ContentLoadingPanel>("content_loading_panel", false);
  if (panel) panel->AllowedToShow(allowed);
}

}  // namespace

DataNode SongSyncPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<SongSyncPanel> kMessages{
      {"disk_error", [](SongSyncPanel& self, bool error) { self.mDiskError = error; }},
      {RemotePlayerLeftMsg::kType, &SongSyncPanel::OnRemotePlayerLeft},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void SongSyncPanel::Load() {
  UIPanel::Load();
  TheContentMgr->StartRefresh();
  AllowProgressBar(true);
  TheNetSession->AddSink(this, RemotePlayerLeftMsg::kType);
  mPendingUsers.clear();
  for (const DuviUser* user : TheDuviUserMgr->GetDuviUsers(kUserRemote | kUserParticipating)) {
    mPendingUsers.push_back(user->UserNum());
  }
}

bool SongSyncPanel::IsLoaded() {
  if (std::exchange(mDiskError, false)) GiveUp();
  if (!TheContentMgr->RefreshDone()) return false;
  if (!mSent) SendOwnPart();
  return mSynced && UIPanel::IsLoaded();
}

void SongSyncPanel::FinishLoad() {
  UIPanel::FinishLoad();
  AllowProgressBar(false);
}

void SongSyncPanel::Unload() {
  TheNetSession->RemoveSink(this);
  mSynced = mReadyForSongs = mHasAsked = mSent = false;
  mPendingUsers.clear();
  UIPanel::Unload();
}

void SongSyncPanel::SendOwnPart() {
  if (TheSessionMgr->IsLeaderLocal()) {
    TheSongMgr->ResetSharedSongs();
    TheNetSession->SendMsgToAll(ReadyForSongsMsg());
    mHasAsked = true;
    CheckForAdvance();
    mSent = true;
  } else if (mReadyForSongs) {
    TheSongMgr->SendSongsToLeader();
    mSent = true;
  }
}

void SongSyncPanel::ReadyForSongs() {
  // A second leader has heard nothing of what the first was told.
  mReadyForSongs = true;
  SendAnew();
}

void SongSyncPanel::SendAnew() {
  mSent = false;
  if (mSynced) SendOwnPart();  // Once the panel has loaded, nothing polls it for that.
}

void SongSyncPanel::ProcessedSongs(std::span<const int> players) {
  for (const int player : players) std::erase(mPendingUsers, player);
  CheckForAdvance();
}

void SongSyncPanel::CheckForAdvance() {
  if (!mPendingUsers.empty()) return;
  TheSongMgr->SendSharedSongList();
  mSynced = true;
}

bool SongSyncPanel::OnRemotePlayerLeft(int player) {
  if (TheSessionMgr->IsLeaderLocal()) {
    std::erase(mPendingUsers, player);
    if (mHasAsked) {
      CheckForAdvance();
    } else {
      SendAnew();  // The lead has come here with that player's departure.
    }
  } else if (player == TheSessionMgr->GetLeaderNum()) {
    GiveUp();
  }
  return true;
}
