#pragma once

#include <cstdint>
#include <map>
#include <span>

#include "platform/net/Ipv4.h"

namespace platform {

/// One IPv4 socket of the operating system, closed on destruction. Its owner serialises its use.
class NativeSocket {
 public:
  enum class Kind { Datagram, Stream };
  enum class Status { Done, Failed, WouldBlock, InProgress };

  struct Transfer {
    Status status = Status::Failed;
    uint32_t bytes = 0;
  };

  /// One question to Poll, and its answer. A socket in error counts as ready, so that the next
  /// operation collects the error.
  struct Wait {
    const NativeSocket* socket = nullptr;
    bool forWriting = false;
    bool ready = false;
  };
  static constexpr size_t kMaxWaits = 8;

  NativeSocket() = default;
  NativeSocket(const NativeSocket&) = delete;
  NativeSocket& operator=(const NativeSocket&) = delete;
  ~NativeSocket() { Close(); }

  bool Open(Kind kind);
  void Close();
  bool SetNonBlocking();
  bool SetBroadcast(bool allowed);

  /// Fails when the port is taken; port 0 lets the system choose.
  bool Bind(uint16_t port, uint32_t address = kAnyAddress);
  uint16_t BoundPort() const;

  Status Connect(const SocketAddress& peer);
  Transfer Send(std::span<const uint8_t> data);
  /// A peer that has written gets its answer from the very address that it wrote to.
  Transfer SendTo(std::span<const uint8_t> data, const SocketAddress& to);
  Transfer Receive(std::span<uint8_t> space);
  Transfer ReceiveFrom(std::span<uint8_t> space, SocketAddress& from);

  /// Waits for the first kMaxWaits entries. False when none became ready in time.
  static bool Poll(std::span<Wait> waits, int timeoutMs);

  /// The system's error number for this thread's last failed operation.
  static int LastError();

 private:
  static constexpr size_t kMaxPeers = 1024;

  int mDescriptor = -1;
  /// By peer, the machine's own address to which it last wrote.
  std::map<SocketAddress, uint32_t> mOwnAddresses;
};

}  // namespace platform
