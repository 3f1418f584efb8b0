#include "middleware/base/threads/SpinTest.h"

#include <algorithm>

#include "middleware/base/Platform.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"

namespace Dideze {

bool SpinTest::SpinOnce(const char* condition, std::source_location where) {
  Platform::Sleep(mPeriodMs);
  if (mTimeoutMs == kInfiniteTimeout || Time::GetTime() - mStart <= mTimeoutMs) return true;
  if (mLeaveOnTimeout) return Refuse(SystemError::kTimeout);
  _QLOG(EventLog::Fatal, "Timeout occured waiting to satisfy %s, at <%s,%u>", condition,
        where.file_name(), where.line());
  return true;
}

uint32_t SpinTest::GetRemainingTime() const {
  if (mTimeoutMs == kInfiniteTimeout) return kInfiniteTimeout;
  return static_cast<uint32_t>(std::max<int64_t>(mStart + mTimeoutMs - Time::GetTime(), 0));
}

}  // namespace Dideze
