#include "game/band/setup/SetupMessages.h"

#include "game/band/setup/GameConfig.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/session/NetSession.h"

void LoadAllCharsMsg::Dispatch() {
  if (TheGameConfig) TheGameConfig->LoadAllChars(false, false);
}

bool SetPlayerTrackTypeMsg::IsAllowedFrom(uint32_t machine) const {
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(player);
  return TheNetSession->HasPlayerOn(machine) && TheNetSession->GetState() != NetSession::kInGame &&
         user && user->GetControllerType() == kControllerGuitar &&
         (trackType == "guitar" || trackType == "bass");
}

void SetPlayerTrackTypeMsg::Dispatch() {
  if (DuviUser* user = TheDuviUserMgr->GetDuviUser(player)) user->SetTrackType(trackType);
}

void SetPlayerDifficultyMsg::Dispatch() {
  if (DuviUser* user = TheDuviUserMgr->GetDuviUser(player)) user->SetDifficulty(difficulty);
}

void ReassignPlayerTrackTypeMsg::Dispatch() {
  if (trackType < 0 || trackType > kTrackNone || !TheGameConfig->IsPlayerLocal(player)) return;
  TheDuviUserMgr->GetDuviUser(player)->SetTrackType(TrackType{trackType});
}

void H2HSetTrackTypesMsg::Dispatch() { CallScriptFunction("h2h_set_track_types"); }
