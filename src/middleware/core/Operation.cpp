#include "middleware/core/Operation.h"

#include <algorithm>

#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {

void Operation::Trace(_Event event) const {
  if (!TraceLog::GetInstance()->IsEnabled(TraceLog::kOperations)) return;
  const auto filter = s_pfTraceFilter.load();
  if (!filter || filter(*this)) TraceImpl(event, TraceLog::kOperations);
}

void OperationManager::RegisterCallback(OperationCallback* callback) {
  ScopedCS lock(Scheduler::SystemLock());
  mCallbacks.insert(std::ranges::upper_bound(mCallbacks, callback->GetPriority(), {},
                                             &OperationCallback::GetPriority),
                    callback);
}

bool OperationManager::UnregisterCallback(OperationCallback* callback) {
  ScopedCS lock(Scheduler::SystemLock());
  return std::erase(mCallbacks, callback) > 0;
}

void OperationManager::InvokeCallbacks(int32_t low, int32_t high, Operation* operation) {
  // Over a copy, since a callback may unregister itself or others.
  for (OperationCallback* callback : std::vector(mCallbacks)) {
    if (std::ranges::count(mCallbacks, callback) == 0) continue;
    const int32_t priority = callback->GetPriority();
    if (priority >= low && priority <= high) callback->CallMethod(operation);
  }
}

void OperationManager::OperationBegins(Operation* operation) {
  PushOperation(operation);
  InvokeCallbacks(-OperationCallback::kMaxPriority, -1, operation);
}

void OperationManager::OperationEnds(Operation* operation) {
  InvokeCallbacks(1, OperationCallback::kMaxPriority, operation);
  PopOperation();
}

void OperationManager::PopOperation() {
  if (!mOperations.empty()) mOperations.pop_back();
}

Operation* OperationManager::GetCurrentOperation() const {
  return mOperations.empty() ? nullptr : mOperations.back();
}

}  // namespace Dideze
