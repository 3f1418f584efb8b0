#pragma once

#include "middleware/sockets/SocketDriver.h"

namespace Dideze {

/// The driver over the operating system's sockets. It has no state of its own.
class BerkeleySocketDriver : public SocketDriver {
 public:
  std::unique_ptr<Socket> Create() override;
  bool Poll(std::span<PollInfo> entries, uint32_t timeoutMs) override;

 private:
  class BerkeleySocket;
};

}  // namespace Dideze
