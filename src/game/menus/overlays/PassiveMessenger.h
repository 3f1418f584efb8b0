#pragma once

#include "engine/obj/Object.h"
#include "engine/system/Timer.h"
#include "game/band/users/NetUIState.h"
#include "game/net/messages/NetMessage.h"

struct NewRemotePlayerMsg;
struct RemotePlayerLeftMsg;

/// A player on another machine is waiting for the rest of the band. No menu sends it so far, but it
/// holds its place among the codes.
struct ReadyForTourMsg : NetMessage {
  NET_MESSAGE(ReadyForTourMsg, state, name)
  ReadyForTourMsg(NetUIState state, String name) : state(state), name(std::move(name)) {}
  void Dispatch() override;

  int32_t state = kNetUIDisabled;
  String name;
};

/// Turns what happens in the session into notices on "passive_messages_panel", which owns it.
class PassiveMessenger : public Vtn::Object {
 public:
  /// Becomes ThePassiveMessenger.
  PassiveMessenger();
  ~PassiveMessenger() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  void Poll();

  void TriggerMemberJoinFailedMsg();
  void TriggerAutoJoinFailedMsg();
  void TriggerGameInviteReceivedMsg();
  void ProcessNewRemotePlayerMsg(const NewRemotePlayerMsg& msg);
  void ProcessRemotePlayerLeftMsg(const RemotePlayerLeftMsg& msg);
  /// Tells the other machines, at most twice a minute.
  void BroadcastReadyForTourMsg();

 private:
  Timer mSinceBroadcast;
};

/// Null while there is no such panel.
extern PassiveMessenger* ThePassiveMessenger;
