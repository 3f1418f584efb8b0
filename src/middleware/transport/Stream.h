#pragma once

#include "middleware/base/RootObject.h"
#include "middleware/transport/StreamSettings.h"
#include "middleware/transport/StreamType.h"

namespace Dideze {

class Packet;

/// Receives the packets addressed to one virtual port, once it is registered with the transport's
/// stream manager. Owned by the service that uses it, and called under the network lock.
class Stream : public VirtualRootObject {
 public:
  using Type = StreamType;

  explicit Stream(Type type);
  Stream(const Stream&) = delete;
  Stream& operator=(const Stream&) = delete;

  Type GetType() const { return mType; }
  StreamSettings* GetSettings() const { return GetSettings(mType); }
  static StreamSettings* GetSettings(Type type);

  /// False has the packet logged as rejected. A stream that keeps the packet takes a reference.
  virtual bool ReceiveIncomingPacket(uint16_t localPort, uint8_t sourcePort, Packet* packet) = 0;
  /// Called in every pass of the transport.
  virtual void DoWork() = 0;

 private:
  Type mType;
};

}  // namespace Dideze
