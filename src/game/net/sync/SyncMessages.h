#pragma once

// The sync store's net messages.

#include "game/net/messages/NetMessage.h"

class Synchronizable;

/// The parts of one object's state that the mask names.
struct SyncObjMsg : NetMessage {
  NET_MESSAGE(SyncObjMsg, tag, mask, data)
  SyncObjMsg(const Synchronizable& object, uint32_t mask);
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;
  void Print(TextStream& out) const override;
  /// Loads the state into the object. False while that is not for the sender to decide.
  bool ApplyFrom(uint32_t machine) const;

  String tag;
  uint32_t mask = 0;
  NetBlob data;
};

/// Asks for whole copies to be sent to a new player.
struct SyncPlayerMsg : NetMessage {
  NET_MESSAGE(SyncPlayerMsg, AsByte(player))
  explicit SyncPlayerMsg(int player) : player(player) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int player = 0;
};

/// Asks a new machine to send everybody all that it owns.
struct SyncAllMsg : NetMessage {
  NET_MESSAGE(SyncAllMsg)
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;
};
