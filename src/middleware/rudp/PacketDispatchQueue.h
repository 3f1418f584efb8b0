#pragma once

#include <unordered_map>

#include "middleware/transport/packet/Packet.h"

namespace Dideze {

/// The receiving half of an end point's reliable sequence: packets go in as they arrive, in any
/// order and perhaps twice, and come out once each by number. Part of the end point, and guarded by
/// the network lock.
class PacketDispatchQueue {
 public:
  PacketDispatchQueue() = default;
  PacketDispatchQueue(const PacketDispatchQueue&) = delete;
  PacketDispatchQueue& operator=(const PacketDispatchQueue&) = delete;
  ~PacketDispatchQueue() { Purge(); }

  /// Ignores a packet that is waiting or has been handed out.
  void Queue(Packet* packet);
  /// Takes out the next packet in sequence; null until that has arrived.
  Ref<Packet> GetNextToDispatch();
  void Purge();

 private:
  std::unordered_map<uint16_t, Ref<Packet>> m_oQueuedPackets;
  SequenceId m_oNextToDispatch{1};
};

}  // namespace Dideze
