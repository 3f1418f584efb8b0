// What a slot shows.

#include <algorithm>

#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/ui/PanelDir.h"
#include "engine/ui/list/UIList.h"
#include "game/band/characters/CharData.h"
#include "game/band/session/Matchmaker.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/lobby/MatchmakingSlot.h"
#include "game/menus/shell/MetaUtl.h"

namespace {

/// The first parts are the groups, in the order of their names.
enum Part : uint32_t {
  kSingleInstrument = 1 << 0,
  kMultiInstrument = 1 << 1,
  kRemoteOnlyNote = 1 << 2,
  kNoInstrumentNote = 1 << 3,
  kNameList = 1 << 4,
  kSignInNote = 1 << 5,
  kGuestNote = 1 << 6,
  kJoinNote = 1 << 7,
  kJoinedName = 1 << 8,
  kPartChoice = 1 << 9,
  kCharChoice = 1 << 10,
  kFindingNote = 1 << 11,
  // The script shows these.
  kTop = 1 << 12,
  kBottom = 1 << 13,
  kRemoteStatus = 1 << 14,
};

constexpr const char* kGroupProperties[] = {"ui_single_inst",        "ui_multi_inst",
                                            "ui_remote_only",        "ui_no_instrument",
                                            "ui_user_name_list",     "ui_sign_in",
                                            "ui_guest_not_first",    "ui_join",
                                            "ui_user_name_joined",   "ui_bottom_choose_part",
                                            "ui_bottom_choose_char", "ui_finding"};

bool IsInLobby(const DuviUser& user) {
  return user.NetSynchronized() || user.GetNetUIState() == kNetUIInLobbyOptions;
}

}  // namespace

void MatchmakingSlot::FindGroups() {
  mGroups.clear();
  for (const char* property : kGroupProperties) {
    const std::optional<DataNode> name = FindProperty(property);
    mGroups.emplace_back(this, name && mScene ? mScene->Find<RndGroup>(name->Str()) : nullptr);
  }
}

void MatchmakingSlot::UpdateScene() {
  if (auto* names = mScene ? mScene->Find<UIList>("user_name.lst") : nullptr) {
    names->SetProvider(&mUserNameProvider);
  }
  const uint32_t parts = VisibleParts();
  ShowGroups(parts);
  NotifyScript(parts);
}

uint32_t MatchmakingSlot::VisibleParts() const {
  using enum Option;
  const bool mayJoin = mOption == kJoin && !TheSessionMgr->GetMatchmaker().MayLeave();
  if (!IsUserState(mOption) && !mayJoin && mScreen.IsSearching()) return kFindingNote;
  const Part instrument =
      GetControllerType() == kControllerNone ? kMultiInstrument : kSingleInstrument;
  const uint32_t offered = instrument | kNameList | kTop;
  const uint32_t taken = kJoinedName | kTop;
  const bool remote = GetUser() && !IsLocal();
  switch (mOption) {
    case kRemoteOnly:
      return instrument | kRemoteOnlyNote;
    case kSignIn:
      return offered | kSignInNote;
    case kGuestNotFirst:
      return offered | kGuestNote;
    case kJoin:
      return offered | kJoinNote;
    case kChoosePart:
      return taken | kPartChoice | kBottom;
    case kChooseChar:
      return remote ? taken : taken | kCharChoice | kBottom;
    case kReady:
      return remote && !IsInLobby(*GetUser()) ? taken | kRemoteStatus : taken;
    default:
      return instrument | kNoInstrumentNote;
  }
}

void MatchmakingSlot::ShowGroups(uint32_t parts) {
  for (size_t i = 0; i < mGroups.size(); ++i) {
    if (mGroups[i]) mGroups[i]->SetShowing(parts >> i & 1);
  }
}

void MatchmakingSlot::NotifyScript(uint32_t parts) {
  const auto shows = [parts](Part part) { return (parts & part) != 0; };
  const DuviUser* user = GetUser();
  Tell(Message("update_top", shows(kTop), 0, !IsUserState(mOption), int(mJoinList.size())));
  Tell(Message("update_bottom", shows(kBottom)));
  NotifyOfIcons();
  Tell(Message("update_remote_status", shows(kRemoteStatus),
               user ? user->GetNetUIState() : kNetUIDisabled));
  if (mOption == Option::kJoin) {
    const auto offers = [this](ControllerType type) {
      return std::ranges::any_of(mJoinList, [type](const UserJoinEntry& entry) {
        return entry.user.IsJoypadConnected() && entry.user.ConnectedControllerType() == type;
      });
    };
    Tell(Message("update_join_icons", offers(kControllerGuitar), offers(kControllerDrum),
                 offers(kControllerVocals)));
  }
  if (user && IsUserState(mOption)) NotifyOfNames(*user);
  Tell(Message("update_online_enabled", 0));
}

void MatchmakingSlot::NotifyOfIcons() {
  const ControllerType type = GetControllerType();
  if (type == kControllerNone) return;
  const CharData* character = GetUser() ? GetUser()->GetChar() : nullptr;
  const String icon = character ? character->InstrumentIcon(ControllerTypeToSym(type))
                                : GetFontCharFromControllerType(type);
  Tell(Message("update_instrument_icons", Symbol(icon), mOption != Option::kNoInstrument));
}

void MatchmakingSlot::NotifyOfNames(const DuviUser& user) {
  const int pad = user.GetPadNum();
  Tell(Message("update_names", IsLocal() ? ThePlatformMgr->GetName(pad) : user.GetUserName(),
               user.CharacterName(), IsLocal() ? pad + 1 : 0));
}
