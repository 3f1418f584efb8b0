#include "middleware/session/JobTerminateFacade.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/replication/JobTerminateDOCore.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/session/ProductFacade.h"

namespace Dideze {
namespace {

constexpr int32_t kRetryDelayMs = 50;
constexpr int32_t kClearingPollMs = 10;
constexpr int32_t kTraceIntervalMs = 10'000;

void UnloadClasses() {
  WKHandle::Cleanup();
  DOClassesTable::TearDownDOClassesTable();
  DDLDeclarations::ResetDOClassIDs();
  MethodIDGenerator::CleanupMethodIDTable();
  DDLDeclarations::UnloadAll();
}

}  // namespace

JobTerminateFacade::JobTerminateFacade(ProductFacade& facade, uint32_t callID)
    : StepSequenceJob("JobTerminateFacade"), mFacade(facade), mCallID(callID) {
  SetStep(&JobTerminateFacade::TerminateSessionGroup);
}

void JobTerminateFacade::TerminateSessionGroup() {
  TerminateComponent(mFacade.GetSessionGroup(), &JobTerminateFacade::TerminateDOCoreGroup);
}

void JobTerminateFacade::TerminateDOCoreGroup() {
  TerminateComponent(mFacade.GetDOCoreGroup(), &JobTerminateFacade::TerminateSystemComponents);
}

// Components of other layers get a moment, but are not waited for.
void JobTerminateFacade::TerminateSystemComponents() {
  SetStep(&JobTerminateFacade::ClearTheStore);
  if (SystemComponents::GetInstance()->Terminate() != SystemComponent::Terminated) {
    SetToWaiting(kRetryDelayMs);
  }
}

void JobTerminateFacade::ClearTheStore() {
  if (!mClearing) {
    mClearing = MakeRef<JobTerminateDOCore>();
    Scheduler::GetInstance()->Queue(mClearing);
  }
  if (mClearing->GetState() != Complete) return SetToWaiting(kClearingPollMs);
  mClearing.Reset();
  SetStep(&JobTerminateFacade::StopToListen);
}

void JobTerminateFacade::StopToListen() {
  ObjDupProtocol::GetInstance()->StopToListen();
  Scheduler::GetInstance()->SetTerminationMode(true);
  mTraceSignal.SetPulse(kTraceIntervalMs);
  SetStep(&JobTerminateFacade::WaitForJobsTermination);
}

void JobTerminateFacade::WaitForJobsTermination() {
  Scheduler* scheduler = Scheduler::GetInstance();
  if (mFacade.mDOCore->IsCorrupted()) scheduler->CancelSessionJobs();
  if (scheduler->HasSessionJobs()) {
    if (mTraceSignal.IsSignaled()) SystemComponents::GetInstance()->Trace(TraceLog::kAlways);
    return SetToWaiting(kRetryDelayMs);
  }
  scheduler->SetTerminationMode(false);
  SetStep(&JobTerminateFacade::TerminateStationConnectionManager);
}

void JobTerminateFacade::TerminateStationConnectionManager() {
  TerminateComponent(StationConnectionManager::GetInstance()->GetComponent(),
                     &JobTerminateFacade::CompleteTeardown);
}

void JobTerminateFacade::CompleteTeardown() {
  mFacade.mDOCore.reset();
  UnloadClasses();
  SetToComplete();
  if (CallContext* caller = CallContextRegister::GetInstance()->GetCallContext(mCallID)) {
    caller->SignalSuccess();
  }
}

}  // namespace Dideze
