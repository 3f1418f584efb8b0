#pragma once

#include "middleware/transport/packet/Packet.h"

namespace Dideze {

class ByteStream;

/// A packet read from the wire.
class PacketIn : public Packet {
 public:
  PacketIn() : Packet(MakeRef<Buffer>()) {}

  /// Reads the packet at the stream's position, and moves past it. False for one that is cut short
  /// or fails its checksum; a payload that does not decompress comes out empty.
  bool Unpack(ByteStream* in);

  void Trace(uint32_t flag) const override { TraceImpl(flag, GetDestinationVirtualPort()); }

 private:
  bool UnpackHeader(ByteStream* in);
  bool UnpackPayloadSize(ByteStream* in, uint32_t* size) const;
};

}  // namespace Dideze
