// What follows when somebody signs in or out.

#include "engine/os/input/Joypad.h"
#include "engine/os/user/PlatformMsgs.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/meta/bands/Tour.h"
#include "game/meta/bands/TourDuvi.h"
#include "game/meta/profile/ProfileMgr.h"
#include "game/meta/shell/DuviUI.h"
#include "game/net/session/NetSession.h"
#include "game/play/setup/GameMode.h"
#include "game/play/users/DuviUserMgr.h"

namespace {

/// A tour cannot go on without a band, except where one is being chosen.
bool TourHasLostItsBand() {
  const UIScreen* screen = TheUI->BottomScreen();
  return TheGameMode->Property("is_tour").Bool() && TheTour && !TheTour->GetDuvi() && screen &&
         screen->Name() != "tour_duvi_sel_screen";
}

}  // namespace

bool ProfileMgr::OnSigninChanged(const SigninChangedMsg& msg) {
  std::optional<SignOutReason> reason;
  int pad = 0;
  for (uint32_t changed = msg.ChangedMask(); changed != 0; changed >>= 1, ++pad) {
    if (!(changed & 1)) continue;
    mProfile.SetSaveState(kSaveStatePurge);
    const std::optional<SignOutReason> own = SignOutReasonFor(JoypadGetUserFromPadNum(pad));
    if (!reason || own == kPlayerGone) reason = own;
  }
  if (!reason && TourHasLostItsBand()) reason = kPlayerGone;
  if (reason) TheDuviUI->TriggerEvent("sign_out", Message("init", *reason));
  return true;
}

// TODO(online): on the matchmaking screen only a lost band signs out; any other change of a player
// there calls TriggerDisbandIfNecessary(false, true).
std::optional<ProfileMgr::SignOutReason> ProfileMgr::SignOutReasonFor(int player) const {
  if (player < 0) return std::nullopt;
  if (TheNetSession->HasPlayer(player)) return kPlayerGone;
  if (TheTour && mProfile.OwnsDuvi(TheTour->GetDuvi())) return kBandGone;
  for (const DuviUser* other : TheDuviUserMgr->GetLocalParticipants()) {
    if (other->UserNum() != player && mProfile.HasChar(other->GetChar())) return kCharacterGone;
  }
  return std::nullopt;
}
