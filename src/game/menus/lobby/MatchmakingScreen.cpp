// The lobby's life, its slots and its help bar.

#include "game/menus/lobby/MatchmakingScreen.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/system/Debug.h"
#include "engine/system/Locale.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIPanel.h"
#include "game/band/session/Matchmaker.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/lobby/MatchmakingSlot.h"
#include "game/menus/overlays/HelpBarPanel.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr int kDuelSides = 2;

bool IsDuel() { return ModeHas("is_h2h_arrangement"); }

/// What the slots allow, taken together.
struct Offer {
  void Add(const MatchmakingSlot& slot) {
    for (const JoypadAction action :
         {kActionCancel, kActionOption1, kActionStart, kActionOption2, kActionConfirm}) {
      if (!slot.IsAllowed(action)) continue;
      actions.set(action);
      instruments.set(slot.GetControllerType());
    }
  }

  bool Lacks(ControllerType type) const {
    return !instruments[type] && !instruments[kControllerNone];
  }

  std::bitset<kNumJoypadActions> actions;
  std::bitset<kControllerNone + 1> instruments;
};

}  // namespace

MatchmakingScreen::MatchmakingScreen() = default;

MatchmakingScreen::~MatchmakingScreen() = default;

DataNode MatchmakingScreen::Handle(DataArray* msg, bool warn) {
  using Self = MatchmakingScreen;
  static const MessageTable<Self> kMessages{
      {ButtonDownMsg::kType, &Self::OnButtonDown},
      {UIComponentScrollMsg::kType, &Self::OnComponentMsg},
      {UIComponentSelectMsg::kType, &Self::OnComponentMsg},
      {UIComponentSelectDoneMsg::kType, &Self::OnComponentMsg},
      {UIComponentFocusChangeMsg::kType, &Self::OnComponentFocus},
      {UITransitionCompleteMsg::kType, &Self::OnTransitionComplete},
      {RemotePlayerLeftMsg::kType, &Self::OnRemotePlayerLeft},
      {RemotePlayerChangedMsg::kType,
       [](Self& self) { return self.UpdateAll(), DataNode::Unhandled(); }},
      {NetComponentFocusMsg::kType, &Self::OnNetComponentFocus},
      {NetComponentSelectMsg::kType, &Self::OnNetComponentSelect},
      {NetComponentScrollMsg::kType, &Self::OnNetComponentScroll},
      {SigninChangedMsg::kType, &Self::OnSigninChanged},
      {"show_char", &Self::OnShowChar},
      {"export_all", &Self::OnExportAll},
      {"update_all", &Self::UpdateAll},
      {"update", &Self::OnUpdate},
      {"all_ready", &Self::IsEveryoneReady},
      {"is_full", &Self::IsFull},
      {"get_panel_from_slot_num", &Self::GetSlotObj},
      {"abandon_session", &Self::AbandonSession},
      {SessionBusyMsg::kType, &Self::OnSessionBusy},
      {AddLocalUserResultMsg::kType, &Self::OnAddLocalUserResult},
      {SessionReadyCompleteMsg::kType, &Self::AttemptToProcessButtonMessage},
  };
  return kMessages.Dispatch<AutoloadScreen>(*this, msg, warn);
}

void MatchmakingScreen::Enter(UIScreen* from) {
  EnterSlots();
  TheNetSession->AddSink(this);
  TheSessionMgr->AddSink(this);
  TheInputMgr->SetInvalidMessageSink(this);
  AutoloadScreen::Enter(from);
  TheDuviUI->TriggerDisbandIfNecessary(false, false);
}

void MatchmakingScreen::EnterSlots() {
  const DataArray* config = TypeDef()->FindArray("player_panels");
  const auto kinds = config->Find<DataArrayPtr>("slots");
  for (int number = 0; number < kinds->Size(); ++number) {
    MatchmakingSlot* slot = FindOrAddSlot(number);
    if (!slot) continue;
    slot->SetTypeDef(config->FindArray("type"));
    slot->SetProperty("slot_num", number);
    slot->SetProperty("slot", kinds->Sym(number));
    slot->Enter();
    slot->Update();
  }
}

/// A cancelled transition enters the screen again with its slots still there.
MatchmakingSlot* MatchmakingScreen::FindOrAddSlot(int number) {
  if (MatchmakingSlot* slot = GetSlotObj(number)) return slot;
  const auto* panel = ObjectDir::sMainDir->Find<UIPanel>(
      TypeDef()->FindArray("player_panels")->Find<String>("panel"));
  auto* scene = panel ? panel->FindInScene<PanelDir>(MakeString("slot%i", number)) : nullptr;
  if (!scene) return nullptr;
  return mSlots.emplace_back(std::make_unique<MatchmakingSlot>(*this, number, *scene)).get();
}

void MatchmakingScreen::Poll() {
  AutoloadScreen::Poll();
  ExportAll(Message("poll"));
}

void MatchmakingScreen::Exit(UIScreen* to) {
  TheInputMgr->SetInvalidMessageSink(nullptr);
  TheNetSession->RemoveSink(this);
  TheSessionMgr->RemoveSink(this);
  TheSessionMgr->ClearPossibleAutoJoinPads();
  mAutoJoinPads.clear();
  ExportAll(Message("exit"));
  TheDuviUI->ResetDisband();
  if (TheDuviUI->CurrentEvent() == "matchmaking_pad_lost") TheDuviUI->DismissEvent();
  AutoloadScreen::Exit(to);
}

void MatchmakingScreen::UnloadPanels() {
  mSlots.clear();
  AutoloadScreen::UnloadPanels();
}

void MatchmakingScreen::GoBack() {
  if (TheDuviUserMgr->GetNumLocalPlayers() > 0) {
    Handle(Message("on_confirm_back"), true);
  } else {
    TheUI->GotoScreen(Property("back").Obj<UIScreen>(), false, true);
  }
}

// Questions

MatchmakingSlot* MatchmakingScreen::GetSlotObj(int number) const {
  const auto found = std::ranges::find(mSlots, number, &MatchmakingSlot::GetSlotNum);
  return found == mSlots.end() ? nullptr : found->get();
}

std::vector<MatchmakingSlot*> MatchmakingScreen::SlotsOf(int player) const {
  std::vector<MatchmakingSlot*> slots;
  for (const auto& slot : mSlots) {
    if (slot->Handle(Message("player_num"), true) == player) slots.push_back(slot.get());
  }
  return slots;
}

bool MatchmakingScreen::IsEveryoneReady() {
  const TourDuvi* band = ModeHas("is_tour") ? TheTour->GetDuvi() : nullptr;
  const auto isReady = [this](const auto& slot) {
    return OptionHandle(*slot, Message("is_ready")).Bool();
  };
  const bool slotsReady =
      band && band->IsFinalized() ? IsEveryLocalSlotReady() : std::ranges::all_of(mSlots, isReady);
  if (!slotsReady) return false;
  const DataNode answer = Handle(Message("is_ready"), false);
  return answer.IsUnhandled() || answer.Bool();
}

bool MatchmakingScreen::IsEveryLocalSlotReady() const {
  return std::ranges::all_of(mSlots, [](const auto& slot) {
    const DuviUser* user = slot->GetUser();
    return !user || !user->IsLocalPlayer() || slot->GetOption() == MatchmakingSlot::Option::kReady;
  });
}

bool MatchmakingScreen::IsFull() const {
  return TheDuviUserMgr->GetNumParticipants() == (IsDuel() ? kDuelSides : kMaxUsers);
}

bool MatchmakingScreen::IsSessionBusy() const { return TheNetSession->IsBusy(); }

bool MatchmakingScreen::IsSearching() const { return TheSessionMgr->GetMatchmaker().IsFinding(); }

bool MatchmakingScreen::IsSettled() const {
  return !TheUI->InTransition() && TheUI->CurrentScreen() == this;
}

// Passing messages on

DataNode MatchmakingScreen::OptionHandle(MatchmakingSlot& slot, DataArray* msg) {
  const Symbol name = MatchmakingSlot::OptionName(slot.GetOption());
  const DataArray* option =
      TypeDef()->FindArray("player_panels", "options")->FindArray(name, false);
  if (!option) Warn("%s has no entry for the option '%s'", Name(), name);
  DataArray* handler = option ? option->FindArray(Message(msg).Type(), false) : nullptr;
  const DataNode result =
      handler ? handler->ExecuteScript(1, &slot, msg, Message::kFirstArg) : DataNode::Unhandled();
  return result.IsUnhandled() ? slot.Handle(msg, false) : result;
}

void MatchmakingScreen::ExportAll(DataArray* msg) {
  if (Message(msg).Type() == "update") return UpdateAll();
  for (const auto& slot : mSlots) OptionHandle(*slot, msg);
}

bool MatchmakingScreen::OnExportAll(const DataNode& message) {
  if (const DataArray* words = message.LiteralArray()) {
    const DataArrayPtr msg = DataArray::Of({DataNode()});
    for (const DataNode& word : words->Nodes()) msg->Append(word);
    ExportAll(msg);
  } else {
    ExportAll(Message(message.Sym()));
  }
  return true;
}

DataNode MatchmakingScreen::ExportToPlayer(DataArray* msg, int player) {
  return TheUI->InTransition() ? 0 : DoExportToPlayer(msg, player);
}

DataNode MatchmakingScreen::DoExportToPlayer(DataArray* msg, int player) {
  const std::vector<MatchmakingSlot*> slots = SlotsOf(player);
  return slots.empty() ? DataNode::Unhandled() : OptionHandle(*slots.front(), msg);
}

DataNode MatchmakingScreen::OnShowChar(int player) {
  if (TheGameConfig->IsRanked() && !TheGameConfig->IsPlayerLocal(player)) return 0;
  return mSlots.empty() ? 1 : DoExportToPlayer(Message("show_char"), player);
}

// Updating

bool MatchmakingScreen::OnUpdate(const DataNode& playerOrSlot) {
  if (playerOrSlot.Type() != kDataInt) {
    if (auto* slot = playerOrSlot.Obj<MatchmakingSlot>()) slot->Update();
  } else if (const auto slots = SlotsOf(playerOrSlot.Int()); !slots.empty()) {
    slots.back()->Update();
  }
  return true;
}

void MatchmakingScreen::UpdateAll() {
  // Whether the session is open is its host's affair.
  const bool closes = IsSearching() && IsFull() && TheNetSession->Settings().HasSyncPermission();
  if (closes) TheSessionMgr->GetMatchmaker().CancelFind();
  for (const auto& slot : mSlots) slot->Update();
  UpdateHelpbar();
  HandleType(Message("update"));
}

void MatchmakingScreen::UpdateH2hSlotNames(ControllerType type) {
  for (int side = 0; IsDuel() && side < kDuelSides; ++side) {
    if (MatchmakingSlot* slot = GetSlotObj(side)) {
      slot->SetProperty("slot", ControllerTypeToSym(type));
    }
  }
}

void MatchmakingScreen::UpdateHelpbar() {
  HelpBarPanel* bar = TheDuviUI->HelpBar();
  if (!bar || !IsSettled()) return;
  Offer offer;
  for (const auto& slot : mSlots) offer.Add(*slot);
  const bool allReady = IsEveryoneReady();
  const bool mayStart = allReady && offer.actions[kActionStart];

  const DataArrayPtr config = DataArray::New();
  const auto add = [&](bool wanted, const auto&... words) {
    if (wanted) config->Append(DataArray::Of({Symbol(words)...}));
  };
  add(offer.actions[kActionCancel], "cancel", "helpbar_back");
  add(offer.actions[kActionOption1], "option1",
      !TheSessionMgr->IsLeaderLocal() ? "mm_hb_mute"
      : IsSearching()                 ? "mm_hb_fmp_cancel"
                                      : "mm_hb_fmp");
  add(mayStart, "start", "matchmaking_pressstart");
  add(offer.actions[kActionOption2], "option2", "mm_hb_net_options");
  add(offer.actions[kActionConfirm], "confirm", "helpbar_select");
  add(offer.Lacks(kControllerGuitar), "no_guitar_icon");
  add(offer.Lacks(kControllerDrum), "no_drum_icon");
  add(offer.Lacks(kControllerVocals), "no_vocal_icon");
  if (const DuviUser* leader = TheSessionMgr->GetLeaderUser()) {
    add(allReady && !mayStart && !leader->IsLocalPlayer(), "waiting",
        MakeString(Localize("helpbar_waiting_for"), leader->GetUserName()));
  }
  bar->SetConfig(config);
}
