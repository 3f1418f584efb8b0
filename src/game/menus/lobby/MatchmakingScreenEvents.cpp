// How the lobby routes input, and what it does when the session changes.

#include <algorithm>

#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/list/UIList.h"
#include "engine/ui/widgets/UISlider.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/Matchmaker.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/Tour.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/lobby/MatchmakingSlot.h"
#include "game/menus/overlays/PassiveMessenger.h"
#include "game/menus/shell/DuviUI.h"
#include "game/menus/shell/InputMgr.h"
#include "game/net/session/NetSession.h"

namespace {

/// A kind of controller whose yellow and blue buttons have changed places.
constexpr JoypadType kSwappedColorsType = 15;

JoypadAction ExtendedAction(const ButtonDownMsg& msg) {
  if (msg.Button() != kPadYellow && msg.Button() != kPadBlue) return msg.Action();
  const JoypadData* pad = JoypadGetData(msg.UserNum());
  const bool swapped = pad && pad->Type() == kSwappedColorsType;
  return (msg.Button() == kPadYellow) != swapped ? kActionOption1 : kActionOption2;
}

bool HasLostSignin(const DuviUser* user) {
  return ThePlatformMgr->HasUserSigninChanged(user) ||
         ThePlatformMgr->HasUserSigninChanged(TheProfileMgr->GetUserFromCharData(user->GetChar()));
}

/// The slots of those users, with the host's last: the session would be made anew without it.
std::vector<int> SlotsInLeavingOrder(DuviUserMgr::Users users) {
  std::ranges::stable_partition(
      users, [](const DuviUser* user) { return user->UserNum() != TheNetSession->GetLocalHost(); });
  std::vector<int> slots;
  for (const DuviUser* user : users) slots.push_back(user->GetSlot());
  return slots;
}

}  // namespace

// Buttons

bool MatchmakingScreen::IsMenuButton(JoypadButton button) {
  return button >= kPadOrange && button <= kPadLeftStickLeft;
}

DataNode MatchmakingScreen::OnButtonDown(ButtonDownMsg msg) {
  if (TheDuviUI->HasEvent() || !IsSettled()) return DataNode::Unhandled();
  const DuviUser* leader = TheInputMgr->LeaderAtKeyboard(msg);
  if (leader && IsForLeader(msg)) {
    msg = ButtonDownMsg(leader->UserNum(), msg.Button(), msg.Action(), msg.PadNum());
  }
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(msg.UserNum());
  if (!user) return OnBarePadDown(msg);
  const MatchmakingSlot* own = GetSlotObj(user->GetSlot());
  if (!own || own->UseButtonExtendedOptions()) msg.SetAction(ExtendedAction(msg));
  return ExportButtonDown(msg, *user);
}

bool MatchmakingScreen::IsForLeader(const ButtonDownMsg& msg) const {
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(msg.UserNum());
  const auto takes = [user](const auto& slot) { return slot->AllowButtonMsg(user); };
  return msg.Action() == kActionCancel || msg.Action() == kActionStart ||
         ((user || IsFull()) && std::ranges::none_of(mSlots, takes));
}

/// The press is played again for the user that the pad gets.
DataNode MatchmakingScreen::OnBarePadDown(const ButtonDownMsg& msg) {
  const DuviUser* user =
      IsMenuButton(msg.Button()) ? TheInputMgr->GiveUserTo(msg.PadNum()) : nullptr;
  if (!user) return DataNode::Unhandled();
  UpdateAll();
  RegisterButtonPress(msg.PadNum(), user->UserNum(), msg.Button(), msg.Action());
  AttemptToAutoload();
  return 0;
}

DataNode MatchmakingScreen::ExportButtonDown(const ButtonDownMsg& msg, const DuviUser& user) {
  MatchmakingSlot* slot = GetSlotObj(user.GetSlot());
  for (const auto& free : mSlots) {
    if (!slot && free->AllowButtonMsg(&user)) slot = free.get();
  }
  if (!slot) return DataNode::Unhandled();
  const UIComponent* focus = slot->GetPanelDir()->FocusComponent();
  return focus && focus->GetState() == UIComponent::kSelecting ? 0 : OptionHandle(*slot, msg);
}

// Widgets

DataNode MatchmakingScreen::OnComponentMsg(const UIComponentMsg& msg) {
  return TheDuviUI->HasEvent() ? DataNode::Unhandled() : ExportToPlayer(msg, msg.UserNum());
}

DataNode MatchmakingScreen::OnComponentFocus(const UIComponentFocusChangeMsg& msg) {
  const auto slot = std::ranges::find(mSlots, msg.Scene(), &MatchmakingSlot::GetPanelDir);
  if (slot != mSlots.end()) return OptionHandle(**slot, msg);
  return TheDuviUI->HasEvent() ? DataNode::Unhandled() : 0;
}

bool MatchmakingScreen::OnNetComponentFocus(DataArray* msg) {
  if (const User* user = msg->Obj<User>(Message::kFirstArg)) ExportToPlayer(msg, user->UserNum());
  return true;
}

DataNode MatchmakingScreen::OnNetComponentSelect(User* user, const String& name) {
  const auto slots = user ? SlotsOf(user->UserNum()) : std::vector<MatchmakingSlot*>();
  if (slots.empty()) return DataNode::Unhandled();
  if (UIComponent* component = slots.front()->GetPanelDir()->FindComponent(name)) {
    component->MockSelect();
  }
  return 1;
}

DataNode MatchmakingScreen::OnNetComponentScroll(User* user, const String& name, int selected,
                                                 int firstShowing) {
  const auto slots = user ? SlotsOf(user->UserNum()) : std::vector<MatchmakingSlot*>();
  if (slots.empty()) return DataNode::Unhandled();
  UIComponent* component = slots.front()->GetPanelDir()->FindComponent(name);
  if (auto* list = dynamic_cast<UIList*>(component)) list->SetSelected(selected, firstShowing);
  if (auto* slider = dynamic_cast<UISlider*>(component)) slider->SetCurrent(selected);
  return 1;
}

// Joining without a press

DataNode MatchmakingScreen::OnTransitionComplete() {
  VerifySlots();
  if (TheSessionMgr->HasPossibleAutoJoinPads()) {
    const std::vector<int>& pads = TheSessionMgr->GetPossibleAutoJoinPads();
    mAutoJoinPads.assign(pads.begin(), pads.end());
    TheSessionMgr->ClearPossibleAutoJoinPads();
    mReportsAutoJoin = true;
  }
  AutoJoinProcessNext();
  return DataNode::Unhandled();
}

void MatchmakingScreen::VerifySlots() {
  for (const auto& slot : mSlots) slot->VerifyControllerTypes();
  UpdateAll();
}

void MatchmakingScreen::AutoJoinProcessNext() {
  if (!IsSettled() || IsSessionBusy() || TheNetSession->Disabled()) return;
  while (!mAutoJoinPads.empty()) {
    const int pad = mAutoJoinPads.front();
    mAutoJoinPads.pop_front();
    if (AutoJoin(pad)) return;
    if (std::exchange(mReportsAutoJoin, false) && ThePassiveMessenger) {
      ThePassiveMessenger->TriggerAutoJoinFailedMsg();
    }
  }
}

bool MatchmakingScreen::AutoJoin(int pad) {
  const auto slot = std::ranges::find_if(mSlots, [pad](const auto& each) {
    return !each->GetUser() && each->GetOption() == MatchmakingSlot::Option::kJoin &&
           each->CanPadJoin(pad);
  });
  DuviUser* user = IsSearching() && slot != mSlots.end() ? TheInputMgr->GiveUserTo(pad) : nullptr;
  if (!user) return false;
  mAutoJoinSlot = (*slot)->GetSlotNum();
  TheSessionMgr->AddLocalUser(user);
  return true;
}

void MatchmakingScreen::OnAddLocalUserResult(const AddLocalUserResultMsg& msg) {
  const int number = std::exchange(mAutoJoinSlot, std::nullopt).value_or(kNoSlot);
  if (MatchmakingSlot* slot = GetSlotObj(number)) slot->OnAddLocalUserResult(msg);
  AutoJoinProcessNext();
}

// Leaving

DataNode MatchmakingScreen::OnRemotePlayerLeft(int player) {
  if (TheNetSession->Disabled() || player != TheSessionMgr->GetLeaderNum()) {
    TheDuviUI->TriggerDisbandIfNecessary(false, false);
  } else {
    UpdateH2hSlotNames(kControllerNone);
    if (!ModeHas("is_tour") || TheTour->GetMode() == Tour::kNoBand) {
      TheDuviUI->TriggerEvent("disband", Message("init", kDisbandLobbyClosed));
    } else {
      TheDuviUI->TriggerDisbandIfNecessary(true, false);
    }
    TheNetSession->Clear();
    TheSessionMgr->GetMatchmaker().CancelFind();
  }
  UpdateAll();
  return DataNode::Unhandled();
}

DataNode MatchmakingScreen::OnSigninChanged() {
  DuviUserMgr::Users leaving = TheDuviUserMgr->GetLocalParticipants();
  std::erase_if(leaving, std::not_fn(HasLostSignin));
  RemovePlayers(SlotsInLeavingOrder(leaving));
  return DataNode::Unhandled();
}

void MatchmakingScreen::RemovePlayers(const std::vector<int>& slots) {
  for (const int number : slots) {
    if (MatchmakingSlot* slot = GetSlotObj(number)) slot->RemovePlayer();
  }
}

void MatchmakingScreen::AbandonSession() {
  mAbandonPending = IsSessionBusy();
  if (mAbandonPending) return;
  RemovePlayers(SlotsInLeavingOrder(TheDuviUserMgr->GetLocalParticipants()));
  UpdateAll();
  const Symbol event = TheDuviUI->CurrentEvent();
  if (event == "matchmaking_pad_lost" || event == "disband") TheDuviUI->DismissEvent();
}

DataNode MatchmakingScreen::OnSessionBusy() {
  if (mAbandonPending) AbandonSession();
  if (!IsSessionBusy()) {
    VerifySlots();
    AutoJoinProcessNext();
  }
  return DataNode::Unhandled();
}
