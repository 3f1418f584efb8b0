#pragma once

// The net messages of LockStepMgr.

#include "game/net/messages/NetMessage.h"

struct StartLockMsg : NetMessage {
  NET_MESSAGE(StartLockMsg, AsByte(starter))
  explicit StartLockMsg(int starter) : starter(starter) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int starter = 0;
};

/// One machine's answer, for all of its players.
struct LockResponseMsg : NetMessage {
  NET_MESSAGE(LockResponseMsg, ready, players)
  LockResponseMsg(bool ready, std::vector<int> players)
      : ready(ready), players(std::move(players)) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  bool ready = false;
  std::vector<int> players;
};

struct EndLockMsg : NetMessage {
  NET_MESSAGE(EndLockMsg)
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;
};
