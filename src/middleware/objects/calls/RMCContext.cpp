#include "middleware/objects/calls/RMCContext.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/calls/CallRegister.h"
#include "middleware/objects/classes/MethodIDGenerator.h"

namespace Dideze {

void RMCContext::RouteToAuthority() {
  ClearFlag(kRoutingFlags | Synchronous);
  SetTargetStation({});
  SetFlag(ToMaster | RequireAuthority);
}

bool RMCContext::Call(DOHandle object, std::string_view method,
                      const std::function<ResultReader(Message&)>& addArguments) {
  const Ref<RMCContext> self = this;
  ScopedCS lock(Scheduler::SystemLock());
  if (!PrepareCallMessage(object, MethodIDGenerator::GetID(method))) return false;
  mResultReader = addArguments(*GetCallMessage());
  if (!PerformCall()) return false;
  lock.EndScope();
  return WaitIfSynchronous();
}

bool RMCContext::PrepareCallMessage(DOHandle object, uint16_t methodID) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!Start(object)) return false;
  mMethodID = methodID;
  mResultReader = nullptr;
  if (!CallRegister::GetInstanceRef().Register(this)) {
    GetTargetObjectRef().Release();
    SignalFailure(Result::kRegistrationError);
    return false;
  }
  SetCallMessage(ObjectMessages::CreateRMCCallMessage(*this));
  return true;
}

void RMCContext::SignalResponse(Message& response) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!CallIsInProgress()) return;
  const qResult outcome = ReadResponse(response);
  const bool roleChanged = outcome == ErrorInvalidRole || outcome == ErrorNoAuthority;
  if (roleChanged && FlagIsSet(RetryOnRoleChange) && GetCallMessage()) {
    if (const qResult resent = Resend(); !resent) SignalFailure(resent);
  } else {
    SetStateImpl(outcome == Success ? CallSuccess : CallFailure, outcome, true);
  }
}

qResult RMCContext::ReadResponse(Message& response) {
  qResult outcome;
  if (ExtractValues(response, outcome) && outcome == Success && mResultReader)
    mResultReader(response);
  return response.HasError() ? ErrorInvalidParameters : outcome;
}

qResult RMCContext::Resend() {
  if (!RefTemplate<DuplicatedObject>(GetTargetObject())) return ErrorObjectNotFound;
  const qResult sent = SendCallMessage(*GetCallMessage());
  GetTargetObjectRef().Release();
  return sent ? sent : ErrorStationNotReached;
}

}  // namespace Dideze
