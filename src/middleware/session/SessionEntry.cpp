// Creating and joining a session.

#include "middleware/base/Platform.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/services/PromotionReferee.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/replication/join/JobJoinSession.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/Station.h"

namespace Dideze {
namespace {

constexpr uint32_t kFirstStationID = 1;
constexpr uint32_t kBlockingJoinLimitMs = 120'000;

bool NameOneStation(const qList<StationURL>& urls) {
  uint32_t common = 0;
  for (const StationURL& url : urls) {
    const uint32_t id = url.GetBackEndConnectionID();
    if (id == 0) continue;
    if (common != 0 && id != common) return false;
    common = id;
  }
  return true;
}

bool ReportJoinFailure(qResult outcome) {
  if (outcome == Session::kJoinDenied) {
    _QLOG(EventLog::Warning, "Join request was denied");
    return Refuse(DOError::kJoinDenied);
  }
  if (outcome == Session::kConnectivityTestFailed) {
    _QLOG(EventLog::Warning, "Connectivity Test Failed");
    return Refuse(DOError::kJoinDenied);
  }
  _QLOG(EventLog::Warning, "Join request has failed");
  return Refuse(DOError::kJoinFailed);
}

/// Null unless a facade is running.
ObjDupProtocol* GetRunningProtocol() {
  const ProductFacade* facade = ProductFacade::GetInstance();
  return facade && !facade->IsTerminating() ? ObjDupProtocol::GetInstance() : nullptr;
}

bool PrepareToJoin() {
  ObjDupProtocol* protocol = GetRunningProtocol();
  if (!protocol) return Refuse(SystemError::kFacadeNotInitialized);
  if (WKHandle::AtLeastOneCreated()) return Refuse(DOError::kInvalidWellKnownCreation);
  if (protocol->IsJoining() || Station::GetLocalStation().IsValid()) {
    return Refuse(SystemError::kInvalidOperation);
  }
  if (protocol->ListenOnAnyPort()) return true;
  _QLOG(EventLog::Error, "JoinSession - The ObjDupProtocol cannot be started");
  return false;
}

}  // namespace

void Session::RegisterWellKnownDOsFactory(WellKnownFactory factory) {
  ScopedCS lock(Scheduler::SystemLock());
  if (std::ranges::count(s_lstCreateWellKnown, factory) == 0) {
    s_lstCreateWellKnown.push_back(factory);
  }
}

void Session::UnregisterWellKnownDOsFactory(WellKnownFactory factory) {
  ScopedCS lock(Scheduler::SystemLock());
  std::erase(s_lstCreateWellKnown, factory);
}

bool Session::CreateSession(const char* name, bool listen) {
  ScopedCS lock(Scheduler::SystemLock());
  ObjDupProtocol* protocol = GetRunningProtocol();
  if (!protocol) return Refuse(SystemError::kFacadeNotInitialized);
  if (protocol->IsJoining() || Station::GetLocalStation().IsValid()) {
    return Refuse(SystemError::kInvalidOperation);
  }
  if (listen &&
      !(s_bUseDynamicPort ? protocol->ListenOnAnyPort() : protocol->ListenOnWellKnown())) {
    return false;
  }

  Station::SetLocalStation(Station::ConvertIDToDOHandle(kFirstStationID));
  if (!CreateObjects(name) || !CompleteCreation()) {
    CreateSessionCleanUp();
    return false;
  }
  DOClassesTable::GetDOClassesTable()->CreateObjectIDGenerators();
  Station* local = Station::GetLocalInstance();
  local->SetState(Station::Participating);
  local->GetConnectionInfo().m_bURLInitialized = true;
  DOCore::GetInstance()->SetToReadyState();

  GetInstance()->InitSessionDescription(listen);
  SessionDiscoveryTable::GetInstance()->Create();
  GetInstance()->UpdateSessionDiscoverySessionDescription();
  ProductFacade::GetInstance()->GetSessionGroup()->Initialize();
  return true;
}

bool Session::CreateObjects(const char* name) {
  Session* session = CreateWellKnown(g_hdoSession);
  if (!session) return false;
  session->m_dsSessionInfo.SetName(name);
  session->m_dsSessionInfo.m_uiSessionID = Platform::GetRandomNumber(UINT32_MAX);
  if (!session->Publish()) return false;

  PromotionReferee* referee = PromotionReferee::CreateWellKnown(g_hdoPromotionReferee);
  if (!referee || !referee->Publish()) return false;
  for (const WellKnownFactory factory : std::vector(s_lstCreateWellKnown)) factory();
  return WKHandle::AllInDOS() || Refuse(DOError::kWellKnownNotInitialized);
}

bool Session::CompleteCreation() {
  if (MulticastInterface* multicast = MulticastInterface::GetInstance())
    multicast->SessionCreated();
  Station* station = Station::Create();
  if (!station) return false;
  station->InitIdentification(ReplicationLayer::GetInstance()->localIdentification,
                              Station::Creating);
  station->InitLocalStationInfo();
  if (!station->Publish()) return false;
  station->AcquireOwnReference();
  AddStation(station->GetHandle());

  // These were made before their master's station existed.
  for (RootDO& object : SelectionIteratorTemplate<RootDO>()) {
    if (object.GetMasterStation() == station->GetHandle()) object.AcquireReferenceToMaster();
  }
  return true;
}

// What has been published is left to the teardown.
void Session::CreateSessionCleanUp() {
  if (Session* session = GetInstance()) session->SetSystemState(SessionState::kTerminating);
  ObjDupProtocol::GetInstance()->StopToListen();
}

bool Session::JoinSessionImpl(CallContext* context, const qList<StationURL>& urls) {
  if (urls.empty()) return Refuse(DOError::kJoinFailed);
  if (!context) return JoinAndWait(urls);

  ScopedCS lock(Scheduler::SystemLock());
  if (!NameOneStation(urls)) return Refuse(SystemError::kInvalidParameter);
  if (!context->InitiateCall()) return false;
  if (!PrepareToJoin()) {
    context->SignalFailure(Result::kUnknown);
    return false;
  }
  Scheduler::GetInstance()->Queue(MakeRef<JobJoinSession>(urls, context->GetID()));
  return true;
}

bool Session::JoinAndWait(const qList<StationURL>& urls) {
  CallContext context;
  if (!JoinSessionImpl(&context, urls) || !context.Wait(kBlockingJoinLimitMs)) return false;
  return context.GetState() == CallContext::CallSuccess || ReportJoinFailure(context.GetOutcome());
}

}  // namespace Dideze
