#pragma once

#include "middleware/transport/packet/Packet.h"
#include "middleware/transport/packet/Timeout.h"

namespace Dideze {

class ByteStream;
class RUDPEndPoint;

/// A packet to be written to the wire, perhaps several times.
class PacketOut : public Packet {
 public:
  /// The payload is shared and may be null, as may the end point.
  PacketOut(RUDPEndPoint* endPoint, PacketType type, uint8_t flags, Ref<Buffer> payload = {});

  /// Writes the packet to an empty stream, its payload compressed and enciphered as its stream type
  /// asks.
  void Pack(ByteStream* out);

  /// Whether another packet may follow this one in a datagram.
  bool IsBundlable() const;
  /// Whether this packet may follow `previous`.
  bool IsBundlableWith(const PacketOut& previous) const;
  /// False while it waits for the bundling delay.
  bool ReadyToSend() const;
  void SetFlushNow(bool flushNow) { mFlushNow = flushNow; }

  /// Meaningful only while the packet's timer is armed.
  RUDPEndPoint* GetEndPoint() const { return mEndPoint; }
  Timeout& GetTimeout() { return mTimeout; }
  uint16_t GetSendCount() const { return mSendCount; }
  Time GetFirstSendTime() const { return mFirstSendTime; }
  void CountSend() {
    if (mSendCount++ == 0) mFirstSendTime = Time::GetTime();
  }

  void Trace(uint32_t flag) const override { TraceImpl(flag, GetSourceVirtualPort()); }

 private:
  void PackHeader(ByteStream* out) const;
  void PackPayload(ByteStream* out) const;

  Timeout mTimeout;
  RUDPEndPoint* mEndPoint;
  uint16_t mSendCount = 0;
  Time mFirstSendTime;
  bool mFlushNow = false;
};

}  // namespace Dideze
