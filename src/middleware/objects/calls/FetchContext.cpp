#include "middleware/objects/calls/FetchContext.h"

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/ObjectMessages.h"

namespace Dideze {

FetchContext::~FetchContext() {
  PrepareForDestruction();
  if (!mDeleteOrphanOnFailure || GetState() == CallSuccess) return;
  ScopedCS lock(Scheduler::SystemLock());
  const DORef& object = GetTargetObjectRef();
  if (object && object->IsAnOrphan() && object->HasMainReference())
    object->RemoveFromStore({}, true, false);
}

bool FetchContext::FetchDuplica(DOHandle object) {
  const Ref<FetchContext> self = this;
  return FetchDuplicaImpl(object) && WaitIfSynchronous();
}

bool FetchContext::FetchDuplicaImpl(DOHandle object) {
  ScopedCS lock(Scheduler::SystemLock());
  const DOCore* core = DOCore::GetInstance();
  if (!core || core->HasStartedTermination() || !Start(object))
    return Refuse(SystemError::kInvalidOperation);
  if (!CallRegister::GetInstanceRef().Register(this)) {
    SignalFailure(Result::kRegistrationError);
    return false;
  }
  if (const DORef& local = GetTargetObjectRef(); local && !local->IsAnOrphan())
    return UseLocalObject(*local);
  SetCallMessage(ObjectMessages::CreateFetchRequestMessage(*this));
  return PerformCall();
}

bool FetchContext::UseLocalObject(DuplicatedObject& object) {
  const bool alive =
      object.HasMainReference() || (object.IsADuplica() && object.AddToStoreAsDuplica({}, nullptr));
  SignalResponse(alive ? Success : ErrorObjectNotFound);
  return alive;
}

void FetchContext::SignalResponse(qResult outcome) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!CallIsInProgress()) return;
  if (outcome == Success && !GetTargetObjectRef()) GetTargetObjectRef().Acquire();
  SetStateImpl(outcome == Success ? CallSuccess : CallFailure, outcome, true);
}

}  // namespace Dideze
