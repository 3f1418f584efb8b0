// The ports on which the station listens.

#include "middleware/base/SystemError.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOError.h"
#include "middleware/objects/calls/CallRegister.h"
#include "middleware/objects/store/IteratorOverDOs.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/replication/connection/StationConnectionManager.h"
#include "middleware/session/Station.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {

/// The port that was opened, or 0.
uint16_t ObjDupProtocol::Listen(uint16_t port) {
  constexpr uint32_t kPeerSocket = 0;
  if (!mStream.GetTransport()->StartListen(port, &port, true, kPeerSocket)) return 0;
  if (!mStream.IsListening()) mStream.StartListen(kStreamID);
  return port;
}

bool ObjDupProtocol::ListenOnWellKnown() {
  ScopedCS lock(Scheduler::SystemLock());
  if (mWellKnownPort == 0) mWellKnownPort = Listen(RootTransport::GetWellKnownPortNumber());
  return mWellKnownPort != 0;
}

bool ObjDupProtocol::ListenOnArbitrary() {
  ScopedCS lock(Scheduler::SystemLock());
  if (mArbitraryPort == 0) mArbitraryPort = Listen(0);
  if (mArbitraryPort == 0) SystemError::SignalError(DOError::kTransportNotFound);
  return mArbitraryPort != 0;
}

bool ObjDupProtocol::ListenOnAnyPort() {
  return IsListening() || ListenOnWellKnown() || ListenOnArbitrary();
}

bool ObjDupProtocol::IsListening(uint16_t* port) const {
  ScopedCS lock(Scheduler::SystemLock());
  const uint16_t inUse = mWellKnownPort != 0 ? mWellKnownPort : mArbitraryPort;
  if (port && inUse != 0) *port = inUse;
  return inUse != 0;
}

void ObjDupProtocol::StopToListen() {
  ScopedCS lock(Scheduler::SystemLock());
  if (mStream.IsListening()) mStream.StopListen();
  for (uint16_t* port : {&mWellKnownPort, &mArbitraryPort}) {
    if (*port != 0) mStream.GetTransport()->StopListen(std::exchange(*port, 0));
  }
  CallRegister::GetInstanceRef().CancelPendingCalls();
}

bool ObjDupProtocol::ShouldGrabWellKnown() const {
  const Station* local = Station::GetLocalInstance();
  if (!local || !IsListening() || IsListeningOnWellKnown()) return false;
  for (const Station& station : SelectionIteratorTemplate<Station>()) {
    if (station.GetMachineUniqueID() == local->GetMachineUniqueID() &&
        station.GetHandle() < local->GetHandle()) {
      return false;
    }
  }
  return true;
}

void ObjDupProtocol::AddLocalURLs(Station* station) {
  constexpr uint32_t kRouterStationID = 1;
  if (StationConnectionManager::GetTopology() == StationConnectionManager::kRouted &&
      station->GetStationID() != kRouterStationID) {
    return;
  }
  ConnectionInfo& info = station->GetConnectionInfo();
  const qList<StationURL> urls = Network::GetInstance()->GetLocalURLs();
  if (!urls.empty() && urls.front().IsPublic()) info.SetURL(0, urls.front().GetURL());
  for (const StationURL& url : urls) info.AddURL(url);
}

}  // namespace Dideze
