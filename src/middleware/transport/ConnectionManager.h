#pragma once

#include <functional>
#include <vector>

#include "middleware/core/SystemComponent.h"
#include "middleware/transport/ConnectionOrientedStream.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {

/// The streams attached to a connection manager, which it does not own.
class StreamTable {
 public:
  void Add(ConnectionOrientedStream* stream) { mStreams.push_back(stream); }

  /// The first that serves the URL, or the scheme of that name in any case; null when none does.
  ConnectionOrientedStream* FindStream(const StationURL& url) const;
  ConnectionOrientedStream* FindStream(std::string_view scheme) const;

 private:
  std::vector<ConnectionOrientedStream*> mStreams;
};

/// Makes, accepts and ends the connections of a service, which owns it. It must have terminated
/// before it or its streams are destroyed. Safe on any thread.
class ConnectionManager : public TransportEventHandler {
 public:
  /// Decides on a connection request and may write a reply. `request` is null when the peer sent
  /// no data, and the reply is then dropped.
  using ConnectionFilter = std::function<bool(Buffer* request, Buffer* reply, EndPoint*)>;

  static constexpr uint32_t kDisconnectTimeoutMs = 5000;

  /// `handler` is registered on every end point that the manager opens or accepts. The two options
  /// are the ways in which it tries to connect; routing needs the network to exist.
  ConnectionManager(EndPointEventHandler* handler, bool directConnect, bool routing);

  /// To be repeated until IsTerminated: termination waits for the connects in progress.
  void Terminate();
  bool IsTerminated() const { return m_oComponentState.GetState() == SystemComponent::Terminated; }
  bool IsTerminating() const { return m_oComponentState.IsTerminating(); }
  SystemComponent* GetComponent() { return &m_oComponentState; }

  void AttachStream(ConnectionOrientedStream* stream);
  const StreamTable& GetStreamTable() const { return m_oStreamTable; }

  /// Requests are refused until this is set.
  void SetAcceptConnections(bool accept) { m_bAcceptConnections = accept; }
  /// An empty filter accepts everything.
  void RegisterConnectionFilter(ConnectionFilter filter);

  /// Null when no attached stream serves the URL.
  EndPoint* OpenEndPoint(const StationURL& url);

  /// Start a call that tries the URLs in turn within the time-out, and on success leaves an open
  /// end point in `*out`. `out` must stay valid for as long as the call is in progress.
  bool Connect(CallContext* context, const StationURL& url, EndPoint** out, uint32_t timeoutMs);
  bool ConnectImpl(CallContext* context, Buffer* connectData, Buffer* responseData,
                   const qList<StationURL>& urls, EndPoint** out, uint32_t timeoutMs);

  /// Starts a call that disconnects the end point and then closes it. When the end point is not
  /// connected the result is false, it stays open, and the call is left in progress.
  bool Disconnect(CallContext* context, EndPoint* endPoint);

  bool UsesDirectConnect() const { return m_bDirectConnect; }
  bool UsesRouting() const { return m_bRouting; }
  /// Ignored without the routing option.
  void SetRouterAddress(const InetAddress& address);
  /// Sends the end point's traffic through the router, if there is one, and stops its keep-alive.
  void ConfigureEndPointForRouting(EndPoint* endPoint);
  /// Makes `id` stand for the target at this station's router, and gives `out` that address.
  void ConstructAndAssociateRoutingURL(uint16_t id, const StationURL& target, StationURL* out);

  bool ConnectionRequest(ConnectionOrientedStream* stream, const StationURL& from, Buffer* data,
                         EndPoint* endPoint) override;

 protected:
  /// Asks the registered filter.
  virtual bool FilterConnectionRequest(ConnectionOrientedStream* stream, const StationURL& from,
                                       Buffer* data, EndPoint* endPoint);

 private:
  ComponentState m_oComponentState{"ConnectionManager"};
  InetAddress m_oRouterAddress;
  ConnectionFilter m_pfConnectionFilter;
  std::atomic<bool> m_bAcceptConnections = false;
  EndPointEventHandler* m_pEndPointEventHandler;
  StreamTable m_oStreamTable;
  const bool m_bDirectConnect;
  const bool m_bRouting;
};

}  // namespace Dideze
