#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "platform/net/NativeSocket.h"

namespace Dideze {

/// Where datagrams leave the middleware. The process has one current driver (see Socket), normally
/// the operating system's; a driver must outlive the sockets that it created.
class SocketDriver {
 public:
  using InetAddress = platform::SocketAddress;
  using TrafficType = platform::NativeSocket::Kind;
  using Result = platform::NativeSocket::Status;
  using Transfer = platform::NativeSocket::Transfer;

  /// A socket whose operations never block.
  class Socket {
   public:
    virtual ~Socket() = default;

    virtual bool Open(TrafficType type) = 0;
    virtual void Close() = 0;
    virtual bool Bind(uint16_t port) = 0;
    virtual Transfer RecvFrom(std::span<uint8_t> space, InetAddress& from) = 0;
    virtual Transfer SendTo(std::span<const uint8_t> data, const InetAddress& to) = 0;
    virtual Result Connect(const InetAddress& peer) = 0;
    virtual Transfer Recv(std::span<uint8_t> space) = 0;
    virtual Transfer Send(std::span<const uint8_t> data) = 0;
    virtual bool SetMulticastAddress(uint32_t /*address*/) { return true; }
  };

  struct PollInfo {
    Socket* socket = nullptr;
    bool forWriting = false;
    bool ready = false;  ///< Written by Poll.
  };
  static constexpr size_t kMaxPollEntries = platform::NativeSocket::kMaxWaits;

  virtual ~SocketDriver() = default;

  virtual std::unique_ptr<Socket> Create() = 0;

  /// Waits for any of at most kMaxPollEntries sockets. False when none became ready in time.
  virtual bool Poll(std::span<PollInfo> entries, uint32_t timeoutMs) = 0;
};

}  // namespace Dideze
