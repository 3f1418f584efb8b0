#include "engine/os/user/PlatformMgr.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"
#include "game/net/support/NetTest.h"
#include "game/net/support/PlainGame.h"
#include "game/net/sync/SyncMessages.h"
#include "middleware/core/CallContext.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/session/Session.h"
#include "middleware/support/StationProcess.h"
#include "middleware/transport/Network.h"
#include "support/backend/OwnPorts.h"

using testing::ElementsAre;

namespace {

Dideze::StationURL LoopbackURL(uint16_t port) {
  return Dideze::StationURL(Dideze::InetAddress(Dideze::InetAddress::kLoopback, port));
}

class LoopbackAdapter : public Dideze::TransportAdapter {
  bool GetLocalURLs(Dideze::qList<Dideze::StationURL>* urls) override {
    urls->push_back(LoopbackURL(0));
    return true;
  }
};

/// Each process has its own.
std::optional<PlainGame> sGame;

/// Hosts the first seats, on free ports of the loopback.
void StartMachine(int numPlayers) {
  static LoopbackAdapter sAdapter;
  UseOwnPorts();
  sGame.emplace();
  Dideze::Network::RegisterTransportAdapter(&sAdapter);
  TheNetSession->Reset(0, false);
  for (int player = 1; player < numPlayers; ++player) TheNetSession->AddLocalPlayer(player);
}

/// A host with one player in another process, and a guest with two in this one. They talk over real
/// sockets, and their clocks are stepped together.
class TwoMachinesTest : public NetTest {
 protected:
  TwoMachinesTest() {
    mHost.Run([] {
      Dideze::StationProcess::Allow("trying to bind UDP port");
      ThePlatformMgr->SetConnected(true);
      StartMachine(1);
    });
    StartMachine(2);
    TheNetSession->AddSink(&mEvents);
  }

  ~TwoMachinesTest() override {
    TheNetSession->Clear();
    Await([] { return !DidezeSession::StillDeleting(); });
    sGame.reset();
  }

  void Await(const std::function<bool()>& done) {
    RunUntil([&] {
      mHost.Run([] { Frame(); });
      return done();
    });
  }

  /// Connects as the online service's job would.
  void Connect() {
    const uint16_t port = mHost.Run([] {
      uint16_t listening = 0;
      Dideze::ObjDupProtocol::GetInstance()->IsListening(&listening);
      return listening;
    });
    NetSearchResult found({1, 1});
    ASSERT_TRUE(TheNetSession->NetSession::Join(&found));
    Dideze::CallContext call;
    ASSERT_TRUE(Dideze::Session::JoinSessionImpl(&call, {LoopbackURL(port)}));
    Await([&] { return !call.CallIsInProgress(); });
    ASSERT_EQ(call.GetState(), Dideze::CallContext::CallSuccess);
  }

  /// Also asks for seats. The host's answer is yet to come.
  void Join() {
    Connect();
    TheNetSession->Handle(SessionReadyMsg(true), true);
    mEvents.Take();
  }

  void JoinAndSettle() {
    Join();
    Await([] { return TheNetSession->HasRemotePlayer(0); });
  }

  Dideze::StationProcess mHost{[] { sGame.reset(); }};
  EventLog mEvents;
};

TEST_F(TwoMachinesTest, AGuestTakesTheHostsSeatsAndBothPlayASong) {
  mHost.Run([] { TheNetSession->Settings().SetPublic(true); });
  const User* first = Net::GetUser(0);
  const User* second = Net::GetUser(1);
  JoinAndSettle();
  EXPECT_EQ(std::tuple(first->UserNum(), second->UserNum()), std::tuple(1, 2));
  EXPECT_EQ(TheNetSession->GetLocalHost(), 1);
  EXPECT_FALSE(TheNetSession->IsHost());
  Await([] { return TheNetSession->Settings().IsPublic(); });
  EXPECT_THAT(mEvents.Take(), testing::IsSupersetOf(
                                  {"join_result 0 0", "new_remote_player 0", "settings_changed"}));

  TheNetSession->AddLocalPlayer(3);
  Await([] { return TheNetSession->HasLocalPlayer(3); });
  EXPECT_THAT(mEvents.Take(),
              ElementsAre("session_busy", "add_player_result 1 3 3", "session_busy"));

  TheNetSession->SetAllLocalReadyStatus(true);
  mHost.Run([] { TheNetSession->SetAllLocalReadyStatus(true); });
  Await([] { return TheNetSession->GetState() == NetSession::kLoading; });
  TheNetSession->DoneLoading();
  mHost.Run([] { TheNetSession->DoneLoading(); });
  Await([] { return TheNetSession->GetState() == NetSession::kInGame; });
  mHost.Run([] { sGame->leader = 1; });
  TheNetSession->EndGame(1);
  EXPECT_EQ(TheNetSession->GetState(), NetSession::kInGame);
  Await([] { return TheNetSession->GetState() == NetSession::kIdle; });
  EXPECT_THAT(mEvents.Take(),
              testing::IsSupersetOf({"start_loading", "sync_start_game", "game_ended 1"}));

  TheNetSession->Clear();
  Await([&] { return mHost.Run([] { return TheNetSession->NumPlayers() == 1; }); });
}

TEST_F(TwoMachinesTest, AGuestObeysOnlyTheHostAndOnlyAboutSeats) {
  JoinAndSettle();
  const uint32_t host = DidezeSession::HostMachine();
  EXPECT_TRUE(IsDropped(kPeer, NewPlayerMsg(User(3))));
  EXPECT_TRUE(IsDropped(kPeer, PlayerLeftMsg(0)));
  EXPECT_TRUE(IsDropped(kPeer, EndGameMsg(1, false)));
  EXPECT_TRUE(IsDropped(host, NewPlayerMsg(User(4))));
  EXPECT_TRUE(IsDropped(host, PlayerLeftMsg(1)));
  EXPECT_TRUE(IsDropped(host, AddPlayerResponseMsg(3, 4)));
  EXPECT_FALSE(IsDropped(host, PlayerLeftMsg(0)));
}

TEST_F(TwoMachinesTest, AThirdMachinesStateCountsOnlyOnceItLeads) {
  JoinAndSettle();
  SessionSettings& settings = TheNetSession->Settings();
  SyncObjMsg opening(settings, Synchronizable::kSyncAll);
  opening.data.back() = true;
  Receive(kPeer, opening);
  User newcomer(3);
  newcomer.SetMachineID(kPeer);
  Receive(DidezeSession::HostMachine(), NewPlayerMsg(newcomer));
  Frame();
  EXPECT_FALSE(settings.IsPublic());

  sGame->leader = 3;
  Frame();
  EXPECT_TRUE(settings.IsPublic());
}

TEST_F(TwoMachinesTest, AnAnswerWithoutASeatForEverybodyFailsTheJoin) {
  Join();
  JoinResponseMsg response(kJoinSuccess, 0);
  response.SetNewPlayerID(0, 1);
  response.SetNewPlayerID(1, 4);
  Receive(DidezeSession::HostMachine(), response);
  EXPECT_THAT(mEvents.Take(), ElementsAre("session_busy", "join_result 8 0"));
  EXPECT_TRUE(TheNetSession->IsHost());
  EXPECT_EQ(TheNetSession->NumLocalPlayers(), 2);
}

TEST_F(TwoMachinesTest, AJoinFailsAsSoonAsItsHostHasLeft) {
  mHost.Run([] { TheNetSession->IgnoreRemoteMessages(); });
  Join();
  mHost.Run([] { TheNetSession->Clear(); });
  Await([] { return !TheNetSession->IsBusy(); });
  EXPECT_THAT(mEvents.Take(), ElementsAre("session_busy", "join_result 8 0"));
}

TEST_F(TwoMachinesTest, AJoinFailsIfItsHostLeavesBeforeItCanBeAsked) {
  Connect();
  mHost.Run([] { TheNetSession->Clear(); });
  Await([] { return DidezeSession::IsMaster(); });
  mEvents.Take();
  TheNetSession->Handle(SessionReadyMsg(true), true);
  EXPECT_THAT(mEvents.Take(), ElementsAre("session_busy", "join_result 8 0"));
}

TEST_F(TwoMachinesTest, ASecondPlayerIsRefusedOnceTheHostHasLeft) {
  JoinAndSettle();
  mEvents.Take();
  mHost.Run([] { TheNetSession->IgnoreRemoteMessages(); });
  TheNetSession->AddLocalPlayer(3);
  mHost.Run([] { TheNetSession->Clear(); });
  Await([] { return !TheNetSession->IsBusy(); });
  EXPECT_THAT(mEvents.Take(), testing::Contains("add_player_result 0 -1 -1"));
}

TEST_F(TwoMachinesTest, TheHostDropsOnlyAMachineThatTakesNoSeat) {
  const auto countMachines = [&] {
    return mHost.Run([] { return DidezeSession::OtherMachines().size(); });
  };
  Connect();
  EXPECT_EQ(countMachines(), 1);
  Await([&] { return countMachines() == 0; });

  TheNetSession->Reset(0, false);
  JoinAndSettle();
  constexpr int kFramesOfPatience = 240;
  Await([frame = 0]() mutable { return ++frame > kFramesOfPatience; });
  EXPECT_EQ(countMachines(), 1);
}

TEST_F(TwoMachinesTest, AJoinThatIsNotAnsweredTimesOut) {
  mHost.Run([] { TheNetSession->IgnoreRemoteMessages(); });
  Join();
  Await([] { return !TheNetSession->IsBusy(); });
  EXPECT_THAT(mEvents.Take(), ElementsAre("session_busy", "join_result 5 0"));
}

}  // namespace
