// What players do to a slot, and the check of their controllers.

#include "engine/os/input/Joypad.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/synth/Synth.h"
#include "engine/system/ScopedValue.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/list/UIList.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/session/FrontEnd.h"
#include "game/band/session/Matchmaker.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/Controllers.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/Tour.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/band/users/PadKinds.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/lobby/MatchmakingSlot.h"
#include "game/menus/sync/NetSync.h"
#include "game/net/session/NetSession.h"

using enum MatchmakingSlot::Option;

namespace {

void PlaySound(std::string_view name) { TheSynth->Play(MakeString("%s.cue", name)); }

/// The pad that could stand in for the user's, or kNoPad.
int FindSparePad(const DuviUser& user) {
  const ControllerType type = user.GetControllerType();
  bool anyRemoteSeat = false;
  for (const DuviUser* other : TheDuviUserMgr->GetDuviUsers()) {
    if (other == &user) continue;
    anyRemoteSeat |= !other->IsLocalPlayer();
    const bool needsIt = other->IsLocalPlayer() && other->GetControllerType() == type;
    if (!needsIt && PadCanStandIn(other->GetPadNum(), type)) return other->GetPadNum();
  }
  // A remote player's seat has pushed some pad here out of its user.
  for (int pad = 0; anyRemoteSeat && pad < kNumJoypads; ++pad) {
    if (JoypadGetUserFromPadNum(pad) == JoypadData::kNonUser && PadCanStandIn(pad, type)) {
      return pad;
    }
  }
  return kNoPad;
}

/// The first check that finds the controller wrong only takes note, and the next one mends it.
void RepairController(DuviUser& user) {
  const ControllerType type = user.GetControllerType();
  const bool inOrder = (user.IsJoypadConnected() && user.ConnectedControllerType() == type) ||
                       user.IsWiiRemoteController() || type == kControllerVocals;
  if (inOrder) {
    if (type != kControllerNone) user.SetPadSwapPending(!user.IsJoypadConnected());
    return;
  }
  const int spare = user.IsPadSwapPending() ? FindSparePad(user) : kNoPad;
  if (spare != kNoPad) JoypadAssociateUserAndPad(user.UserNum(), spare);
  user.SetPadSwapPending(spare == kNoPad);
}

/// A guitarist has a choice, and so gets none.
TrackType OnlyPartOf(ControllerType type) {
  return type == kControllerGuitar ? kTrackNone : ControllerTypeToTrackType(type);
}

}  // namespace

// Buttons

DataNode MatchmakingSlot::OnButtonDown(const ButtonDownMsg& msg) {
  const JoypadAction action = msg.Action();
  if (mScreen.IsSessionBusy()) {
    if (action == kActionConfirm || action == kActionCancel) PlaySound("button_error");
    return 0;
  }
  if (!MatchmakingScreen::IsMenuButton(msg.Button())) return DataNode::Unhandled();
  Tell(Message("update_button_pulse"));
  if (!IsAllowed(action)) return DataNode::Unhandled();
  if (mOption == kRemoteOnly || mOption == kNoInstrument) return 0;

  mLastButton = {msg.PadNum(), msg.UserNum(), msg.Button(), action};
  const bool taken = mOption == kReady      ? PressWhileReady(action)
                     : IsUserState(mOption) ? PressWhileChoosing(action)
                                            : PressWhileFree(msg);
  return taken ? 0 : DataNode::Unhandled();
}

void MatchmakingSlot::PreserveLastButton() {
  mScreen.RegisterButtonPress(mLastButton.pad, mLastButton.player, mLastButton.button,
                              mLastButton.action);
}

bool MatchmakingSlot::PressWhileFree(const ButtonDownMsg& msg) {
  if (TheSessionMgr->GetMatchmaker().MayLeave()) return true;
  switch (msg.Action()) {
    case kActionCancel:
      TheFrontEnd->ClearAcceptedInvite();
      mScreen.GoBack();
      return true;
    case kActionConfirm:
      TryToJoin(msg.UserNum());
      return true;
    default:
      return false;
  }
}

void MatchmakingSlot::TryToJoin(int player) {
  const bool twoSingers = ModeHas("is_h2h_arrangement") && ModeHas("local_network");
  if (controllers::IsMissingMic(player, twoSingers)) {
    return Tell(Message("on_join_mic_is_missing"));
  }
  DuviUser* user = TheDuviUserMgr->GetDuviUser(player);
  const std::optional<JoinState> state = LookupUserInJoinList(user);
  if (!state) return Tell(Message("on_join_failed"));
  if (state == kSignInNeeded) return Tell(Message("on_join_online_required", user));
  if (state == kGuestMayNotBeFirst) return Tell(Message("on_join_guest_not_first", user));
  Tell(Message("on_user_joined", user));
  mScreen.UpdateAll();
}

bool MatchmakingSlot::PressWhileChoosing(JoypadAction action) {
  if (action == kActionConfirm && mOption == kChooseChar && mCharProvider.HasJustMoved()) {
    PlaySound("button_error");
    return true;
  }
  DuviUser* user = GetUser();
  if (action != kActionCancel || !user) return false;
  PlaySound("button_back");
  // A rival has been found by the part, so that stays.
  const bool mayChangePart = ModeHas("ranked") && TheNetSession->IsLocal() &&
                             TrackTypeToControllerType(user->GetTrackType()) == kControllerGuitar;
  if (mOption == kChooseChar && mayChangePart) {
    user->SetTrackType(kTrackNone);
    // A rival who is on the way with the old part is turned away.
    TheSessionMgr->GetMatchmaker().UpdateMatchmakingSettings();
    mScreen.UpdateAll();
  } else if (mOption == kChooseChar && WarnRemovePlayer()) {
    mScreen.Handle(Message("on_confirm_abandon"), true);
  } else {
    RemovePlayer();
  }
  return true;
}

bool MatchmakingSlot::PressWhileReady(JoypadAction action) {
  const bool online = !ModeHas("local_network");
  switch (action) {
    case kActionCancel:
      PlaySound("button_back");
      ReleaseChar();
      if (online) TheSessionMgr->GetMatchmaker().CancelFind();
      return true;
    case kActionStart:
      if (!mScreen.IsEveryoneReady()) return false;
      PlaySound("button_select");
      mScreen.Handle(Message("on_start"), true);
      return true;
    case kActionOption1:
      if (!online || TheSessionMgr->IsLeaderLocal()) return online && ToggleSearch();
      [[fallthrough]];
    case kActionOption2:
      if (online) Tell(Message("on_net_options"));
      return online;
    default:
      return false;
  }
}

/// The band looks for players by waiting for them, or it might end up in somebody else's lobby. On
/// tour, only its owner does.
bool MatchmakingSlot::ToggleSearch() {
  Matchmaker& matchmaker = TheSessionMgr->GetMatchmaker();
  const bool ownsBand =
      TheTour->GetMode() == Tour::kLocalBand || TheTour->GetMode() == Tour::kLocalBandOnline;
  if (!matchmaker.IsFinding() && ModeHas("is_tour") && !ownsBand) return false;
  PlaySound("button_select");
  matchmaker.IsFinding() ? matchmaker.CancelFind() : matchmaker.FindPlayers(true, false);
  return true;
}

// Widgets

DataNode MatchmakingSlot::OnComponentSelect(const UIComponentSelectMsg& msg) {
  if (mOption == kChoosePart && GetUser() && msg.Component()) {
    GetUser()->SetTrackType(msg.Component()->Name() == "part_bass.btn" ? kTrackBass : kTrackGuitar);
    mScreen.UpdateAll();
    return 0;
  }
  const auto* list = dynamic_cast<UIList*>(msg.Component());
  DuviUser* user = TheDuviUserMgr->GetDuviUser(msg.UserNum());
  if (mOption != kChooseChar || !list || !user) return DataNode::Unhandled();

  if (mCharProvider.IsCreateNew(list->SelectedPos())) {
    OfferNewChar(*user);
  } else if (CharData* character = mCharProvider.GetCharData(list->SelectedPos())) {
    user->SetChar(character, true);
    LoadChar(character);
    TheSessionMgr->UpdateDuviLeader();
  }
  mScreen.UpdateAll();
  return DataNode::Unhandled();
}

void MatchmakingSlot::OfferNewChar(DuviUser& user) {
  if (!TheProfileMgr->CanCreateChar(&user)) {
    return Tell(Message("on_choose_char_create_new_no_room"));
  }
  auto* creator = ObjectDir::sMainDir->Find<Vtn::Object>("charcreator_panel");
  if (!creator) return;
  creator->SetProperty("owner_user", &user);
  if (user.CanSaveData()) return Tell(Message("on_choose_char_create_new"));
  Tell(Message(TheProfileMgr->CanAnyProfileOwnANewChar() ? "on_choose_char_create_new_choose_owner"
                                                         : "on_choose_char_create_new_no_owners"));
}

void MatchmakingSlot::OnComponentFocus(const UIComponentFocusChangeMsg& msg) {
  if (mEchoesFocus && GetUser()) TheNetSync->SendNetFocus(GetUser()->UserNum(), msg.NewFocus());
}

void MatchmakingSlot::OnNetComponentFocus(Vtn::Object*, const String& name) {
  const ScopedValue quietly(mEchoesFocus, false);
  if (mScene) mScene->SetFocusComponent(mScene->FindComponent(name));
}

// Coming and going

void MatchmakingSlot::OnAddLocalUserResult(const AddLocalUserResultMsg& msg) {
  TheSessionMgr->RemoveSink(this, AddLocalUserResultMsg::kType);
  DuviUser* user = msg.Success() ? msg[1].Obj<DuviUser>() : nullptr;
  if (!user) return;
  TheGameConfig->SetPlayerSlotNum(user->UserNum(), mSlotNum);
  TheSessionMgr->UpdateDuviLeader();
  if (ModeHas("ranked") && ModeHas("is_h2h_arrangement")) {
    user->SetTrackType(OnlyPartOf(user->GetControllerType()));
  }
  UpdateCharProvider();
  TheGameConfig->SetJoiningAllowed(true);
  mScreen.UpdateAll();
}

void MatchmakingSlot::VerifyControllerTypes() {
  if (mScreen.IsSessionBusy() || !IsLocal()) return;
  DuviUser& user = *GetUser();
  RepairController(user);
  if (user.ConnectedControllerType() == user.GetControllerType()) return;
  if (!WarnRemovePlayer()) return RemovePlayer();
  const int pad = user.GetPadNum();
  TheFrontEnd->TriggerEvent("matchmaking_pad_lost", Message("init", ThePlatformMgr->GetName(pad),
                                                            pad, user.GetControllerSym()));
}

bool MatchmakingSlot::WarnRemovePlayer() const {
  return ModeHas("online_play_required") && TheTour->GetMode() != Tour::kRemoteBandSought &&
         GetUser() && (IsLeader() || GetUser()->UserNum() == TheNetSession->GetLocalHost());
}

void MatchmakingSlot::RemovePlayer() {
  if (!GetUser()) return;
  const int player = GetUser()->UserNum();
  const bool wasLeader = IsLeader();
  TheTour->ClearUserSharedBattles(player);
  TheSessionMgr->RemoveLocalPlayer(player);
  if (wasLeader) TheSessionMgr->UpdateDuviLeader();
  TheDuviUserMgr->ResetSlot(player);
  mScreen.UpdateAll();
}
