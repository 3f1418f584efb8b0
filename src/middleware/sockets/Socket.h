#pragma once

#include <memory>
#include <span>

#include "middleware/sockets/InetAddress.h"
#include "middleware/sockets/SocketDriver.h"

namespace Dideze {

struct IOCompletionContext;

/// A socket that never blocks: an operation finishes at once or stays pending in its completion
/// context, for the notifier to issue again. The transport owns it and guards it with the network
/// lock.
class Socket {
 public:
  struct PortRange {
    uint16_t first = 9104;
    uint16_t last = 9199;
  };

  /// `type` means nothing here; the transport compares it when it looks for a socket to share.
  explicit Socket(uint32_t type);

  bool Open(bool datagram);
  void Close();
  bool IsClosed() const { return mState == State::Closed; }

  /// Port 0 takes the first free port of the search range, which is written back to `address`.
  bool Bind(InetAddress* address);
  const InetAddress& GetAddress() const { return mAddress; }
  uint32_t GetType() const { return mType; }

  /// Both return false on failure, which also completes the context. The bytes must stay valid
  /// until the context is complete.
  bool Send(std::span<uint8_t> data, const InetAddress& to, IOCompletionContext* context);
  bool Recv(std::span<uint8_t> space, IOCompletionContext* context);

  SocketDriver::Socket* GetDriverSocket() const { return mDriverSocket.get(); }

  /// Process-wide settings, to be changed only while no socket exists. A null driver stands for the
  /// operating system's.
  static void SetDriver(SocketDriver* driver) { sSocketDriver = driver; }
  static SocketDriver& GetDriver();
  static void SetPortSearchRange(PortRange range) { sPortSearchRange = range; }

 private:
  enum class State { Open, Bound, Closed };

  static bool ProcessDriverSocketResult(SocketDriver::Transfer transfer,
                                        IOCompletionContext* context);

  static SocketDriver* sSocketDriver;
  static PortRange sPortSearchRange;

  State mState = State::Closed;
  InetAddress mAddress;
  bool mDatagram = true;
  uint32_t mType = 0;
  std::unique_ptr<SocketDriver::Socket> mDriverSocket;
};

}  // namespace Dideze
