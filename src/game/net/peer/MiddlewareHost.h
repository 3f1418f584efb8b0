#pragma once

#include <memory>

namespace platform {
class Thread;
}

/// Configures the middleware for the game, keeps its network up and runs its jobs on the network
/// thread. Owned by Net.
class MiddlewareHost {
 public:
  MiddlewareHost();
  ~MiddlewareHost();

  /// On a stepped clock the thread rests and this runs the jobs instead, between two frames.
  void Poll();

  /// For a game that is about to end: from a moment later on, it waits for no other machine.
  static void LimitFarewells();

  /// Charges what the middleware allocates to the heap "server_login".
  static void UseLoginHeap(bool use);

 private:
  struct Resources;

  std::unique_ptr<Resources> mResources;
  std::unique_ptr<platform::Thread> mThread;
};
