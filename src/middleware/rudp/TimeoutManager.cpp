#include "middleware/rudp/TimeoutManager.h"

#include <algorithm>

#include "middleware/rudp/RUDPEndPoint.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {

void TimeoutManager::SchedulePacketTimeout(Ref<PacketOut> packet) {
  CancelPacketTimeout(packet.Get());
  packet->GetTimeout().Start();
  const Time awaited = packet->GetTimeout().GetAwaitedTime();
  m_oTimeoutQueue.emplace(awaited, std::move(packet));
  m_wmTimeoutQueue.Inc();
}

void TimeoutManager::CancelPacketTimeout(PacketOut* packet) {
  const auto [first, last] = m_oTimeoutQueue.equal_range(packet->GetTimeout().GetAwaitedTime());
  const auto entry = std::find_if(first, last, [&](auto& armed) { return armed.second == packet; });
  if (entry == last) return;
  m_oTimeoutQueue.erase(entry);
  m_wmTimeoutQueue.Dec();
}

void TimeoutManager::ServicePacketTimeouts() {
  while (!m_oTimeoutQueue.empty()) {
    const Ref<PacketOut> packet = m_oTimeoutQueue.begin()->second;
    if (!packet->GetTimeout().IsAwaited() && !packet->GetTimeout().IsExpired() &&
        !RootTransport::PatienceIsOver()) {
      return;
    }
    CancelPacketTimeout(packet.Get());
    packet->GetEndPoint()->ServiceTimeout(packet.Get());
  }
}

}  // namespace Dideze
