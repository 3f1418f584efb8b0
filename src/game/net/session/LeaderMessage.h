#pragma once

#include "game/net/messages/NetMessage.h"

/// A request to all machines, which only the host's and the leader's may make.
struct LeaderMessage : NetMessage {
  bool IsAllowedFrom(uint32_t machine) const override;

 protected:
  /// Another machine can ask at any time, so a function that the scripts lack is only reported.
  static void CallScriptFunction(Symbol name);
};
