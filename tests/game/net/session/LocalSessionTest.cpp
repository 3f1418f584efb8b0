#include <filesystem>

#include "engine/system/SystemConfig.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/session/SessionTest.h"
#include "platform/machine/Clock.h"
#include "platform/net/NativeSocket.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class LocalSessionTest : public SessionTest {
 protected:
  static void AwaitSession() {
    RunUntil([] { return !TheNetSession->IsBusy(); });
  }

  void PlaySong() {
    Script("{session set_all_local_ready_status TRUE}");
    Frame();
    EXPECT_EQ(Script("{session state}"), 2);
    Script("{session done_loading}");
    Frame();
    EXPECT_EQ(Script("{session state}"), 3);
    Frame();
    Script("{session end_game 1}");
    EXPECT_THAT(mEvents.Take(), ElementsAre("start_loading", "sync_start_game", "game_ended 1"));
    EXPECT_EQ(Script("{session state}"), 0);
  }
};

TEST_F(LocalSessionTest, OneToFourPlayersPlaySeveralSongs) {
  for (int players = 1; players <= 4; ++players) {
    Script("{session reset 0}");
    AwaitSession();
    EXPECT_THAT(mEvents.Take(),
                ElementsAre("session_disabled", "session_busy", "session_busy", "session_ready 1"));
    for (int player = 1; player < players; ++player) {
      TheNetSession->AddLocalPlayer(player);
      EXPECT_THAT(mEvents.Take(),
                  ElementsAre(MakeString("add_player_result 1 %d %d", player, player)));
    }
    EXPECT_EQ(TheNetSession->NumLocalPlayers(), players);
    EXPECT_EQ(Script("{session num_open_slots}"), 4 - players);
    EXPECT_EQ(Script("{net is_local}"), 1);
    for (int song = 0; song < 3; ++song) PlaySong();
  }
}

TEST_F(LocalSessionTest, OpensNoSocket) {
  const auto countSockets = [] {
    return std::ranges::count_if(std::filesystem::directory_iterator("/proc/self/fd"),
                                 [](const auto& file) { return file.is_socket(); });
  };
  const auto before = countSockets();
  Host();
  PlaySong();
  EXPECT_EQ(countSockets(), before);
}

TEST_F(LocalSessionTest, LoadsOnlyOnceEveryPlayerIsReadyOrHasLeft) {
  Host();
  TheNetSession->AddLocalPlayer(2);
  mEvents.Take();
  Net::GetUser(0)->SetReady(true);
  EXPECT_THAT(mEvents.Take(), IsEmpty());
  Script("{session remove_local 2}");
  EXPECT_THAT(mEvents.Take(), ElementsAre("start_loading"));
}

TEST_F(LocalSessionTest, ClearEmptiesTheSessionEvenInAGame) {
  Host();
  Script("{session set_all_local_ready_status TRUE} {session done_loading}");
  Frame();
  mEvents.Take();
  Script("{session clear}");
  EXPECT_THAT(mEvents.Take(), ElementsAre("session_disabled"));
  EXPECT_EQ(TheNetSession->GetState(), NetSession::kIdle);
  EXPECT_EQ(TheNetSession->NumPlayers(), 0);
  EXPECT_EQ(Net::GetUser(0)->MachineID(), User::kNoMachine);
  EXPECT_FALSE(Net::GetUser(0)->IsReady());
}

TEST_F(LocalSessionTest, ADisconnectedSessionKeepsItsPlayersAndCanHostThemAgain) {
  Host();
  Script("{session disconnect TRUE}");
  EXPECT_EQ(Script("{session has_player 0}"), 0);
  EXPECT_EQ(Script("{session num_players}"), 1);
  RunUntil([] { return !TheNetSession->Disabled(); });
  PlaySong();
}

TEST_F(NetTest, ListensForSearchesOnTheConfiguredPort) {
  const auto tryPort = [](uint16_t port) {
    platform::NativeSocket socket;
    socket.Open(platform::NativeSocket::Kind::Datagram);
    return socket.Bind(port) ? socket.BoundPort() : 0;
  };
  const int port = tryPort(0);
  SystemConfig("net", "session", "discovery_port")->Node(1) = port;
  {
    const PlainGame game;
    TheNetSession->Reset(0, false);
    EXPECT_EQ(tryPort(port), 0);
  }
  EXPECT_EQ(tryPort(port), port);
}

TEST_F(LocalSessionTest, ASessionThatIsGivenUpIsNeverReportedReady) {
  Script("{session reset 0} {session reset 1}");
  AwaitSession();
  EXPECT_THAT(mEvents.Take(), testing::Contains(testing::StartsWith("session_ready")).Times(1));
  EXPECT_TRUE(TheNetSession->HasLocalPlayer(1));

  Script("{session reset 0} {session clear}");
  for (int frame = 0; frame < 60; ++frame) Frame();
  EXPECT_THAT(mEvents.Take(), testing::AllOf(testing::Contains("session_ready 0"),
                                             testing::Not(testing::Contains("session_ready 1"))));
  EXPECT_TRUE(TheNetSession->Disabled());
}

TEST_F(LocalSessionTest, AnOnlineModeFailsWithoutTheService) {
  mGame.localNetwork = false;
  TheNetSession->Reset(0);
  AwaitSession();
  EXPECT_EQ(mEvents.Take().back(), "session_ready 0");
  EXPECT_TRUE(TheNetSession->Disabled());
}

TEST_F(LocalSessionTest, AFailedJoinGivesThePlayersTheirOwnSessionBack) {
  Host();
  NetSearchResult own(SessionData{});
  EXPECT_FALSE(TheNetSession->Join(&own));
  EXPECT_THAT(mEvents.Take(), ElementsAre("join_result 6 0"));

  NetSearchResult other({5, 6});
  EXPECT_TRUE(TheNetSession->Join(&other));
  EXPECT_EQ(TheNetSession->GetState(), NetSession::kJoining);
  AwaitSession();
  EXPECT_THAT(mEvents.Take(), ElementsAre("session_busy", "session_busy", "join_result 8 0"));
  PlaySong();
}

TEST_F(LocalSessionTest, RunsOnTheNetworkThreadWhenTheClockIsReal) {
  platform::Clock::SetStepped(false);
  Host();
  // The second session has to wait for the thread to take the first one down.
  TheNetSession->Reset(0);
  while (TheNetSession->IsBusy()) TheNet->Poll();
  EXPECT_TRUE(TheNetSession->HasLocalPlayer(0));
}

class QuitTest : public SessionTest, public testing::WithParamInterface<int> {};

// The fixture's end is the test: it must come, without a warning or a leak.
TEST_P(QuitTest, EndsAtEveryStep) {
  const std::function<void()> kSteps[] = {
      [] { TheNetSession->Reset(0); },
      Frame,
      Frame,
      [] { TheNetSession->SetAllLocalReadyStatus(true); },
      [] { TheNetSession->DoneLoading(); },
      Frame,
      [] { TheNetSession->EndGame(1); },
      [] { TheNetSession->Reset(0); },
  };
  for (int step = 0; step < GetParam(); ++step) kSteps[step]();
}

INSTANTIATE_TEST_SUITE_P(Steps, QuitTest, testing::Range(0, 9));

}  // namespace
