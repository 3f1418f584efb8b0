#include "middleware/rudp/PacketDispatchQueue.h"

#include "middleware/base/diagnostics/WaterMark.h"

namespace Dideze {
namespace {

WaterMark& WaitingPackets() {
  static WaterMark s_wmDispatchQueue("RUDP Dispatch Queue");
  return s_wmDispatchQueue;
}

}  // namespace

void PacketDispatchQueue::Queue(Packet* packet) {
  const SequenceId id = packet->GetSeqId();
  if (id < m_oNextToDispatch) return;
  if (m_oQueuedPackets.try_emplace(id.GetValue(), packet).second) WaitingPackets().Inc();
}

Ref<Packet> PacketDispatchQueue::GetNextToDispatch() {
  auto entry = m_oQueuedPackets.extract(m_oNextToDispatch.GetValue());
  if (!entry) return {};
  ++m_oNextToDispatch;
  WaitingPackets().Dec();
  return std::move(entry.mapped());
}

void PacketDispatchQueue::Purge() {
  WaitingPackets().Dec(m_oQueuedPackets.size());
  m_oQueuedPackets.clear();
}

}  // namespace Dideze
