// A slot's script interface, its option and its list of characters.

#include "game/menus/lobby/MatchmakingSlot.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/input/JoypadMsgs.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/UIMsgs.h"
#include "engine/ui/list/UIList.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/CharData.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/sync/ComponentMessages.h"
#include "game/menus/sync/NetSync.h"

using enum MatchmakingSlot::Option;

namespace {

constexpr char kCharList[] = "char.lst";
constexpr int kRowsAboveSelection = 2;

ControllerType DuelControllerType() {
  for (const int slot : {0, 1}) {
    if (const DuviUser* user = TheDuviUserMgr->GetUserFromSlot(slot)) {
      return user->GetControllerType();
    }
  }
  return kControllerNone;
}

}  // namespace

MatchmakingSlot::MatchmakingSlot(MatchmakingScreen& screen, int slot, PanelDir& scene)
    : mScreen(screen), mSlotNum(slot), mScene(this, &scene), mCharProvider(slot) {}

MatchmakingSlot::~MatchmakingSlot() = default;

DataNode MatchmakingSlot::Handle(DataArray* msg, bool warn) {
  using Self = MatchmakingSlot;
  static const MessageTable<Self> kMessages{
      {"get_char_provider", [](Self& self) { return &self.mCharProvider; }},
      {"is_ready", &Self::IsReady},
      {"is_leader", &Self::IsLeader},
      {"is_local", &Self::IsLocal},
      {"remove_player", &Self::RemovePlayer},
      {"update_char_provider", &Self::UpdateCharProvider},
      {"verify_controller_types", &Self::VerifyControllerTypes},
      {AddLocalUserResultMsg::kType, &Self::OnAddLocalUserResult},
      {"preserve_last_button", &Self::PreserveLastButton},
      {"update", &Self::Update},
      {"load_char", &Self::LoadChar},
      {"load_char_from_list", &Self::LoadCharFromList},
      {"release_char", &Self::ReleaseChar},
      {"show_char", &Self::ShowChar},
      {"get_user_num", [](Self& self) { return TheDuviUserMgr->GetPlayerFromSlot(self.mSlotNum); }},
      {"is_user_state",
       [](Self&, Symbol name) {
         return std::ranges::count(std::array{kChoosePart, kChooseChar, kReady}, name, OptionName) >
                0;
       }},
      {UIComponentFocusChangeMsg::kType, &Self::OnComponentFocus},
      {NetComponentFocusMsg::kType, &Self::OnNetComponentFocus},
      {ButtonDownMsg::kType, &Self::OnButtonDown},
      {UIComponentSelectMsg::kType, &Self::OnComponentSelect},
  };
  DataNode result = kMessages.Dispatch<>(*this, msg, false);
  if (result.IsUnhandled() && mScene) result = mScene->Handle(msg, false);
  return result.IsUnhandled() ? Vtn::Object::Handle(msg, warn) : result;
}

ObjectDir* MatchmakingSlot::DataDir() { return mScene; }

void MatchmakingSlot::Enter() {
  if (GetUser() && ModeHas("is_h2h_arrangement")) {
    SetProperty("slot", GetUser()->GetControllerSym());
  }
  FindGroups();
  mCharProvider.ClearRandomPrefab();
  Vtn::Object::Handle(Message("enter"), false);
}

void MatchmakingSlot::Update() {
  // Who may join depends on it.
  if (!TheNetSync->IsForcedTransitionActive()) mScreen.UpdateH2hSlotNames(DuelControllerType());
  const Option before = std::exchange(mOption, GenerateCurrentOption());
  if (mOption != before) {
    if (mOption == kChooseChar) InitCharProvider();
    Tell(Message("on_state_changed", OptionName(before), OptionName(mOption)));
  }
  if (TheNetSync->IsForcedTransitionActive()) return;
  UpdateCharProvider();
  PopulateAllowableActionsList();
  UpdateScene();
}

// Questions

bool MatchmakingSlot::IsOnlineDuel() {
  return ModeHas("is_h2h_arrangement") && !ModeHas("local_network");
}

Symbol MatchmakingSlot::OptionName(Option option) {
  static constexpr const char* kNames[] = {"remote_only",     "no_instrument", "sign_in",
                                           "guest_not_first", "join",          "choose_part",
                                           "choose_char",     "ready",         ""};
  return kNames[static_cast<int>(option)];
}

bool MatchmakingSlot::IsUserState(Option option) {
  return option == kChoosePart || option == kChooseChar || option == kReady;
}

DuviUser* MatchmakingSlot::GetUser() const { return TheDuviUserMgr->GetUserFromSlot(mSlotNum); }

ControllerType MatchmakingSlot::GetControllerType() const {
  return SymToControllerType(Property("slot").Sym());
}

bool MatchmakingSlot::IsReady() const { return !GetUser() || GetUser()->HasChar(); }

bool MatchmakingSlot::IsLeader() const {
  return GetUser() && GetUser() == TheSessionMgr->GetLeaderUser();
}

bool MatchmakingSlot::IsLocal() const { return GetUser() && GetUser()->IsLocalPlayer(); }

bool MatchmakingSlot::IsAllowed(JoypadAction action) const {
  return action >= 0 && action < kNumJoypadActions && mAllowedActions[action];
}

bool MatchmakingSlot::UseButtonExtendedOptions() const {
  return mOption != kChooseChar && mOption != kChoosePart;
}

bool MatchmakingSlot::AllowButtonMsg(const DuviUser* user) const {
  return GetUser() ? GetUser() == user : LookupUserInJoinList(user).has_value();
}

bool MatchmakingSlot::CanPadJoin(int pad) const {
  const auto entry =
      std::ranges::find(mJoinList, pad, [](const UserJoinEntry& e) { return e.user.GetPadNum(); });
  return entry != mJoinList.end() && entry->state == kMayJoin;
}

std::optional<MatchmakingSlot::JoinState> MatchmakingSlot::LookupUserInJoinList(
    const DuviUser* user) const {
  for (const UserJoinEntry& entry : mJoinList) {
    if (user && entry.user.GetUser() == user) return entry.state;
  }
  return std::nullopt;
}

// The option

std::vector<FakeDuviUser> MatchmakingSlot::PopulateUserNameList() const {
  const ControllerType type = GetControllerType();
  const DuviUserMgr::Users users = TheDuviUserMgr->GetLocalNonParticipantsWithControllerType(type);
  std::vector<FakeDuviUser> candidates(users.begin(), users.end());
  std::ranges::copy(GetPadsWithoutUsers(type), std::back_inserter(candidates));
  if (type == kControllerGuitar || (type == kControllerNone && ModeHas("is_h2h_arrangement"))) {
    ShareWithPartner(candidates);
  }
  return candidates;
}

/// Of two free slots for one kind, the second gets the highest pad, unless that is the only one.
void MatchmakingSlot::ShareWithPartner(std::vector<FakeDuviUser>& candidates) const {
  const int second = ModeHas("is_h2h_arrangement") ? 1 : kSlotBass;
  const bool isFirst = mSlotNum == 0;
  if (TheDuviUserMgr->GetUserFromSlot(isFirst ? second : 0)) return;
  if (candidates.size() < 2 || IsOnlineDuel()) {
    if (!isFirst) candidates.clear();
    return;
  }
  const auto highest = std::ranges::max_element(candidates, {}, &FakeDuviUser::GetPadNum);
  if (isFirst) {
    candidates.erase(highest);
  } else {
    candidates = {*highest};
  }
}

void MatchmakingSlot::PopulateUserJoinFromUserNames(const std::vector<FakeDuviUser>& candidates) {
  const bool needsPrivilege = ModeHas("online_play_required");
  const bool barsGuests = ModeHas("guest_not_first") && TheDuviUserMgr->GetNumLocalPlayers() == 0;
  const auto stateOf = [&](int pad) {
    if (needsPrivilege && !ThePlatformMgr->HasOnlinePrivilege(pad)) return kSignInNeeded;
    return barsGuests && ThePlatformMgr->IsPadAGuest(pad) ? kGuestMayNotBeFirst : kMayJoin;
  };
  mJoinList.clear();
  for (const FakeDuviUser& user : candidates)
    mJoinList.push_back({user, stateOf(user.GetPadNum())});
}

MatchmakingSlot::Option MatchmakingSlot::GenerateCurrentOption() {
  if (const DuviUser* user = GetUser()) {
    if (user->HasChar()) return kReady;
    return ModeHas("ranked") && user->GetTrackType() == kTrackNone ? kChoosePart : kChooseChar;
  }
  // Whoever has taken the duel over from its host sits in the second.
  if (IsOnlineDuel() && (mSlotNum == 1 || TheDuviUserMgr->GetUserFromSlot(1))) return kRemoteOnly;

  PopulateUserJoinFromUserNames(PopulateUserNameList());
  const auto anybody = [this](JoinState state) {
    return std::ranges::count(mJoinList, state, &UserJoinEntry::state) > 0;
  };
  if (anybody(kMayJoin)) return kJoin;
  if (anybody(kSignInNeeded)) return kSignIn;
  return anybody(kGuestMayNotBeFirst) ? kGuestNotFirst : kNoInstrument;
}

void MatchmakingSlot::PopulateAllowableActionsList() {
  mAllowedActions.reset();
  if (!GetUser()) {
    mAllowedActions[kActionConfirm] = mAllowedActions[kActionCancel] = !mJoinList.empty();
  }
  if (!IsLocal()) return;

  const DuviUser* leader = TheSessionMgr->GetLeaderUser();
  const TourDuvi* band = ModeHas("is_tour") ? TheTour->GetDuvi() : nullptr;
  const bool leadsHere = !leader || leader->IsLocalPlayer();
  const bool isReadyOnline = mOption == kReady && !ModeHas("local_network");
  const bool mayInvite = leadsHere && isReadyOnline && !ModeHas("ranked") &&
                         TheTour->GetMode() != Tour::kRemoteBandSought;
  mAllowedActions[kActionCancel] = true;
  mAllowedActions[kActionConfirm] = mOption != kReady;
  mAllowedActions[kActionStart] = leadsHere || (band && band->IsFinalized());
  // Who does not lead the search has the list of players there.
  mAllowedActions[kActionOption1] = leadsHere ? mayInvite && !mScreen.IsFull() : isReadyOnline;
  mAllowedActions[kActionOption2] = mayInvite;
}

// The characters

UIList* MatchmakingSlot::CharListInUse() const {
  return IsLocal() && !GetUser()->HasChar() && mScene ? mScene->Find<UIList>(kCharList) : nullptr;
}

void MatchmakingSlot::InitCharProvider() {
  UIList* list = CharListInUse();
  if (!list) return;
  list->SetProvider(&mCharProvider);
  SelectChar(*list, mCharProvider.FindPosFromChar(mReleasedChar.get()));
}

void MatchmakingSlot::UpdateCharProvider() {
  UIList* list = CharListInUse();
  if (!list) return;
  if (mCharListActive) mCharProvider.SaveRelativePos(list->SelectedPos());
  list->SetProvider(&mCharProvider);
  SelectChar(*list, mCharProvider.GetRelativePos());
}

void MatchmakingSlot::SelectChar(UIList& list, int position) {
  mCharListActive = mCharProvider.NumData() > 1;
  list.SetSelected(position, std::max(position - kRowsAboveSelection, 0));
  LoadCharFromList();
}

bool MatchmakingSlot::ShowChar() const {
  if (!GetUser()) return false;
  const UIList* list = mScene ? mScene->Find<UIList>(kCharList) : nullptr;
  return GetUser()->HasChar() || (list && mCharProvider.IsChar(list->SelectedPos()));
}

void MatchmakingSlot::LoadCharFromList() {
  const UIList* list = mScene ? mScene->Find<UIList>(kCharList) : nullptr;
  if (list && mCharProvider.IsChar(list->SelectedPos())) {
    LoadChar(mCharProvider.GetCharData(list->SelectedPos()));
  }
}

void MatchmakingSlot::LoadChar(CharData* character) {
  if (const DuviUser* user = GetUser()) {
    TheCharCache->Request(user->UserNum(), user->GetControllerType(), character, false);
  }
}

void MatchmakingSlot::ReleaseChar() {
  DuviUser* user = GetUser();
  if (!user) return;
  mReleasedChar = ShareChar(user->GetChar());
  user->SetChar(nullptr, true);
  TheSessionMgr->UpdateDuviLeader();
  mScreen.UpdateAll();
}
