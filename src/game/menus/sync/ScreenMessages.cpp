#include "game/menus/sync/ScreenMessages.h"

#include "engine/obj/ObjectDir.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/session/SessionMgr.h"
#include "game/net/messages/NetMessenger.h"
#include "game/net/session/NetSession.h"

namespace {

bool FlagAt(const DataArray* request, int index) {
  return index < request->Size() && request->Bool(index);
}

}  // namespace

StartTransitionMsg::StartTransitionMsg(const DataArray* request) {
  if (const UIScreen* screen = RequestedScreen(request)) screenName = screen->Name();
}

NetGotoScreenMsg::NetGotoScreenMsg(const DataArray* request)
    : StartTransitionMsg(request), force(FlagAt(request, 3)), back(FlagAt(request, 4)) {}

NetSyncScreenMsg::NetSyncScreenMsg(const DataArray* request)
    : StartTransitionMsg(request), pushed(FlagAt(request, 3)) {}

UIScreen* StartTransitionMsg::RequestedScreen(const DataArray* request) {
  return request->Size() > Message::kFirstArg ? request->Obj<UIScreen>(Message::kFirstArg)
                                              : nullptr;
}

UIScreen* StartTransitionMsg::GetScreen() const {
  return screenName.empty() ? nullptr : ObjectDir::sMainDir->Find<UIScreen>(screenName, false);
}

bool StartTransitionMsg::IsAllowedFrom(uint32_t machine) const {
  return TheSessionMgr->IsLeadingMachine(machine);
}

void StartTransitionMsg::Dispatch() { TheNetSync->HandleNetTransitionMsg(*this); }

void NetGotoScreenMsg::Start(UIScreen* screen) const { TheUI->GotoScreen(screen, force, back); }
void NetPushScreenMsg::Start(UIScreen* screen) const { TheUI->PushScreen(screen); }
void NetPopScreenMsg::Start(UIScreen* screen) const { TheUI->PopScreen(screen); }
void NetResetScreenMsg::Start(UIScreen* screen) const { TheUI->ResetScreen(screen); }
void NetForceResetScreenMsg::Start(UIScreen* screen) const { TheNetSync->ForceResetScreen(screen); }
void NetSyncScreenMsg::Start(UIScreen* screen) const { TheNetSync->SyncScreen(screen, pushed); }

NetSync::WaitType NetPopScreenMsg::Wait() const {
  const UIScreen* screen = GetScreen();
  return !screen || screen == TheUI->BottomScreen() ? NetSync::kWaitForComplete
                                                    : NetSync::kWaitForLoad;
}

void LocalTransitionCompleteMsg::Dispatch() {
  std::erase_if(players, [](int player) {
    return !TheNetSession->IsPlayerOf(player, TheNetMessenger->LastSender());
  });
  if (!players.empty()) TheNetSync->OnLocalTransitionComplete(players);
}

bool AllTransitionCompleteMsg::IsAllowedFrom(uint32_t machine) const {
  return TheSessionMgr->IsLeadingMachine(machine);
}

void AllTransitionCompleteMsg::Dispatch() { TheNetSync->OnAllTransitionComplete(); }
