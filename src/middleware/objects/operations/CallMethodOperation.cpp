#include "middleware/objects/operations/CallMethodOperation.h"

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/StationBase.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {

CallMethodOperation::CallMethodOperation(uint16_t callID, DOHandle origin, uint32_t flags,
                                         DOHandle target, uint16_t methodID, Message& call)
    : OperationOfType(origin, DORef(target)),
      mCallID(callID),
      mMethodID(methodID),
      mCall(call),
      mArgumentsPosition(call.GetPosition()),
      mFlags(flags) {}

void CallMethodOperation::PerformLocalCall() {
  ScopedCS lock(Scheduler::SystemLock());
  mPostponed = false;
  mResult = DOCallContext::UnknownOutcome;
  mResponse = ObjectMessages::CreateRMCResponseMessage(*this);
  mCall.SetPosition(mArgumentsPosition);
  DispatchCall();
  if (!mResult) AddValues(*mResponse, mResult);
}

void CallMethodOperation::DispatchCall() {
  ++mAttemptCount;
  SystemError::ClearLast();
  DuplicatedObject* target = GetTargetObject();
  if (!target) return Fail(DOCallContext::ErrorObjectNotFound);
  if (const qResult role = CheckRole(*target); !role) return Fail(role);
  if (!target->ExecuteOperation(*this)) Fail(DOCallContext::ErrorAccessDenied);
}

// A call that was accepted and postponed is seen through, even if the role has changed since.
qResult CallMethodOperation::CheckRole(const DuplicatedObject& target) const {
  if (mAttemptCount > 1) return DOCallContext::Success;
  if ((mFlags & DOCallContext::RequireMaster) && !target.IsADuplicationMaster()) {
    return DOCallContext::ErrorInvalidRole;
  }
  if ((mFlags & DOCallContext::RequireAuthority) && !target.HasAuthority()) {
    return DOCallContext::ErrorNoAuthority;
  }
  return DOCallContext::Success;
}

void CallMethodOperation::PostponeOperation(int32_t delayMs) {
  mResult = DOCallContext::CallPostponed;
  mPostponed = true;
  mPostponeDelayMs = delayMs;
}

void CallMethodOperation::Fail(qResult outcome) {
  mResult = outcome;
  mPostponed = false;
}

Message* CallMethodOperation::PrepareSuccessMessage() {
  if (mResult != DOCallContext::UnknownOutcome) return nullptr;
  mResult = DOCallContext::Success;
  AddValues(*mResponse, mResult);
  return mResponse.get();
}

void CallMethodOperation::SendResponse() {
  const std::unique_ptr<Message> response = std::move(mResponse);
  if (!response || (mFlags & DOCallContext::OneWay)) return;
  StationBase::SendTo(GetOrigin(), *response, EndPoint::kReliable);
}

}  // namespace Dideze
