#pragma once

#include <map>
#include <optional>

#include "middleware/base/Buffer.h"
#include "middleware/base/Time.h"
#include "middleware/sockets/InetAddress.h"

namespace Dideze {

class EmulationDevice;

/// A datagram with its destination or its sender.
struct Datagram {
  Ref<Buffer> buffer;
  InetAddress peer;
};

/// Degrades one direction of a socket's traffic as its device says: a modem that sends one datagram
/// at a time, then an internet that drops some and delays the rest. Part of the socket.
class NetworkEmulator {
 public:
  explicit NetworkEmulator(const EmulationDevice* device) : mDevice(device) {}

  void Queue(Datagram datagram);
  /// The next datagram that has come through. Latency counts from the call that finds a datagram
  /// out of the modem.
  std::optional<Datagram> Dequeue();

 private:
  /// Datagrams by the time at which they are due; those due together keep their order.
  using TimedQueue = std::multimap<Time, Datagram>;

  static std::optional<Datagram> TakeDue(TimedQueue& queue, Time now);
  void EnterInternet(Datagram datagram, Time now);

  const EmulationDevice* mDevice;
  TimedQueue mVirtualModem;
  TimedQueue mVirtualInternet;
  Time mLinkFreeTime;
};

}  // namespace Dideze
