#include "middleware/replication/join/JobJoinSession.h"

#include "middleware/core/CallContextRegister.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/services/IDGenerator.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/ProcessAuthentication.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/Station.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/nat/NATTraversalEngine.h"

namespace Dideze {
namespace {

constexpr int32_t kPollDelayMs = 50;
constexpr uint32_t kProbeTimeoutMs = 5000;
/// Bounds the waits for answers, which come to some ten seconds in all.
constexpr uint32_t kMaxExecutions = 200;

bool HasEveryIDGenerator() {
  const DOClassesTable* classes = DOClassesTable::GetDOClassesTable();
  for (uint32_t id = 0; id <= classes->GetLastClassID(); ++id) {
    const DOClass* description = classes->FindDOClass(id);
    if (description && !RefTemplate<IDGenerator>(description->GetIDGenerator())) return false;
  }
  return true;
}

bool IsStation(DOHandle handle) { return handle.IsA(Station::s_uiClassID); }

}  // namespace

JobJoinSession::JobJoinSession(const qList<StationURL>& urls, uint32_t callContextID)
    : StepSequenceJob("JobJoinSession"), m_uiCallContextID(callContextID) {
  SetContactURLs(urls);
  ObjDupProtocol::GetInstance()->SetJoinJob(this);
  StationConnectionManager::GetInstance()->SetIsDisconnectingFromSession(false);
  SetStep(&JobJoinSession::InitiateConnection);
}

void JobJoinSession::SetContactURLs(qList<StationURL> urls) {
  m_lstContactURLs = std::move(urls);
  for (StationURL& url : m_lstContactURLs) StationConnectionManager::CompleteURL(&url);
}

bool JobJoinSession::IsAwaited(Awaited kind, const Message& answer) const {
  return mAwaited == kind && answer.GetSourceEndPoint() == m_pEndPoint.Get();
}

void JobJoinSession::Answered(Step next) {
  mAwaited = Awaited::kNothing;
  SetStep(next);
}

void JobJoinSession::ProcessGetParticipantsResponse(Message& response) {
  bool allowed = false;
  if (!IsAwaited(Awaited::kParticipants, response) || !ExtractValues(response, allowed)) return;
  if (!allowed) return Answered(&JobJoinSession::JoinFailed);
  m_oProbeList.clear();
  if (ParticipationManager::ExtractStationProbeList(response, &m_oProbeList)) {
    Answered(&JobJoinSession::TestConnection);
  }
}

void JobJoinSession::ProcessJoinResponse(Message& response) {
  JoinResponse kind{};
  if (!IsAwaited(Awaited::kVerdict, response) || !ExtractValues(response, kind)) return;
  if (kind == JoinResponse::kAccepted) return ProcessPositiveJoinResponse(response);
  if (kind == JoinResponse::kRedirected) return ProcessRedirection(response);
  if (qResult reason; ExtractValues(response, reason)) {
    Answered(kind == JoinResponse::kDenied ? &JobJoinSession::JoinDenied
                                           : &JobJoinSession::JoinFailed);
  }
}

void JobJoinSession::ProcessPositiveJoinResponse(Message& welcome) {
  ReplicationLayer* layer = ReplicationLayer::GetInstance();
  DOHandle local, contact;
  if (!ExtractValues(welcome, local, contact)) return;
  if (!IsStation(local) || !IsStation(contact) || local == contact) return;
  if (!layer->stationManager.ExtractBootstrapStationURLs(welcome)) return;
  DynamicRunTimeInterface* runTime = DynamicRunTimeInterface::GetInstance();
  if (runTime && layer->protocol.GetLocalAuthentication().TransmitParseTree()) {
    runTime->ExtractParseTree(welcome);
  }

  Station::SetLocalStation(local);
  m_pEndPoint->SetConnectionID(contact.GetValue());
  layer->stationManager.SetInitialConnectionPoint(contact, m_pEndPoint.Get());
  if (StationConnectionManager::GetTopology() == StationConnectionManager::kRouted) {
    layer->connectionManager.SetRouterAddress(m_pEndPoint->GetURL().GetInetAddress());
    m_pEndPoint->DisableKeepAlive();
  }
  Answered(&JobJoinSession::WaitForJoinTermination);
}

void JobJoinSession::ProcessRedirection(Message& response) {
  String url;
  if (!response.ExtractString(&url, ObjDupProtocol::kRedirectURLSize)) return;
  qList<StationURL> urls;
  if (!ExtractValues(response, urls) || urls.empty()) urls = {StationURL(url)};
  SetContactURLs(std::move(urls));
  m_bNewContactPoint = true;
  Answered(&JobJoinSession::InitiateDisconnect);
}

void JobJoinSession::InitiateConnection() {
  StationConnectionManager::GetInstance()->ConnectImpl(
      &m_oCallContext, StationConnectionManager::CreateConnectionData({}).Get(), nullptr,
      m_lstContactURLs, m_pEndPoint.Receive(), RootTransport::GetDefaultConnectionTimeout());
  AwaitCall(&m_oCallContext, &JobJoinSession::ProcessConnectionResult);
}

void JobJoinSession::ProcessConnectionResult() {
  if (!m_pEndPoint) return SetStep(&JobJoinSession::JoinFailed);
  SetStep(ConnectivityManager::GetInstance()->HasConnectivityTester()
              ? &JobJoinSession::SendGetParticipantsRequest
              : &JobJoinSession::SendJoinRequest);
}

void JobJoinSession::SendGetParticipantsRequest() {
  const Network* network = Network::GetInstance();
  qList<StationURL> urls = network->GetLocalURLs();
  if (const uint32_t id = network->GetNATTraversalEngine()->GetLocalCID()) {
    for (StationURL& url : urls) url.SetBackEndConnectionID(id);
  }
  SendRequest(*ObjDupProtocol::CreateMessage(MessageType::GET_PARTICIPANTS_REQUEST, urls),
              Awaited::kParticipants);
}

void JobJoinSession::TestConnection() {
  if (m_oProbeList.empty()) return SetStep(&JobJoinSession::SendJoinRequest);
  if (ConnectivityManager::GetInstance()->ProbeStations(&m_oCallContext, &m_oProbeList,
                                                        kProbeTimeoutMs)) {
    SetStep(&JobJoinSession::ProcessProbeResult);
  } else {
    SetStep(&JobJoinSession::ConnectivityTestFailed);
  }
}

void JobJoinSession::ProcessProbeResult() {
  constexpr int32_t kProbePollMs = 250;
  if (m_oCallContext.CallIsInProgress()) return SetToWaiting(kProbePollMs);
  SetStep(m_oCallContext.GetState() == CallContext::CallSuccess
              ? &JobJoinSession::SendJoinRequest
              : &JobJoinSession::ConnectivityTestFailed);
}

void JobJoinSession::SendJoinRequest() {
  SendRequest(*ObjDupProtocol::GetInstance()->CreateJoinRequest(), Awaited::kVerdict);
}

void JobJoinSession::SendRequest(Message& request, Awaited answer) {
  if (!ObjDupProtocol::Send(m_pEndPoint.Get(), request, EndPoint::kReliable)) {
    return SetStep(&JobJoinSession::JoinFailed);
  }
  mAwaited = answer;
  SetStep(&JobJoinSession::WaitForResponse);
}

// The answer, when it comes, chooses the next step.
void JobJoinSession::WaitForResponse() {
  if (m_pEndPoint.IsConnected() && GetExecutionCount() <= kMaxExecutions) {
    SetToWaiting(kPollDelayMs);
  } else {
    Answered(&JobJoinSession::JoinFailed);
  }
}

void JobJoinSession::WaitForJoinTermination() {
  const ProductFacade* facade = ProductFacade::GetInstance();
  if (!m_pEndPoint.IsConnected() || facade->IsTerminating() ||
      facade->GetSessionGroup()->GetState() == SystemComponent::Faulty) {
    SetStep(&JobJoinSession::JoinFailed);
  } else if (SessionHasArrived()) {
    SetStep(&JobJoinSession::JoinSuccess);
  } else {
    SetToWaiting(kPollDelayMs);
  }
}

bool JobJoinSession::SessionHasArrived() {
  if (Session::GetRole() == Session::kNoSession) return false;
  SystemComponentGroup* extensions = ProductFacade::GetInstance()->GetSessionGroup();
  extensions->Initialize();
  StationManager* stations = StationManager::GetInstance();
  return extensions->IsReady() && WKHandle::AllInDOS() && Station::GetLocalInstance() &&
         stations->ConnectStation(stations->GetInitialConnectionPoint()) == PeerLayer::kConnected &&
         HasEveryIDGenerator();
}

void JobJoinSession::JoinSuccess() {
  Station* local = Station::GetLocalInstance();
  local->GetConnectionInfo().m_bURLInitialized = true;
  local->Update(local->GetConnectionInfo());
  local->SetState(Station::Participating);
  DOCore::GetInstance()->SetToReadyState();
  CompleteJob(DOCallContext::Success);
}

void JobJoinSession::JoinFailed() { GiveUp(Session::kJoinFailed); }
void JobJoinSession::JoinDenied() { GiveUp(Session::kJoinDenied); }
void JobJoinSession::ConnectivityTestFailed() { GiveUp(Session::kConnectivityTestFailed); }

void JobJoinSession::GiveUp(qResult outcome) {
  m_qrResult = outcome;
  StationConnectionManager::GetInstance()->SetIsDisconnectingFromSession(true);
  SetStep(&JobJoinSession::InitiateDisconnect);
}

void JobJoinSession::InitiateDisconnect() {
  if (m_pEndPoint &&
      StationConnectionManager::GetInstance()->Disconnect(&m_oCallContext, m_pEndPoint.Get())) {
    m_pEndPoint.Detach();
  } else {
    m_oCallContext.Abandon();
    m_pEndPoint.Reset();
  }
  AwaitCall(&m_oCallContext, &JobJoinSession::CompleteDisconnect);
}

void JobJoinSession::CompleteDisconnect() {
  if (std::exchange(m_bNewContactPoint, false)) return SetStep(&JobJoinSession::InitiateConnection);
  ObjDupProtocol::GetInstance()->StopToListen();
  CompleteJob(m_qrResult);
}

void JobJoinSession::CompleteJob(qResult outcome) {
  ObjDupProtocol::GetInstance()->SetJoinJob(nullptr);
  m_pEndPoint.Reset();
  SetToComplete();
  if (CallContext* caller = CallContextRegister::GetInstance()->GetCallContext(m_uiCallContextID)) {
    outcome ? caller->SignalSuccess(outcome) : caller->SignalFailure(outcome);
  }
}

}  // namespace Dideze
