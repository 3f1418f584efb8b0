#include "middleware/replication/ReplicationLayer.h"

#include "middleware/objects/DOCore.h"
#include "middleware/replication/connection/JobConnectStation.h"
#include "middleware/session/Session.h"

namespace Dideze {
namespace {

/// Each message is a packet of its own, and a player sends dozens a second. On a long or lossy link
/// the usual window would hold them up for seconds.
constexpr uint32_t kWindowSize = 64;

}  // namespace

ReplicationLayer::ReplicationLayer() {
  stream.GetSettings()->windowSize = kWindowSize;
  stream.GetSettings()->bundling.Disable();
  stream.Initialize();
  connectionManager.AttachStream(&stream);
  stationManager.Initialize();
  userObjects.Initialize();
}

ReplicationLayer::~ReplicationLayer() { stream.Teardown(); }

ReplicationLayer* ReplicationLayer::GetInstance() {
  const DOCore* core = DOCore::GetInstance();
  return core ? static_cast<ReplicationLayer*>(core->GetPeerLayer()) : nullptr;
}

PeerLayer::Connection ReplicationLayer::ConnectStation(DOHandle station) {
  return stationManager.ConnectStation(station);
}

void ReplicationLayer::QueueOperation(DOHandle station, std::unique_ptr<DOOperation> operation) {
  stationManager.GetLatestConnectionJob(station)->QueueOperation(std::move(operation));
}

bool ReplicationLayer::SessionIsTerminating() const { return Session::IsTerminating(); }

}  // namespace Dideze
