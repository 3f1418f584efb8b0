#pragma once

#include <functional>
#include <map>
#include <random>
#include <vector>

#include "middleware/base/Time.h"
#include "middleware/sockets/InetAddress.h"
#include "middleware/sockets/SocketDriver.h"

namespace Dideze {

/// A network in memory, as bad as a test wants it and the same on every run. It is the process's
/// socket driver while it lives, so it is created before the Network and destroyed after it.
///
/// As on a single machine, the port alone decides who receives a datagram, and its sender appears
/// at the address to which it was sent. Guarded by the network lock.
class MemorySocketDriver : public SocketDriver {
 public:
  struct Datagram {
    Dideze::InetAddress from;
    Dideze::InetAddress to;
    std::vector<uint8_t> bytes;
  };

  struct Conditions {
    double loss = 0;         ///< The share of datagrams that vanish.
    double duplication = 0;  ///< The share that arrive twice.
    double reordering = 0;   ///< The share that are held back, for up to kMaxExtraDelayMs.
    uint32_t latencyMs = 0;
  };
  static constexpr uint32_t kMaxExtraDelayMs = 40;

  /// Sees each datagram as it is sent, and may alter it. False drops it.
  using Tap = std::function<bool(Datagram&)>;

  MemorySocketDriver();
  ~MemorySocketDriver() override;

  void SetConditions(const Conditions& conditions) { mConditions = conditions; }
  void SetTap(Tap tap) { mTap = std::move(tap); }
  /// While set, every send would block.
  void BlockSends(bool blocked) { mSendsBlocked = blocked; }

  /// Delivers a datagram from anywhere, past the tap and the conditions.
  void Inject(Datagram datagram) { Deliver(std::move(datagram), 0); }

  std::unique_ptr<Socket> Create() override;
  /// Never waits.
  bool Poll(std::span<PollInfo> entries, uint32_t timeoutMs) override;

 private:
  class MemorySocket;

  void Transmit(Datagram datagram);
  void Deliver(Datagram datagram, uint32_t delayMs);
  bool Chance(double share);

  Conditions mConditions;
  Tap mTap;
  bool mSendsBlocked = false;
  std::mt19937 mRandom;
  /// For each bound port, its datagrams by time of arrival.
  std::map<uint16_t, std::multimap<Time, Datagram>> mInboxes;
};

}  // namespace Dideze
