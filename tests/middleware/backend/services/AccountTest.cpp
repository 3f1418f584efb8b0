#include "middleware/backend/accounts/AccountManagementClient.h"
#include "middleware/backend/accounts/JobManageAccount.h"
#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/services/ServiceTest.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {
namespace {

// MD5 applied 50,000 times to "pw" and to "".
const Bytes kKey = Text("a480c5952497e942e3c2ecbc35334314");
const Bytes kEmptyKey = Text("d1935bd8540b8309cfb3b2258d34f726");
const Bytes kAccount = Text("ann") + kKey + U32(6) + Text("a@b");

struct Score : DataKind<Score> {
  static constexpr const char* kTypeName = "Score";
  explicit Score(uint32_t value) : points(value) {}
  uint32_t points;
  static constexpr std::tuple kFields{&Score::points};
};

DataHolder MakeScore(uint32_t points) { return std::make_unique<Score>(points); }

class AccountTest : public ServiceTest {
 protected:
  AccountTest() { Bind(*mClient); }

  bool Create() { return mClient->CreateAccount(&mContext, &mResult, "ann", "pw", 6, "a@b"); }
  qResult AwaitOutcome() {
    EXPECT_TRUE(RunUntil([&] { return mContext.CallIsComplete(); }));
    return mContext.GetOutcome();
  }

  std::unique_ptr<AccountManagementClient> mClient = std::make_unique<AccountManagementClient>();
  qResult mResult;
};

TEST_F(AccountTest, RequestsCarryTheKeyInPlaceOfThePassword) {
  uint32_t id = 0;
  ExpectCalls({
      {[&] { return Create(); }, 25, 1, kAccount, U32(0x80030068)},
      {[&] {
         return mClient->CreateAccount(&mContext, "ann", "pw", 6, "a@b", MakeScore(1),
                                       MakeScore(2));
       },
       25,
       21,
       kAccount + Held("Score", U32(1)) + Held("Score", U32(2)),
       {}},
      {[&] { return mClient->ChangePassword(&mContext, "ann", "a@b", ""); },
       25,
       24,
       Text("ann") + Text("a@b") + kEmptyKey,
       {}},
      {[&] {
         return mClient->CustomCreateAccount(&mContext, "ann", "pw", 6, "a@b", MakeScore(3), &id);
       },
       25, 26, kAccount + Held("Score", U32(3)), U32(1234)},
  });
  EXPECT_EQ(mResult.GetCode(), 0x80030068);
  EXPECT_EQ(id, 1234u);
}

TEST_F(AccountTest, TheOwnersOwnChangesHaveTheirWireForm) {
  mClient.reset();
  AccountManagementProtocolClient protocol;
  Broker().RegisterProtocol(&protocol);
  protocol.SetOutgoingConnection(mConnection);
  const auto start = [&](JobManageAccount::Request request) {
    mContext.InitiateCall();
    Scheduler::GetInstance()->Queue(
        MakeRef<JobManageAccount>(mContext.GetID(), "pw", std::move(request), nullptr));
    return true;
  };
  bool done = false;
  const auto change = [&](ProtocolCallContext* call, const String& key) {
    return protocol.CallChangePassword(call, &done, key);
  };
  const auto update = [&](ProtocolCallContext* call, const String& key) {
    return protocol.CallUpdateAccount(call, key, "e", MakeScore(1), MakeScore(2));
  };
  ExpectCalls({
      {[&] { return start(change); }, 25, 4, kKey, {1}},
      {[&] { return start(update); },
       25,
       23,
       kKey + Text("e") + Held("Score", U32(1)) + Held("Score", U32(2)),
       {}},
  });
  EXPECT_TRUE(done);
}

TEST_F(AccountTest, RecordsAreReadInWireOrder) {
  BasicAccountInfo info;
  AccountData data;
  const auto date = [](uint32_t value) { return U32(value) + U32(0); };
  ASSERT_TRUE(Decode(U32(9) + Text("z") + U32(1) + Text("a") + U32(2) + Text("b") + date(3) +
                         date(4) + Text("c") + date(5) + Text("d"),
                     info, data));
  EXPECT_THAT(info, testing::FieldsAre(9, "z"));
  EXPECT_THAT(data,
              testing::FieldsAre(1, "a", 2, "b", DateTime(3), DateTime(4), "c", DateTime(5), "d"));
}

TEST_F(AccountTest, ARefusedOrDamagedAnswerFailsTheCall) {
  AllowDamage();
  ASSERT_TRUE(Create());
  EXPECT_FALSE(Create());
  ExpectRequest(25, 1, kAccount);
  Refuse(0x80030001);
  EXPECT_EQ(mContext.GetOutcome().GetCode(), 0x80030001);

  ASSERT_TRUE(Create());
  ExpectRequest(25, 1, kAccount);
  Answer({1, 0});
  EXPECT_EQ(mContext.GetState(), CallContext::CallFailure);
  EXPECT_EQ(mResult, qResult());
}

TEST_F(AccountTest, ARequestThatCannotBeSentFailsTheCall) {
  ASSERT_TRUE(mClient->CustomCreateAccount(&mContext, "ann", "pw", 6, "", {}, nullptr));
  EXPECT_EQ(AwaitOutcome(), Result::kCallInitiationFailure);
  ASSERT_TRUE(Create());
  mClient.reset();
  EXPECT_EQ(AwaitOutcome(), Result::kCallInitiationFailure);
  EXPECT_THAT(TakeSent(), testing::IsEmpty());
}

TEST_F(AccountTest, ACallerThatGivesUpIsLeftAlone) {
  ASSERT_TRUE(Create());
  mContext.Abandon();
  EXPECT_THAT(TakeSent(), testing::IsEmpty());

  ASSERT_TRUE(Create());
  ExpectRequest(25, 1, kAccount);
  mContext.Abandon();
  Answer(U32(0x00010001));
  EXPECT_EQ(mContext.GetState(), CallContext::CallCancelled);
  EXPECT_EQ(mResult, qResult());
}

}  // namespace
}  // namespace Dideze
