#include "middleware/transport/JobConnectEndPoint.h"

#include "middleware/core/CallContextRegister.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/nat/NATTraversalEngine.h"
#include "middleware/transport/udp/Router.h"

namespace Dideze {
namespace {

constexpr int32_t kResolutionPollMs = 100;

NATTraversalEngine* NATEngine() { return Network::GetInstance()->GetNATTraversalEngine(); }

}  // namespace

JobConnectEndPoint::JobConnectEndPoint(ConnectionManager* manager, uint32_t callID,
                                       Buffer* connectData, Buffer* responseData,
                                       const qList<StationURL>& urls, EndPoint** out, Time deadline)
    : StepSequenceJob("JobConnectEndPoint"),
      m_oComponentUse(manager->GetComponent()),
      m_pConnectionManager(manager),
      m_uiCallID(callID),
      m_pConnectData(connectData),
      m_pResponseData(responseData),
      m_ppEndPoint(out),
      m_lstURLs(urls),
      m_tiDeadline(deadline) {
  if (manager->UsesDirectConnect())
    m_lstTechniques.push_back(&JobConnectEndPoint::TryDirectConnect);
  if (manager->UsesRouting()) m_lstTechniques.push_back(&JobConnectEndPoint::TryConnectViaRouting);
  SetStep(&JobConnectEndPoint::SortURLs);
}

bool JobConnectEndPoint::IsAbandoned() const {
  return !CallContextRegister::GetInstance()->GetCallContext(m_uiCallID);
}

void JobConnectEndPoint::CheckExceptions() {
  if (IsAbandoned()) SetStep(&JobConnectEndPoint::ConnectionCancelled);
}

// A peer that does not answer would keep the job for the rest of its time.
void JobConnectEndPoint::TestSuspendedJobState() {
  if (IsAbandoned()) SetToReady();
}

void JobConnectEndPoint::SortURLs() {
  Network::GetInstance()->SortAndFilterTargetURLs(&m_lstURLs);
  if (const size_t attempts = m_lstURLs.size() * m_lstTechniques.size()) {
    m_uiAttemptTimeout = Time::ConvertDeadlineToTimeout(m_tiDeadline) / attempts;
  }
  SetStep(&JobConnectEndPoint::SelectConnectionTechnique);
}

void JobConnectEndPoint::SelectConnectionTechnique() {
  if (m_lstTechniques.empty()) return SetStep(&JobConnectEndPoint::ConnectionFailed);
  SetStep(m_lstTechniques.front());
  m_lstTechniques.pop_front();
}

void JobConnectEndPoint::StartTechnique(bool routing) {
  m_bRouting = routing;
  m_itCurrentURL = m_lstURLs.begin();
  SetStep(&JobConnectEndPoint::TestCurrentURL);
}

void JobConnectEndPoint::TryNextURL() {
  ++m_itCurrentURL;
  SetStep(&JobConnectEndPoint::TestCurrentURL);
}

void JobConnectEndPoint::TestCurrentURL() {
  if (m_itCurrentURL == m_lstURLs.end()) {
    SetStep(&JobConnectEndPoint::SelectConnectionTechnique);
  } else if (NeedsNATTraversal()) {
    SetStep(&JobConnectEndPoint::PrepareNATTraversal);
  } else {
    SetStep(&JobConnectEndPoint::ResolveCurrentURL);
  }
}

bool JobConnectEndPoint::NeedsNATTraversal() const {
  constexpr uint32_t kTranslated = StationURL::kBehindNAT | StationURL::kPublic;
  const StationURL& url = *m_itCurrentURL;
  Router* router = RootTransport::GetInstance()->GetRouter();
  if (router->GetRoutingTable().Find(url.GetInetAddress())) return false;
  if (s_bForceNATTraversal && url.GetBackEndConnectionID() != 0) return true;
  return (url.GetType() & kTranslated) == kTranslated;
}

void JobConnectEndPoint::PrepareNATTraversal() {
  NATEngine()->PrepareNATTraversal(*m_itCurrentURL);
  SetStep(&JobConnectEndPoint::ResolveCurrentURL);
}

void JobConnectEndPoint::ResolveCurrentURL() {
  m_oResolutionContext.SetDeadline(Time::ConvertTimeoutToDeadline(m_uiAttemptTimeout));
  ApplyUpdatedURL();
  Network::GetTransportAdapter()->ResolveAddress(&m_oResolutionContext, &*m_itCurrentURL);
  SetStep(&JobConnectEndPoint::WaitForURLResolution);
}

void JobConnectEndPoint::WaitForURLResolution() {
  if (m_oResolutionContext.CallIsInProgress()) return SetToWaiting(kResolutionPollMs);
  if (m_oResolutionContext.GetState() == CallContext::CallSuccess) {
    SetStep(&JobConnectEndPoint::TryCurrentURL);
  } else {
    TryNextURL();
  }
  m_oResolutionContext.Reset();
}

void JobConnectEndPoint::TryCurrentURL() {
  m_pEndPoint = m_pConnectionManager->OpenEndPoint(*m_itCurrentURL);
  if (!m_pEndPoint) return TryNextURL();
  if (m_bRouting) m_pConnectionManager->ConfigureEndPointForRouting(m_pEndPoint);

  if (!m_pEndPoint->_Connect(m_pConnectData.Get(), m_pResponseData.Get(), ResumeCallback(),
                             m_uiAttemptTimeout)) {
    CloseEndPoint();
    return TryNextURL();
  }
  SetToSuspended();
  SetStep(&JobConnectEndPoint::ProcessConnectionResult);
}

EndPoint::Callback JobConnectEndPoint::ResumeCallback() {
  return [job = Ref(this)](EndPoint*, qResult result) {
    if (job->GetState() != Suspended) return;
    job->m_qrResult = result;
    job->Resume();
  };
}

void JobConnectEndPoint::ProcessConnectionResult() {
  if (m_qrResult) return SetStep(&JobConnectEndPoint::ConnectionSucceeded);
  if (m_pEndPoint->IsConnected() &&
      m_pEndPoint->_Disconnect(ResumeCallback(), m_uiAttemptTimeout)) {
    SetToSuspended();
  }
  SetStep(&JobConnectEndPoint::ProcessConnectionFailure);
}

void JobConnectEndPoint::ProcessConnectionFailure() {
  CloseEndPoint();
  SetStep(&JobConnectEndPoint::CheckForUpdatedURL);
}

void JobConnectEndPoint::CheckForUpdatedURL() {
  if (!ApplyUpdatedURL()) return TryNextURL();
  SetStep(&JobConnectEndPoint::TestCurrentURL);
}

bool JobConnectEndPoint::ApplyUpdatedURL() {
  StationURL updated;
  if (!NATEngine()->GetUpdatedURL(*m_itCurrentURL, &updated) ||
      updated.GetPortNumber() == m_itCurrentURL->GetPortNumber()) {
    return false;
  }
  m_itCurrentURL->SetPortNumber(updated.GetPortNumber());
  return true;
}

void JobConnectEndPoint::ConnectionSucceeded() {
  if (const uint32_t id = m_itCurrentURL->GetConnectionID()) m_pEndPoint->SetConnectionID(id);
  *m_ppEndPoint = std::exchange(m_pEndPoint, nullptr);
  Finish(CallContext::CallSuccess, Result::kSuccess);
}

void JobConnectEndPoint::ConnectionFailed() {
  Finish(CallContext::CallFailure, Result::kConnectionFailure);
}

void JobConnectEndPoint::ConnectionCancelled() {
  // The caller's context is gone, so there is nobody to tell.
  CloseEndPoint();
  SetToComplete();
}

void JobConnectEndPoint::CloseEndPoint() {
  if (EndPoint* endPoint = std::exchange(m_pEndPoint, nullptr)) endPoint->Close();
}

void JobConnectEndPoint::Finish(CallContext::_State state, qResult result) {
  CallContextRegister::GetInstance()->GetCallContext(m_uiCallID)->SetStateImpl(state, result, true);
  SetToComplete();
}

}  // namespace Dideze
