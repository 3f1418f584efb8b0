#pragma once

#include "engine/obj/Message.h"

/// The end of a request to the online service, sent to whoever made it.
struct OrbhallOpCompleteMsg : Message {
  /// The game's own codes. Any other is the service's reason to reject a name or a motto.
  enum Code : int { kCallFailed = 0, kNotLoggedIn = 1, kNoFreeContext = 11 };

  static constexpr char kType[] = "orbhall_op_complete_msg";
  using Message::Message;
  OrbhallOpCompleteMsg(bool success, int code, const DataNode& callerValue)
      : Message(kType, success, code, callerValue) {}

  bool Success() const { return Data()->Bool(2); }
  int GetCode() const { return Data()->Int(3); }
  void SetCode(int code) { Data()->Node(3) = code; }
  const DataNode& CallerValue() const { return Data()->Node(4); }
};
