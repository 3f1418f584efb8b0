#include "middleware/base/diagnostics/StackTracer.h"

#include "middleware/base/StringStream.h"
#include "middleware/base/Time.h"
#include "middleware/base/threads/ThreadVariable.h"

namespace Dideze {

StackTracer* StackTracer::Instance() {
  static StackTracer sInstance;
  return &sInstance;
}

void StackTracer::AddActivity(const String& text) {
  StringStream record;
  record << "Thread " << hex << GetCurrentThreadID() << dec << " at " << Time::GetTime() << ": "
         << text;
  ScopedCS lock(mLock);
  mActivities[mNext] = record.Str();
  mNext = (mNext + 1) % mActivities.size();
}

StackTracer::Activities StackTracer::GetActivities() const {
  ScopedCS lock(mLock);
  return mActivities;
}

}  // namespace Dideze
