#include "game/menus/shell/MultiFocusScreen.h"

#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UISlider.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/users/DuviUser.h"
#include "game/menus/shell/DuviUI.h"
#include "game/net/session/NetSession.h"

namespace {

constexpr int kFreeSlot = -1;

}  // namespace

DataNode MultiFocusScreen::Handle(DataArray* msg, bool warn) {
  static const MessageTable<MultiFocusScreen> kMessages{
      {ButtonDownMsg::kType, &MultiFocusScreen::ExportButtonDown},
      {UIComponentScrollMsg::kType, &MultiFocusScreen::OnComponentMsg},
      {UIComponentSelectMsg::kType, &MultiFocusScreen::OnComponentMsg},
      {UIComponentSelectDoneMsg::kType, &MultiFocusScreen::OnComponentMsg},
      {UIComponentFocusChangeMsg::kType, &MultiFocusScreen::OnComponentFocus},
      {RemotePlayerLeftMsg::kType, &MultiFocusScreen::OnRemotePlayersChanged},
      {RemotePlayerChangedMsg::kType, &MultiFocusScreen::OnRemotePlayersChanged},
      {"net_component_focus", &MultiFocusScreen::OnNetComponentFocus},
      {"net_component_select", &MultiFocusScreen::OnNetComponentSelect},
      {"net_component_scroll", &MultiFocusScreen::OnNetComponentScroll},
      {"show_char", &MultiFocusScreen::OnShowChar},
      {"export_all", &MultiFocusScreen::OnExportAll},
      {"update", &MultiFocusScreen::OnUpdate},
      {"all_ready", &MultiFocusScreen::AllReady},
  };
  return kMessages.Dispatch<DuviScreen>(*this, msg, warn);
}

void MultiFocusScreen::SetTypeDef(DataArray* def) {
  DuviScreen::SetTypeDef(def);
  mOptions = def ? def->FindArray("player_panels", "options") : nullptr;
}

void MultiFocusScreen::UnloadPanels() {
  mSlots.clear();
  DuviScreen::UnloadPanels();
}

void MultiFocusScreen::Enter(UIScreen* from) {
  const DataArray* config = TypeDef()->FindArray("player_panels");
  const auto* panel = ObjectDir::sMainDir->Find<UIPanel>(config->Find<String>("panel"));
  PanelDir* scene = panel ? panel->LoadedDir() : nullptr;
  const int count = scene ? config->FindArray("slots")->Size() - 1 : 0;
  mSlots.clear();
  for (int i = 0; i < count; ++i) {
    if (auto* slot = scene->Find<PanelDir>(MakeString("slot%i", i))) AddSlot(*slot, i, *config);
  }
  TheNetSession->AddSink(this);
  DuviScreen::Enter(from);
}

void MultiFocusScreen::AddSlot(PanelDir& slot, int number, const DataArray& config) {
  slot.SetTypeDef(config.FindArray("type"));
  slot.SetProperty("slot_num", number);
  slot.SetProperty("slot", config.FindArray("slots")->Sym(number + 1));
  slot.Handle(Message("enter"), false);
  Update(slot);
  mSlots.push_back(&slot);
}

void MultiFocusScreen::Exit(UIScreen* to) {
  TheNetSession->RemoveSink(this);
  ExportAll(Message("exit"));
  DuviScreen::Exit(to);
}

void MultiFocusScreen::Poll() {
  DuviScreen::Poll();
  ExportAll(Message("poll"));
}

std::vector<PanelDir*> MultiFocusScreen::SlotsOf(int player) const {
  std::vector<PanelDir*> slots;
  for (PanelDir* slot : mSlots) {
    if (slot->Handle(Message("player_num"), true).Int() == player) slots.push_back(slot);
  }
  return slots;
}

DataNode MultiFocusScreen::OptionHandle(PanelDir& slot, DataArray* msg) {
  const DataArray* option = mOptions->FindArray(slot.Property("option").Sym());
  DataArray* handler = option->FindArray(Message(msg).Type(), false);
  const DataNode result =
      handler ? handler->ExecuteScript(1, &slot, msg, Message::kFirstArg) : DataNode::Unhandled();
  return result.IsUnhandled() ? slot.Handle(msg, false) : result;
}

DataNode MultiFocusScreen::Update(PanelDir& slot) {
  const std::optional<DataNode> before = slot.FindProperty("option");
  const DataNode option = slot.Handle(Message("current_option"), true);
  if (before != option) {
    slot.SetProperty("option", option);
    OptionHandle(slot, Message("init"));
  }
  return OptionHandle(slot, Message("update"));
}

void MultiFocusScreen::ExportAll(DataArray* msg) {
  const bool isUpdate = Message(msg).Type() == "update";
  for (PanelDir* slot : Slots()) isUpdate ? Update(*slot) : OptionHandle(*slot, msg);
}

DataNode MultiFocusScreen::ExportToPlayer(DataArray* msg, int player) {
  if (TheUI->InTransition()) return 0;
  const std::vector<PanelDir*> slots = SlotsOf(player);
  return slots.empty() ? DataNode::Unhandled() : OptionHandle(*slots.front(), msg);
}

DataNode MultiFocusScreen::ExportButtonDown(const ButtonDownMsg& msg) {
  if (TheDuviUI->HasEvent()) return DataNode::Unhandled();
  std::vector<PanelDir*> slots = SlotsOf(msg.UserNum());
  if (slots.empty()) {
    for (PanelDir* slot : SlotsOf(kFreeSlot)) {
      if (!slot->Handle(Message("allow_button_msg", msg.UserNum()), false).Bool()) continue;
      slots.push_back(slot);
      break;
    }
  }
  if (slots.empty()) return DataNode::Unhandled();
  const UIComponent* focus = slots.front()->FocusComponent();
  if (focus && focus->GetState() == UIComponent::kSelecting) return 0;
  return OptionHandle(*slots.front(), msg);
}

DataNode MultiFocusScreen::OnComponentMsg(const UIComponentMsg& msg) {
  return TheDuviUI->HasEvent() ? DataNode::Unhandled() : ExportToPlayer(msg, msg.UserNum());
}

DataNode MultiFocusScreen::OnComponentFocus(const UIComponentFocusChangeMsg& msg) {
  PanelDir* scene = msg.Scene();
  if (!scene || !scene->FindProperty("option")) return DataNode::Unhandled();
  return OptionHandle(*scene, msg);
}

DataNode MultiFocusScreen::OnRemotePlayersChanged() {
  ExportAll(Message("update"));
  return DataNode::Unhandled();
}

bool MultiFocusScreen::OnNetComponentFocus(DataArray* msg) {
  if (const User* user = msg->Obj<User>(Message::kFirstArg)) ExportToPlayer(msg, user->UserNum());
  return true;
}

DataNode MultiFocusScreen::OnNetComponentSelect(User* user, const String& name) {
  if (!user) return DataNode::Unhandled();
  for (PanelDir* slot : SlotsOf(user->UserNum())) {
    if (UIComponent* component = slot->FindComponent(name)) {
      component->MockSelect();
      return 1;
    }
  }
  return DataNode::Unhandled();
}

bool MultiFocusScreen::OnNetComponentScroll(User* user, const String& name, int position,
                                            int firstShowing) {
  const std::vector<PanelDir*> slots = user ? SlotsOf(user->UserNum()) : std::vector<PanelDir*>();
  UIComponent* component = slots.empty() ? nullptr : slots.front()->FindComponent(name);
  if (auto* list = dynamic_cast<UIList*>(component)) list->SetSelected(position, firstShowing);
  if (auto* slider = dynamic_cast<UISlider*>(component)) slider->SetCurrent(position);
  return true;
}

DataNode MultiFocusScreen::OnShowChar(int player) {
  if (TheGameConfig->IsRanked() && !TheGameConfig->IsPlayerLocal(player)) return 0;
  return mSlots.empty() ? 1 : ExportToPlayer(Message("show_char"), player);
}

bool MultiFocusScreen::OnExportAll(const DataNode& message) {
  if (DataArray* array = message.LiteralArray()) {
    ExportAll(array);
  } else {
    ExportAll(Message(message.Sym()));
  }
  return true;
}

DataNode MultiFocusScreen::OnUpdate(const DataNode& playerOrSlot) {
  if (playerOrSlot.Type() != kDataInt) {
    auto* slot = playerOrSlot.Obj<PanelDir>();
    return slot ? Update(*slot) : 0;
  }
  const std::vector<PanelDir*> slots = SlotsOf(playerOrSlot.Int());
  return slots.empty() ? 0 : Update(*slots.back());
}

bool MultiFocusScreen::AllReady() {
  for (PanelDir* slot : Slots()) {
    if (!OptionHandle(*slot, Message("is_ready")).Bool()) return false;
  }
  const DataNode answer = Handle(Message("is_ready"), false);
  return answer.IsUnhandled() || answer.Bool();
}
