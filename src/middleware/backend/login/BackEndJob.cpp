#include "middleware/backend/login/BackEndJob.h"

#include "middleware/core/CallContextRegister.h"

namespace Dideze {

CallContext* BackEndJob::FindCaller() const {
  return CallContextRegister::GetInstance()->GetCallContext(mCallID);
}

void BackEndJob::SetFinalState(qResult result) {
  SetToComplete();
  if (CallContext* caller = FindCaller()) {
    result ? caller->SignalSuccess(result) : caller->SignalFailure(result);
  }
}

}  // namespace Dideze
