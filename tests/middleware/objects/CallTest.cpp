#include "middleware/objects/ObjectTest.h"
#include "middleware/objects/calls/FetchContext.h"

namespace Dideze {
namespace {

using Call = DOCallContext;
using testing::ElementsAre;

class CallTest : public ObjectTest {
 protected:
  bool Raise(Lamp& lamp) { return lamp.Call<&Lamp::Raise>(&mContext, &mLevel, uint8_t{3}); }
  void Respond(const Bytes& response) { mContext.SignalResponse(*MessageFrom(kPeer, response)); }

  uint8_t mLevel = 0;
  RMCContext mContext;
};

TEST_F(CallTest, ACallReachesTheMasterAndBringsBackItsResult) {
  mContext.SetFlag(Call::ToMaster);
  ASSERT_TRUE(Raise(DuplicaLamp()));
  EXPECT_THAT(TakeSent(kPeer), ElementsAre(Encoded(MessageType::RMC_CALL, uint16_t{1}, 0x400u,
                                                   kLocal, kRemoteLamp, uint16_t{8}, uint8_t{3})));
  EXPECT_EQ(mContext.GetTargetStation(), kPeer);
  Respond(Encoded(Call::Success, uint8_t{13}));
  EXPECT_EQ(mContext.GetState(), CallContext::CallSuccess);
  EXPECT_EQ(mLevel, 13);
  EXPECT_FALSE(mDOCore->GetCallRegister().AcquireRef(1));
}

TEST_F(CallTest, FlagsThatMakeNoSenseFailWithoutSending) {
  Lamp& lamp = DuplicaLamp();
  const std::pair<uint32_t, qResult> cases[] = {
      {0, Call::kErrorNoTarget},
      {Call::ToMaster | Call::ToLocalStation, Call::ErrorInvalidParameters},
      {Call::ToMaster | Call::Unreliable, Call::ErrorInvalidParameters},
      {Call::ToAllDuplicas | Call::OneWay, Call::ErrorInvalidParameters},
      {Call::ToLocalStation | Call::RequireMaster, Call::ErrorInvalidParameters},
  };
  for (const auto& [flags, outcome] : cases) {
    mContext.ClearFlag(~0u);
    mContext.SetFlag(flags);
    EXPECT_FALSE(Raise(lamp)) << flags;
    EXPECT_EQ(mContext.GetOutcome(), outcome) << flags;
  }
  EXPECT_THAT(TakeSent(kPeer), testing::IsEmpty());
}

TEST_F(CallTest, AOneWayCallToAllSucceedsOnceSent) {
  mContext.SetFlag(Call::OneWay | Call::ToAllStations);
  EXPECT_TRUE(Raise(DuplicaLamp()));
  EXPECT_EQ(mContext.GetState(), CallContext::CallSuccess);
  EXPECT_EQ(TakeSent(kPeer).size() + TakeSent(kThird).size(), 2u);
  EXPECT_THAT(TakeSent(kLocal), testing::IsEmpty());
}

TEST_F(CallTest, EachWayOfFailingHasItsOutcome) {
  mLog.Allow("limit is exceeded");
  Lamp& lamp = DuplicaLamp();
  mContext.SetFlag(Call::ToMaster);
  Raise(lamp);
  Respond(Encoded(Call::Success));
  EXPECT_EQ(mContext.GetOutcome(), Call::ErrorInvalidParameters);
  Raise(lamp);
  mContext.SetDeadline(Time::GetTime() + 1000);
  RunFor(1200);
  EXPECT_EQ(mContext.GetOutcome(), Call::ErrorCallTimeout);
  Raise(lamp);
  mDOCore->GetCallRegister().QueueCancelCallToStation(kPeer);
  Dispatch();
  EXPECT_EQ(mContext.GetOutcome(), Call::ErrorTargetStationDisconnect);
}

TEST_F(CallTest, ARetryGoesToTheNewMaster) {
  Lamp& lamp = DuplicaLamp();
  mContext.SetFlag(Call::ToMaster | Call::RetryOnRoleChange);
  Raise(lamp);
  lamp.ChangeMasterStation(kPeer, kPeer, {kThird, MasterVersion(3)}, nullptr,
                           MasterChange::Migration);
  Respond(Encoded(Call::ErrorInvalidRole));
  EXPECT_TRUE(mContext.CallIsInProgress());
  EXPECT_EQ(TakeSent(kThird), TakeSent(kPeer));
}

TEST_F(CallTest, CallIDsWrapPastThoseInUse) {
  CallRegister& calls = mDOCore->GetCallRegister();
  RMCContext held;
  calls.Register(&held);
  for (int i = 2; i <= UINT16_MAX + 1; ++i) calls.Register(&mContext);
  EXPECT_EQ(mContext.GetCallID(), 2);
  calls.Unregister(&held);
  calls.Unregister(&mContext);
}

TEST_F(CallTest, TheCalleeAnswersWithAnOutcomeAndTheResults) {
  mLog.Allow("limit is exceeded");
  DuplicaLamp();
  const auto answer = [](DOHandle object, uint32_t flags, uint16_t method, const Bytes& arguments) {
    const auto message = MessageFrom(kThird, arguments);
    CallMethodOperation call(9, kThird, flags, object, method, *message);
    call.PerformLocalCall();
    call.SendResponse();
    const Bytes response = TakeSent(kThird).at(0);
    return Bytes(response.begin() + 3, response.end());
  };
  EXPECT_EQ(answer(kRemoteLamp, 0, 8, {}), Encoded(Call::ErrorInvalidParameters));
  EXPECT_EQ(answer(kRemoteLamp, 0, 1, {3}), Encoded(Call::ErrorRMCDispatchFailed));
  EXPECT_EQ(answer(kRemoteLamp, Call::RequireMaster, 8, {3}), Encoded(Call::ErrorInvalidRole));
  EXPECT_EQ(answer(kRemoteLamp, Call::RequireAuthority, 8, {3}), Encoded(Call::ErrorNoAuthority));
  EXPECT_EQ(answer({7, DOID{5}}, 0, 8, {3}), Encoded(Call::ErrorObjectNotFound));
  EXPECT_EQ(answer(kRemoteLamp, 0, 8, {3}), Encoded(Call::Success, uint8_t{13}));
}

TEST_F(CallTest, AFetchSucceedsWhenTheDuplicaArrives) {
  FetchContext fetch(kPeer);
  ASSERT_TRUE(fetch.FetchDuplica(kRemoteLamp));
  EXPECT_THAT(TakeSent(kPeer),
              ElementsAre(Encoded(MessageType::FETCH, uint16_t{1}, kRemoteLamp, kLocal)));
  DuplicaLamp();
  EXPECT_EQ(fetch.GetState(), CallContext::CallSuccess);
  EXPECT_TRUE(fetch.FetchDuplica(kRemoteLamp));
  EXPECT_THAT(TakeSent(kPeer), testing::IsEmpty());
}

}  // namespace
}  // namespace Dideze
