#pragma once

#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"
#include "game/net/support/NetTest.h"
#include "game/net/support/PlainGame.h"

class SessionTest : public NetTest {
 protected:
  SessionTest() { TheNetSession->AddSink(&mEvents); }

  /// Hosts player 0, and forgets the events of that.
  void Host() {
    TheNetSession->Reset(0, false);
    InterceptFrames();
    mEvents.Take();
  }

  /// The request of a machine whose players sit in its first seats.
  static JoinRequestMsg JoinRequest(int numPlayers) {
    std::vector<std::unique_ptr<User>> owned;
    std::vector<User*> users;
    for (int seat = 0; seat < numPlayers; ++seat) {
      users.push_back(owned.emplace_back(std::make_unique<User>(seat)).get());
      users.back()->SetUserName(MakeString("Guest %d", seat));
    }
    return {users, TheNetSession->Settings().ModeID()};
  }

  void Admit(uint32_t machine, int numPlayers = 1) {
    Receive(machine, JoinRequest(numPlayers));
    Frame();
    TakeSent();
    mEvents.Take();
  }

  static ChangePlayerMsg Ready(int player) {
    User user(player);
    MemStream record;
    record << uint32_t{0} << true << "Guest" << user.GetOnlineID();
    ChangePlayerMsg msg(user, 0);
    msg.record = record.TakeBytes();
    return msg;
  }

  PlainGame mGame;
  EventLog mEvents;
};
