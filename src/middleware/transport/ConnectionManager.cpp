#include "middleware/transport/ConnectionManager.h"

#include <algorithm>
#include <cctype>

#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"
#include "middleware/transport/JobConnectEndPoint.h"
#include "middleware/transport/RootTransport.h"
#include "middleware/transport/udp/Router.h"

namespace Dideze {
namespace {

Router* NetworkRouter() { return RootTransport::GetInstance()->GetRouter(); }

void CompleteDisconnect(uint32_t callID, EndPoint* endPoint, qResult result) {
  if (CallContext* context = CallContextRegister::GetInstance()->GetCallContext(callID)) {
    result ? context->SignalSuccess(result) : context->SignalFailure(result);
  }
  endPoint->Close();
}

}  // namespace

ConnectionOrientedStream* StreamTable::FindStream(const StationURL& url) const {
  for (ConnectionOrientedStream* stream : mStreams) {
    if (stream->ResponsibleForURL(url)) return stream;
  }
  return nullptr;
}

ConnectionOrientedStream* StreamTable::FindStream(std::string_view scheme) const {
  const auto lower = [](unsigned char c) { return std::tolower(c); };
  for (ConnectionOrientedStream* stream : mStreams) {
    if (std::ranges::equal(stream->GetURLType(), scheme, {}, lower, lower)) return stream;
  }
  return nullptr;
}

ConnectionManager::ConnectionManager(EndPointEventHandler* handler, bool directConnect,
                                     bool routing)
    : m_pEndPointEventHandler(handler), m_bDirectConnect(directConnect), m_bRouting(routing) {
  ScopedCS lock(Network::GetLock());
  m_oComponentState.Initialize();
  if (routing) NetworkRouter()->EnableRouting(true);
}

void ConnectionManager::Terminate() {
  ScopedCS lock(Network::GetLock());
  m_oComponentState.Terminate();
}

void ConnectionManager::AttachStream(ConnectionOrientedStream* stream) {
  ScopedCS lock(Network::GetLock());
  stream->RegisterEventHandler(this);
  m_oStreamTable.Add(stream);
}

void ConnectionManager::RegisterConnectionFilter(ConnectionFilter filter) {
  ScopedCS lock(Network::GetLock());
  m_pfConnectionFilter = std::move(filter);
}

EndPoint* ConnectionManager::OpenEndPoint(const StationURL& url) {
  ScopedCS lock(Network::GetLock());
  ConnectionOrientedStream* stream = m_oStreamTable.FindStream(url);
  EndPoint* endPoint = stream ? stream->OpenEndPoint(url) : nullptr;
  if (endPoint) endPoint->RegisterEventHandler(m_pEndPointEventHandler);
  return endPoint;
}

bool ConnectionManager::Connect(CallContext* context, const StationURL& url, EndPoint** out,
                                uint32_t timeoutMs) {
  return ConnectImpl(context, nullptr, nullptr, {url}, out, timeoutMs);
}

bool ConnectionManager::ConnectImpl(CallContext* context, Buffer* connectData, Buffer* responseData,
                                    const qList<StationURL>& urls, EndPoint** out,
                                    uint32_t timeoutMs) {
  ScopedCS lock(Network::GetLock());
  if (!context->InitiateCall()) return false;
  Scheduler::GetInstance()->Queue(
      MakeRef<JobConnectEndPoint>(this, context->GetID(), connectData, responseData, urls, out,
                                  Time::ConvertTimeoutToDeadline(timeoutMs)));
  return true;
}

bool ConnectionManager::Disconnect(CallContext* context, EndPoint* endPoint) {
  ScopedCS lock(Network::GetLock());
  if (!context->InitiateCall()) return false;
  return static_cast<bool>(endPoint->_Disconnect(
      std::bind_front(CompleteDisconnect, context->GetID()), kDisconnectTimeoutMs));
}

void ConnectionManager::SetRouterAddress(const InetAddress& address) {
  ScopedCS lock(Network::GetLock());
  if (m_bRouting) m_oRouterAddress = address;
}

void ConnectionManager::ConfigureEndPointForRouting(EndPoint* endPoint) {
  ScopedCS lock(Network::GetLock());
  if (m_oRouterAddress.GetAddress() == 0) return;
  endPoint->SetMaxSilenceTime(kInfiniteTimeout);
  endPoint->DisableKeepAlive();
  NetworkRouter()->GetRoutingTable().Add(endPoint->GetURL().GetInetAddress(), m_oRouterAddress,
                                         true);
}

void ConnectionManager::ConstructAndAssociateRoutingURL(uint16_t id, const StationURL& target,
                                                        StationURL* out) {
  ScopedCS lock(Network::GetLock());
  out->SetInetAddress(
      NetworkRouter()->ConstructAndAssociateRoutingAddress(id, target.GetInetAddress()));
}

bool ConnectionManager::ConnectionRequest(ConnectionOrientedStream* stream, const StationURL& from,
                                          Buffer* data, EndPoint* endPoint) {
  if (!m_bAcceptConnections || !FilterConnectionRequest(stream, from, data, endPoint)) return false;
  endPoint->RegisterEventHandler(m_pEndPointEventHandler);
  return true;
}

bool ConnectionManager::FilterConnectionRequest(ConnectionOrientedStream*, const StationURL&,
                                                Buffer* data, EndPoint* endPoint) {
  if (!m_pfConnectionFilter) return true;
  const auto reply = MakeRef<Buffer>();
  if (!m_pfConnectionFilter(data, reply.Get(), endPoint)) return false;
  if (data) *data = *reply;
  return true;
}

}  // namespace Dideze
