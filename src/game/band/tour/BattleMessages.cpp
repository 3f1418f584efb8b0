#include "game/band/tour/BattleMessages.h"

#include "game/band/session/SessionMgr.h"
#include "game/band/tour/Tour.h"
#include "game/net/session/NetSession.h"

bool LocalBattlesMsg::IsAllowedFrom(uint32_t machine) const {
  return TheNetSession->ArePlayersOf(players, machine);
}

void LocalBattlesMsg::Dispatch() {
  if (!TheTour) return;
  for (const int player : players)
    TheTour->SetSharedBattles(player, challengeBattles, worldBattles);
}

bool SharedBattlesMsg::IsAllowedFrom(uint32_t machine) const {
  return TheSessionMgr->IsLeadingMachine(machine);
}

void SharedBattlesMsg::Dispatch() {
  if (TheTour) TheTour->SyncSharedBattles(challengeBattles, worldBattles);
}
