#include "middleware/base/SystemError.h"
#include "middleware/core/CallContext.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"
#include "middleware/core/StepSequenceJob.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

using CallContextTest = MiddlewareTest;

CallContext* Find(uint32_t id) { return CallContextRegister::GetInstance()->GetCallContext(id); }

TEST_F(CallContextTest, ACallIsRegisteredWhileItIsInProgress) {
  auto call = std::make_unique<CallContext>();
  EXPECT_FALSE(call->Wait(100));
  ASSERT_TRUE(call->InitiateCall());
  EXPECT_EQ(Find(1), call.get());
  EXPECT_FALSE(call->InitiateCall());
  EXPECT_FALSE(call->Reset());
  call->SetDeadline(Time(5));
  call->SignalSuccess();
  EXPECT_EQ(Find(1), nullptr);

  ASSERT_TRUE(call->InitiateCall());
  EXPECT_EQ(call->GetID(), 2u);
  EXPECT_EQ(call->GetOutcome(), Result::kUnknown);
  EXPECT_TRUE(call->GetDeadline().IsZero());
  call.reset();
  EXPECT_EQ(Find(2), nullptr);
}

TEST_F(CallContextTest, CallbacksRunOnceInOrder) {
  std::string history;
  CallContext call;
  call.InitiateCall();
  call.RegisterCompletionCallback([&](CallContext&) { history += 'b'; });
  call.RegisterCompletionCallback([&](CallContext&) { history += 'a'; }, false);
  call.RegisterSuccessCallback([&](CallContext&) { history += 'x'; });
  call.SignalFailure(Result::kTimeout);
  call.SignalSuccess();
  EXPECT_EQ(history, "ab");
}

TEST_F(CallContextTest, ACallbackMayRestartOrDestroyItsContext) {
  auto call = std::make_unique<CallContext>();
  call->InitiateCall();
  call->RegisterCompletionCallback([&](CallContext& context) {
    context.InitiateCall();
    context.RegisterCompletionCallback([&](CallContext&) { call.reset(); });
  });
  call->SignalSuccess();
  ASSERT_TRUE(call && call->CallIsInProgress());
  call->SignalSuccess();
  EXPECT_FALSE(call);
}

TEST_F(CallContextTest, AContextCanReleaseItselfOnCompletion) {
  const auto call = MakeRef<CallContext>();
  call->AcquireRef();
  call->SetFlag(CallContext::ReleaseOnCompletion);
  call->InitiateCall();
  call->SignalSuccess();
  EXPECT_EQ(call->GetRefCount(), 1u);
}

TEST_F(CallContextTest, CancelNeedsTheOperationsConsentAndAbandonDoesNot) {
  CallContext call;
  call.InitiateCall();
  EXPECT_FALSE(call.Cancel());
  call.Abandon();
  EXPECT_EQ(call.GetState(), CallContext::CallCancelled);

  bool told = false;
  call.InitiateCall();
  call.SetCancelCallback([&] { told = true; });
  EXPECT_FALSE(call.Cancel(CallContext::Available));
  EXPECT_TRUE(call.Cancel() && told);
}

TEST_F(CallContextTest, AWaitTimesOutOrSeesTheCallExpire) {
  CallContext call, unlimited;
  call.InitiateCall();
  unlimited.InitiateCall();
  call.SetDeadline(Time::GetTime() + 250);
  EXPECT_FALSE(call.Wait(0));
  EXPECT_FALSE(call.Wait(200));
  EXPECT_EQ(SystemError::GetLast(), SystemError::kTimeout);
  EXPECT_TRUE(call.Wait(150));
  EXPECT_EQ(call.GetOutcome().GetCode(), 0x8001000B);
  EXPECT_TRUE(unlimited.CallIsInProgress());
}

TEST_F(CallContextTest, ALostConnectionFailsItsCallsEvenIfOneRemovesAnother) {
  const int lost = 0, other = 0;
  CallContext byPointer, byID, unrelated;
  auto removed = std::make_unique<CallContext>();
  for (CallContext* call : {&byPointer, removed.get(), &byID, &unrelated}) call->InitiateCall();
  byPointer.SetDependentConnection(&lost, 0);
  removed->SetDependentConnection(&lost, 0);
  byID.SetDependentConnection(&other, 7);
  unrelated.SetDependentConnection(&other, 0);
  byPointer.RegisterCompletionCallback([&](CallContext&) { removed.reset(); });

  CallContextRegister::GetInstance()->CancelCallContexts(&lost, 7);
  EXPECT_EQ(byPointer.GetOutcome().GetCode(), 0x80010004);
  EXPECT_EQ(byID.GetOutcome().GetCode(), 0x80010004);
  EXPECT_TRUE(unrelated.CallIsInProgress());
}

class JobCallTwice : public StepSequenceJob {
 public:
  JobCallTwice() : StepSequenceJob("JobCallTwice") { SetStep(&JobCallTwice::Prepare); }

  CallContext call;

 private:
  void Prepare() { SetStep(&JobCallTwice::CallSlowly); }
  void CallSlowly() {
    call.InitiateCall();
    AwaitCall(&call, &JobCallTwice::CallQuickly);
  }
  void CallQuickly() {
    call.InitiateCall();
    call.SignalSuccess();
    AwaitCall(&call, &JobCallTwice::Finish);
  }
  void Finish() { SetToComplete(); }
};

class StepJobTest : public MiddlewareTest {
 protected:
  StepJobTest() {
    Scheduler::GetInstance()->Queue(mJob);
    Dispatch();
  }

  const Ref<JobCallTwice> mJob = MakeRef<JobCallTwice>();
};

TEST_F(StepJobTest, RunsStepsUntilACallSuspendsItAndResumesOnFailure) {
  EXPECT_EQ(mJob->GetStepCount(), 2u);
  mJob->call.SignalFailure(Result::kTimeout);
  Dispatch();
  EXPECT_EQ(mJob->GetStepCount(), 4u);
  EXPECT_EQ(mJob->GetExecutionCount(), 2u);
  EXPECT_EQ(mJob->GetRefCount(), 1u);
}

TEST_F(StepJobTest, ACancelledJobIsNotResumed) {
  mJob->SetToCancel();
  mJob->call.SignalSuccess();
  Dispatch();
  EXPECT_EQ(mJob->GetStepCount(), 2u);
}

TEST_F(StepJobTest, TeardownCancelsTheCallAndFreesTheJob) {
  ReleaseCore();
  EXPECT_EQ(mJob->call.GetState(), CallContext::CallCancelled);
  EXPECT_EQ(mJob->GetRefCount(), 1u);
  EXPECT_THAT(mLog.Take(), testing::ElementsAre("(Error) Canceling pending calls on teardown."));
}

}  // namespace
}  // namespace Dideze
