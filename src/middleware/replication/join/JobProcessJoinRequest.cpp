#include "middleware/replication/join/JobProcessJoinRequest.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/services/IDGenerator.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/Session.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

constexpr int32_t kPollDelayMs = 50;

template <class... Fields>
std::unique_ptr<Message> CreateJoinResponse(JoinResponse kind, const Fields&... fields) {
  return ObjDupProtocol::CreateMessage(MessageType::JOIN_RESPONSE, kind, fields...);
}

bool OlderStationsHaveURLs(DOHandle joiner) {
  for (Station& station : SelectionIteratorTemplate<Station>()) {
    if (station.GetHandle() < joiner && !station.GetConnectionInfo().m_bURLInitialized)
      return false;
  }
  return true;
}

}  // namespace

JobProcessJoinRequest::JobProcessJoinRequest(EndPoint* endPoint, std::optional<Applicant> applicant)
    : StepSequenceJob("JobProcessJoinRequest"),
      m_pEndPoint(endPoint),
      mApplicant(std::move(applicant)),
      m_oJoinProcessingUse(&DOCore::GetInstance()->GetJoinProcessing()) {
  SetStep(&JobProcessJoinRequest::CheckStationState);
}

void JobProcessJoinRequest::CheckExceptions() {
  const bool takesJoins =
      m_oJoinProcessingUse.IsGranted() && DOCore::GetInstance()->GetJoinProcessing().IsReady();
  if (m_pEndPoint->PeerIsDisconnected() || m_pEndPoint->IsFaulty()) {
    SetStep(&JobProcessJoinRequest::JoinFailed);
  } else if (!(takesJoins || m_bWaitingForParticipation)) {
    SetStep(&JobProcessJoinRequest::JoinDenied);
  }
}

void JobProcessJoinRequest::CheckStationState() {
  if (!Session::JoinIsAllowed()) return SetStep(&JobProcessJoinRequest::TransitiveJoinAttempt);
  const Station* local = Station::GetLocalInstance();
  const bool participates =
      local && local->HasMainReference() && local->GetState() == Station::Participating;
  SetStep(participates ? &JobProcessJoinRequest::AuthenticateRequest
                       : &JobProcessJoinRequest::JoinDenied);
}

void JobProcessJoinRequest::AuthenticateRequest() {
  SetStep(&JobProcessJoinRequest::JoinDenied);
  if (!mApplicant || !ObjDupProtocol::GetInstance()->Authenticate(mApplicant->authentication)) {
    return;
  }
  if (mApplicant->authentication.TransmitParseTree() && !DynamicRunTimeInterface::GetInstance()) {
    _QLOG(EventLog::Warning,
          "The joining process requests parse tree transmission, but the DynRunTime extension "
          "isn't registered");
    return;
  }
  SetStep(&JobProcessJoinRequest::CreateStation);
}

void JobProcessJoinRequest::CreateStation() {
  const RefTemplate<IDGenerator> generator(Station::GetIDGenerator());
  uint32_t id = 0;
  if (!generator || !generator->GenerateID(&id, 0)) return SetToWaiting(kPollDelayMs);
  m_refStation = Station::Create(DOID{id});
  if (!m_refStation) return SetStep(&JobProcessJoinRequest::JoinFailed);
  m_refStation->InitIdentification(mApplicant->identification, Station::Joining);
  AddJoinerURL();
  m_pJoinOperation.emplace(m_refStation.Get());
  SetStep(&JobProcessJoinRequest::ApproveJoinOperation);
}

void JobProcessJoinRequest::AddJoinerURL() {
  StationURL url = m_pEndPoint->GetURL();
  if (StationConnectionManager::GetTopology() == StationConnectionManager::kRouted) {
    StationConnectionManager::GetInstance()->ConstructAndAssociateRoutingURL(
        static_cast<uint16_t>(m_refStation->GetStationID()), m_pEndPoint->GetURL(), &url);
  } else if (!Network::GetTransportAdapter()->IsExportableURL(url)) {
    return;
  }
  m_refStation->GetConnectionInfo().AddURL(url);
}

void JobProcessJoinRequest::ApproveJoinOperation() {
  Session::CallApproveJoinSessionCallback(&*m_pJoinOperation);
  switch (m_pJoinOperation->GetApproval()) {
    case JoinSessionOperation::kApproved:
      return SetStep(&JobProcessJoinRequest::InitiateConnection);
    case JoinSessionOperation::kDenied:
      return SetStep(&JobProcessJoinRequest::JoinDenied);
    default:
      return SetToWaiting(m_pJoinOperation->GetPostponeDelay());
  }
}

void JobProcessJoinRequest::InitiateConnection() {
  const auto data = StationConnectionManager::CreateConnectionData(m_refStation.GetHandle());
  const auto resume = [job = Ref(this)](EndPoint*, qResult) {
    if (job->GetState() == Suspended) job->Resume();
  };
  if (!m_pEndPoint->_Connect(data.Get(), nullptr, resume,
                             RootTransport::GetDefaultConnectionTimeout())) {
    return SetStep(&JobProcessJoinRequest::JoinFailed);
  }
  SetStep(&JobProcessJoinRequest::CompleteConnection);
  SetToSuspended();
}

void JobProcessJoinRequest::CompleteConnection() {
  if (!m_pEndPoint.IsConnected()) return SetStep(&JobProcessJoinRequest::JoinFailed);
  m_pJoinOperation->Begin();
  SetStep(&JobProcessJoinRequest::WaitValidURLs);
}

void JobProcessJoinRequest::WaitValidURLs() {
  if (Session::s_bWaitInitializedURLsToJoin && !OlderStationsHaveURLs(m_refStation.GetHandle())) {
    return SetToWaiting(kPollDelayMs);
  }
  SetStep(&JobProcessJoinRequest::SendWelcomeMessage);
}

void JobProcessJoinRequest::SendWelcomeMessage() {
  const auto welcome = CreateJoinResponse(JoinResponse::kAccepted, m_refStation.GetHandle(),
                                          Station::GetLocalStation());
  StationManager::AddBootstrapStationURLs(*welcome);
  DynamicRunTimeInterface* runTime = DynamicRunTimeInterface::GetInstance();
  if (runTime && mApplicant->authentication.TransmitParseTree()) runTime->AddParseTree(*welcome);
  const qResult sent = ObjDupProtocol::Send(m_pEndPoint.Get(), *welcome, EndPoint::kReliable);
  SetStep(sent ? &JobProcessJoinRequest::PublishStation : &JobProcessJoinRequest::JoinFailed);
}

// Until now, nothing that came over the end point has counted as a station's.
void JobProcessJoinRequest::PublishStation() {
  m_refStation->SetConnection(EndPointHolder(m_pEndPoint.Get()));
  m_refStation->AcquireOwnReference();
  const bool migrates =
      m_refStation->Publish() && m_refStation->AttemptEmigration(m_refStation.GetHandle());
  SetStep(migrates ? &JobProcessJoinRequest::DuplicateOnSessionMaster
                   : &JobProcessJoinRequest::JoinFailed);
}

void JobProcessJoinRequest::DuplicateOnSessionMaster() {
  if (Session::GetRole() != Session::kSessionMaster) {
    if (!m_refStation->IsADuplica()) return SetToWaiting(kPollDelayMs);
    m_refStation->AddDuplicaLocation(Station::GetLocalStation(), Session::GetSessionMaster(), false,
                                     {});
  }
  m_bWaitingForParticipation = true;
  SetStep(&JobProcessJoinRequest::WaitForParticipating);
}

void JobProcessJoinRequest::WaitForParticipating() {
  if (m_refStation->GetState() == Station::Joining && m_refStation->HasMainReference()) {
    SetToWaiting(kPollDelayMs);
  } else if (m_refStation->GetState() == Station::Participating) {
    Session::AddStation(m_refStation.GetHandle());
    m_pJoinOperation->End();
    SetToComplete();
  } else {
    SetStep(&JobProcessJoinRequest::JoinFailed);
  }
}

// The first URL is often a private one, so a joiner that may be elsewhere gets them all.
void JobProcessJoinRequest::TransitiveJoinAttempt() {
  const Station* master = Station::Find(Session::GetSessionMaster());
  const auto response = CreateJoinResponse(JoinResponse::kRedirected);
  if (!master ||
      !response->AppendString(master->GetStationURL(0), ObjDupProtocol::kRedirectURLSize)) {
    return SetStep(&JobProcessJoinRequest::JoinDenied);
  }
  AddValues(*response, master->GetStationURLs());
  ObjDupProtocol::Send(m_pEndPoint.Get(), *response, EndPoint::kReliable);
  SetToComplete();
}

void JobProcessJoinRequest::JoinDenied() {
  const qResult reason = m_pJoinOperation ? m_pJoinOperation->GetResult() : Session::kJoinDenied;
  ObjDupProtocol::Send(m_pEndPoint.Get(), *CreateJoinResponse(JoinResponse::kDenied, reason),
                       EndPoint::kReliable);
  JoinFailed();
}

// A station that has become its own master is removed when it leaves or its connection is lost.
void JobProcessJoinRequest::JoinFailed() {
  if (m_refStation && m_refStation->HasMainReference() && !m_refStation->IsADuplica()) {
    m_refStation->DeleteMainRef();
  }
  SetToComplete();
}

}  // namespace Dideze
