// What follows when somebody signs in or out.

#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/shell/DuviUI.h"
#include "game/net/session/NetSession.h"

namespace {

/// A tour cannot go on without a band, except where one is being chosen.
bool TourHasLostItsBand() {
  const UIScreen* screen = TheUI->BottomScreen();
  return ModeHas("is_tour") && TheTour && !TheTour->GetDuvi() && screen &&
         screen->Name() != "tour_duvi_sel_screen";
}

/// The lobby takes players out of their slots by itself.
bool IsLobbyShowing() {
  const bool popping = TheUI->GetTransitionState() == UIManager::kPopping;
  if (TheUI->InTransition() && !popping) return false;
  return dynamic_cast<MatchmakingScreen*>(popping ? TheUI->TransitionScreen()
                                                  : TheUI->CurrentScreen());
}

std::optional<SignOutReason> SignOutReasonFor(int pad) {
  const int player = JoypadGetUserFromPadNum(pad);
  if (player < 0) return std::nullopt;
  const bool inLobby = IsLobbyShowing();
  if (!inLobby && TheNetSession->HasPlayer(player)) return kPlayerGone;
  const Profile& profile = *TheProfileMgr->GetProfileFromPad(pad);
  if (TheTour && profile.OwnsDuvi(TheTour->GetDuvi())) return kBandGone;
  if (inLobby) return std::nullopt;
  for (const DuviUser* other : TheDuviUserMgr->GetLocalParticipants()) {
    if (other->UserNum() != player && profile.HasChar(other->GetChar())) return kCharacterGone;
  }
  return std::nullopt;
}

}  // namespace

bool DuviUI::OnSigninChanged(const SigninChangedMsg& msg) {
  std::optional<SignOutReason> reason;
  bool anyPlayerChanged = false;
  int pad = 0;
  for (uint32_t changed = msg.ChangedMask(); changed != 0; changed >>= 1, ++pad) {
    if (!(changed & 1)) continue;
    const std::optional<SignOutReason> own = SignOutReasonFor(pad);
    anyPlayerChanged |= JoypadGetUserFromPadNum(pad) != JoypadData::kNonUser;
    if (!reason || own == kPlayerGone) reason = own;
  }
  if (!reason && TourHasLostItsBand()) reason = kPlayerGone;
  if (reason) {
    TriggerEvent("sign_out", Message("init", *reason));
  } else if (anyPlayerChanged && IsLobbyShowing()) {
    TriggerDisbandIfNecessary(false, true);
  }
  return true;
}
