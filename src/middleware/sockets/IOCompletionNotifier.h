#pragma once

#include <array>
#include <optional>
#include <span>

#include "middleware/sockets/InetAddress.h"
#include "middleware/sockets/SocketDriver.h"

namespace Dideze {

class Socket;

/// One send or receive. It stays complete until the socket's owner collects it with Reset.
struct IOCompletionContext {
  enum class State : uint8_t { Idle, Pending, Complete };
  enum class Operation : uint8_t { None, Send, Receive };

  void Reset() { *this = {}; }

  Socket* socket = nullptr;
  Operation operation = Operation::None;
  std::span<uint8_t> bytes;  ///< The data to send, or the room to receive.
  InetAddress peer;          ///< The destination, or the sender once a receive is complete.
  State state = State::Idle;
  uint32_t byteCount = 0;
  bool failed = false;
};

/// Owns the completion contexts of a transport's sockets, and finishes their pending operations as
/// the sockets become ready. The transport owns it and guards it with the network lock.
class IOCompletionNotifier {
 public:
  /// Null when every slot is taken.
  IOCompletionContext* CreateIOCompletionContext();
  void DeleteIOCompletionContext(IOCompletionContext* context);

  /// True when an operation is complete, or a socket became ready within the time.
  bool WaitForIOCompletion(uint32_t timeoutMs);

 private:
  static constexpr size_t kNbSlots = SocketDriver::kMaxPollEntries;

  bool WaitForPollIOCompletion(uint32_t timeoutMs);

  std::array<std::optional<IOCompletionContext>, kNbSlots> mContexts;
};

}  // namespace Dideze
