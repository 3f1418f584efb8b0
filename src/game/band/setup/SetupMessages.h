#pragma once

// The messages that set up the players of other machines, and the characters on stage.

#include "game/net/session/LeaderMessage.h"

struct LoadAllCharsMsg : LeaderMessage {
  NET_MESSAGE(LoadAllCharsMsg)
  void Dispatch() override;
};

/// Guitarists share the parts for guitar and bass among themselves, wherever they play.
struct SetPlayerTrackTypeMsg : NetMessage {
  NET_MESSAGE(SetPlayerTrackTypeMsg, player, trackType)
  SetPlayerTrackTypeMsg(int player, Symbol trackType) : player(player), trackType(trackType) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int player = 0;
  Symbol trackType;
};

struct SetPlayerDifficultyMsg : LeaderMessage {
  NET_MESSAGE(SetPlayerDifficultyMsg, player, difficulty)
  SetPlayerDifficultyMsg(int player, Symbol difficulty) : player(player), difficulty(difficulty) {}
  void Dispatch() override;

  int player = 0;
  Symbol difficulty;
};

struct ReassignPlayerTrackTypeMsg : LeaderMessage {
  NET_MESSAGE(ReassignPlayerTrackTypeMsg, player, trackType)
  ReassignPlayerTrackTypeMsg(int player, int trackType) : player(player), trackType(trackType) {}
  void Dispatch() override;

  int player = 0;
  int trackType = 0;
};

struct H2HSetTrackTypesMsg : LeaderMessage {
  NET_MESSAGE(H2HSetTrackTypesMsg)
  void Dispatch() override;
};
