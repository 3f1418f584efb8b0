#include "middleware/replication/connection/StationConnectionManager.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/replication/ReplicationLayer.h"
#include "middleware/session/Station.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {

StationConnectionManager::StationConnectionManager(EndPointEventHandler* handler)
    : ConnectionManager(handler, GetTopology() != kRouted, GetTopology() != kDirect) {
  SetAcceptConnections(true);
}

StationConnectionManager* StationConnectionManager::GetInstance() {
  return ReplicationLayer::Find(&ReplicationLayer::connectionManager);
}

Ref<Buffer> StationConnectionManager::CreateConnectionData(DOHandle target) {
  Message data;
  AddValues(data, Station::GetLocalStation(), target);
  return data.GetBuffer();
}

void StationConnectionManager::CompleteURL(StationURL* url) {
  if (url->GetPortNumber() == 0) url->SetPortNumber(RootTransport::GetWellKnownPortNumber());
  url->SetStreamType(StreamType::Replication);
  url->SetStreamID(ObjDupProtocol::kStreamID);
}

void StationConnectionManager::Receive(ConnectionOrientedStream*, Buffer* data,
                                       const StationURL& from) {
  if (data) SessionDiscoveryTable::GetInstance()->ReceiveMessage(*data, from);
}

bool StationConnectionManager::FilterConnectionRequest(ConnectionOrientedStream*, const StationURL&,
                                                       Buffer* data, EndPoint* endPoint) {
  constexpr const char* kInvalid =
      "StationConnectionManager received an invalid connection request";
  if (!data) {
    _QLOG(EventLog::Warning, "%s (no connection buffer)", kInvalid);
    return false;
  }
  Message request(data);
  DOHandle caller, target;
  if (!ExtractValues(request, caller, target)) {
    _QLOG(EventLog::Error, "%s.  Failed to extract the connection data.", kInvalid);
    return false;
  }
  data->Clear();

  // The session master connects back to a joiner before the welcome tells it either handle.
  const DOHandle local = Station::GetLocalStation();
  if (!local.IsValid()) return true;
  if (target.IsValid() && target != local) {
    _QLOG(EventLog::Fatal, "%s.  %x connected to %x, thinking it was %x.", kInvalid,
          caller.GetValue(), local.GetValue(), target.GetValue());
    return false;
  }
  if (!caller.IsValid()) return true;
  if (!MayConnectAs(caller, endPoint)) return false;
  endPoint->SetConnectionID(caller.GetValue());
  return true;
}

bool StationConnectionManager::MayConnectAs(DOHandle handle, const EndPoint* endPoint) const {
  if (!handle.IsA(Station::s_uiClassID) || handle == Station::GetLocalStation()) return false;
  if (const Station* station = Station::Find(handle)) {
    return !station->IsConnected() || station->GetEndPoint() == endPoint;
  }
  return mAcceptsNewStations || StationManager::GetInstance()->GetLatestConnectionJob(handle);
}

}  // namespace Dideze
