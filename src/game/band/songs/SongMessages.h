#pragma once

// How the machines of a session agree on the songs that all of them can play. See SongMgr.

#include "game/net/messages/NetMessage.h"

struct ReadyForSongsMsg : NetMessage {
  NET_MESSAGE(ReadyForSongsMsg)
  void Dispatch() override;
};

/// The songs of one machine, for the leader.
struct LocalSongsMsg : NetMessage {
  NET_MESSAGE(LocalSongsMsg, Packed(ByteCounted(players), songs))
  LocalSongsMsg(const std::vector<int>& players, std::vector<Symbol> songs)
      : players(players.begin(), players.end()), songs(std::move(songs)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  std::vector<uint8_t> players;
  std::vector<Symbol> songs;
};

/// The songs that all machines have, from the leader.
struct SharedSongsMsg : NetMessage {
  NET_MESSAGE(SharedSongsMsg, PackedUnless(oversized, songs))
  explicit SharedSongsMsg(std::vector<Symbol> songs) : songs(std::move(songs)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  std::vector<Symbol> songs;
  bool oversized = false;  ///< The band cannot go on without a list, so this ends the session.
};
