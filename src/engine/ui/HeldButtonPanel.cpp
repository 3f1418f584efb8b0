#include "engine/ui/HeldButtonPanel.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/input/Joypad.h"
#include "engine/ui/UIManager.h"

DataNode HeldButtonPanel::Handle(DataArray* msg, bool warn) {
  static const MessageTable<HeldButtonPanel> kMessages{
      {ButtonDownMsg::kType, &HeldButtonPanel::OnMsg},
      {"update_held_buttons", &HeldButtonPanel::UpdateHeldButtons},
  };
  return kMessages.Dispatch<UIPanel>(*this, msg, warn);
}

void HeldButtonPanel::Enter() {
  UpdateHeldButtons();
  UIPanel::Enter();
}

void HeldButtonPanel::Exit() {
  mHeldButtons.clear();
  UIPanel::Exit();
}

void HeldButtonPanel::UpdateHeldButtons() {
  mHeldButtons.clear();
  const DataArray* pairs = TypeDef() ? TypeDef()->FindArray("held_buttons", false) : nullptr;
  if (!pairs) return;
  for (const DataNode& node : pairs->Nodes(1)) {
    const DataArrayPtr pair = node.Array(pairs);
    const float seconds = pair->Float(1);
    if (seconds > 0) mHeldButtons.push_back({JoypadAction{pair->Int(0)}, seconds});
  }
}

DataNode HeldButtonPanel::OnMsg(const ButtonDownMsg& msg) {
  const auto record = std::ranges::find(mHeldButtons, msg.Action(), &StrActionRec::action);
  const int user = msg.UserNum();
  if (record == mHeldButtons.end() || user < 0 || user >= JoypadMgr::kNumUsers)
    return DataNode::Unhandled();
  record->presses[user] = {ButtonDownMsg(user, msg.Button(), msg.Action(), msg.PadNum()),
                           TheTaskMgr->UISeconds()};
  return 1;
}

// The handlers run only after the walk, since they may rebuild the list.
void HeldButtonPanel::Poll() {
  if (TheUI->FocusPanel() == this) {
    for (const Message& msg : TakeDecidedPresses()) HandleType(msg);
  }
  UIPanel::Poll();
}

std::vector<Message> HeldButtonPanel::TakeDecidedPresses() {
  std::vector<Message> decided;
  for (int user = 0; user < JoypadMgr::kNumUsers; ++user) {
    for (StrActionRec& record : mHeldButtons) {
      std::optional<PressRec>& press = record.presses[user];
      const JoypadData* pad = JoypadGetData(user);
      if (!press || !pad) continue;
      if (pad->IsHeld(JoypadActionToButton(user, record.action))) {
        if (TheTaskMgr->UISeconds() - press->time < record.holdSeconds) continue;
        press->msg.Data()->Node(Message::kNameIndex) = Symbol("on_button_held");
      }
      decided.push_back(press->msg);
      press.reset();
    }
  }
  return decided;
}
