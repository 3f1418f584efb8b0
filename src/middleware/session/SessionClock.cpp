#include "middleware/session/SessionClock.h"

#include "middleware/base/Clocks.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/OutputFormat.h"
#include "middleware/core/Scheduler.h"
#include "middleware/rmc/DDLDeclarations.h"
#include "middleware/session/ProductFacade.h"
#include "middleware/session/Session.h"
#include "middleware/session/Station.h"

namespace Dideze {
namespace {

constexpr int32_t kFastPulseDelayMs = 20;
/// A lost exchange is replaced by the next, and a repeated one would mislead.
constexpr uint32_t kPulseFlags =
    RMCContext::OneWay | RMCContext::Unreliable | RMCContext::Unbundled;

constinit DDLDeclarations g_ddlSessionClockExt{
    DDLDeclarations::kSystemSet, [] {
      SessionClock::InitDOClass(DDLDeclarations::ReserveClassIDs(6) + 5);
      g_hdoSessionClock.Init(SessionClock::s_uiClassID);
    }};

int32_t TruncateSaturating(float value) {
  constexpr float kLimit = 0x1p31f;
  if (value >= kLimit) return INT32_MAX;
  return value > -kLimit ? static_cast<int32_t>(value) : INT32_MIN;
}

int32_t Difference32(Time later, Time earlier) { return static_cast<int32_t>(later - earlier); }

void CreateWellKnownSessionClock() {
  SessionClock* clock = SessionClock::CreateWellKnown(g_hdoSessionClock);
  if (!clock) return;
  clock->StartTheTime();
  clock->Publish();
}

}  // namespace

void SmoothedAverage::Add(int32_t sample, float weight) {
  mWeightSum += weight;
  const float factor = mWeightSum < 1 ? weight / mWeightSum : weight;
  mAverage = static_cast<float>(sample) * factor + mAverage * (1 - factor);
}

int32_t SmoothedAverage::Get() const { return TruncateSaturating(mAverage); }

void SessionClock::Declare(DOClass& clock) {
  clock.Describe("SessionClock", DOClass::kCore | DOClass::kGlobal | DOClass::kBootstrap);
  clock.DeclareMethod<&SessionClock::AdjustTime>("AdjustTime");
  clock.DeclareMethod<&SessionClock::SyncRequest>("SyncRequest");
  clock.DeclareMethod<&SessionClock::SyncResponse>("SyncResponse");
}

SessionClock::~SessionClock() {
  StopSyncPulse();
  if (g_pdoClock == this) g_pdoClock = nullptr;
}

// A peer can have any object of this class made here, but only one of them tells the time.
void SessionClock::InitDO() {
  if (GetHandle() == g_hdoSessionClock) g_pdoClock = this;
}

bool SessionClock::SetMinimumNbSyncPulse(uint32_t count) {
  if (count == 0) return Refuse(SystemError::kParameterOutOfRange);
  s_uiMinNbSyncPulse = count;
  return true;
}

bool SessionClock::SetSyncPulseSampleSize(uint32_t count) {
  if (count == 0) return Refuse(SystemError::kParameterOutOfRange);
  s_uiSyncPulseSampleSize = count;
  return true;
}

Time SessionClock::GetTime() {
  ScopedCS lock(Scheduler::SystemLock());
  return g_pdoClock ? g_pdoClock->_GetTime() : Time();
}

bool SessionClock::IsInitializedOrDisabled() {
  ScopedCS lock(Scheduler::SystemLock());
  return g_pdoClock && (g_pdoClock->mTimeStarted || !s_bEnabled);
}

Time SessionClock::GetScaledLocalTime() const {
  const Time now = LocalClock::GetTime();
  return mRealTimeRatio == 1 ? now : now.Scale(mRealTimeRatio);
}

Time SessionClock::_GetTime() const {
  const Time time = mSynchronised ? GetScaledLocalTime() + mOffset.Get() : Time();
  return time.IsZero() ? Time(1) : time;
}

void SessionClock::SetTimeOnInstance(Time time) {
  mOffset.Add(Difference32(time, GetScaledLocalTime()), 1);
  mSynchronised = true;
}

void SessionClock::StartTheTime() {
  SetTimeOnInstance(Time(0));
  mTimeStarted = true;
}

void SessionClock::AdjustTime(int64_t deltaMs) {
  ScopedCS lock(Scheduler::SystemLock());
  const CallMethodOperation* call = GetCurrentCall();
  const bool remote = call && call->GetTargetObject() == this;
  if (remote && GetCaller() != GetMasterStation()) return;
  SetTimeOnInstance(_GetTime() + deltaMs);
}

bool SessionClock::_SetRealTimeRatio(float ratio) {
  if (!(ratio >= 0)) return Refuse(SystemError::kParameterOutOfRange);
  ScopedCS lock(Scheduler::SystemLock());
  const Time now = _GetTime();
  mRealTimeRatio = ratio;
  if (mSynchronised) SetTimeOnInstance(now);
  return true;
}

void SessionClock::OperationEnd(DOOperation* operation) {
  switch (operation->GetType()) {
    case OperationType::AddToStore:
    case OperationType::ChangeMasterStation:
      if (!IsADuplicationMaster()) return StartSyncPulse();
      mTimeStarted = true;
      return StopSyncPulse();
    case OperationType::RemoveFromStore:
      return StopSyncPulse();
  }
}

void SessionClock::StartSyncPulse() {
  if (mPulseJob || !HasMainReference()) return;
  mPulseJob = MakeRef<MethodCallJob<>>("SessionClock::JobSendPulse", [this] { SendPulse(); });
  Scheduler::GetInstance()->Queue(mPulseJob);
}

void SessionClock::StopSyncPulse() {
  if (mPulseJob) Scheduler::GetInstance()->Cancel(std::exchange(mPulseJob, {}).Get());
}

void SessionClock::SendPulse() {
  if (!s_bEnabled) return mPulseJob->SetToSuspended();
  mPulseJob->SetToWaiting(mPulseCount < s_uiSyncPulseSampleSize
                              ? kFastPulseDelayMs
                              : static_cast<int32_t>(s_tiPulseDelay));
  RMCContext context;
  context.SetFlag(RMCContext::ToMaster | kPulseFlags);
  Call<&SessionClock::SyncRequest>(&context, LocalClock::GetTime());
}

void SessionClock::SyncRequest(Time requestTime) {
  if (!IsADuplicationMaster()) return;
  const int32_t delayMs =
      Difference32(LocalClock::GetTime(), GetCurrentCall()->GetCallMessage().GetIOTime());
  RMCContext context(GetCaller());
  context.SetFlag(kPulseFlags);
  Call<&SessionClock::SyncResponse>(&context, requestTime, _GetTime(), delayMs);
}

void SessionClock::SyncResponse(Time requestTime, Time masterTime, int32_t masterDelayMs) {
  if (!IsADuplica() || GetCaller() != GetMasterStation()) return;
  _Sync(masterTime + EstimateOneWayDelay(requestTime, masterDelayMs));
  if (++mPulseCount >= s_uiMinNbSyncPulse) mTimeStarted = true;
}

// The time since the master answered: half of the time on the wire, and the wait in this station.
int64_t SessionClock::EstimateOneWayDelay(Time requestTime, int32_t masterDelayMs) const {
  const Time now = LocalClock::GetTime();
  int64_t atMaster = masterDelayMs;
  int64_t here = Difference32(now, GetCurrentCall()->GetCallMessage().GetIOTime());
  const Station* local = Station::GetLocalInstance();
  const Station* master = Station::Find(GetMasterStation());
  if (s_bAdjustForStationLatency && local && master) {
    atMaster += int64_t{master->GetInputLatency()} + local->GetOutputLatency();
    here += int64_t{local->GetInputLatency()} + master->GetOutputLatency();
  }
  const int64_t oneWay = here + (Difference32(now, requestTime) - atMaster - here) / 2;
  return s_bAdjustForStationLatency ? oneWay : std::max<int64_t>(oneWay, 0);
}

// In single precision, as on every station.
void SessionClock::_Sync(Time masterTime) {
  if (!mSynchronised) return SetTimeOnInstance(masterTime);
  const auto local = static_cast<float>(LocalClock::GetTime().Millis());
  const float sample = static_cast<float>(masterTime.Millis()) - mRealTimeRatio * local;
  mOffset.Add(TruncateSaturating(sample), 1 / static_cast<float>(s_uiSyncPulseSampleSize));
}

void SessionClockExtension::Register() {
  ProductFacade::GetInstance()->GetSessionGroup()->RegisterComponent(
      MakeRef<SessionClockExtension>());
  OutputFormat::s_pfSessionTimeResolver = [] {
    return static_cast<uint32_t>(SessionClock::GetTime().Millis());
  };
  Time::s_pfGetSessionTime = SessionClock::GetTime;
  Session::RegisterWellKnownDOsFactory(CreateWellKnownSessionClock);
}

bool SessionClockExtension::BeginTermination() {
  Session::UnregisterWellKnownDOsFactory(CreateWellKnownSessionClock);
  return true;
}

void SessionClockExtDDLDeclarations::Register() { g_ddlSessionClockExt.RegisterIfRequired(); }

}  // namespace Dideze
