#include "game/band/users/DuviUserMgr.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/band/characters/CharCache.h"
#include "game/band/users/DuviUserProvider.h"

DuviUserMgr* TheDuviUserMgr = nullptr;

namespace {

constexpr int kControllerFilters = kUserNotGuitar | kUserNotVocals | kUserNotDrum;

bool IsUserNum(int userNum) { return userNum >= 0 && userNum < kMaxUsers; }

bool Passes(const DuviUser& user, int filter) {
  const bool local = user.IsLocalPlayer();
  // Each question is asked only if the filter cares for its answer.
  const auto answers = [&](int wantsYes, int wantsNo, auto question) {
    return !(filter & (wantsYes | wantsNo)) || !(filter & (question() ? wantsNo : wantsYes));
  };
  const auto hasRightController = [&] {
    const ControllerType type = local ? user.ConnectedControllerType() : kControllerNone;
    return type == kControllerNone || !(filter & kControllerFilters & ~UserFilterFor(type));
  };
  return answers(kUserLocal, kUserRemote, [&] { return local; }) &&
         answers(kUserParticipating, kUserNotParticipating,
                 [&] { return user.IsParticipating(); }) &&
         answers(kUserCanSave, kUserCannotSave, [&] { return user.CanSaveData(); }) &&
         answers(kUserConnected, kUserDisconnected,
                 [&] { return local && user.IsJoypadConnected(); }) &&
         answers(kControllerFilters, 0, hasRightController) &&
         answers(kUserSignedIn, 0,
                 [&] { return local && ThePlatformMgr->IsUserSignedIn(&user); }) &&
         answers(kUserOnlinePrivilege, 0,
                 [&] { return local && ThePlatformMgr->UserHasOnlinePrivilege(&user); });
}

}  // namespace

int UserFilterFor(ControllerType type) {
  switch (type) {
    case kControllerDrum:
      return kUserNotGuitar | kUserNotVocals;
    case kControllerGuitar:
      return kUserNotVocals | kUserNotDrum;
    case kControllerVocals:
      return kUserNotGuitar | kUserNotDrum;
    default:
      return 0;
  }
}

void DuviUserMgrInit() {
  TheDuviUserMgr = new DuviUserMgr;
  SetTheUserMgr(TheDuviUserMgr);
}

void DuviUserMgrTerminate() { delete std::exchange(TheDuviUserMgr, nullptr); }

DuviUserMgr::DuviUserMgr() : mProvider(std::make_unique<DuviUserProvider>()) {
  SetName("user_mgr", ObjectDir::sMainDir);
  for (int i = 0; i < kMaxUsers; ++i) mUsers[i] = std::make_unique<DuviUser>(i);
  ResetSlots();
}

DuviUserMgr::~DuviUserMgr() = default;

DuviUser* DuviUserMgr::GetDuviUser(int userNum) const {
  return IsUserNum(userNum) ? mUsers[userNum].get() : nullptr;
}

void DuviUserMgr::SwapUsers(int a, int b) {
  if (a == b) return;
  JoypadSwapUsers(a, b);
  std::swap(mUsers[a], mUsers[b]);
  mUsers[a]->SetUserNum(a);
  mUsers[b]->SetUserNum(b);
  if (TheCharCache) TheCharCache->SwapPlayers(a, b);
}

int DuviUserMgr::GetSlot(int userNum) const {
  return IsUserNum(userNum) ? mSlots[userNum] : kNoSlot;
}

void DuviUserMgr::SetSlot(int userNum, int slot) {
  if (IsUserNum(userNum)) mSlots[userNum] = slot;
}

int DuviUserMgr::GetPlayerFromSlot(int slot) const {
  const auto holder = std::ranges::find(mSlots, slot);
  return holder == mSlots.end() ? -1 : static_cast<int>(holder - mSlots.begin());
}

DuviUser* DuviUserMgr::GetUserFromSlot(int slot) const {
  return slot == kNoSlot ? nullptr : GetDuviUser(GetPlayerFromSlot(slot));
}

int DuviUserMgr::MaxSlot() const { return std::ranges::max(mSlots); }

int DuviUserMgr::GetNumParticipants() const {
  return kMaxUsers - static_cast<int>(std::ranges::count(mSlots, kNoSlot));
}

DuviUser* DuviUserMgr::GetParticipantConfig(int index) const {
  const Users participants = GetParticipatingDuviUsers();
  return index >= 0 && index < std::ssize(participants) ? participants[index] : GetDuviUser(0);
}

DuviUserMgr::Users DuviUserMgr::ListParticipantConfigs() const {
  Users participants = GetParticipatingDuviUsers();
  std::ranges::stable_sort(participants, {}, &DuviUser::GetSlot);
  return participants;
}

std::vector<int> DuviUserMgr::GetLocalParticipantNums() const {
  std::vector<int> numbers;
  for (const DuviUser* user : GetLocalParticipants()) numbers.push_back(user->UserNum());
  return numbers;
}

DuviUserMgr::Users DuviUserMgr::GetDuviUsers(int filter) const {
  Users users;
  for (const auto& user : mUsers) {
    if (Passes(*user, filter)) users.push_back(user.get());
  }
  return users;
}

int DuviUserMgr::CountDuviUsers(int filter) const {
  return static_cast<int>(
      std::ranges::count_if(mUsers, [&](const auto& user) { return Passes(*user, filter); }));
}

DuviUserMgr::Users DuviUserMgr::GetLocalNonParticipantsWithControllerType(
    ControllerType type) const {
  return GetDuviUsers(kUserLocal | kUserNotParticipating | kUserConnected | UserFilterFor(type));
}

DataNode DuviUserMgr::Handle(DataArray* msg, bool warn) {
  constexpr int kPresent = kUserLocal | kUserConnected;
  static const MessageTable<DuviUserMgr> kMessages{
      {"get_duvi_user", &DuviUserMgr::GetDuviUser},
      {"get_user_from_slot", &DuviUserMgr::GetUserFromSlot},
      {"get_num_participants", &DuviUserMgr::GetNumParticipants},
      {"is_any_user_signed_in",
       [](DuviUserMgr& self) { return self.CountDuviUsers(kPresent | kUserSignedIn) > 0; }},
      {"does_any_user_have_online_privilege",
       [](DuviUserMgr& self) { return self.CountDuviUsers(kPresent | kUserOnlinePrivilege) > 0; }},
  };
  return kMessages.Dispatch<UserMgr>(*this, msg, warn);
}
