#include <dlfcn.h>
#include <netdb.h>
#include <unistd.h>

#include <atomic>

#include "backend/BackEndServer.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/net/server/Server.h"
#include "game/net/session/NetSession.h"
#include "game/net/support/LocalBackEnd.h"
#include "game/net/support/NetTest.h"
#include "game/net/support/PlainGame.h"
#include "middleware/transport/RootTransport.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Standby.h"
#include "platform/machine/Storage.h"

using testing::ElementsAre;
using testing::IsEmpty;

namespace {

/// Where "moving.invalid" is.
std::atomic<const char*> sMovedTo;

}  // namespace

/// Stands in for the C library's, and for a name server that never answers about one host.
extern "C" int getaddrinfo(const char* host, const char* service, const addrinfo* hints,
                           addrinfo** found) {
  while (std::string_view(host) == "silent.invalid") pause();
  if (std::string_view(host) == "moving.invalid") host = sMovedTo;
  static const auto sReal = reinterpret_cast<decltype(&getaddrinfo)>(dlsym(RTLD_NEXT, __func__));
  return sReal(host, service, hints, found);
}

namespace {

constexpr char kLoggedIn[] = "server_status_changed 1";
constexpr char kLoggedOut[] = "server_status_changed 0";

class ServerTest : public NetTest {
 protected:
  ServerTest() { mServer.AddSink(&mEvents); }

  std::vector<String> LogIn() {
    Script("{server login}");
    return AwaitLogin();
  }

  std::vector<String> AwaitLogin() {
    RunUntil([&] { return !mServer.IsLoggingIn(); });
    return mEvents.Take();
  }

  PlainGame mGame;
  Server& mServer = *TheNet->GetServer();
  EventLog mEvents;
};

TEST_F(ServerTest, ContactsNothingUnlessABackEndIsNamed) {
  EXPECT_EQ(Script("{platform_mgr connect}"), 0);
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedOut));
  EXPECT_FALSE(mServer.SetAddress("localhost:70000"));
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedOut));
  mServer.SetAddress("localhost:7000");
  EXPECT_FALSE(mServer.SetAddress("elsewhere:7x"));
  EXPECT_EQ(Script("{server get_address}").Str(), "localhost:7000")
      << "A mistyped port changes nothing";
  mServer.SetAddress("");
  Script("{server logout}");
  EXPECT_EQ(Dideze::RootTransport::GetInstance()->GetNbListeningPorts(), 0u);
}

TEST_F(ServerTest, MakesAnAccountForTheNameAndTheMachineAndFindsItAgain) {
  LocalBackEnd backEnd;
  ASSERT_THAT(LogIn(), ElementsAre(kLoggedIn, "user_login 0"));
  const uint32_t id = mServer.GetPlayerID(0);
  const String number = *platform::ReadWholeFile(platform::UserFolder() + "/user_number");
  EXPECT_EQ(backEnd->GetAccounts().Find(id)->name.Str() + '\n', "Ann;" + number);
  EXPECT_EQ(mServer.GetPlayerID(3), id);
  EXPECT_THAT(mServer.GetAllPlayerIDs(), ElementsAre(id));
  EXPECT_TRUE(ThePlatformMgr->IsConnected());
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedIn));

  Script("{server logout}");
  EXPECT_THAT(mServer.GetAllPlayerIDs(), IsEmpty());
  EXPECT_FALSE(ThePlatformMgr->IsConnected());
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedOut, kLoggedIn, "user_login 0"));
  EXPECT_EQ(mServer.GetPlayerID(0), id);

  mServer.SetUsername("Bob");
  Script("{server logout}");
  LogIn();
  EXPECT_EQ(mServer.GetPlayerID(0), id) << "The account goes by the new name";
  EXPECT_EQ(ThePlatformMgr->GetNameForLocalLB(0), "Bob");
  EXPECT_EQ(backEnd->GetAccounts().FindByName("Ann;" + number.substr(0, number.size() - 1)),
            nullptr);
  const Dideze::String stolen("Cat;" + number.substr(0, number.size() - 1));
  EXPECT_NE(backEnd->GetAccounts().Create(stolen, Dideze::RandomKey())->id, id);
}

TEST_F(ServerTest, ALogoutEndsALoginAtOnceAndAnotherCanFollow) {
  LocalBackEnd backEnd;
  for (int frames = 0; frames < 40; ++frames) {
    Script("{server login}");
    for (int frame = 0; frame < frames; ++frame) Frame();
    mEvents.Take();
    Script("{server logout}");
    EXPECT_FALSE(mServer.IsLoggingIn());
    EXPECT_THAT(mEvents.Take(), ElementsAre(kLoggedOut));
    RunUntil([&] { return !mServer.GetSecureConnectionClient(); });
  }
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedIn, "user_login 0"));
}

TEST_F(ServerTest, NothingWaitsForANameServerThatNeverAnswers) {
  LocalBackEnd backEnd;
  mServer.SetAddress("silent.invalid");
  Script("{server login}");
  Frame();
  Script("{server logout}");
  mServer.SetAddress(backEnd.Address());
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedOut, kLoggedIn, "user_login 0"));

  Script("{server logout}");
  mServer.SetAddress("silent.invalid");
  Script("{server login}");  // The game ends in the middle of it.
}

TEST_F(ServerTest, ALostOrAbsentBackEndEndsInALogoutAndANewOneIsFound) {
  LocalBackEnd backEnd;
  LogIn();
  backEnd.Kill();
  std::vector<Friend> friends;
  EventLog requester;
  EXPECT_TRUE(ThePlatformMgr->EnumerateFriends(0, friends, &requester));
  RunUntil([&] { return StepMs(100), !mServer.IsConnected(); });
  RunUntil([&] { return requester.Take() == std::vector<String>{"platform_mgr_op_complete 0"}; });
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedOut, kLoggedOut));
  EXPECT_FALSE(ThePlatformMgr->IsConnected());
  EXPECT_FALSE(ThePlatformMgr->EnumerateFriends(0, friends, &requester));

  LocalBackEnd another;
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedIn, "user_login 0"));
}

TEST_F(ServerTest, ALongSleepEndsALoginThatTheBackEndHasForgotten) {
  LocalBackEnd backEnd;
  LogIn();
  for (const int seconds : {50, 70}) {
    platform::SimulateSleep(seconds * platform::Clock::kNanosPerSecond);
    Frame();
    EXPECT_EQ(mServer.IsConnected(), seconds < 60);
  }
  EXPECT_THAT(LogIn(), ElementsAre(kLoggedOut, kLoggedIn, "user_login 0"));
}

TEST_F(ServerTest, FollowsANameThatHasMoved) {
  LocalBackEnd backEnd;
  mServer.SetAddress("moving.invalid:" + std::to_string(backEnd->GetPort()));
  for (const char* address : {"240.0.0.1", "127.0.0.1"}) {
    sMovedTo = address;
    mServer.Login();
    while (mServer.IsLoggingIn()) Frame();
  }
  EXPECT_TRUE(mServer.IsConnected());
}

TEST_F(ServerTest, ALoginThatNobodyAnswersHoldsUpNoLocalSession) {
  const auto host = [] {
    TheNetSession->Reset(0);
    RunUntil([] { return !TheNetSession->IsBusy(); });
  };
  host();
  for (const int frames : {0, 10, 16, 22, 31}) {
    LocalBackEnd backEnd;
    Script("{server login}");
    for (int frame = 0; frame < frames; ++frame) Frame();
    backEnd.Kill();
    for (int frame = 0; frame < 5; ++frame) Frame();
    const double start = platform::Clock::Millis();
    host();
    EXPECT_LT(platform::Clock::Millis() - start, 1000) << frames;
    EXPECT_TRUE(mServer.IsLoggingIn()) << frames;
    RunUntil([&] { return StepMs(100), !mServer.IsLoggingIn(); });
  }
}

TEST_F(ServerTest, LooksUpANameAndLogsInOnTheNetworkThread) {
  platform::Clock::SetStepped(false);
  LocalBackEnd backEnd;
  mServer.SetAddress("localhost:" + std::to_string(backEnd->GetPort()));
  mServer.Login();
  while (mServer.IsLoggingIn()) TheNet->Poll();
  EXPECT_TRUE(mServer.IsConnected());
}

TEST_F(ServerTest, TheGameMayEndInTheMiddleOfALogin) {
  LocalBackEnd backEnd;
  Script("{server login}");
  RunUntil([&] { return backEnd->CountConnections() > 0; });
  EXPECT_TRUE(mServer.IsLoggingIn());
}

// The stages are the connection, the guest's login for a new account, the login, and what follows.
TEST_F(NetTest, QuittingDoesNotWaitForADeadBackEnd) {
  for (const int frames : {10, 16, 22, 31, 60}) {
    std::optional<PlainGame> game(std::in_place);
    LocalBackEnd backEnd;
    Script("{server login}");
    for (int frame = 0; frame < frames; ++frame) Frame();
    backEnd.Kill();
    const double start = platform::Clock::Millis();
    game.reset();
    EXPECT_LT(platform::Clock::Millis() - start, 1500) << frames;
    game.emplace();  // For the back end to log out.
  }
}

}  // namespace
