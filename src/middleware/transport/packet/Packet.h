#pragma once

#include <string>

#include "middleware/base/Buffer.h"
#include "middleware/base/LogicalClock.h"
#include "middleware/base/Time.h"
#include "middleware/sockets/InetAddress.h"
#include "middleware/transport/StreamType.h"

namespace Dideze {

using SequenceId = LogicalClockTmpl<uint16_t>;

enum class PacketType : uint8_t {
  Syn,
  Connect,
  Data,
  Disconnect,
  Ping,
  User,   ///< Outside any connection.
  Route,  ///< On its way to a router.
  Raw,    ///< The payload alone, without header or checksum.
};

/// A packet's header, in the order of the wire. Numbers are little-endian. The header is followed
/// by the 16-bit payload size if the flag says so, the payload, and a checksum byte.
struct PacketHeader {
  enum Flag : uint8_t {
    kAck = 0x08,
    kReliable = 0x10,
    kNeedsAck = 0x20,
    kHasSize = 0x40,  ///< Without it the packet runs to the end of its datagram.
    kMarked = 0x80,   ///< Carried for the layers above.
  };
  static constexpr uint8_t kTypeMask = 0x07;

  bool Has(Flag flag) const { return flags & flag; }
  bool IsHandshake() const { return type == PacketType::Syn || type == PacketType::Connect; }

  VirtualPort source;
  VirtualPort destination;
  PacketType type = PacketType::Syn;  ///< Shares one byte with the flags.
  uint8_t flags = 0;
  uint8_t sessionID = 0;
  uint32_t signature = 0;  ///< What the receiver expects from this sender.
  SequenceId sequenceID;
  uint32_t connectionSignature = 0;  ///< Handshake only: what the sender expects from the receiver.
  uint8_t partNumber = 0;            ///< Data only: 1, 2, ... for fragments, and 0 for the last.
};

/// A packet of the transport, shared by the queues, windows and timers that hold it. Guarded by the
/// network lock.
class Packet : public RefCountedObject {
 public:
  Packet(const Packet&) = delete;
  Packet& operator=(const Packet&) = delete;
  ~Packet() override;

  PacketHeader& Header() { return mHeader; }
  const PacketHeader& Header() const { return mHeader; }
  PacketType GetType() const { return mHeader.type; }
  bool HasFlag(PacketHeader::Flag flag) const { return mHeader.Has(flag); }
  SequenceId GetSeqId() const { return mHeader.sequenceID; }
  void SetSeqId(SequenceId id) { mHeader.sequenceID = id; }
  VirtualPort GetSourceVirtualPort() const { return mHeader.source; }
  void SetSourceVirtualPort(VirtualPort port) { mHeader.source = port; }
  VirtualPort GetDestinationVirtualPort() const { return mHeader.destination; }
  void SetDestinationVirtualPort(VirtualPort port) { mHeader.destination = port; }

  /// Null only for an outgoing packet without data.
  Buffer* GetPayload() const { return mPayload.Get(); }

  /// The sender of an incoming packet, the destination of an outgoing one.
  const InetAddress& GetPeerAddress() const { return mPeerAddress; }
  void SetPeerAddress(const InetAddress& address) { mPeerAddress = address; }
  uint16_t GetLocalPort() const { return mLocalPort; }
  void SetLocalPort(uint16_t port) { mLocalPort = port; }

  /// When the transport last sent or delivered the packet.
  Time GetIOTime() const { return mIOTime; }
  void SetIOTime(Time time) { mIOTime = time; }
  /// When it entered a PacketQueue; 0 while it is in none.
  Time GetQueuedTime() const { return mQueuedTime; }
  void SetQueuedTime(Time time) { mQueuedTime = time; }

  /// The bytes reserved for everything but the payload.
  static constexpr uint32_t GetOverhead() { return 29; }
  uint16_t GetSize() const;

  /// Writes one line to the trace log, if it has the flag or the stream type asks for it.
  virtual void Trace(uint32_t flag) const = 0;

  /// The packets alive in the process.
  static uint32_t GetNbPackets();

 protected:
  explicit Packet(Ref<Buffer> payload);

  void TraceImpl(uint32_t flag, VirtualPort localPort) const;

 private:
  PacketHeader mHeader;
  Ref<Buffer> mPayload;
  InetAddress mPeerAddress;
  uint16_t mLocalPort = 0;
  Time mIOTime;
  Time mQueuedTime;
};

}  // namespace Dideze
