#include "game/band/users/DuviUserProvider.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/Locale.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUser.h"

DuviUserProvider::DuviUserProvider() { SetName("user_provider", ObjectDir::sMainDir); }

DuviUser* DuviUserProvider::GetUser(int row) const {
  return row >= 0 && row < std::ssize(mUsers) ? mUsers[row] : nullptr;
}

int DuviUserProvider::GetFirstActive() const {
  for (int row = 0; row < NumData(); ++row) {
    if (IsActive(row)) return row;
  }
  return 0;
}

void DuviUserProvider::InitData(RndDir*) {
  mUsers.clear();
  if (mState == kCharacters) mUsers = TheProfileMgr->GetUsersWhoCanOwnCharacters(true);
  if (mState == kBands) mUsers = TheProfileMgr->GetUsersWhoCanOwnBands(true);
}

int DuviUserProvider::NumData() const { return std::max(static_cast<int>(mUsers.size()), 1); }

std::optional<DuviUserProvider::Allowance> DuviUserProvider::AllowanceOf(
    const DuviUser* user) const {
  const Profile* profile = TheProfileMgr->GetProfile(user);
  if (!profile) return std::nullopt;
  switch (mState) {
    case kCharacters:
      return Allowance{profile->NumChars(), TheProfileMgr->GetMaxChars()};
    case kBands:
      return Allowance{profile->NumBands(), TheProfileMgr->GetMaxBands()};
  }
  return std::nullopt;
}

bool DuviUserProvider::IsActive(int data) const {
  const std::optional<Allowance> allowance = AllowanceOf(GetUser(data));
  return allowance && allowance->used < allowance->limit;
}

String DuviUserProvider::Text(int, int data, Symbol slot) const {
  const DuviUser* user = GetUser(data);
  if (!user) return slot == "name" ? String(Localize("duvi_user_provider_empty")) : String();
  if (slot == "name") return ThePlatformMgr->GetName(user->GetPadNum());
  if (slot == "pad") return MakeString("%d", user->GetPadNum() + 1);
  if (slot == "slash") return "/";
  const std::optional<Allowance> allowance = AllowanceOf(user);
  if (allowance && slot == "count") return MakeString("%d", allowance->used);
  if (allowance && slot == "max") return MakeString("%d", allowance->limit);
  return {};
}

DataNode DuviUserProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviUserProvider> kMessages{
      {"set_state", &DuviUserProvider::SetState},
      {"get_user", &DuviUserProvider::GetUser},
      {"first_active", &DuviUserProvider::GetFirstActive},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
