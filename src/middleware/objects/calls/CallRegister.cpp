#include "middleware/objects/calls/CallRegister.h"

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/calls/FetchContext.h"

namespace Dideze {
namespace {

constexpr int32_t kExpiryCheckPeriodMs = 100;

}  // namespace

CallRegister::~CallRegister() {
  ScopedCS lock(Scheduler::SystemLock());
  while (!mCalls.empty()) Unregister(mCalls.begin()->second.Get());
}

CallRegister& CallRegister::GetInstanceRef() { return DOCore::GetInstance()->GetCallRegister(); }

bool CallRegister::Register(DOCallContext* context) {
  ScopedCS lock(Scheduler::SystemLock());
  Ref<DOCallContext> held = context;
  Unregister(context);
  if (mCalls.size() == UINT16_MAX) return Refuse(SystemError::kOutOfIDs);
  context->mCallID = GetNextID();
  mCalls[context->mCallID] = std::move(held);
  return true;
}

uint16_t CallRegister::GetNextID() {
  while (m_usNextID == 0 || mCalls.contains(m_usNextID)) ++m_usNextID;
  return m_usNextID++;
}

// The entry is out of the map before its reference goes, since a destructor may start other calls.
void CallRegister::Unregister(DOCallContext* context) {
  ScopedCS lock(Scheduler::SystemLock());
  const auto entry = mCalls.extract(std::exchange(context->mCallID, 0));
}

Ref<DOCallContext> CallRegister::AcquireRef(uint16_t id) const {
  ScopedCS lock(Scheduler::SystemLock());
  const auto found = mCalls.find(id);
  return found != mCalls.end() ? found->second : nullptr;
}

// Calls may end and begin during the walk, so each step searches by id.
template <class Visitor>
void CallRegister::ForEachCall(Visitor visit) const {
  ScopedCS lock(Scheduler::SystemLock());
  for (auto entry = mCalls.begin(); entry != mCalls.end();) {
    const uint16_t id = entry->first;
    if (const Ref<DOCallContext> call = entry->second; call->CallIsInProgress()) visit(*call);
    entry = mCalls.upper_bound(id);
  }
}

void CallRegister::Start() {
  m_pExpiryJob = MakeRef<MethodCallJob<PeriodicJob>>("CallRegister::CheckExpiredCalls",
                                                     [this] { CancelExpiredCalls(); });
  m_pExpiryJob->SetPeriod(kExpiryCheckPeriodMs);
  Scheduler::GetInstance()->Queue(m_pExpiryJob);
}

void CallRegister::CancelPeriodicJobs() {
  ScopedCS lock(Scheduler::SystemLock());
  if (m_pExpiryJob) Scheduler::GetInstance()->Cancel(m_pExpiryJob.Get());
  m_pExpiryJob.Reset();
}

void CallRegister::CancelExpiredCalls() {
  ForEachCall([now = Time::GetTime()](DOCallContext& call) {
    if (call.HasExpired(now))
      call.InternalCancel(CallContext::CallFailure, DOCallContext::ErrorCallTimeout);
  });
}

void CallRegister::CancelCallToStation(DOHandle station) {
  ForEachCall([station](DOCallContext& call) {
    if (call.GetTargetStation() == station) call.ProcessFault();
  });
}

void CallRegister::QueueCancelCallToStation(DOHandle station) {
  Scheduler::GetInstance()->Queue(
      MakeRef<MethodCallJob<>>("CallRegister::CancelCallToStation", [station] {
        if (DOCore::GetInstance()) GetInstanceRef().CancelCallToStation(station);
      }));
}

void CallRegister::CancelPendingCalls() {
  ForEachCall([](DOCallContext& call) {
    call.InternalCancel(CallContext::CallFailure, DOCallContext::ErrorLocalStationLeaving);
  });
}

void CallRegister::SignalRelevantFetchContextes(DOHandle object, qResult outcome) {
  ForEachCall([=](DOCallContext& call) {
    if (call.GetType() != DOCallContext::kFetch || call.GetTargetObject() != object) return;
    static_cast<FetchContext&>(call).SignalResponse(outcome);
  });
}

DOCallContext* CallRegister::FindCall(DOCallContext::Type type, DOHandle object,
                                      DOHandle station) const {
  ScopedCS lock(Scheduler::SystemLock());
  for (const auto& [id, call] : mCalls) {
    if (call->GetType() == type && call->CallIsInProgress() && call->GetTargetObject() == object &&
        (!station.IsValid() || call->GetTargetStation() == station)) {
      return call.Get();
    }
  }
  return nullptr;
}

FetchContext* CallRegister::GetFetchContext(DOHandle object, DOHandle station) const {
  return static_cast<FetchContext*>(FindCall(DOCallContext::kFetch, object, station));
}

bool CallRegister::MigrationInProgress(DOHandle object, DOHandle station) const {
  return FindCall(DOCallContext::kMigration, object, station) != nullptr;
}

void CallRegister::Trace(uint32_t flags) const {
  ForEachCall([flags](const DOCallContext& call) { call.Trace(flags); });
}

}  // namespace Dideze
