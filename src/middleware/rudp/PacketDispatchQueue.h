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

  /// False for a number further ahead than any peer's window reaches, which would only fill memory.
  bool HasRoomFor(SequenceId id) const { return id - m_oNextToDispatch < kMaxSpan; }
  /// Ignores a packet that is waiting or has been handed out.
  void Queue(Packet* packet);
  /// Takes out the next packet in sequence; null until that has arrived.
  Ref<Packet> GetNextToDispatch();
  void Purge();

 private:
  static constexpr int kMaxSpan = 1024;

  std::unordered_map<uint16_t, Ref<Packet>> m_oQueuedPackets;
  SequenceId m_oNextToDispatch{1};
};

}  // namespace Dideze
