#pragma once

#include <deque>

#include "middleware/base/RefCountedObject.h"
#include "middleware/base/Time.h"
#include "middleware/base/diagnostics/WaterMark.h"

namespace Dideze {

/// Packets of one direction in order of arrival. A packet is in at most one queue at a time, which
/// its queued time tells. Part of the transport, and guarded by the network lock.
template <class PacketT>
class PacketQueue {
 public:
  using iterator = typename std::deque<Ref<PacketT>>::iterator;

  explicit PacketQueue(const char* name) : mSize(name) {}
  ~PacketQueue() { Purge(); }

  /// Does nothing for a packet that is queued already, such as one retransmitted before it left.
  void Queue(Ref<PacketT> packet) {
    if (!packet->GetQueuedTime().IsZero()) return;
    packet->SetQueuedTime(Time::GetTime());
    mPackets.push_back(std::move(packet));
    mSize.Inc();
  }

  /// Returns the position that followed.
  iterator Dequeue(iterator position) {
    (*position)->SetQueuedTime(Time());
    mSize.Dec();
    return mPackets.erase(position);
  }

  Ref<PacketT> TakeHead() {
    Ref<PacketT> head = mPackets.front();
    Dequeue(begin());
    return head;
  }

  void Purge() {
    while (!IsEmpty()) Dequeue(begin());
  }

  bool IsEmpty() const { return mPackets.empty(); }
  PacketT& Head() const { return *mPackets.front(); }
  iterator begin() { return mPackets.begin(); }
  iterator end() { return mPackets.end(); }

 private:
  std::deque<Ref<PacketT>> mPackets;
  WaterMark mSize;
};

}  // namespace Dideze
