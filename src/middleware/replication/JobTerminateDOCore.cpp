#include "middleware/replication/JobTerminateDOCore.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/Session.h"
#include "middleware/session/Station.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

constexpr int32_t kPollDelayMs = 50;
constexpr int64_t kConnectionGraceMs = 5000;
constexpr int32_t kLastStationLimitMs = 120'000;

Ref<DOFilter> Both(Ref<DOFilter> a, Ref<DOFilter> b) { return MakeRef<AndDOFilter>(a, b); }
Ref<DOFilter> Not(Ref<DOFilter> filter) { return MakeRef<NotDOFilter>(filter); }
Ref<DOFilter> WellKnown(bool wellKnown) { return MakeRef<IsAWellKnownDOFilter>(wellKnown); }
Ref<DOFilter> Stations() { return MakeRef<IsADOFilter>(Station::s_uiClassID); }
Ref<DOFilter> Sessions() { return MakeRef<IsADOFilter>(Session::s_uiClassID); }

bool HasToolStation() {
  for (const Station& station : SelectionIteratorTemplate<Station>()) {
    if (station.GetProcessType() == ProcessType::kTool) return true;
  }
  return false;
}

/// A station that has stopped listening, after a join that failed, has nobody to ask.
bool MustAskToLeave(const Session* session) {
  return session && !Session::IsTerminating() && !RootTransport::PatienceIsOver() &&
         (session->IsADuplicationMaster() || ObjDupProtocol::GetInstance()->IsListening());
}

}  // namespace

JobTerminateDOCore::JobTerminateDOCore() : StepSequenceJob("JobTerminateDOCore") {
  SetStep(&JobTerminateDOCore::WaitUntilReadyToTerminate);
}

bool JobTerminateDOCore::StepTimedOut() const {
  const int64_t maximum = s_uiMaximumStepDuration;
  const int64_t connection = RootTransport::GetDefaultConnectionTimeout() + kConnectionGraceMs;
  return maximum != 0 && GetStepDuration() > std::max(maximum, connection);
}

void JobTerminateDOCore::CheckExceptions() {
  if (StepTimedOut() && m_uiStepIndex == kNotClearing) {
    _QLOG(EventLog::Error, "JobTerminateDOCore timed out");
  } else if (StepTimedOut()) {
    _QLOG(EventLog::Error, "JobTerminateDOCore timed out in step %u ", m_uiStepIndex);
    _QLOG(EventLog::Error,
          "Note: This error is often a consequence of the fact that references or selection "
          "iterators are kept to some duplicated objects");
    _QLOG(EventLog::Error, "DORef::TraceReference() can help debug this situation");
  } else if (m_uiStepIndex == kAllStations && GetStepDuration() > kLastStationLimitMs) {
    _QLOG(EventLog::Warning,
          "A station is remaining in the store.  This can be caused by a leak of a UserDO that has "
          "been created but never published.  This UserDO will be ignored.");
  } else {
    return;
  }
  SetStep(&JobTerminateDOCore::ReportDOCoreCorruption);
}

void JobTerminateDOCore::WaitUntilReadyToTerminate() {
  TerminateComponent(&DOCore::GetInstance()->GetJoinProcessing(),
                     &JobTerminateDOCore::SyncTermination);
}

void JobTerminateDOCore::SyncTermination() {
  const Session* session = Session::GetInstance();
  if (!MustAskToLeave(session) || m_bTerminationGranted) {
    m_oRMCContext.Abandon();
    m_oRMCContext.Reset();
    return SetStep(&JobTerminateDOCore::SetTerminatingState);
  }
  if (!m_oRMCContext.CallIsInProgress()) {
    m_oRMCContext.Reset();
    m_oRMCContext.SetFlag(RMCContext::RequireMaster | RMCContext::ToMaster);
    session->CallSynchronizeTermination(&m_oRMCContext, &m_bTerminationGranted,
                                        Station::GetLocalStation());
  }
  SetToWaiting(kPollDelayMs);
}

void JobTerminateDOCore::SetTerminatingState() {
  // Tools cannot carry a session on, so it ends for them too.
  if (Session::GetRole() == Session::kSessionMaster &&
      !DuplicatedObject::SelectNewLocation().IsValid() && HasToolStation()) {
    Session::GetInstance()->SetSystemState(SessionState::kTerminating);
  }
  DOCore::GetInstance()->SetToTerminatingState();
  SetStep(&JobTerminateDOCore::ClearUserDOs);
}

void JobTerminateDOCore::ClearUserDOs() {
  TerminateComponent(&ReplicationLayer::GetInstance()->userObjects,
                     &JobTerminateDOCore::SetStationLeavingFlag);
}

void JobTerminateDOCore::SetStationLeavingFlag() {
  Station* local = Station::GetLocalInstance();
  if (local && local->GetState() == Station::Participating) local->LeaveSessionNormally();
  m_uiStepIndex = kCoreObjects;
  SetStep(&JobTerminateDOCore::GenericExecutionStep);
}

void JobTerminateDOCore::GenericExecutionStep() {
  if (m_uiStepIndex == kCleared) {
    DOCore::GetInstance()->SetToTerminatedState();
    SetToComplete();
  } else if (ExecuteStep()) {
    m_uiStepIndex = Clearing{m_uiStepIndex + 1};
    // Gives the next clearing step the whole time limit.
    SetStep(&JobTerminateDOCore::GenericExecutionStep);
  } else {
    SetToWaiting(kPollDelayMs);
  }
}

bool JobTerminateDOCore::ExecuteStep() const {
  switch (m_uiStepIndex) {
    case kCoreObjects:
      return ClearSubset(Both(Both(MakeRef<CoreDOFilter>(), WellKnown(false)), Not(Stations())),
                         false);
    case kWellKnownObjects:
      return ClearSubset(Both(WellKnown(true), Not(Sessions())), true);
    case kSessionHandOver:
      return HandSessionOver();
    case kStationManager:
      return StationManager::GetInstance()->Terminate() == SystemComponent::Terminated;
    case kStationMasters:
      return ClearSubset(Both(Stations(), MakeRef<IsADuplicationMasterDOFilter>()), false);
    case kSession:
      return ClearSubset(Sessions(), true);
    default:
      return ClearSubset(Stations(), true);
  }
}

bool JobTerminateDOCore::ClearSubset(const Ref<DOFilter>& filter, bool waitUntilGone) {
  return DOSubset::GiveUp(filter) && (!waitUntilGone || DOSubset::IsEmpty(filter));
}

bool JobTerminateDOCore::HandSessionOver() {
  if (Session::GetRole() != Session::kSessionMaster) return true;
  Session* session = Session::GetInstance();
  if (!Session::IsTerminating() && session->HasMainReference() &&
      (session->MigrationInProgress() ||
       session->AttemptEmigration(DuplicatedObject::SelectNewLocation()))) {
    return false;
  }
  SessionDiscoveryTable::GetInstance()->Delete();
  return true;
}

void JobTerminateDOCore::ReportDOCoreCorruption() {
  DOCore::GetInstance()->SetToCorruptedState();
  SetToComplete();
}

}  // namespace Dideze
