#pragma once

#include <array>

#include "middleware/base/diagnostics/PerfCounter.h"

namespace Dideze {

enum class TransportPerfCounterType : uint32_t {
  BitsSent,
  BitsReceived,
  PacketsSent,
  PacketsReceived,
  PacketsLost,
  UnreliablePacketsXmit,
  ReliablePacketsXmit,
  ReliablePacketsRexmit,
  RoutedPacketsXmit,
  RoutedBitsXmit,
  ForwardedPacketsXmit,
  ForwardedBitsXmit,
  Count,
};

/// The traffic counters of the root transport. Safe on any thread.
class TransportPerfCounters {
 public:
  using enum TransportPerfCounterType;

  TransportPerfCounters();

  void Inc(TransportPerfCounterType type, int32_t value = 1);
  /// Counts one datagram and its bits, the IP and UDP headers included.
  void CountDatagram(TransportPerfCounterType packets, TransportPerfCounterType bits,
                     uint32_t size);

  PerfCounter& operator[](TransportPerfCounterType type) {
    return mCounters[static_cast<size_t>(type)];
  }

 private:
  std::array<PerfCounter, static_cast<size_t>(Count)> mCounters;
};

}  // namespace Dideze
