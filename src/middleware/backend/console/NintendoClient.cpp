#include "middleware/backend/console/NintendoClient.h"

#include "middleware/backend/console/JobNintendoLogin.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {
namespace {

/// Holds the termination back until the client's login has ended.
class JobNintendoTerminate : public BackEndJob {
 public:
  JobNintendoTerminate(uint32_t callID, const NintendoClient& client)
      : BackEndJob("JobNintendoTerminate", callID), mClient(client) {
    SetStep(&JobNintendoTerminate::StepWaitOnPendingJobs);
  }

 private:
  static constexpr int32_t kPollMs = 100;

  void StepWaitOnPendingJobs() {
    if (mClient.LoginJobIsInProgress()) return SetToWaiting(kPollMs);
    SetFinalState(Result::kSuccess);
  }

  const NintendoClient& mClient;
};

}  // namespace

NintendoClient::NintendoClient(platform::OnlineLibrary& library) : mLibrary(library) {
  RegisterPreTerminateCallback(std::bind_front(&NintendoClient::OnTerminate, this));
}

// The scheduler may hold the jobs for longer, and they must not come back to this object.
NintendoClient::~NintendoClient() {
  ScopedCS lock(Scheduler::SystemLock());
  for (Ref<Job>* job : {&mLoginJob, &mTerminateJob}) {
    if (IsInProgress(job->Get())) (*job)->SetToCancel();
    job->Reset();
  }
}

void NintendoClient::SetConnectionInfo(const SandboxConnectionInfo& sandbox) {
  ScopedCS lock(Scheduler::SystemLock());
  mSandbox = sandbox;
}

bool NintendoClient::Login(CallContext* context, const String& userName, Credentials** credentials,
                           String* returnMessage) {
  ScopedCS lock(Scheduler::SystemLock());
  if (LoginJobIsInProgress() || !context->InitiateCall()) return false;
  AllowLogin();
  mLoginJob = MakeRef<JobNintendoLogin>(context->GetID(), *this, mLibrary, mSandbox, userName,
                                        credentials, returnMessage);
  Scheduler::GetInstance()->Queue(mLoginJob);
  return true;
}

void NintendoClient::OnTerminate(CallContext* context) {
  if (TerminateJobIsInProgress() || !context->InitiateCall()) return;
  mTerminateJob = MakeRef<JobNintendoTerminate>(context->GetID(), *this);
  Scheduler::GetInstance()->Queue(mTerminateJob);
}

}  // namespace Dideze
