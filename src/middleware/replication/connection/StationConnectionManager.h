#pragma once

#include "middleware/objects/store/DOHandle.h"
#include "middleware/transport/ConnectionManager.h"

namespace Dideze {

/// Accepts the connections of the replication stream, and tags each with the handle of the station
/// at its other end. Owned by the ReplicationLayer; used under the system lock.
class StationConnectionManager : public ConnectionManager {
 public:
  /// Whether stations reach each other directly, or through the one that they joined.
  enum Topology : uint32_t { kDirect, kRouted, kDirectOrRouted };
  /// Read when a core is created.
  static inline std::atomic<Topology> s_Topology = kDirect;
  static Topology GetTopology() { return s_Topology; }

  explicit StationConnectionManager(EndPointEventHandler* handler);
  ~StationConnectionManager() override { Terminate(); }
  /// Null without a core.
  static StationConnectionManager* GetInstance();

  /// What this station sends with a connection request. The target may be unknown.
  static Ref<Buffer> CreateConnectionData(DOHandle target);
  /// Points the URL at the replication stream, on the well-known port unless it names another.
  static void CompleteURL(StationURL* url);

  void DenyIncomingConnectionsFromNewStation() { mAcceptsNewStations = false; }
  /// Set while a join that has failed is being undone.
  bool IsDisconnectingFromSession() const { return mDisconnectingFromSession; }
  void SetIsDisconnectingFromSession(bool on) { mDisconnectingFromSession = on; }

  void Receive(ConnectionOrientedStream* stream, Buffer* data, const StationURL& from) override;

 private:
  bool FilterConnectionRequest(ConnectionOrientedStream* stream, const StationURL& from,
                               Buffer* data, EndPoint* endPoint) override;
  bool MayConnectAs(DOHandle station, const EndPoint* endPoint) const;

  bool mAcceptsNewStations = true;
  bool mDisconnectingFromSession = false;
};

}  // namespace Dideze
