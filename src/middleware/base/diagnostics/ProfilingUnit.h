#pragma once

#include <cstdint>

#include "middleware/base/Clocks.h"
#include "middleware/base/Registration.h"
#include "middleware/base/String.h"
#include "middleware/base/Time.h"

namespace Dideze {

/// Sums the durations of a section of code. Guarded by its owner.
class ProfilingUnit {
 public:
  /// Times a scope.
  class Scope {
   public:
    [[nodiscard]] explicit Scope(ProfilingUnit& unit) : mUnit(unit) {}
    Scope(const Scope&) = delete;
    Scope& operator=(const Scope&) = delete;
    ~Scope() { mUnit.IncTime(mChrono.GetElapsed()); }

   private:
    ProfilingUnit& mUnit;
    HighResolutionChrono mChrono;
  };

  /// Durations are in microseconds.
  struct Totals {
    uint32_t occurrences = 0;
    uint64_t total = 0;
    uint64_t min = UINT64_MAX;
    uint64_t max = 0;
    uint64_t last = 0;
  };

  explicit ProfilingUnit(String name, uint32_t reportPeriodMs = 0)
      : mName(std::move(name)), mReportPeriodMs(reportPeriodMs) {}
  ~ProfilingUnit();

  /// While enabled, the unit logs itself once in each report period and when it is destroyed.
  void EnableReport(bool enable) { mReportEnabled = enable; }
  void Reset(Time now = Time::GetTime());
  void IncTime(uint64_t micros);
  const Totals& GetTotals() const { return mTotals; }
  void Log() const;

 private:
  String mName;
  Totals mTotals;
  Time mStart = Time::GetTime();
  uint32_t mReportPeriodMs;
  uint64_t mLastPeriod = 0;
  bool mReportEnabled = false;
  Registration<ProfilingUnit> mRegistration{this};
};

}  // namespace Dideze
