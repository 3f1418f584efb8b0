#pragma once

#include <memory>

#include "middleware/objects/store/DOHandle.h"

namespace Dideze {

class DOOperation;
class IteratorOverDOs;

/// The layer above the objects, which connects the stations. The DOCore owns it, and it owns the
/// replication stream and the services on that stream. Called under the system lock.
class PeerLayer : public VirtualRootObject {
 public:
  enum Connection : uint32_t { kConnected, kRefused, kConnecting };

  virtual Connection ConnectStation(DOHandle station) = 0;
  /// After kConnecting: executes the operation once the station is connected, or else drops it.
  virtual void QueueOperation(DOHandle station, std::unique_ptr<DOOperation> operation) = 0;
  /// Whether there is a session, and it is being ended for all of its stations.
  virtual bool SessionIsTerminating() const = 0;
};

/// A host's own way to reach many stations at once. Installed and used under the system lock.
class MulticastInterface {
 public:
  static inline MulticastInterface* s_pMulticastInterface = nullptr;
  static MulticastInterface* GetInstance() { return s_pMulticastInterface; }

  virtual ~MulticastInterface() = default;
  virtual void SessionCreated() = 0;
  virtual void AddStation(DOHandle station) = 0;
  virtual void Send(IteratorOverDOs& stations, Message& message, uint32_t flags) = 0;
};

}  // namespace Dideze
