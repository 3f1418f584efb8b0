#pragma once

#include "middleware/base/RootObject.h"

namespace Dideze {

class CallContext;
class StationProbeList;

/// Finds out whether stations can be reached. Supplied by the back-end client.
class ConnectivityTester : public VirtualRootObject {
 public:
  /// Starts a call that succeeds once every station of the list has answered.
  virtual bool ProbeStations(CallContext* context, StationProbeList* stations,
                             uint32_t timeoutMs) = 0;
};

/// Hands probing requests to the registered tester. Part of the Network; safe on any thread.
class ConnectivityManager {
 public:
  /// Null without a network.
  static ConnectivityManager* GetInstance();

  /// Only one tester is registered at a time; it is lent.
  bool RegisterConnectivityTester(ConnectivityTester* tester);
  bool UnregisterConnectivityTester();
  bool HasConnectivityTester() const;

  /// Forgets the list's earlier results. False without a tester.
  bool ProbeStations(CallContext* context, StationProbeList* stations, uint32_t timeoutMs);

  /// For the tester: starts NAT traversal towards every URL of the stations.
  void InitiateProbes(const StationProbeList& stations);

 private:
  ConnectivityTester* mTester = nullptr;
};

}  // namespace Dideze
