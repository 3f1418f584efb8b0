#pragma once

// The session's own protocol. Requests and changes go to the host, which decides and tells the
// others. A user's record is what its SyncSave writes.

#include "game/net/messages/NetMessage.h"
#include "game/net/session/SessionEvents.h"

class User;

void RegisterSessionMessages();

/// A machine asks the host for room for its players.
struct JoinRequestMsg : NetMessage {
  struct Joiner {
    NET_RECORD(Joiner, player, record)
    uint8_t player = 0;  ///< The seat on the joining machine.
    NetBlob record;
  };

  NET_MESSAGE(JoinRequestMsg, ByteCounted(joiners), authentication, modeID)
  JoinRequestMsg(std::span<User* const> users, int modeID);
  bool IsAllowedFrom(uint32_t) const override { return true; }
  void Dispatch() override;

  std::vector<Joiner> joiners;
  NetBlob authentication;
  int modeID = 0;
};

/// The host's answer. The joiner makes one up when none can come.
struct JoinResponseMsg : NetMessage {
  struct Seat {
    NET_RECORD(Seat, oldID, newID)
    int oldID = 0;
    int newID = 0;
  };

  NET_MESSAGE(JoinResponseMsg, error, customError, seats)
  JoinResponseMsg(JoinResponseError error, int custom) : error(error), customError(custom) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;
  void Print(TextStream& out) const override;

  bool Joined() const { return error == kJoinSuccess; }
  void SetNewPlayerID(int oldID, int newID) { seats.push_back({oldID, newID}); }
  /// -1 for a player that has no seat.
  int GetNewPlayerID(int oldID) const;
  /// Follows an exchange of two seats on the joining machine.
  void SwapOldIDs(int a, int b);

  JoinResponseError error = kJoinSuccess;
  int customError = 0;
  std::vector<Seat> seats;
};

/// The host announces a player.
struct NewPlayerMsg : NetMessage {
  NET_MESSAGE(NewPlayerMsg, player, record)
  explicit NewPlayerMsg(const User& user);
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int player = 0;
  NetBlob record;
};

/// A client asks the host for room for one more.
struct AddPlayerRequestMsg : NetMessage {
  NET_MESSAGE(AddPlayerRequestMsg, player, record, authentication)
  explicit AddPlayerRequestMsg(const User& user);
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int player = 0;
  NetBlob record;
  NetBlob authentication;
};

/// Without ids it is a refusal.
struct AddPlayerResponseMsg : NetMessage {
  NET_MESSAGE(AddPlayerResponseMsg, accepted, OnlyIf(accepted, oldID), OnlyIf(accepted, newID))
  AddPlayerResponseMsg(int oldID, int newID) : accepted(true), oldID(oldID), newID(newID) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  bool accepted = false;
  int oldID = -1;
  int newID = -1;
};

struct PlayerLeftMsg : NetMessage {
  NET_MESSAGE(PlayerLeftMsg, player)
  explicit PlayerLeftMsg(int player) : player(player) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int player = 0;
};

struct ChangePlayerMsg : NetMessage {
  NET_MESSAGE(ChangePlayerMsg, player, mask, record)
  ChangePlayerMsg(const User& user, uint32_t mask);
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int player = 0;
  uint32_t mask = 0;
  NetBlob record;
};

struct BeginLoadingMsg : NetMessage {
  NET_MESSAGE(BeginLoadingMsg)
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;
};

struct FinishedLoadingMsg : NetMessage {
  NET_MESSAGE(FinishedLoadingMsg, loadedMachine)
  explicit FinishedLoadingMsg(uint32_t machine) : loadedMachine(machine) {}
  bool IsAllowedFrom(uint32_t machine) const override { return machine == loadedMachine; }
  void Dispatch() override;

  uint32_t loadedMachine = 0;
};

struct StartGameOnTimeMsg : NetMessage {
  NET_MESSAGE(StartGameOnTimeMsg, startTimeMs)
  explicit StartGameOnTimeMsg(uint64_t startTimeMs) : startTimeMs(startTimeMs) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  uint64_t startTimeMs = 0;  ///< On the session's clock.
};

/// The leader's request, or the host's announcement.
struct EndGameMsg : NetMessage {
  NET_MESSAGE(EndGameMsg, result, arbitrated)
  EndGameMsg(int result, bool arbitrated) : result(result), arbitrated(arbitrated) {}
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;

  int result = 0;
  bool arbitrated = false;
};

/// Nothing sends it, since voice has a channel of its own, but it holds its place among the codes.
struct VoiceDataMsg : NetMessage {
  NET_MESSAGE(VoiceDataMsg, value, data)
  void Dispatch() override {}
  bool VoiceData() const override { return true; }

  int value = 0;
  NetBlob data;
};

/// A script command of the leader's, which the receiver runs in restricted mode. It may be only one
/// of the "remote_commands" of the configuration.
struct DataArrayMsg : NetMessage {
  NET_MESSAGE(DataArrayMsg, data)
  explicit DataArrayMsg(const DataArray* command);
  bool IsAllowedFrom(uint32_t machine) const override;
  void Dispatch() override;
  void Print(TextStream& out) const override;

  /// Null when it is damaged.
  DataArrayPtr Command() const;

  NetBlob data;
};
