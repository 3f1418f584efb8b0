#pragma once

#include "engine/obj/Object.h"
#include "engine/system/Timer.h"

struct NewRemotePlayerMsg;
struct RemotePlayerLeftMsg;

/// Turns what happens in the session into notices on "passive_messages_panel", which owns it.
class PassiveMessenger : public Vtn::Object {
 public:
  /// Becomes ThePassiveMessenger, and gives "ReadyForTourMsg" the next free code.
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
