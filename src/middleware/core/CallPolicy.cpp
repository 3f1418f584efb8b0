#include "middleware/core/CallPolicy.h"

#include "middleware/base/threads/ThreadVariable.h"

namespace Dideze {

bool SingleThreadCallPolicy::CurrentThreadIsDispatchingJobs() const {
  return mDispatchingThread == GetCurrentThreadID();
}

void SingleThreadCallPolicy::BeginCallImpl() {
  if (++mNestingLevel == 1) mDispatchingThread = GetCurrentThreadID();
}

void SingleThreadCallPolicy::EndCallImpl() {
  if (--mNestingLevel == 0) mDispatchingThread = 0;
}

}  // namespace Dideze
