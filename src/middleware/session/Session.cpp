#include "middleware/session/Session.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/operations/SessionOperation.h"
#include "middleware/objects/services/PromotionReferee.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/rmc/ProductInfo.h"
#include "middleware/session/ProcessAuthentication.h"
#include "middleware/session/Station.h"
#include "middleware/session/discovery/SessionDiscoveryTable.h"

namespace Dideze {
namespace {

void SessionDescriptionUpdateCallback() {
  if (Session::GetRole() == Session::kSessionMaster) {
    Session::GetInstance()->UpdateSessionDiscoverySessionDescription();
  }
}

}  // namespace

void Session::Declare(DOClass& session) {
  session.Describe("Session", DOClass::kCore | DOClass::kGlobal | DOClass::kBootstrap);
  session.DeclareDataSet<&Session::m_dsSessionDiscoveryDescription>("SharedSessionDescription");
  session.DeclareDataSet<&Session::m_dsSessionInfo>("SessionInfo");
  session.DeclareDataSet<&Session::m_dsSessionState>("SessionState");
  session.DeclareDataSet<&Session::m_dsUserDefinedState>("UserDefinedState");
  session.DeclareMethod<&Session::RetrieveURLs>("RetrieveURLs");
  session.DeclareMethod<&Session::SynchronizeTermination>("SynchronizeTermination");
}

Session* Session::GetInstance() {
  ScopedCS lock(Scheduler::SystemLock());
  return RefTemplate<Session>(g_hdoSession).Get();
}

Session::SessionRole Session::GetRole() {
  ScopedCS lock(Scheduler::SystemLock());
  const Session* session = GetInstance();
  if (!session) return kNoSession;
  return session->IsADuplicationMaster() ? kSessionMaster : kSessionDuplica;
}

DOHandle Session::GetSessionMaster() {
  ScopedCS lock(Scheduler::SystemLock());
  const Session* session = GetInstance();
  return session ? session->GetMasterStation() : DOHandle();
}

void Session::SetSystemState(uint8_t state) {
  m_dsSessionState.SetState(state);
  Update(m_dsSessionState);
}

bool Session::IsTerminating() {
  ScopedCS lock(Scheduler::SystemLock());
  const Session* session = GetInstance();
  return session && session->GetSystemState() == SessionState::kTerminating;
}

void Session::RegisterSessionDiscovery(SessionDiscoveryProtocol* mechanism, bool primary) {
  ScopedCS lock(Scheduler::SystemLock());
  SessionDiscoveryTable::GetInstance()->RegisterSessionDiscovery(mechanism, primary);
}

void Session::UnregisterSessionDiscovery(SessionDiscoveryProtocol* mechanism) {
  ScopedCS lock(Scheduler::SystemLock());
  SessionDiscoveryTable::GetInstance()->UnregisterSessionDiscovery(mechanism);
}

SessionDescription& Session::GetLocalSessionDescription() {
  return SessionDiscoveryTable::GetInstance()->GetLocalSessionDescription();
}

void Session::InitStaticSessionDescription(const ProductInfo* product) {
  SessionDescription& description = GetLocalSessionDescription();
  description.applicationTitle = ProcessAuthentication::GetTitle();
  description.version = product ? product->GetVersion() : 0;
  description.build = product ? product->GetBuild() : 0;
}

void Session::InitSessionDescription(bool withListeningPort) {
  InitStaticSessionDescription(ProductInfo::FindAnyInstance());
  SessionDescription& description = GetLocalSessionDescription();
  description.sessionName = m_dsSessionInfo.mName;
  description.sessionID = m_dsSessionInfo.m_uiSessionID;

  const Station* master = Station::Find(GetMasterStation());
  if (!master) return;
  StationURL url(master->GetStationURL(0));
  if (!url.IsValid()) return;
  uint16_t port = 0;
  if (withListeningPort && master->IsLocal() && ObjDupProtocol::GetInstance()->IsListening(&port)) {
    url.SetPortNumber(port);
  }
  description.stationURL = url.GetURL();
}

void Session::UpdateSessionDiscoverySessionDescription() {
  m_dsSessionInfo.m_uiSessionID = GetLocalSessionDescription().sessionID;
  m_dsSessionDiscoveryDescription.PullSharedSessionDescription();
  Update(m_dsSessionDiscoveryDescription);
}

void Session::OperationBegin(DOOperation* operation) {
  const auto* addition = AddToStoreOperation::DynamicCast(operation);
  if (addition && addition->IsAsMaster()) {
    m_dsSessionDiscoveryDescription.PullSharedSessionDescription();
  }
  const auto* change = ChangeMasterStationOperation::DynamicCast(operation);
  if (change && change->IsARoleChange() && !IsADuplicationMaster()) {
    const Station* master = Station::Find(GetMasterStation());
    if (master && master->IsDeparting()) m_dohDepartingMaster = master->GetHandle();
  }
}

void Session::OperationEnd(DOOperation* operation) {
  if (AddToStoreOperation::DynamicCast(operation)) OnAddedToStore();
  if (const auto* change = ChangeMasterStationOperation::DynamicCast(operation)) {
    OnMasterChanged(*change);
  }
}

void Session::OnAddedToStore() {
  Station::UpdatePatience();
  SessionDiscoveryTable* table = SessionDiscoveryTable::GetInstance();
  table->SetMaster(IsADuplicationMaster());
  table->EnterSession();
  InitSessionDescription(true);
  GetLocalSessionDescription().updateCallback = SessionDescriptionUpdateCallback;
}

void Session::OnMasterChanged(const ChangeMasterStationOperation& change) {
  Station::UpdatePatience();
  InitSessionDescription(true);
  if (!change.IsARoleChange()) return;
  SessionDiscoveryTable* table = SessionDiscoveryTable::GetInstance();
  table->SetMaster(IsADuplicationMaster());
  if (!IsADuplicationMaster()) return;
  table->UpdateDescription();
  mPromotionTime = Time::GetTime();
}

bool Session::JoinIsAllowed() {
  if (!DOCore::GetInstance()->GetJoinProcessing().IsReady() || GetRole() != kSessionMaster) {
    return false;
  }
  const Time promotion = GetInstance()->mPromotionTime;
  return promotion.IsZero() || Time::GetTime() >= promotion + s_tiJoinDenialDelayOnPromotion;
}

void Session::CallApproveJoinSessionCallback(JoinSessionOperation* operation) {
  operation->ClearApproval();
  if (const auto approve = s_pfApproveOperation.load()) approve(operation);
  if (operation->GetApproval() == JoinSessionOperation::kUndecided) operation->Approve();
}

void Session::AddStation(DOHandle station) {
  if (MulticastInterface* multicast = MulticastInterface::GetInstance()) {
    multicast->AddStation(station);
  }
}

bool Session::CallRetrieveURLs(RMCContext* context, DOHandle station,
                               qList<StationURL>* urls) const {
  return Call<&Session::RetrieveURLs>(context, station, urls);
}

void Session::RetrieveURLs(DOHandle handle, qList<StationURL>* urls) {
  if (const Station* station = Station::Find(handle)) *urls = station->GetStationURLs();
}

bool Session::CallSynchronizeTermination(RMCContext* context, bool* granted,
                                         DOHandle station) const {
  return Call<&Session::SynchronizeTermination>(context, granted, station);
}

bool Session::SynchronizeTermination(DOHandle station) {
  if (station != GetCaller() || !HasAuthority()) return false;
  if (Station::Find(m_dohDepartingMaster) || Station::Find(m_dohTerminatingMaster)) return false;
  const RefTemplate<PromotionReferee> referee(g_hdoPromotionReferee);
  if (!referee) return true;
  if (referee->GetMasterStation() == station && referee->ElectionIsInProgress()) return false;

  m_lstTerminatedStations.remove_if(
      [station](DOHandle granted) { return granted == station || !Station::Find(granted); });
  if (station != GetMasterStation()) {
    m_lstTerminatedStations.push_back(station);
    return true;
  }
  if (!m_lstTerminatedStations.empty()) return false;
  m_dohTerminatingMaster = station;
  return true;
}

}  // namespace Dideze
