#include <thread>

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/core/SecurityContextManager.h"
#include "middleware/core/StepSequenceJob.h"
#include "middleware/core/SystemComponentGroup.h"
#include "middleware/support/MiddlewareTest.h"

namespace Dideze {
namespace {

using ComponentTest = MiddlewareTest;
using enum SystemComponent::_State;

/// Gets anywhere only once it is let.
class Slow : public SystemComponent {
 public:
  Slow() : SystemComponent("Slow") {}

  bool mayProceed = false;

 private:
  bool BeginInitialization() override { return false; }
  bool EndInitialization() override { return mayProceed; }
  bool BeginTermination() override { return false; }
  bool EndTermination() override { return mayProceed; }
};

TEST_F(ComponentTest, TerminationWaitsForTheLastUser) {
  ComponentState component("Test");
  EXPECT_FALSE(SystemComponent::Use(&component).IsGranted());
  EXPECT_FALSE(component.SetState(Ready));
  EXPECT_EQ(component.Initialize(), Ready);
  {
    const SystemComponent::Use use(&component);
    EXPECT_EQ(component.Terminate(), TerminatingInUse);
    EXPECT_FALSE(SystemComponent::Use(&component).IsGranted());
    EXPECT_EQ(component.WaitForTerminatedState(50), Result::kTimeout);
  }
  EXPECT_EQ(component.GetState(), Terminating);
  EXPECT_EQ(component.WaitForTerminatedState(0), Result::kSuccess);
  EXPECT_EQ(component.Initialize(), Ready);
}

TEST_F(ComponentTest, AGroupFollowsItsSlowestMember) {
  SystemComponentGroup group("Group");
  Slow slow;
  group.RegisterComponent(MakeRef<ComponentState>("Quick"));
  group.RegisterComponent(&slow);
  EXPECT_EQ(group.Initialize(), Initializing);
  slow.mayProceed = true;
  EXPECT_EQ(group.Initialize(), Ready);
  slow.mayProceed = false;
  EXPECT_EQ(group.Terminate(), Terminating);
  slow.mayProceed = true;
  EXPECT_EQ(group.Terminate(), Terminated);
}

TEST_F(ComponentTest, MembersStatesCombine) {
  const std::pair<uint32_t, SystemComponent::_State> cases[] = {
      {0, Ready},
      {Ready | ReadyInUse, Ready},
      {Uninitialized | Ready, Initializing},
      {Ready | Terminated, Terminating},
      {Initializing | Terminating, Unknown},
      {Ready | Unknown, Unknown},
      {Uninitialized | Faulty | Unknown, Faulty}};
  for (const auto& [members, group] : cases) {
    EXPECT_EQ(SystemComponentGroup::ComputeGroupState(members), group) << members;
  }
}

TEST_F(ComponentTest, AStepJobPollsATerminatingComponent) {
  struct JobTerminate : StepSequenceJob {
    JobTerminate() : StepSequenceJob("JobTerminate") { SetStep(&JobTerminate::Poll); }
    void Poll() { TerminateComponent(&slow, &JobTerminate::Finish); }
    void Finish() { SetToComplete(); }
    Slow slow;
  };
  const auto job = MakeRef<JobTerminate>();
  Scheduler::GetInstance()->Queue(job);
  RunFor(60);
  job->slow.mayProceed = true;
  RunFor(40);
  EXPECT_EQ(job->GetExecutionCount(), 3u);
  EXPECT_EQ(job->GetState(), Job::Complete);
}

TEST_F(ComponentTest, TheLastUserOfTheCoreRunsJobsUntilTheComponentsHaveTerminated) {
  const auto slow = MakeRef<Slow>();
  SystemComponents::GetInstance()->RegisterComponent(slow);
  const auto release = MakeRef<MethodCallJob<>>("Release", [&] { slow->mayProceed = true; });
  release->SetToWaiting(300);
  Scheduler::GetInstance()->Queue(release);
  {
    const Core::Use second;
    ReleaseCore();
    EXPECT_EQ(slow->GetState(), Uninitialized);
  }
  EXPECT_EQ(slow->GetState(), Terminated);
  EXPECT_EQ(Scheduler::GetInstance(), nullptr);
}

TEST_F(ComponentTest, ASlotKeepsItsFirstOwner) {
  const Core* core = Core::GetInstance();
  int intruder = 0;
  EXPECT_FALSE(PseudoSingleton(InstanceSlot::kCore, &intruder).IsRegistered());
  EXPECT_EQ(SystemError::GetLast(), SystemError::kMultipleInstances);
  EXPECT_EQ(Core::GetInstance(), core);
}

TEST_F(ComponentTest, SecurityContextsNestOnTheirOwnThread) {
  SecurityContextManager& manager = *SecurityContextManager::GetInstance();
  manager.Push(7, 3);
  manager.Push(9, 4);
  EXPECT_EQ(SecurityContextManager::StaticGetCurrentCID(), 4u);
  std::thread([&] { EXPECT_EQ(manager.GetCurrentPID(), 0u); }).join();
  manager.Pop();
  EXPECT_EQ(manager.GetCurrentPID(), 7u);
  ReleaseCore();
  EXPECT_EQ(SecurityContextManager::StaticGetCurrentPID(), 0u);
}

}  // namespace
}  // namespace Dideze
