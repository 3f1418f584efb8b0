#include "middleware/session/Station.h"

#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/operations/SessionOperation.h"
#include "middleware/objects/services/PromotionReferee.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/JobListenOnWellKnown.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/replication/fault/JobProcessFault.h"
#include "middleware/session/Session.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/udp/Router.h"

namespace Dideze {
namespace {

/// Gives the other stations time to notice the loss too, before any of them bids for its objects.
/// One that has lost them all does not wait.
constexpr int32_t kFaultProcessingDelayMs = 1500;

void FlushStream() {
  StreamBundling& bundling = Stream::GetSettings(StreamType::Replication)->bundling;
  if (bundling.IsEnabled()) bundling.Flush();
}

/// The master that decides for this station which of its peers are lost; invalid when none does.
DOHandle GetDecidingMaster() {
  if (!Session::s_bMasterSignalsFaultsToAll || Session::GetRole() != Session::kSessionDuplica) {
    return {};
  }
  const Station* master = Station::Find(Session::GetSessionMaster());
  return master && master->IsConnected() ? master->GetHandle() : DOHandle();
}

bool Spreads(DOOperation* operation) {
  const auto* change = ChangeDupSetOperation::DynamicCast(operation);
  return operation->GetType() == OperationType::AddToStore || (change && change->IsAnAddition());
}

}  // namespace

void Station::Declare(DOClass& station) {
  station.Describe("Station", DOClass::kCore | DOClass::kBootstrap);
  station.DeclareDataSet<&Station::m_dsConnectionInfo>("ConnectionInfo");
  station.DeclareDataSet<&Station::m_dsIdentification>("StationIdentification")
      .AddFilter(std::make_unique<ConstFilter>());
  station.DeclareDataSet<&Station::m_dsInfo>("StationInfo");
  station.DeclareDataSet<&Station::m_dsStationState>("StationState");
  station.DeclareMethod<&Station::SignalAsFaulty>("SignalAsFaulty");
}

Station::~Station() {
  StationManager* manager = StationManager::GetInstance();
  if (!manager) return;
  JobListenOnWellKnown::Activate();
  if (IsAPeer() && IsDeparting()) manager->AddDeadStation(GetHandle());
}

void Station::SetState(_State state) {
  m_dsStationState.Set(state);
  if (state == Participating) DOCore::GetInstance()->GetJoinProcessing().Initialize();
  if (!IsADuplica()) Update(m_dsStationState);
}

bool Station::DiscoversGlobalObject(const DuplicatedObject* object) const {
  return GetState() == Participating ||
         (GetState() == Joining && (object->IsAWellKnownDO() || object->IsABootstrapDO()));
}

void Station::InitIdentification(const StationIdentification& identification, _State state) {
  m_dsIdentification = identification;
  m_dsStationState.Set(state);
}

void Station::InitLocalStationInfo() {
  ObjDupProtocol::AddLocalURLs(this);
  m_dsInfo.InitMachineUniqueID();
}

qList<StationURL> Station::GetStationURLs() const {
  qList<StationURL> urls;
  for (int slot = 0; !GetStationURL(slot).IsEmpty(); ++slot) urls.emplace_back(GetStationURL(slot));
  return urls;
}

bool Station::IsConnected() const {
  ScopedCS lock(Scheduler::SystemLock());
  return m_pEndPoint.IsConnected();
}

bool Station::IsFaulty() const {
  ScopedCS lock(Scheduler::SystemLock());
  return m_pEndPoint && m_pEndPoint->IsFaulty();
}

void Station::SetConnection(EndPointHolder endPoint) {
  endPoint->RegisterEventHandler(ObjDupProtocol::GetInstance());
  endPoint->SetConnectionID(GetHandle().GetValue());
  m_pEndPoint = std::move(endPoint);
  UpdatePatience();
}

// If two clients gave each other up while the master keeps both, their games would differ for good.
// So they wait for longer than the master does, whose verdict then comes first.
void Station::UpdatePatience() {
  constexpr uint32_t kClientsPatience = 3;
  const uint32_t usual = Stream::GetSettings(StreamType::Replication)->maxSilenceTime;
  const DOHandle master = GetDecidingMaster();
  for (Station& station : SelectionIteratorTemplate<Station>()) {
    EndPoint* endPoint = station.GetEndPoint();
    if (!endPoint || endPoint->GetMaxSilenceTime() == kInfiniteTimeout) continue;
    const bool othersDecide = master.IsValid() && station.GetHandle() != master;
    endPoint->SetMaxSilenceTime(othersDecide ? kClientsPatience * usual : usual);
  }
}

EndPointHolder Station::ReleaseConnection() {
  FlushBundle(true);
  return std::move(m_pEndPoint);
}

qResult Station::Send(Message& message, uint32_t flags) {
  ScopedCS lock(Scheduler::SystemLock());
  if (TraceLog* trace = TraceLog::GetInstance(); trace->IsEnabled(TraceLog::kReplication)) {
    trace->Output("To %x: %s", GetHandle().GetValue(), ObjDupProtocol::Describe(message).CStr());
  }
  if (!HasMainReference()) return Result::kUnknown;
  if (IsAPeer()) return SendRemoteMessage(message, flags);
  ObjDupProtocol::GetInstance()->QueueMessageFromLocalStation(message);
  return Result::kSuccess;
}

qResult Station::SendRemoteMessage(Message& message, uint32_t flags) {
  if (!IsConnected()) return Result::kUnknown;
  const BundlingPolicy* policy = BundlingPolicy::GetInstance();
  if (!policy->IsEnabled()) return ObjDupProtocol::Send(GetEndPoint(), message, flags);

  const bool reliable =
      flags & EndPoint::kReliable || policy->FlagIsSet(BundlingPolicy::kAlwaysReliable);
  MessageBundle& bundle = reliable ? mReliableBundle : mUnreliableBundle;
  if (bundle.MustFlushBefore(message, flags)) FlushBundle(true);
  if (flags & EndPoint::kFlushNow) return ObjDupProtocol::Send(GetEndPoint(), message, flags);
  bundle.Add(message, flags);
  return bundle.MustFlushNow() ? FlushBundle(true) : Result::kSuccess;
}

qResult Station::FlushBundle(bool flushStream) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!IsConnected()) return Result::kUnknown;
  qResult result = mUnreliableBundle.Send(GetEndPoint());
  if (result) result = mReliableBundle.Send(GetEndPoint());
  if (flushStream) FlushStream();
  return result;
}

void Station::FlushAllBundles() {
  for (Station& station : SelectionIteratorTemplate<Station>()) station.FlushBundle(false);
  FlushStream();
}

bool Station::SignalFault(bool immediate) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!m_pEndPoint) return false;
  // An end point that was closed down with its stream reports nothing any more.
  if (m_pEndPoint->IsFaulty()) {
    InitiateFaultProcessingForStation(GetHandle(), kFaultSignalled);
  } else {
    m_pEndPoint->SignalFaultEvent(kFaultSignalled, immediate);
  }
  return true;
}

void Station::SignalAsFaulty(uint32_t) {
  if (!IsConnected()) return;
  if (GetCaller() == Session::GetSessionMaster()) {
    m_pEndPoint->SignalFaultEvent(kFaultReported, false);
  } else if (Session::s_bMasterSignalsFaultsToAll &&
             Session::GetRole() == Session::kSessionMaster) {
    // Once both say so, two clients have lost each other for good, and the younger one has to go.
    mLostBy.insert(GetCaller());
    Station* other = Find(GetCaller());
    if (!other || !other->mLostBy.contains(GetHandle())) return;
    (GetHandle() < GetCaller() ? other : this)->SignalFault(false);
  }
}

void Station::InitiateFaultProcessingForStation(DOHandle station, uint32_t reason) {
  if (StationConnectionManager::GetInstance()->UsesRouting() &&
      station == Session::GetSessionMaster()) {
    RootTransport::GetInstance()->GetRouter()->EnableRouting(false);
  }
  if (Session::s_bMasterSignalsFaultsToAll) SpreadFault(station, reason);
  UpdatePatience();

  const auto job = MakeRef<JobProcessFault>(station);
  if (job->FaultProcessingShouldStop()) return;
  if (!RootTransport::PatienceIsOver()) job->SetToWaiting(kFaultProcessingDelayMs);
  Scheduler::GetInstance()->Queue(job);
}

// A station that loses the master keeps the others: if the master is dead, they go on together, and
// if it is not, it has them drop the station. One that loses another leaves it to the master. One
// that ends has only stopped waiting for the rest, which says nothing about them.
void Station::SpreadFault(DOHandle handle, uint32_t reason) {
  if (RootTransport::PatienceIsOver()) return;
  const Station* faulty = Find(handle);
  const DOHandle master = GetDecidingMaster();
  const bool decidesHere = Session::GetRole() == Session::kSessionMaster;
  const bool asksMaster = master.IsValid() && reason == EndPoint::kPeerLost;
  if (!faulty || !(decidesHere || asksMaster)) return;
  RMCContext context(master);
  context.SetFlag(RMCContext::OneWay);
  if (decidesHere) context.SetFlag(RMCContext::ToAllStations);
  faulty->Call<&Station::SignalAsFaulty>(&context, reason);
}

void Station::CancelCallsAndElections() {
  CallRegister::GetInstanceRef().QueueCancelCallToStation(GetHandle());
  PromotionReferee::ProcessLeavingStation(GetHandle());
}

bool Station::TestAndSetFaultFlag() {
  CancelCallsAndElections();
  return mFaultFlag.exchange(true);
}

void Station::ReleaseSystemReferences() {
  CancelCallsAndElections();
  RemoveAllDuplicasOnLeavingStation(GetHandle());
  StationManager* manager = StationManager::GetInstance();
  if (manager->GetInitialConnectionPoint() == GetHandle()) manager->ClearInitialEndPoint();
}

bool Station::ValidOperation(DOOperation* operation) {
  if (IsDeparting() && Spreads(operation)) return Refuse(SystemError::kInvalidOperation);
  return DuplicatedObject::ValidOperation(operation);
}

// A duplica stops being an orphan as it leaves the store, so the end of the removal is too late.
void Station::OperationBegin(DOOperation* operation) {
  if (operation->GetType() != OperationType::RemoveFromStore || !IsAnOrphan()) return;
  // One whose link broke before it could introduce itself is still there if the master says so.
  const bool mayReturn = GetState() == Unset && GetDecidingMaster().IsValid();
  if (!mayReturn && !IsDeparting()) SetState(Leaving);
}

void Station::OperationEnd(DOOperation* operation) {
  switch (operation->GetType()) {
    case OperationType::AddToStore:
      return UpdatePatience();
    case OperationType::FaultRecovery:
      if (!IsADuplicationMaster()) return;
      SetState(Faulty);
      DeleteMainRef();
      return;
    case OperationType::RemoveFromStore:
      return OnRemovedFromStore();
    case OperationType::ChangeMasterStation:
      if (IsLocal() && IsADuplicationMaster()) InitLocalStationInfo();
      return;
  }
}

void Station::OnRemovedFromStore() {
  std::optional<LeaveSessionOperation> leave;
  if (IsADuplicationMaster()) leave.emplace(this).Begin();
  if (IsAPeer()) StationManager::GetInstance()->DisconnectStation(*this);
  if (leave) leave->End();
}

void Station::Trace(uint32_t flags) const {
  DuplicatedObject::Trace(flags);
  if (TraceLog* trace = TraceLog::GetInstance(); trace->IsEnabled(flags)) {
    const TraceLog::ScopedIndent indent;
    trace->Output("State %d, %s, at %s", GetState(), IsConnected() ? "connected" : "not connected",
                  GetStationURL(0).CStr());
  }
}

}  // namespace Dideze
