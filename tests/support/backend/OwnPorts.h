#pragma once

#include <unistd.h>

#include "middleware/sockets/Socket.h"
#include "middleware/transport/RootTransport.h"

/// Where this process starts to look for a free port. Tests run side by side, and one that took the
/// port of another's dead station would get its packets.
inline uint16_t FirstOwnPort() { return static_cast<uint16_t>(10'000 + getpid() % 2'000 * 10); }

/// Keeps the stations of this process to such ports.
inline void UseOwnPorts() {
  Dideze::Socket::SetPortSearchRange(
      {FirstOwnPort(), static_cast<uint16_t>(FirstOwnPort() + 1000)});
  Dideze::RootTransport::s_uiWellKnownPortNumber = 0;
}
