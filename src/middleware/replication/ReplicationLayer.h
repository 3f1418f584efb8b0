#pragma once

#include "middleware/replication/DOSubset.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/replication/connection/StationConnectionManager.h"
#include "middleware/replication/connection/StationManager.h"
#include "middleware/rudp/RUDPStream.h"
#include "middleware/session/MessageBundle.h"
#include "middleware/session/StationDataSets.h"
#include "middleware/session/discovery/SessionDiscoveryTable.h"

namespace Dideze {

/// The replication stream and the services on it. Owned by the DOCore; used under the system lock.
class ReplicationLayer : public PeerLayer {
 public:
  ReplicationLayer();
  ~ReplicationLayer() override;

  /// Null without a core.
  static ReplicationLayer* GetInstance();
  /// One of the members of the instance, or null without a core.
  template <class T>
  static T* Find(T ReplicationLayer::*member) {
    ReplicationLayer* layer = GetInstance();
    return layer ? &(layer->*member) : nullptr;
  }

  Connection ConnectStation(DOHandle station) override;
  void QueueOperation(DOHandle station, std::unique_ptr<DOOperation> operation) override;
  bool SessionIsTerminating() const override;

  /// First, so that it outlives all that hold its end points.
  RUDPStream stream{StreamType::Replication, nullptr};
  BundlingPolicy bundlingPolicy;
  ObjDupProtocol protocol{stream};
  StationConnectionManager connectionManager{&protocol};
  StationManager stationManager;
  SessionDiscoveryTable discoveryTable;
  DOSubset userObjects{"UserDOs", MakeRef<UserDOFilter>()};
  /// The host fills it in before it creates or joins a session.
  StationIdentification localIdentification;
};

}  // namespace Dideze
