#include "game/menus/sync/LockStepMgr.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/shell/InputMgr.h"
#include "game/menus/sync/LockMessages.h"
#include "game/net/session/NetSession.h"

LockStepMgr* TheLockStepMgr = nullptr;

namespace {

/// The session's players for whom `belongs` holds, by number.
std::vector<int> PlayersWho(bool (NetSession::*belongs)(int) const) {
  std::vector<int> players;
  for (int player = 0; player < kMaxUsers; ++player) {
    if ((TheNetSession->*belongs)(player)) players.push_back(player);
  }
  return players;
}

bool IsScreenReady() {
  UIScreen* screen = TheUI->CurrentScreen();
  return screen && !TheUI->InTransition() &&
         screen->Handle(Message("is_lock_step_ready"), false).Bool();
}

}  // namespace

bool StartLockMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->IsPlayerOf(starter, machine) && TheNetSession->DecidesForAll(machine);
}

bool LockResponseMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->ArePlayersOf(players, machine);
}

bool EndLockMsg::IsAllowedFrom(uint32_t machine) const {
  const std::optional<int> starter = TheLockStepMgr->LockUser();
  return starter && TheNetSession->IsPlayerOf(*starter, machine);
}

void StartLockMsg::Dispatch() { TheLockStepMgr->OnStartLockMsg(starter); }
void LockResponseMsg::Dispatch() { TheLockStepMgr->OnLockResponseMsg(ready, players); }
void EndLockMsg::Dispatch() { TheLockStepMgr->OnEndLockMsg(); }

LockStepMgr::LockStepMgr() {
  TheLockStepMgr = this;
  SetName("lock_step_mgr", ObjectDir::sMainDir);
  TheNetSession->AddSink(this);
}

LockStepMgr::~LockStepMgr() { TheLockStepMgr = nullptr; }

DataNode LockStepMgr::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LockStepMgr> kMessages{
      {"start_lock", &LockStepMgr::StartLock},
      {"in_lock", &LockStepMgr::InLock},
      {NewRemotePlayerMsg::kType, [](LockStepMgr&) { return true; }},
      {RemotePlayerLeftMsg::kType, &LockStepMgr::OnRemotePlayerLeft},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

// The machine that starts

void LockStepMgr::StartLock() {
  const std::vector<int> participants = TheDuviUserMgr->GetLocalParticipantNums();
  if (participants.empty()) return;
  TheInputMgr->SetNetworkBusy(true);
  mAllReady = true;
  mWaitList = PlayersWho(&NetSession::HasRemotePlayer);
  TheNetSession->SendMsgToAll(StartLockMsg(participants.front()));
  if (mWaitList.empty()) ReleaseLock();
}

void LockStepMgr::OnLockResponseMsg(bool ready, std::span<const int> players) {
  if (!ready) mAllReady = false;
  RemoveFromWaitList(players);
}

void LockStepMgr::RemoveFromWaitList(std::span<const int> players) {
  if (mWaitList.empty()) return;
  for (const int player : players) std::erase(mWaitList, player);
  if (mWaitList.empty()) ReleaseLock();
}

void LockStepMgr::ReleaseLock() {
  if (UIScreen* screen = TheUI->CurrentScreen()) {
    screen->Handle(Message("lock_step_complete", mAllReady), false);
  }
  TheInputMgr->SetNetworkBusy(false);
  TheNetSession->SendMsgToAll(EndLockMsg());
}

// The machines that answer

void LockStepMgr::OnStartLockMsg(int starter) {
  mLockUser = starter;
  const bool ready = IsScreenReady();
  if (ready) TheInputMgr->SetNetworkBusy(true);
  TheNetSession->SendMsg(starter, LockResponseMsg(ready, PlayersWho(&NetSession::HasLocalPlayer)));
}

void LockStepMgr::ReleaseLockFromUser() {
  mLockUser.reset();
  TheInputMgr->SetNetworkBusy(false);
}

bool LockStepMgr::OnRemotePlayerLeft(int player) {
  RemoveFromWaitList({&player, 1});
  if (mLockUser == player) ReleaseLockFromUser();
  return true;
}
