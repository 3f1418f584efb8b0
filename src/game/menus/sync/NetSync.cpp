// The screen synchroniser's life, its script interface and the state of the players' front ends.

#include "game/menus/sync/NetSync.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/ui/UIComponent.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIScreen.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/shell/InputMgr.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/menus/sync/LockStepMgr.h"
#include "game/menus/sync/ScreenMessages.h"
#include "game/net/session/NetSession.h"

NetSync* TheNetSync = nullptr;

void NetSync::Init() { TheNetSync = new NetSync; }

void NetSync::Terminate() { delete std::exchange(TheNetSync, nullptr); }

NetSync::NetSync() : mLockStep(std::make_unique<LockStepMgr>()) {
  SetName("net_sync", ObjectDir::sMainDir);
  TheNetSession->AddSink(this, SessionDisabledMsg::kType);
  TheNetSession->AddSink(this, SessionBusyMsg::kType);
  TheSessionMgr->AddSink(this, LocalLeaderChangedMsg::kType);
}

NetSync::~NetSync() = default;

template <class Request>
DataNode NetSync::OnTransition(DataArray* msg) {
  constexpr bool kForced = std::is_same_v<Request, NetSyncScreenMsg>;
  constexpr bool kKnownToUI = !kForced && !std::is_same_v<Request, NetForceResetScreenMsg>;
  if (const std::optional<DataNode> answer = Decline(kKnownToUI, kForced)) return *answer;

  // The arguments are read here and again by the UI, but a command among them must run only once.
  const DataArrayPtr request = msg->Clone(false);
  for (int i = Message::kFirstArg; i < msg->Size(); ++i) request->Node(i) = msg->Evaluate(i);
  Lead(Request(request), request, kKnownToUI);
  return 1;
}

DataNode NetSync::Handle(DataArray* msg, bool warn) {
  static const MessageTable<NetSync> kMessages{
      {"is_enabled", &NetSync::IsEnabled},
      {"get_ui_state", &NetSync::GetUIState},
      {"enable", &NetSync::Enable},
      {"disable", &NetSync::Disable},
      {"set_ui_state", &NetSync::SetUIState},
      {"all_users_ready", &NetSync::AllUsersReady},
      {"has_destination_screen", &NetSync::HasDestinationScreen},
      {"is_forced_transition_active", &NetSync::IsForcedTransitionActive},
      {"send_net_focus", &NetSync::SendNetFocus},
      {"goto_screen", &NetSync::OnTransition<NetGotoScreenMsg>},
      {"pop_screen", &NetSync::OnTransition<NetPopScreenMsg>},
      {"push_screen", &NetSync::OnTransition<NetPushScreenMsg>},
      {"reset_screen", &NetSync::OnTransition<NetResetScreenMsg>},
      {"force_reset_screen", &NetSync::OnTransition<NetForceResetScreenMsg>},
      {"sync_screen", &NetSync::OnTransition<NetSyncScreenMsg>},
      {"disable_and_goto", &NetSync::DisableAndGoto},
      {"leave", &NetSync::Leave},
      {SessionDisabledMsg::kType, &NetSync::StopWaiting},
      {LocalLeaderChangedMsg::kType, &NetSync::StopWaiting},
      {UIComponentFocusChangeMsg::kType, &NetSync::OnComponentFocus},
      {UIComponentSelectMsg::kType, &NetSync::OnComponentSelect},
      {UIComponentScrollMsg::kType, &NetSync::OnComponentScroll},
      {UITransitionCompleteMsg::kType, &NetSync::OnTransitionComplete},
      {SessionBusyMsg::kType, &NetSync::OnSessionBusy},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool NetSync::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<NetSync> kProperties{{"ui_disabled", &NetSync::mUIDisabled}};
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void NetSync::SetUIState(NetUIState state) {
  for (const User* user : TheNetSession->GetLocalPlayers()) {
    TheDuviUserMgr->GetDuviUser(user->UserNum())->SetNetUIState(state);
  }
  TheInputMgr->ExportLimitChangedMsg();
}

NetUIState NetSync::GetUIState() const {
  for (int player = 0; player < kMaxPlayers; ++player) {
    if (TheNetSession->HasLocalPlayer(player)) {
      return TheDuviUserMgr->GetDuviUser(player)->GetNetUIState();
    }
  }
  return kNetUIDisabled;
}

bool NetSync::AllUsersReady() const {
  return std::ranges::all_of(TheNetSession->GetUserList(), [](const User* user) {
    const NetUIState state = TheDuviUserMgr->GetDuviUser(user->UserNum())->GetNetUIState();
    return state >= kNetUIFirstReady && state <= kNetUILastReady;
  });
}

void NetSync::Leave() {
  Disable();
  StopWaiting();
  mDestination = nullptr;
}

bool NetSync::StopWaiting() {
  mWaits.fill(kNotWaiting);
  return true;
}

bool NetSync::OnSessionBusy() {
  mSessionBusy = TheNetSession->IsBusy();
  return true;
}
