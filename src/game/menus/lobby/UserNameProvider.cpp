#include "game/menus/lobby/UserNameProvider.h"

#include <algorithm>

#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"
#include "game/menus/lobby/MatchmakingSlot.h"

void UserNameProvider::Reload() {
  mNames.clear();
  for (const FakeDuviUser& user : mSlot.PopulateUserNameList()) {
    mNames.push_back({user.GetUserName(), user.GetPadNum()});
  }
  std::ranges::stable_sort(mNames, {}, &UserName::pad);
}

String UserNameProvider::Text(int, int data, Symbol slot) const {
  const int index = data - (kNumRows - std::ssize(mNames));
  if (index < 0) return {};
  if (slot == "name") return mNames[index].name;
  if (slot != "pad") return {};
  return MakeString(Localize("matchmaker_gamertag_pad_num_fmt"), mNames[index].pad + 1);
}
