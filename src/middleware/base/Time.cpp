#include "middleware/base/Time.h"

#include "middleware/base/Clocks.h"
#include "middleware/base/StringStream.h"

namespace Dideze {
namespace {

/// Rounds towards zero, and saturates where a plain conversion would be undefined.
uint64_t Truncate(float value) {
  if (!(value > 0)) return 0;
  return value < 0x1p64f ? static_cast<uint64_t>(value) : UINT64_MAX;
}

}  // namespace

Time Time::GetTime() { return SystemClock::GetTime(); }

Time Time::GetSessionTime() {
  const auto getSessionTime = s_pfGetSessionTime.load();
  return getSessionTime ? getSessionTime() : Time();
}

Time Time::ConvertTimeoutToDeadline(uint32_t timeoutMs) {
  return timeoutMs == kInfiniteTimeout ? Time() : GetTime() + timeoutMs;
}

uint32_t Time::ConvertDeadlineToTimeout(Time deadline) {
  if (deadline.IsZero()) return kInfiniteTimeout;
  const Time now = GetTime();
  return now >= deadline ? 0 : static_cast<uint32_t>(deadline - now);
}

Time Time::Multiply(float factor) const {
  const uint64_t low = Truncate(static_cast<float>(mMillis & UINT32_MAX) * factor);
  const uint64_t high = Truncate(static_cast<float>(mMillis >> 32) * factor);
  return Time(low + (high << 32));
}

// Divides by the whole part of the divisor, then corrects for what that left out.
Time Time::Divide(float divisor) const {
  const uint64_t whole = Truncate(divisor);
  if (whole == 0) return {};
  const Time quotient(mMillis / whole);
  const auto error = static_cast<int32_t>(*this - quotient.Multiply(divisor));
  return quotient + static_cast<int64_t>(static_cast<float>(error) / divisor);
}

Time Time::Scale(float factor) const {
  if (factor <= 0) return {};
  if (factor == 1) return *this;
  return factor > 1 ? Multiply(factor) : Divide(1 / factor);
}

StringStream& operator<<(StringStream& stream, Time time) { return stream << time.Millis(); }

}  // namespace Dideze
