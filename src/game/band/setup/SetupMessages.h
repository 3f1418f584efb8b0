#pragma once

// The messages that set up the players of other machines, and the characters on stage.

#include "game/net/session/MemberMessage.h"

struct LoadAllCharsMsg : MemberMessage {
  NET_MESSAGE(LoadAllCharsMsg)
  void Dispatch() override;
};

struct SetPlayerTrackTypeMsg : MemberMessage {
  NET_MESSAGE(SetPlayerTrackTypeMsg, player, trackType)
  SetPlayerTrackTypeMsg(int player, Symbol trackType) : player(player), trackType(trackType) {}
  void Dispatch() override;

  int player = 0;
  Symbol trackType;
};

struct SetPlayerDifficultyMsg : MemberMessage {
  NET_MESSAGE(SetPlayerDifficultyMsg, player, difficulty)
  SetPlayerDifficultyMsg(int player, Symbol difficulty) : player(player), difficulty(difficulty) {}
  void Dispatch() override;

  int player = 0;
  Symbol difficulty;
};

struct ReassignPlayerTrackTypeMsg : MemberMessage {
  NET_MESSAGE(ReassignPlayerTrackTypeMsg, player, trackType)
  ReassignPlayerTrackTypeMsg(int player, int trackType) : player(player), trackType(trackType) {}
  void Dispatch() override;

  int player = 0;
  int trackType = 0;
};

struct H2HSetTrackTypesMsg : MemberMessage {
  NET_MESSAGE(H2HSetTrackTypesMsg)
  void Dispatch() override;
};
