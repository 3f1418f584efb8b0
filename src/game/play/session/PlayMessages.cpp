#include "game/play/session/PlayMessages.h"

#include "engine/obj/ObjectDir.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/net/session/NetSession.h"
#include "game/play/player/Player.h"
#include "game/play/session/GamePanel.h"

// The leader speaks for a player who has left in mid-song, whose own last deeds may also arrive
// after the host's word of it. The song keeps the user until it ends.
bool PlayerGameplayMsg::IsAllowedFrom(uint32_t machine) const {
  if (TheNetSession->HasPlayer(player)) return TheNetSession->IsPlayerOf(player, machine);
  const DuviUser* user = TheDuviUserMgr->GetDuviUser(player);
  return !user || user->MachineID() == machine || user->MachineID() == User::kNoMachine ||
         TheNetSession->DecidesForAll(machine);
}

void PlayerGameplayMsg::Dispatch() {
  if (!TheDuviUserMgr->GetDuviUser(player)) return;
  if (auto* delegator = ObjectDir::sMainDir->Find<Vtn::Object>("net_gameplay_delegator")) {
    delegator->Handle(Message("incoming_msg", opcode, player, arg1, arg2, arg3), true);
  }
}

void RestartGameMsg::Dispatch() {
  if (TheGamePanel && TheGamePanel->GetState() == UIPanel::kUp) CallScriptFunction("game_restart");
}

// As above, but final figures are the leader's alone.
bool PlayerStatsMsg::IsAllowedFrom(uint32_t machine) const {
  if (TheNetSession->HasPlayer(player)) return TheNetSession->IsPlayerOf(player, machine);
  return TheDuviUserMgr->IsParticipating(player) && TheSessionMgr->IsLeadingMachine(machine);
}

void PlayerStatsMsg::Dispatch() {
  if (Player* performer = TheGameConfig->GetPlayer(player)) performer->SetStats(stats, score);
  // They may come only after the game has gone.
  if (auto* results = ObjectDir::sMainDir->Find<Vtn::Object>("results_panel", false)) {
    results->Handle(
        Message("final_figures", player, score, stats.mNotesHitFraction, stats.mLongestStreak,
                stats.mBestSolo, stats.mDeployCount, stats.mSavedCount),
        false);
  }
}
