#pragma once

#include "middleware/base/Time.h"

namespace Dideze {

/// The timer of a packet that waits for its acknowledgement. Part of that packet.
class Timeout {
 public:
  /// The time-out, in milliseconds, from the next Start on.
  void SetRTO(uint32_t ms) { m_uiRTO = ms; }
  void Start() { m_tiAwaited = Time::GetTime() + m_uiRTO; }
  Time GetAwaitedTime() const { return m_tiAwaited; }
  /// Whether the awaited time has passed.
  bool IsAwaited() const { return m_tiAwaited < Time::GetTime(); }

  /// The deadline of the whole exchange; 0 means none.
  Time GetExpirationTime() const { return m_tiExpiration; }
  void SetExpirationTime(Time time) { m_tiExpiration = time; }
  void SetRelativeExpirationTime(uint32_t ms) { m_tiExpiration = Time::GetTime() + ms; }
  bool IsExpired() const { return !m_tiExpiration.IsZero() && m_tiExpiration < Time::GetTime(); }

 private:
  uint32_t m_uiRTO = 0;
  Time m_tiAwaited;
  Time m_tiExpiration;
};

}  // namespace Dideze
