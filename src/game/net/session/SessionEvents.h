#pragma once

// What the session tells its sinks.

#include "engine/obj/Message.h"

/// How a join has ended. The numbers are those of the wire and of scripts.
enum JoinResponseError : int {
  kJoinSuccess = 0,
  kJoinNotHost = 1,
  kJoinHostBusy = 2,
  kJoinNoRoom = 3,
  kJoinModeMismatch = 4,
  kJoinTimedOut = 5,
  kJoinAlreadyInSession = 6,
  kJoinHasRemotePlayers = 7,
  kJoinSessionFailed = 8,
  kJoinRefusedByGame = 9,  ///< The custom error is the game's reason.
};

/// The answer to NetSession::Reset.
struct SessionReadyMsg : Message {
  static constexpr char kType[] = "session_ready";
  using Message::Message;
  explicit SessionReadyMsg(bool success) : Message(kType, success) {}
  bool Success() const { return Data()->Bool(2); }
};

/// This machine has taken the place of a host that has left, whose players are still listed. The
/// argument is the player here who joined the session.
struct BecameHostMsg : Message {
  static constexpr char kType[] = "became_host";
  using Message::Message;
  explicit BecameHostMsg(int player) : Message(kType, player) {}
  int PlayerNum() const { return Data()->Int(2); }
};

/// NetSession::IsBusy has changed.
struct SessionBusyMsg : Message {
  static constexpr char kType[] = "session_busy";
  using Message::Message;
  SessionBusyMsg() : Message(kType) {}
};

/// The end of NetSession::Clear.
struct SessionDisabledMsg : Message {
  static constexpr char kType[] = "session_disabled";
  using Message::Message;
  SessionDisabledMsg() : Message(kType) {}
};

/// The host's settings have arrived.
struct SettingsChangedMsg : Message {
  static constexpr char kType[] = "settings_changed";
  using Message::Message;
  SettingsChangedMsg() : Message(kType) {}
};

struct JoinResultMsg : Message {
  static constexpr char kType[] = "join_result";
  using Message::Message;
  JoinResultMsg(JoinResponseError error, int custom) : Message(kType, error, custom) {}
  JoinResponseError Error() const { return JoinResponseError{Data()->Int(2)}; }
  int CustomError() const { return Data()->Int(3); }
};

/// The host has answered another machine.
struct ProcessedJoinRequestMsg : Message {
  static constexpr char kType[] = "processed_join_request";
  using Message::Message;
  explicit ProcessedJoinRequestMsg(bool accepted) : Message(kType, accepted) {}
  bool Accepted() const { return Data()->Bool(2); }
};

/// The answer to NetSession::AddLocalPlayer. A refusal has -1 for both ids.
struct AddPlayerResultMsg : Message {
  static constexpr char kType[] = "add_player_result";
  using Message::Message;
  AddPlayerResultMsg(bool accepted, int oldID, int newID)
      : Message(kType, accepted, oldID, newID) {}
  bool Accepted() const { return Data()->Bool(2); }
};

struct NewRemotePlayerMsg : Message {
  static constexpr char kType[] = "new_remote_player";
  using Message::Message;
  explicit NewRemotePlayerMsg(int player) : Message(kType, player) {}
  int PlayerNum() const { return Data()->Int(2); }
};

struct RemotePlayerLeftMsg : Message {
  static constexpr char kType[] = "remote_player_left";
  using Message::Message;
  explicit RemotePlayerLeftMsg(int player) : Message(kType, player) {}
  int PlayerNum() const { return Data()->Int(2); }
};

struct RemotePlayerChangedMsg : Message {
  static constexpr char kType[] = "remote_player_changed";
  using Message::Message;
  explicit RemotePlayerChangedMsg(int player) : Message(kType, player) {}
  int PlayerNum() const { return Data()->Int(2); }
};

/// Every player is ready. Answer with "done_loading".
struct StartLoadingMsg : Message {
  static constexpr char kType[] = "start_loading";
  using Message::Message;
  StartLoadingMsg() : Message(kType) {}
};

/// Every machine has loaded, and this is the frame in which all start.
struct SyncStartGameMsg : Message {
  static constexpr char kType[] = "sync_start_game";
  using Message::Message;
  SyncStartGameMsg() : Message(kType) {}
};

struct GameEndedMsg : Message {
  static constexpr char kType[] = "game_ended";
  using Message::Message;
  explicit GameEndedMsg(int result) : Message(kType, result) {}
  int Result() const { return Data()->Int(2); }
};
