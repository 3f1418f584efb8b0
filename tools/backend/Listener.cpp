#include "backend/Listener.h"

namespace Dideze {
namespace {

constexpr uint8_t kStreamID = 1;
constexpr uint32_t kSocketType = 0;

}  // namespace

Listener::Listener(EndPointEventHandler& handler, ConnectionManager::ConnectionFilter filter)
    : mManager(mTransport, handler) {
  mTransport.Initialize();
  mManager.GetConnectionManager()->RegisterConnectionFilter(std::move(filter));
  mManager.GetConnectionManager()->SetAcceptConnections(true);
}

// The port is not published: it is no address of a station that shares the process.
bool Listener::Listen(uint16_t port) {
  if (!mTransport.StartListen(port, nullptr, false, kSocketType)) return false;
  RUDPStream& stream = *mManager.GetStream();
  stream.SetPreferredPortNumber(port);
  return stream.Initialize() && stream.StartListen(kStreamID);
}

}  // namespace Dideze
