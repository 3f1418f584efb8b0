#pragma once

#include <cstdint>
#include <memory>
#include <vector>

namespace Dideze {
class VuvU;
}

/// The middleware's peer-to-peer layer, for the length of one session. The net session owns it.
/// Destroying it only starts a teardown, which Poll finishes and the next one waits for.
class DidezeSession {
 public:
  /// With `create`, this machine hosts a new session; without, it is ready to join one.
  explicit DidezeSession(bool create);
  ~DidezeSession();

  static void Poll();
  static bool StillDeleting();
  static void FinishDeleting();

  // What the middleware knows of the session. A machine is 0 outside one.
  static uint32_t LocalMachine();
  static uint32_t HostMachine();
  static bool IsMaster();
  /// Whether the host is leaving or lost, so that another machine is about to take its place.
  static bool IsHostGoing();
  /// The time that all its machines share.
  static uint64_t SessionTimeMs();

  /// The machines that have joined this one, whether or not they have a player.
  static std::vector<uint32_t> OtherMachines();
  /// Has every machine of the session let go of that one. For the host.
  static void Drop(uint32_t machine);

  /// Drops the connections of a join in progress, without waiting for them to time out.
  static void CancelJoinSession();

  /// Whether this machine has become the host since the last call.
  bool HasHostLeft();
  struct Departure {
    uint32_t machine = 0;
    bool isLoss = false;  ///< It fell silent, and did not take its leave.
  };
  /// Those since the last call.
  std::vector<Departure> TakeDepartures();

 private:
  class VuvUCallback;

  std::unique_ptr<Dideze::VuvU> mFacade;
  std::unique_ptr<VuvUCallback> mCallback;
};
