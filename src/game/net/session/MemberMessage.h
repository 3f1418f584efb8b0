#pragma once

#include "game/net/messages/NetMessage.h"

/// A request that any machine with a player in the session may make, and no stranger.
struct MemberMessage : NetMessage {
  bool IsAllowedFrom(uint32_t machine) const override;

 protected:
  /// Another machine can ask at any time, so a function that the scripts lack is only reported.
  static void CallScriptFunction(Symbol name);
};
