#pragma once

#include <map>

#include "middleware/base/diagnostics/WaterMark.h"
#include "middleware/transport/packet/PacketOut.h"

namespace Dideze {

/// The armed timers of all packets of a stream. Part of the stream, and guarded by the network
/// lock.
class TimeoutManager {
 public:
  /// Arms the packet's timer, or moves it.
  void SchedulePacketTimeout(Ref<PacketOut> packet);
  void CancelPacketTimeout(PacketOut* packet);

  /// Disarms the timers that are due, earliest first, and hands each packet to its end point, which
  /// may arm and cancel any timer.
  void ServicePacketTimeouts();

 private:
  /// By awaited time; timers due together keep their order.
  std::multimap<Time, Ref<PacketOut>> m_oTimeoutQueue;
  WaterMark m_wmTimeoutQueue{"RUDP Timeout Queue"};
};

}  // namespace Dideze
