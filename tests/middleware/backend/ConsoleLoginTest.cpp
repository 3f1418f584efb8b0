#include "game/net/server/VeltranoGathering.h"
#include "middleware/backend/TestBackEnd.h"
#include "middleware/backend/accounts/JobManageAccount.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/console/NintendoClient.h"
#include "middleware/backend/secure/SecureConnectionClient.h"
#include "middleware/core/Scheduler.h"
#include "middleware/crypto/KeyDerivation.h"
#include "middleware/support/net/TransportTest.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using enum platform::OnlineLibrary::Progress;

struct ScriptedLibrary : platform::OnlineLibrary {
  struct Operation {
    bool starts = true;
    Progress outcome = kDone;
  };

  bool StartLogin() override { return (running = login).starts; }
  bool StartTokenRequest(std::string_view) override { return (running = token).starts; }
  Progress Process() override { return running.outcome; }
  void Abort() override { ++aborts; }
  std::string Token() const override { return "pass"; }
  std::optional<uint64_t> UserNumber() const override { return number; }

  Operation login, token, running;
  std::optional<uint64_t> number = 12345678901234567890u;
  int aborts = 0;
};

class ConsoleLoginTest : public TransportTest {
 protected:
  ConsoleLoginTest() {
    mClient.SetConnectionInfo({"127.0.0.1", mBackEnd.GetPort(), "guest", "guest-secret"});
  }
  ~ConsoleLoginTest() override {
    CallContext call;
    EXPECT_TRUE(mClient.Terminate(&call));
    EXPECT_EQ(Await(call), 0x00010001u);
  }

  static uint32_t Await(CallContext& call) {
    EXPECT_TRUE(RunUntil([&] { return call.CallIsComplete(); }));
    return call.GetOutcome().GetCode();
  }

  uint32_t LogIn() {
    CallContext call;
    EXPECT_TRUE(mClient.Login(&call, "cat", &mCredentials, nullptr));
    return Await(call);
  }

  bool CatHasPassword(std::string_view password) {
    const Accounts::Account* cat = mBackEnd.GetAccounts().FindByName("cat");
    return cat && cat->key == MD5KeyDerivation().CreateKey(cat->id, password);
  }

  TestBackEnd mBackEnd;
  ScriptedLibrary mLibrary;
  NintendoClient mClient{mLibrary};
  Credentials* mCredentials = nullptr;
};

TEST_F(ConsoleLoginTest, MakesItsAccountWithTheUserNumberAndRegistersWithTheToken) {
  ASSERT_EQ(LogIn(), 0x00010001u);
  EXPECT_EQ(mCredentials->GetPrincipalID(), TestBackEnd::kBob + 1);
  EXPECT_TRUE(CatHasPassword("12345678901234567890"));

  const Bytes& registration = mBackEnd.requests.back();
  const Bytes token = Text("NintendoToken") + Counted(U32(0) + Text("pass"));
  EXPECT_EQ(Bytes(registration.begin() + 4, registration.begin() + 13),
            Bytes{0x8B} + U32(0) + U32(4));
  EXPECT_EQ(Bytes(registration.end() - token.size(), registration.end()), token);
}

TEST_F(ConsoleLoginTest, TheGamesSearchHasItsWireForm) {
  ASSERT_EQ(LogIn(), 0x00010001u);
  CustomMatchMakingClient search;
  mClient.GetSecureConnectionClient()->RegisterExtraProtocol(&search);
  ProtocolCallContext call;
  qList<GatheringHolder> found(1);
  search.CallCustomFind(&call, 2, -3, true, {7, 8}, {0xFFFFFFFF, 8}, &found);
  EXPECT_EQ(Await(call), 0x00010001u);
  EXPECT_TRUE(found.empty());
  EXPECT_EQ(mBackEnd.requests.back(),
            Counted(Bytes{0x80 | 110} + U32(0) + U32(1) + U32(2) + U32(-3) + Bytes{1} + U32(2) +
                    U32(7) + U32(8) + U32(0xFFFFFFFF) + U32(8)));
  mClient.GetSecureConnectionClient()->UnregisterProtocol(&search);
}

TEST_F(ConsoleLoginTest, GoesOnWithAnEmptyPasswordWithoutAUserNumber) {
  mLibrary.number.reset();
  EXPECT_EQ(LogIn(), 0x00010001u);
  EXPECT_THAT(mLog.Take(), testing::Contains(HasSubstr("Failed to get the current")));
  EXPECT_TRUE(CatHasPassword(""));
}

TEST_F(ConsoleLoginTest, EachFailureOfTheLibraryHasItsOwnResult) {
  const std::pair<ScriptedLibrary::Operation, uint32_t> cases[] = {
      {{false, kDone}, 0x80010005},
      {{true, kFailed}, 0x80010005},
      {{true, kCancelled}, 0x80010004},
      {{true, kBusy}, 0x8001000B},
  };
  for (ScriptedLibrary::Operation* failing : {&mLibrary.login, &mLibrary.token}) {
    for (const auto& [operation, result] : cases) {
      *failing = operation;
      EXPECT_EQ(LogIn(), result);
      EXPECT_EQ(std::exchange(mLibrary.aborts, 0), operation.starts ? 1 : 0);
    }
    *failing = {};
  }
  EXPECT_TRUE(mBackEnd.requests.empty());
}

TEST_F(ConsoleLoginTest, TerminationWaitsForTheWholeLogin) {
  CallContext login, second, terminate;
  ASSERT_TRUE(mClient.Login(&login, "cat", nullptr, nullptr));
  EXPECT_FALSE(mClient.Login(&second, "cat", nullptr, nullptr));
  ASSERT_TRUE(mClient.Terminate(&terminate));
  EXPECT_EQ(Await(terminate), 0x00010001u);
  EXPECT_EQ(login.GetOutcome(), Result::kSuccess);
  EXPECT_EQ(mBackEnd.CountConnections(), 0u);
}

TEST_F(ConsoleLoginTest, AnAccountJobInvokesItsCommandWithTheKeyOfItsPassword) {
  struct Command : AccountManagementCommand {
    using AccountManagementCommand::AccountManagementCommand;
    bool InvokeImpl(ProtocolCallContext* context) override {
      EXPECT_EQ(GetKeyText(), MD5KeyDerivation().InitializeKey(GetPassword()).ToString());
      if (GetPassword().IsEmpty() || !context->InitiateCall()) return false;
      context->SignalFailure(qResult(0x80030068));
      return true;
    }
  };
  for (const auto& [password, result] : {std::pair{"secret", 0x80030068}, {"", 0x8001000D}}) {
    CallContext call;
    call.InitiateCall();
    Scheduler::GetInstance()->Queue(
        MakeRef<JobManageAccount>(call.GetID(), std::make_unique<Command>(password)));
    EXPECT_EQ(Await(call), result);
  }
}

TEST_F(ConsoleLoginTest, FriendKeysHideTheIDAndCatchMistakes) {
  StreamManager::SetSandboxAccessKey("abc");
  // The digest of that key is 90 01 50, and then 13 bytes that fold to 4F.
  constexpr uint32_t kMask = 0x9001504F;
  for (const uint32_t id : {1u, 4u, 0xFFFFFFFFu}) {
    const uint64_t key = NintendoClient::PrincipalIDToFriendKey(id);
    EXPECT_EQ(uint32_t(key), id ^ kMask);
    EXPECT_LT(key, 1'000'000'000'000u);
    EXPECT_EQ(NintendoClient::FriendKeyToPrincipalID(key), id);
  }

  const uint64_t good = NintendoClient::PrincipalIDToFriendKey(4);
  for (const uint64_t bad :
       {good | 128ul << 32, NintendoClient::PrincipalIDToFriendKey(0), good ^ 1}) {
    EXPECT_EQ(NintendoClient::FriendKeyToPrincipalID(bad), 0u);
  }
  EXPECT_THAT(mLog.Take(),
              ElementsAre(HasSubstr("higher than expected"), HasSubstr("pid is not valid"),
                          HasSubstr("Difference in the calculated checksum")));
  StreamManager::SetSandboxAccessKey("");
}

}  // namespace
}  // namespace Dideze
