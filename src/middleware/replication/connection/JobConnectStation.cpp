#include "middleware/replication/connection/JobConnectStation.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/calls/CallRegister.h"
#include "middleware/objects/calls/FetchContext.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/MessageJobs.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/Session.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {

JobConnectStation::JobConnectStation(DOHandle station)
    : JobChangeConnection("JobConnectStation", station),
      m_oStationManagerUse(StationManager::GetInstance()) {
  if (!StationManager::GetInstance()->StationIsDead(station)) {
    m_lstTechniques = {
        &JobConnectStation::TryConnectViaUndelete, &JobConnectStation::TryConnectViaInitialEndPoint,
        &JobConnectStation::TryConnectViaIncomingEndPoint, &JobConnectStation::TryConnectViaURLs,
        &JobConnectStation::TryWaitingForIncomingEndPoint};
  }
  SetStep(&JobConnectStation::SelectConnectionTechnique);
}

void JobConnectStation::QueueOperation(std::unique_ptr<DOOperation> operation) {
  const auto job = MakeRef<JobExecuteDelayedOperation>(std::move(operation));
  job->SetToSuspended();
  QueueJob(job);
  Scheduler::GetInstance()->Queue(job);
}

void JobConnectStation::ExecutePendingJobs() {
  for (const Ref<Job>& job : std::exchange(m_lstPendingJobs, {})) {
    job->SetToRunning();
    job->PerformExecution({});
  }
}

void JobConnectStation::CancelPendingJobs() {
  for (const Ref<Job>& job : std::exchange(m_lstPendingJobs, {})) job->SetToCancel();
}

bool JobConnectStation::MustCancel() const {
  return CancelIsRequested() || StationManager::GetInstance()->IsTerminating();
}

void JobConnectStation::CheckExceptions() {
  if (!m_bCompleting && MustCancel()) SetStep(&JobConnectStation::ConnectionFailed);
}

void JobConnectStation::TestSuspendedJobState() {
  if (m_oCallContext.CallIsInProgress() && MustCancel()) {
    m_oCallContext.Abandon();
  } else if (m_bWaitingForOrphan && (MustCancel() || !GetAssociatedStation()->HasMainReference())) {
    SetStep(&JobConnectStation::ConnectionFailed);
    SetToReady();
  }
}

void JobConnectStation::SelectConnectionTechnique() {
  if (m_lstTechniques.empty()) return SetStep(&JobConnectStation::ConnectionFailed);
  SetStep(m_lstTechniques.front());
  m_lstTechniques.pop_front();
}

void JobConnectStation::TryConnectViaUndelete() {
  SetStep(&JobConnectStation::SelectConnectionTechnique);
  const Station* station = GetAssociatedStation();
  if (!station || station->IsFaulty() || station->GetState() == Station::Creating) return;
  if (station->GetState() != Station::Joining && station->GetState() != Station::Participating) {
    SetStep(&JobConnectStation::ConnectionFailed);
  } else if (station->IsConnected()) {
    SetStep(&JobConnectStation::CompleteConnection);
  }
}

void JobConnectStation::TryConnectViaInitialEndPoint() {
  const StationManager* manager = StationManager::GetInstance();
  EndPoint* initial = manager->GetInitialEndPoint();
  if (manager->GetInitialConnectionPoint() != GetAssociatedStationHandle() || !initial ||
      !initial->IsConnected()) {
    return SetStep(&JobConnectStation::SelectConnectionTechnique);
  }
  m_pEndPoint = EndPointHolder(initial);
  SetStep(&JobConnectStation::CompleteConnection);
}

void JobConnectStation::TryConnectViaIncomingEndPoint() {
  m_uiAttemptsLeft = 1;
  SetStep(&JobConnectStation::TryConnectViaIncomingEndPointImpl);
}

void JobConnectStation::TryWaitingForIncomingEndPoint() {
  m_uiAttemptsLeft = 10;
  SetStep(&JobConnectStation::TryConnectViaIncomingEndPointImpl);
}

void JobConnectStation::TryConnectViaIncomingEndPointImpl() {
  ReplicationLayer* layer = ReplicationLayer::GetInstance();
  if (layer->connectionManager.IsDisconnectingFromSession()) {
    return SetStep(&JobConnectStation::ConnectionFailed);
  }
  --m_uiAttemptsLeft;
  SetStep(&JobConnectStation::ProcessIncomingConnectionResult);
  const DOHandle target = GetAssociatedStationHandle();
  m_pEndPoint = EndPointHolder(layer->stream.FindEndPointByCID(target.GetValue()));
  if (m_pEndPoint &&
      m_pEndPoint->_Connect(StationConnectionManager::CreateConnectionData(target).Get(), nullptr,
                            ResumeCallback(), RootTransport::GetDefaultConnectionTimeout())) {
    SetToSuspended();
  }
}

void JobConnectStation::ProcessIncomingConnectionResult() {
  if (m_pEndPoint.IsConnected()) return SetStep(&JobConnectStation::CompleteConnection);
  m_pEndPoint.Reset();
  if (m_uiAttemptsLeft == 0) return SetStep(&JobConnectStation::SelectConnectionTechnique);
  SetStep(&JobConnectStation::TryConnectViaIncomingEndPointImpl);
  SetToWaiting(kPollDelayMs);
}

void JobConnectStation::TryConnectViaURLs() {
  const bool recorded =
      StationManager::GetInstance()->RetrieveStationURLs(GetAssociatedStationHandle(), &m_lstURLs);
  SetStep(recorded ? &JobConnectStation::DirectConnectViaURLs : &JobConnectStation::RetrieveURLs);
}

void JobConnectStation::RetrieveURLs() {
  const Session* session = Session::GetInstance();
  if (!session) return SetStep(&JobConnectStation::SelectConnectionTechnique);
  m_oRMCContext.RouteToAuthority();
  const bool asked =
      session->CallRetrieveURLs(&m_oRMCContext, GetAssociatedStationHandle(), &m_lstURLs);
  SetStep(asked ? &JobConnectStation::WaitForURLs : &JobConnectStation::ConnectionFailed);
}

void JobConnectStation::WaitForURLs() {
  constexpr int32_t kAnswerPollMs = 50;
  if (m_oRMCContext.CallIsInProgress()) return SetToWaiting(kAnswerPollMs);
  SetStep(&JobConnectStation::DirectConnectViaURLs);
}

void JobConnectStation::DirectConnectViaURLs() {
  for (StationURL& url : m_lstURLs) StationConnectionManager::CompleteURL(&url);
  const auto data = StationConnectionManager::CreateConnectionData(GetAssociatedStationHandle());
  StationConnectionManager::GetInstance()->ConnectImpl(
      &m_oCallContext, data.Get(), nullptr, m_lstURLs, m_pEndPoint.Receive(),
      RootTransport::GetDefaultConnectionTimeout());
  AwaitCall(&m_oCallContext, &JobConnectStation::ProcessConnectionResult);
}

void JobConnectStation::ProcessConnectionResult() {
  SetStep(m_pEndPoint ? &JobConnectStation::CompleteConnection
                      : &JobConnectStation::SelectConnectionTechnique);
}

void JobConnectStation::CompleteConnection() {
  m_bCompleting = true;
  if (Station* station = GetAssociatedStation()) {
    HandEndPointTo(station);
    if (!station->HasMainReference()) {
      station->UndeleteMainRef();
      station->ClearAtEOS();
    }
  } else if (!CreateOrphanStation()) {
    return SetStep(&JobConnectStation::ConnectionFailed);
  }
  ReportJobCompletion();
  ExecutePendingJobs();
  SetStep(&JobConnectStation::ConnectOrphanStation);
}

void JobConnectStation::HandEndPointTo(Station* station) {
  if (m_pEndPoint && !station->IsConnected()) station->SetConnection(std::move(m_pEndPoint));
  m_pEndPoint.Reset();
}

// It enters the store without datasets, as an orphan that fetches them from the station itself.
bool JobConnectStation::CreateOrphanStation() {
  const DOHandle target = GetAssociatedStationHandle();
  const RefTemplate<Station> orphan(
      DuplicatedObject::CreateDuplica(target, MasterStationRef(target, MasterVersion(1))));
  if (!orphan) return false;
  HandEndPointTo(orphan.Get());
  if (orphan->AddToStoreAsDuplica(Station::GetLocalStation(), nullptr)) {
    return GetAssociatedStation() != nullptr;
  }
  orphan->ReleaseConnection();
  orphan->DeleteDuplicaMainRef();
  return false;
}

FetchContext* JobConnectStation::GetOrphanFetch() const {
  const DOHandle target = GetAssociatedStationHandle();
  return CallRegister::GetInstanceRef().GetFetchContext(target, target);
}

void JobConnectStation::ConnectOrphanStation() {
  FetchContext* fetch = GetOrphanFetch();
  if (!fetch) return SetStep(&JobConnectStation::ProcessConnectOrphanResult);
  m_bWaitingForOrphan = true;
  m_bCompleting = false;
  AwaitCall(fetch, &JobConnectStation::ProcessConnectOrphanResult);
}

void JobConnectStation::ProcessConnectOrphanResult() {
  m_bWaitingForOrphan = false;
  if (!GetAssociatedStation()->HasMainReference()) {
    return SetStep(&JobConnectStation::ConnectionFailed);
  }
  Finish();
}

void JobConnectStation::ConnectionFailed() {
  if (!MustCancel()) AskForAnotherIntroduction();
  m_bWaitingForOrphan = false;
  if (FetchContext* fetch = GetOrphanFetch()) fetch->Cancel();
  m_oRMCContext.Abandon();
  m_pEndPoint.Reset();
  CancelPendingJobs();
  if (const Station* station = GetAssociatedStation()) {
    StationManager::GetInstance()->DisconnectStation(*station);
  }
  if (s_bDisconnectOnError && Station::GetLocalStation() > GetAssociatedStationHandle()) {
    for (Station& peer : SelectionIteratorTemplate<Station>()) {
      if (peer.IsAPeer()) peer.SignalFault(true);
    }
  }
  Finish();
}

// The session master introduces a station to all others whenever it hears of it. Without that, two
// that failed to connect once, say over the address of one that had crashed, would never meet.
void JobConnectStation::AskForAnotherIntroduction() const {
  Station* local = Station::GetLocalInstance();
  if (Session::GetRole() != Session::kSessionDuplica || !local ||
      StationManager::GetInstance()->StationIsDead(GetAssociatedStationHandle())) {
    return;
  }
  local->Update(local->GetConnectionInfo());
}

}  // namespace Dideze
