#include "middleware/backend/client/ServiceClient.h"

#include <algorithm>

#include "middleware/backend/client/StreamManager.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/rmc/ProtocolRequestBroker.h"

namespace Dideze {

bool ServiceClient::Bind(Credentials* credentials) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!PrepareForConnection(credentials)) return false;
  ConnectionStateHasChanged();
  return true;
}

bool ServiceClient::Unbind() {
  ScopedCS lock(Scheduler::SystemLock());
  SetCredentials(nullptr);
  ConnectionStateHasChanged();
  return true;
}

bool ServiceClient::PrepareForConnection(Credentials* credentials) {
  // Credentials without a stream manager are those of a login that has ended.
  if (!credentials || !credentials->GetStreamManager()) return false;
  SetCredentials(credentials);
  mStreamManager = credentials->GetStreamManager();
  if (!mProtocolsRegistered) mProtocolsRegistered = RegisterProtocols();
  return mProtocolsRegistered;
}

EndPoint* ServiceClient::GetConnection(uint8_t protocolID) const {
  return mCredentials ? mCredentials->GetConnection(protocolID) : nullptr;
}

bool ServiceClient::IsConnected() const { return EveryConnection(&EndPoint::IsConnected); }

bool ServiceClient::IsFaulty() const { return EveryConnection(&EndPoint::IsFaulty); }

bool ServiceClient::EveryConnection(bool (EndPoint::*test)() const) const {
  return mProtocolsRegistered && std::ranges::all_of(mProtocols, [&](const Protocol* protocol) {
           const EndPoint* connection = GetConnection(protocol->GetProtocolID());
           return connection && (connection->*test)();
         });
}

void ServiceClient::UseLocalLoopback(uint32_t pid, uint32_t cid) {
  for (Protocol* protocol : mProtocols) protocol->UseLocalLoopback(pid, cid);
}

void ServiceClient::ConnectionStateHasChanged() {
  for (Protocol* protocol : mProtocols) {
    protocol->SetOutgoingConnection(GetConnection(protocol->GetProtocolID()));
    protocol->AssociateProtocolRequestBroker(mStreamManager->GetProtocolRequestBroker());
  }
}

bool ServiceClient::RegisterProtocol(Protocol* protocol) {
  if (!mStreamManager || std::ranges::count(mProtocols, protocol) != 0) return false;
  if (!mStreamManager->GetProtocolRequestBroker()->RegisterProtocol(protocol)) return false;
  protocol->SetOutgoingConnection(GetConnection(protocol->GetProtocolID()));
  mProtocols.push_back(protocol);
  return true;
}

bool ServiceClient::RegisterExtraProtocol(Protocol* protocol) {
  const uint8_t id = protocol->GetProtocolID();
  return id >= kFirstExtraProtocolID && RegisterProtocol(protocol) && GetConnection(id);
}

bool ServiceClient::RegisterExtraProtocol(Protocol* protocol, uint8_t protocolID) {
  protocol->SetProtocolID(protocolID);
  protocol->SetFlag(Protocol::RegisterWithBroker);
  return RegisterExtraProtocol(protocol);
}

bool ServiceClient::UnregisterProtocol(Protocol* protocol) {
  if (std::erase(mProtocols, protocol) == 0) {
    _QLOG(EventLog::Fatal,
          "The protocol is not found in the list (it was possibly never registered)");
    return false;
  }
  mStreamManager->GetProtocolRequestBroker()->UnregisterProtocol(protocol);
  return true;
}

// A registration that failed half-way has left protocols with the broker too.
bool ServiceClient::UnregisterProtocols() {
  ScopedCS lock(Scheduler::SystemLock());
  while (!mProtocols.empty()) UnregisterProtocol(mProtocols.front());
  return std::exchange(mProtocolsRegistered, false);
}

}  // namespace Dideze
