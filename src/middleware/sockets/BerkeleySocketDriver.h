#pragma once

#include "middleware/sockets/SocketDriver.h"

namespace Dideze {

/// The driver over the operating system's sockets.
class BerkeleySocketDriver : public SocketDriver {
 public:
  /// Its sockets listen on that address of the machine.
  constexpr explicit BerkeleySocketDriver(uint32_t localAddress = platform::kAnyAddress)
      : mLocalAddress(localAddress) {}

  std::unique_ptr<Socket> Create() override;
  bool Poll(std::span<PollInfo> entries, uint32_t timeoutMs) override;

 private:
  class BerkeleySocket;

  uint32_t mLocalAddress;
};

}  // namespace Dideze
