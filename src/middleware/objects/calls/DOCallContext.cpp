#include "middleware/objects/calls/DOCallContext.h"

#include <bit>

#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/StationBase.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {
namespace {

constexpr uint32_t kSeveralTargets = 2;
constexpr uint32_t kDestructionWaitMs = 10'000;

}  // namespace

DOCallContext::DOCallContext(DOHandle targetStation, bool synchronous)
    : mSourceStation(StationBase::GetLocalStation()) {
  if (synchronous) SetFlag(Synchronous);
  SetTargetStation(targetStation);
}

const char* DOCallContext::GetOutcomeString(qResult outcome) {
  static constexpr std::pair<qResult, const char*> kNames[] = {
      {Result::kSuccess, "Success"},
      {Success, "Success"},
      {CallPostponed, "CallPostponed"},
      {UnknownOutcome, "UnknownOutcome"},
      {ErrorAccessDenied, "ErrorAccessDenied"},
      {ErrorInvalidParameters, "ErrorInvalidParameters"},
      {ErrorStationNotReached, "ErrorStationNotReached"},
      {ErrorTargetStationDisconnect, "ErrorTargetStationDisconnect"},
      {ErrorLocalStationLeaving, "ErrorLocalStationLeaving"},
      {ErrorObjectNotFound, "ErrorObjectNotFound"},
      {ErrorInvalidRole, "ErrorInvalidRole"},
      {ErrorCallTimeout, "ErrorCallTimeout"},
      {ErrorRMCDispatchFailed, "ErrorRMCDispatchFailed"},
      {ErrorMigrationInProgress, "ErrorMigrationInProgress"},
      {ErrorNoAuthority, "ErrorNoAuthority"},
  };
  for (const auto& [code, name] : kNames) {
    if (code == outcome) return name;
  }
  return "InvalidOutcome";
}

void DOCallContext::SetTargetStation(DOHandle station) {
  ScopedCS lock(Scheduler::SystemLock());
  ClearFlag(ToTargetStation);
  if (station.IsValid()) SetFlag(ToTargetStation);
  mTargetStation = station;
}

uint32_t DOCallContext::GetTargetCount() const {
  if (GetFlags() & (ToAllDuplicas | ToAllStations)) return kSeveralTargets;
  return std::min<uint32_t>(std::popcount(GetFlags() & kRoutingFlags), kSeveralTargets);
}

bool DOCallContext::FlagsAreValid() const {
  if (FlagIsSet(ToAllDuplicas) && mTargetObject && !mTargetObject->IsADuplicationMaster())
    return false;
  if (FlagIsSet(OneWay) && GetType() != kMethodCall) return false;
  if ((GetFlags() & (RequireMaster | RequireAuthority)) && !FlagIsSet(ToMaster)) return false;
  return CallContext::FlagsAreValid();
}

bool DOCallContext::Start(DOHandle targetObject) {
  if (!DOCore::GetInstance() || !InitiateSpecialCall())
    return Refuse(SystemError::kInvalidOperation);
  mSourceStation = StationBase::GetLocalStation();
  mTargetObject = targetObject;
  return true;
}

void DOCallContext::SignalOutcome(DOHandle station, qResult outcome) {
  ScopedCS lock(Scheduler::SystemLock());
  const Ref<DOCallContext> self = this;
  if (CallIsInProgress()) ProcessOutcome(station, outcome);
  if (!CallIsInProgress()) return;
  if (outcome == Success) {
    SignalSuccess();
  } else {
    SignalFailure(outcome);
  }
}

bool DOCallContext::InternalCancel(_State state, qResult outcome) {
  if (state == CallCancelled && FlagIsSet(NotCancellable)) {
    Wait();
    return Refuse(SystemError::kInvalidOperation);
  }
  ScopedCS lock(Scheduler::SystemLock());
  if (!CallIsInProgress()) return Refuse(SystemError::kInvalidOperation);
  SetStateImpl(state, outcome, true);
  return true;
}

void DOCallContext::ProcessCallCompletion() {
  // A completion callback may have started the next call.
  if (CallIsInProgress()) return;
  mTargetStation.Release();
  if (mCallID != 0) CallRegister::GetInstanceRef().Unregister(this);
}

void DOCallContext::PrepareForDestruction() {
  ClearFlag(ReleaseOnCompletion);
  Abandon();
  const auto isUnshared = [this] { return GetRefCount() <= 1; };
  if (!isUnshared()) Scheduler::WaitUntil(kDestructionWaitMs, isUnshared);
}

void DOCallContext::Trace(uint32_t flags) const {
  TraceLog* log = TraceLog::GetInstance();
  if (!log->IsEnabled(flags)) return;
  log->Output("Call %d on %s %x to station %x: %s", mCallID, GetTargetObject().GetClassNameString(),
              GetTargetObject().GetValue(), GetTargetStation().GetValue(),
              GetOutcomeString(GetOutcome()));
}

bool ActiveDOCallContext::PerformCallAndWait() {
  const Ref<ActiveDOCallContext> self = this;
  return PerformCall() && WaitIfSynchronous();
}

bool ActiveDOCallContext::WaitIfSynchronous() const {
  if (!FlagIsSet(Synchronous) || FlagIsSet(OneWay)) return true;
  Wait();
  return GetState() == CallSuccess;
}

bool ActiveDOCallContext::PerformCall() {
  ScopedCS lock(Scheduler::SystemLock());
  std::unique_ptr<Message> message = std::move(mCallMessage);
  if (!message) return Refuse(SystemError::kInvalidOperation);
  const qResult sent = message->HasError() ? ErrorInvalidParameters : SendCallMessage(*message);
  // A method call does not hold its object, which may well own the context.
  if (GetType() == kMethodCall) GetTargetObjectRef().Release();
  if (!sent) {
    SignalFailure(sent);
    return false;
  }
  if (FlagIsSet(RetryOnRoleChange)) mCallMessage = std::move(message);
  if (FlagIsSet(OneWay)) SignalSuccess();
  return true;
}

qResult ActiveDOCallContext::SendCallMessage(Message& message) {
  DORef& object = GetTargetObjectRef();
  if (!object) object.Acquire();
  const uint32_t targets = GetTargetCount();
  if (targets == 0) return kErrorNoTarget;
  if ((targets > 1 && !FlagIsSet(OneWay)) || !FlagsAreValid()) return ErrorInvalidParameters;
  if (!object && (GetFlags() & (ToMaster | ToAllDuplicas))) return ErrorObjectNotFound;

  if (!SendToSingleTargets(message)) return ErrorStationNotReached;
  if (FlagIsSet(ToAllStations)) {
    for (StationBase& station : SelectionIteratorTemplate<StationBase>(Role::Duplica)) {
      station.Send(message, GetSendOptions());
    }
  }
  if (FlagIsSet(ToAllDuplicas)) object->SendToAllDuplicas(message, GetSendOptions());
  return Result::kSuccess;
}

bool ActiveDOCallContext::SendToSingleTargets(Message& message) {
  if (FlagIsSet(ToTargetStation) && !SendCallMessageToStation(message, GetTargetStation()))
    return false;
  if (FlagIsSet(ToMaster) &&
      !SendCallMessageToStation(message, GetTargetObjectRef()->GetMasterStation())) {
    return false;
  }
  return !FlagIsSet(ToLocalStation) ||
         SendCallMessageToStation(message, StationBase::GetLocalStation());
}

bool ActiveDOCallContext::SendCallMessageToStation(Message& message, DOHandle station) {
  if (!FlagIsSet(OneWay)) ExpectAnswerFrom(station);
  return StationBase::SendTo(station, message, GetSendOptions());
}

uint32_t ActiveDOCallContext::GetSendOptions() const {
  return (FlagIsSet(Unreliable) ? 0 : EndPoint::kReliable) |
         (FlagIsSet(SendOption2) ? EndPoint::kMarked : 0) |
         (FlagIsSet(Unbundled) ? EndPoint::kFlushNow : 0);
}

}  // namespace Dideze
