#include "middleware/objects/operations/SafetyExecutive.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/objects/DOCore.h"
#include "middleware/objects/StationBase.h"

namespace Dideze {
namespace {

constexpr auto kDeniedEvent = static_cast<Operation::_Event>(3);

}  // namespace

SafetyExecutive* SafetyExecutive::GetInstance() {
  DOCore* core = DOCore::GetInstance();
  return core ? &core->GetSafetyExecutive() : nullptr;
}

bool SafetyExecutive::ValidOperation(const Operation& operation) const {
  if (mTrustLocal && DOHandle(operation.GetOrigin()) == StationBase::GetLocalStation()) return true;
  return !mValidate || mValidate(operation);
}

bool SafetyExecutive::CheckOperationValidity(const Operation& operation) const {
  if (ValidOperation(operation)) return true;
  _QLOG(EventLog::Warning, "An operation has been denied.");
  operation.Trace(kDeniedEvent);
  if (mOnDenial) mOnDenial(operation);
  return false;
}

}  // namespace Dideze
