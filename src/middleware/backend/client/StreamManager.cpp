#include "middleware/backend/client/StreamManager.h"

#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

constexpr size_t kMaxAccessKeyLength = 127;
constexpr uint32_t kMaxSilenceMs = 60'000;
constexpr uint32_t kKeepAliveMs = 10'000;

constexpr uint32_t kMainSocket = 0;
constexpr uint32_t kDistinctSocket = 2;

/// Guarded by the network lock.
constinit char s_szSandboxAccessKey[kMaxAccessKeyLength + 1] = {};

}  // namespace

StreamManager::StreamManager(Stream::Type type, RootTransport* transport)
    : mStream(type, transport) {
  SetStreamKey();
  mStream.GetSettings()->SetMaxSilenceTime(kMaxSilenceMs);
  mStream.GetSettings()->SetKeepAliveTimeout(kKeepAliveMs);
  mConnectionManager.AttachStream(&mStream);
}

StreamManager::~StreamManager() {
  ScopedCS lock(Network::GetLock());
  mSecureStream.reset();
  if (mStream.IsListening()) mStream.StopListen();
  if (mPort != 0) mStream.GetTransport()->StopListen(mPort);
  mStream.Teardown();
}

void StreamManager::SetSandboxAccessKey(const String& key) {
  ScopedCS lock(Network::GetLock());
  s_szSandboxAccessKey[key.Str().copy(s_szSandboxAccessKey, kMaxAccessKeyLength)] = '\0';
}

String StreamManager::GetSandboxAccessKey() {
  ScopedCS lock(Network::GetLock());
  return s_szSandboxAccessKey;
}

void StreamManager::SetStreamKey() { mStream.GetSettings()->SetKey(GetSandboxAccessKey()); }

bool StreamManager::Initialize(uint16_t port, uint8_t streamID, uint32_t flags) {
  ScopedCS lock(Network::GetLock());
  if (mStream.IsListening()) return false;
  mConnectionManager.SetAcceptConnections(flags & kAcceptConnections);

  const bool exact = flags & kExactAddress;
  if (!mStream.Initialize() || !BindPort(port, exact)) return false;
  if (mStream.StartListen(streamID) || (!exact && mStream.StartListen(0))) return true;
  mStream.GetTransport()->StopListen(std::exchange(mPort, 0));
  return false;
}

bool StreamManager::BindPort(uint16_t port, bool exact) {
  const bool distinct = s_ssUseDistinctPort.GetValue() != 0;
  const auto bind = [&](uint16_t wanted) {
    return mStream.GetTransport()->StartListen(wanted, &mPort, !distinct,
                                               distinct ? kDistinctSocket : kMainSocket);
  };
  if (!bind(port) && (exact || !bind(0))) return false;
  if (distinct) mStream.SetPreferredPortNumber(mPort);
  return true;
}

void StreamManager::AssociateSecureStream(std::unique_ptr<ConnectionOrientedStream> stream,
                                          ConnectionManager::ConnectionFilter filter) {
  ScopedCS lock(Network::GetLock());
  mSecureStream = std::move(stream);
  mConnectionManager.AttachStream(mSecureStream.get());
  mConnectionManager.RegisterConnectionFilter(std::move(filter));
}

void ClientStreamManager::Receive(EndPoint* endPoint, Buffer* message) {
  GetProtocolRequestBroker()->Receive(endPoint, message);
}

void ClientStreamManager::FaultDetection(EndPoint* endPoint, uint32_t reason) {
  GetProtocolRequestBroker()->FaultDetection(endPoint, reason);
}

void ClientStreamManager::PeerDisconnected(EndPoint* endPoint) {
  GetProtocolRequestBroker()->PeerDisconnected(endPoint);
}

}  // namespace Dideze
