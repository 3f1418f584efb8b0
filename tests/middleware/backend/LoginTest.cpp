#include "middleware/backend/TestBackEnd.h"
#include "middleware/backend/login/BackEndServices.h"
#include "middleware/backend/login/JobLoginOrCreateAccount.h"
#include "middleware/core/Scheduler.h"
#include "middleware/support/net/TransportTest.h"

namespace Dideze {
namespace {

using Fault = TestBackEnd::Fault;

constexpr uint32_t kSuccess = 0x00010001;
constexpr const char* kHost = "127.0.0.1";

class LoginTest : public TransportTest {
 protected:
  uint16_t Port() { return mBackEnd.AuthenticationURL().GetPortNumber(); }

  static uint32_t Await(CallContext& call) {
    EXPECT_TRUE(RunUntil([&] { return call.CallIsComplete(); }, 200'000));
    EXPECT_EQ(call.GetState() == CallContext::CallSuccess, bool(call.GetOutcome()));
    return call.GetOutcome().GetCode();
  }

  uint32_t LogIn(const String& name = "ann", const String& password = "ann-secret") {
    CallContext call;
    EXPECT_TRUE(mServices.Login(&call, name, password, kHost, Port(), &mCredentials));
    return Await(call);
  }

  uint32_t LogOut() {
    CallContext call;
    EXPECT_TRUE(mServices.Logout(&call));
    return Await(call);
  }

  uint32_t LogInOrCreate(const String& guestPassword) {
    const SandboxConnectionInfo sandbox(kHost, Port(), "guest", guestPassword);
    const NewAccount account{"cat", "cat-secret", 32, "cat@example.com"};
    CallContext call;
    call.InitiateCall();
    const auto job = MakeRef<JobLoginOrCreateAccount>(call.GetID(), mServices, sandbox, account,
                                                      &mCredentials, nullptr, nullptr);
    job->SetCreateAccountCommand(std::make_unique<GuestCreateAccountCommand>(sandbox, account));
    Scheduler::GetInstance()->Queue(job);
    return Await(call);
  }

  static bool IsPublished() {
    return std::ranges::any_of(Network::GetInstance()->GetLocalURLs(),
                               &StationURL::GetBackEndConnectionID);
  }

  void ExpectLoggedOut() {
    EXPECT_FALSE(mServices.IsConnected());
    EXPECT_FALSE(mServices.GetCredentials());
    EXPECT_FALSE(IsPublished());
    EXPECT_EQ(Transport().GetNbListeningPorts(), 0u);
  }

  TestBackEnd mBackEnd;
  Selvane mServices;
  Credentials* mCredentials = nullptr;
};

TEST_F(LoginTest, LogsInAndOutRepeatedly) {
  EXPECT_EQ(LogOut(), kSuccess);
  for (int round = 0; round < 2; ++round) {
    ASSERT_EQ(LogIn(), kSuccess);
    EXPECT_TRUE(mServices.IsConnected());
    EXPECT_EQ(mCredentials->GetPrincipalID(), TestBackEnd::kAnn);
    EXPECT_EQ(mCredentials->GetConnection(10), mCredentials->GetSecureConnection());
    EXPECT_TRUE(IsPublished());
    EXPECT_TRUE(mServices.GetStreamManager()->GetProtocolRequestBroker()->GetProtocol(0x80 | 14));
    EXPECT_EQ(mBackEnd.CountConnections(), 1u);

    EXPECT_EQ(LogOut(), kSuccess);
    ExpectLoggedOut();
    EXPECT_EQ(mBackEnd.CountConnections(), 0u);
  }
}

// The others of a session go on knowing a player by the id with which the player joined.
TEST_F(LoginTest, APlayerComesBackWithTheSameConnectionID) {
  const auto idInUse = [&] {
    return mBackEnd.FindLoginOf(TestBackEnd::kAnn)->connection->GetConnectionID();
  };
  ASSERT_EQ(LogIn(), kSuccess);
  const uint32_t id = mCredentials->GetConnectionID();

  Selvane otherGame;
  Credentials* other = nullptr;
  CallContext call;
  ASSERT_TRUE(otherGame.Login(&call, "ann", "ann-secret", kHost, Port(), &other));
  ASSERT_EQ(Await(call), kSuccess);
  EXPECT_NE(other->GetConnectionID(), id);
  EXPECT_EQ(idInUse(), other->GetConnectionID());

  EXPECT_EQ(LogOut(), kSuccess);
  ASSERT_EQ(LogIn(), kSuccess);
  EXPECT_EQ(mCredentials->GetConnectionID(), id);
  EXPECT_EQ(idInUse(), id) << "The later login counts";
  EXPECT_EQ(LogOut(), kSuccess);
  ASSERT_TRUE(otherGame.Logout(&call));
  EXPECT_EQ(Await(call), kSuccess);
}

TEST_F(LoginTest, FailedLoginLeavesNothingBehind) {
  const struct {
    const char* name;
    const char* password;
    Fault fault;
    uint32_t result;
  } cases[] = {
      {"", "x", Fault::None, 0x8001000A},
      {"ann", nullptr, Fault::None, 0x8001000A},
      {"eve", "", Fault::None, 0x80030064},
      {"ann", "guess", Fault::None, 0x80030065},
      {"ann", "ann-secret", Fault::Silence, 0x8001000B},
      {"ann", "ann-secret", Fault::ForgedTicket, 0x80050002},
      {"ann", "ann-secret", Fault::EchoedCheck, 0x80050002},
  };
  mServices.SetEffectiveLoginTimeout(3000);
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    mBackEnd.fault = test.fault;
    EXPECT_EQ(LogIn(test.name, test.password), test.result);
    EXPECT_FALSE(mCredentials);
    ExpectLoggedOut();
    EXPECT_EQ(mBackEnd.CountConnections(), 0u);
  }
}

TEST_F(LoginTest, SecureServiceIsSoughtOnTheNextPortByDefault) {
  Record();
  EXPECT_EQ(LogIn(), kSuccess);
  EXPECT_TRUE(std::ranges::any_of(
      mSent, [&](const Datagram& sent) { return sent.to.GetPortNumber() == Port() + 1; }));
  EXPECT_EQ(LogOut(), kSuccess);
}

TEST_F(LoginTest, LogoutSucceedsAfterTheBackEndHasDied) {
  ASSERT_EQ(LogIn(), kSuccess);
  mWire.SetConditions({.loss = 1});
  ASSERT_TRUE(RunUntil([&] { return !mServices.IsConnected(); }, 100'000));
  EXPECT_EQ(LogOut(), kSuccess);
  ExpectLoggedOut();
}

TEST_F(LoginTest, AStationThatVanishedMayComeBackAtOnceOrIsForgotten) {
  for (int round = 0; round < 2; ++round) {
    mWire.SetConditions({});
    ASSERT_EQ(LogIn(), kSuccess);
    EXPECT_EQ(mBackEnd.CountConnections(), 1u);
    mWire.SetConditions({.loss = 1});
    EXPECT_EQ(LogOut(), kSuccess);
  }
  EXPECT_TRUE(RunUntil([&] { return mBackEnd.CountConnections() == 0; }, 100'000));
  EXPECT_FALSE(mBackEnd.FindLoginOf(TestBackEnd::kAnn));
}

TEST_F(LoginTest, LostSpecialConnectionFailsTheLogoutButAllIsTakenDown) {
  TestStation special(StreamType::BackEnd);
  mBackEnd.connectionData = {mBackEnd.SecureURL(), {21}, special.URL()};
  ASSERT_EQ(LogIn(), kSuccess);
  ASSERT_EQ(mCredentials->GetConnection(21)->GetURL().GetPortNumber(),
            special.Address().GetPortNumber());
  mCredentials->GetConnection(21)->SignalFaultEvent(EndPoint::kPeerLost, true);

  EXPECT_EQ(LogOut(), 0x80010001u);
  EXPECT_FALSE(mServices.GetCredentials());
  EXPECT_FALSE(IsPublished());
  EXPECT_EQ(mBackEnd.CountConnections(), 0u);
}

TEST_F(LoginTest, TerminationWaitsForItsCallbackAndTheLoginThenLogsOut) {
  CallContext login, refused, terminate;
  CallContext* before = nullptr;
  mServices.RegisterPreTerminateCallback(
      [&](CallContext* call) { (before = call)->InitiateCall(); });
  ASSERT_TRUE(mServices.Login(&login, "ann", "ann-secret", kHost, Port(), nullptr));
  EXPECT_FALSE(mServices.Login(&refused, "bob", "bob-secret", kHost, Port(), nullptr));
  EXPECT_FALSE(mServices.Logout(&refused));
  ASSERT_TRUE(mServices.Terminate(&terminate));
  EXPECT_FALSE(mServices.Terminate(&refused));
  EXPECT_EQ(refused.GetState(), CallContext::Available);
  EXPECT_FALSE(mServices.TerminateJobIsInProgress());

  before->SignalSuccess();
  EXPECT_EQ(Await(terminate), kSuccess);
  EXPECT_EQ(login.GetOutcome(), Result::kSuccess);
  ExpectLoggedOut();
}

TEST_F(LoginTest, ALoginToADeadBackEndCanBeGivenUp) {
  CallContext login, refused, terminate;
  ASSERT_TRUE(mServices.Login(&login, "ann", "ann-secret", kHost, Port() + 1, nullptr));
  RunFor(100);
  mServices.GiveUpLogin();
  EXPECT_FALSE(mServices.Login(&refused, "ann", "ann-secret", kHost, Port(), nullptr));
  ASSERT_TRUE(mServices.Terminate(&terminate));
  EXPECT_TRUE(RunUntil([&] { return terminate.CallIsComplete(); }, 500));
  EXPECT_EQ(login.GetState(), CallContext::CallFailure);
  ExpectLoggedOut();
}

TEST_F(LoginTest, DestructionWhileLoggedInComplainsAndLogsOut) {
  {
    Selvane forgotten;
    CallContext call;
    forgotten.Login(&call, "ann", "ann-secret", kHost, Port(), nullptr);
    ASSERT_EQ(Await(call), kSuccess);
  }
  EXPECT_THAT(mLog.Take(), testing::Contains(testing::HasSubstr("destroyed with valid")));
  EXPECT_EQ(mBackEnd.CountConnections(), 0u);
}

TEST_F(LoginTest, UnknownUserCreatesItsAccountOnceAsTheGuest) {
  EXPECT_EQ(LogInOrCreate("guess"), 0x80030065u);
  mBackEnd.creationResult = qResult(0x80030068);
  EXPECT_EQ(LogInOrCreate("guest-secret"), 0x80030068u);
  mBackEnd.creationResult = Result::kSuccess;
  EXPECT_EQ(LogInOrCreate("guest-secret"), 0x80010004u);
  ExpectLoggedOut();

  mBackEnd.creationResult.reset();
  ASSERT_EQ(LogInOrCreate("guest-secret"), kSuccess);
  EXPECT_EQ(mCredentials->GetPrincipalID(), TestBackEnd::kBob + 1);
  EXPECT_EQ(mBackEnd.CountConnections(), 1u);
  EXPECT_EQ(LogOut(), kSuccess);
}

TEST_F(LoginTest, TheGuestSendsEachOperationAsItsOwnMethod) {
  using enum GuestOperation::FuncType;
  uint32_t id = 0;
  const auto perform = [&](GuestOperation::FuncType type) {
    CallContext call;
    call.InitiateCall();
    Scheduler::GetInstance()->Queue(MakeRef<JobCreateAccount>(
        call.GetID(), "guest-secret", kHost, Port(), NewAccount{"cat", "cat-secret", 32, ""},
        GuestOperation{type, std::make_unique<Data>(), std::make_unique<Data>(), &id}));
    return Await(call);
  };
  EXPECT_EQ(perform(kCustomCreateAccount), 0x80010002u);

  // Only a plain creation would take these four bytes for a refusal.
  mBackEnd.creationResult = qResult(0x80030068);
  const std::pair<GuestOperation::FuncType, uint8_t> methods[] = {
      {kCreateAccountWithCustomData, 21}, {kChangePasswordByGuest, 24}, {kCustomCreateAccount, 26}};
  for (const auto& [type, method] : methods) {
    EXPECT_EQ(perform(type), kSuccess);
    EXPECT_EQ(mBackEnd.requests.back().at(9), method);
    EXPECT_EQ(mBackEnd.CountConnections(), 0u);
  }
  EXPECT_EQ(id, 0x80030068u);
}

}  // namespace
}  // namespace Dideze
