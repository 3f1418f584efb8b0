#include "middleware/base/diagnostics/ProfilingUnit.h"

#include <algorithm>

#include "middleware/base/diagnostics/Log.h"

namespace Dideze {

ProfilingUnit::~ProfilingUnit() {
  if (mReportEnabled) Log();
}

void ProfilingUnit::Reset(Time now) {
  mTotals = {};
  mStart = now;
}

void ProfilingUnit::IncTime(uint64_t micros) {
  ++mTotals.occurrences;
  mTotals.total += micros;
  mTotals.min = std::min(mTotals.min, micros);
  mTotals.max = std::max(mTotals.max, micros);
  mTotals.last = micros;

  if (mReportPeriodMs == 0) return;
  const uint64_t period = Time::GetTime().Millis() / mReportPeriodMs;
  if (std::exchange(mLastPeriod, period) != period && mReportEnabled) Log();
}

void ProfilingUnit::Log() const {
  const auto elapsedMs = static_cast<float>(Time::GetTime() - mStart);
  if (mTotals.occurrences == 0 || elapsedMs < 1) return;
  const auto totalMs = static_cast<float>(mTotals.total / 1000);

  _QLOG(EventLog::Info, "Profiling Unit %s: ", mName.CStr());
  _QLOG(EventLog::Info, "\tTotal Time : %10d usec (%3.2f percent)", static_cast<int>(mTotals.total),
        totalMs / elapsedMs * 100);
  _QLOG(EventLog::Info, "\tOccurence  : %10d      (%5.1f/sec)", mTotals.occurrences,
        static_cast<float>(mTotals.occurrences) / elapsedMs * 1000);
  _QLOG(EventLog::Info, "\tMin Time   : %10d usec", static_cast<int>(mTotals.min));
  _QLOG(EventLog::Info, "\tMax Time   : %10d usec", static_cast<int>(mTotals.max));
  _QLOG(EventLog::Info, "\tAvg Time   : %10d usec",
        static_cast<int>(mTotals.total / mTotals.occurrences));
  _QLOG(EventLog::Info, "\tLast Time  : %10d usec", static_cast<int>(mTotals.last));
}

}  // namespace Dideze
