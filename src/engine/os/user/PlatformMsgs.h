#pragma once

#include <cstdint>

#include "engine/obj/Message.h"

// What the platform manager tells its sinks.

/// Both masks have bit n for pad n.
struct SigninChangedMsg : Message {
  static constexpr char kType[] = "signin_changed";
  using Message::Message;
  SigninChangedMsg(uint32_t signedIn, uint32_t changed) : Message(kType, signedIn, changed) {}

  uint32_t SignedInMask() const { return Data()->Int(2); }
  uint32_t ChangedMask() const { return Data()->Int(3); }
};

struct ConnectionStatusChangedMsg : Message {
  static constexpr char kType[] = "connection_status_changed";
  using Message::Message;
  explicit ConnectionStatusChangedMsg(bool connected) : Message(kType, connected) {}

  bool Connected() const { return Data()->Bool(2); }
};

/// The system's own menu has opened or closed.
struct UIChangedMsg : Message {
  static constexpr char kType[] = "ui_changed";
  using Message::Message;
  explicit UIChangedMsg(bool showing) : Message(kType, showing) {}

  bool Showing() const { return Data()->Bool(2); }
};

struct DiskErrorMsg : Message {
  static constexpr char kType[] = "disk_error";
  using Message::Message;
  DiskErrorMsg() : Message(kType, true) {}
};

/// Goes to whoever asked for a call that takes time.
struct PlatformMgrOpCompleteMsg : Message {
  static constexpr char kType[] = "platform_mgr_op_complete";
  using Message::Message;
  explicit PlatformMgrOpCompleteMsg(bool success) : Message(kType, success) {}

  bool Success() const { return Data()->Bool(2); }
};

/// From the platform manager, the gathering that a player has been invited to. From the session
/// searcher, which looks that up, whether it has failed to find it.
struct InviteAcceptedMsg : Message {
  static constexpr char kType[] = "invite_accepted";
  using Message::Message;
  InviteAcceptedMsg(int pad, uint32_t gatheringID, bool failed)
      : Message(kType, pad, gatheringID, failed) {}

  int PadNum() const { return Data()->Int(2); }
  uint32_t GatheringID() const { return Data()->Int(3); }
  bool Failed() const { return Data()->Bool(4); }
};
