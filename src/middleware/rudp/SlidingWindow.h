#pragma once

#include <deque>

#include "middleware/base/Registration.h"
#include "middleware/transport/packet/PacketOut.h"

namespace Dideze {

/// The sending half of an end point's reliable sequence: it numbers packets, holds them until they
/// are acknowledged, and lets only so many past the oldest unacknowledged one go on the wire. Part
/// of the end point, and guarded by the network lock.
class SlidingWindow {
 public:
  /// Numbers further apart than this could not be ordered.
  static constexpr size_t kMaxSpan = 32767;

  explicit SlidingWindow(uint16_t windowSize);
  ~SlidingWindow() { Purge(); }

  /// False, changing nothing, when the numbers held would span more than kMaxSpan.
  bool Push(Ref<PacketOut> packet);
  /// Null when the window is full or nothing waits.
  PacketOut* GetNextToSend();
  PacketOut* GetPacket(SequenceId id) const;
  /// Ignores a number that is not held, or has not been handed out for sending.
  void Acknowledged(SequenceId id);
  /// Gives the packet the place and number of one that is held.
  void Replace(const PacketOut& held, Ref<PacketOut> packet);
  /// Numbering goes on where it was.
  void Purge();

  size_t GetSize() const { return m_oPackets.size(); }
  bool DataPending() const { return m_uiNbDataPending != 0; }

  template <class Visitor>
  void ForEachPacket(Visitor visit) const {
    for (const Ref<PacketOut>& packet : m_oPackets) {
      if (packet) visit(packet.Get());
    }
  }

 private:
  void Release(Ref<PacketOut>& packet);

  /// Reports on all windows whenever the packets that they hold pass another threshold.
  static void CheckThreshold(const char* operation);
  static void ReportLargeWindows(const char* operation);

  /// From the oldest unacknowledged number on, with gaps for those acknowledged since.
  std::deque<Ref<PacketOut>> m_oPackets;
  uint16_t m_usWindowSize;
  SequenceId m_oOldestUnacked{1};
  SequenceId m_oNextToSend{1};
  uint32_t m_uiNbDataPending = 0;
  uint32_t m_uiID;
  Registration<SlidingWindow> mRegistration{this};
};

}  // namespace Dideze
