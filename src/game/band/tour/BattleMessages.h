#pragma once

// How the machines of a session agree on the battles that all of them can play.

#include <list>

#include "game/net/messages/NetMessage.h"

/// The battles that one machine rules out, for the leader.
struct LocalBattlesMsg : NetMessage {
  NET_MESSAGE(LocalBattlesMsg, players, challengeBattles, worldBattles)
  LocalBattlesMsg(std::vector<int> players, std::list<Symbol> challenge, std::list<Symbol> world)
      : players(std::move(players)),
        challengeBattles(std::move(challenge)),
        worldBattles(std::move(world)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  std::vector<int> players;
  std::list<Symbol> challengeBattles;
  std::list<Symbol> worldBattles;
};

/// The battles that the leader has disabled for all.
struct SharedBattlesMsg : NetMessage {
  NET_MESSAGE(SharedBattlesMsg, challengeBattles, worldBattles)
  SharedBattlesMsg(std::list<Symbol> challenge, std::list<Symbol> world)
      : challengeBattles(std::move(challenge)), worldBattles(std::move(world)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  std::list<Symbol> challengeBattles;
  std::list<Symbol> worldBattles;
};
