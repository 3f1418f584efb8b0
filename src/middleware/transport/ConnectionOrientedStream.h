#pragma once

#include <string_view>

#include "middleware/transport/Network.h"
#include "middleware/transport/Stream.h"

namespace Dideze {

class ConnectionOrientedStream;
class EndPoint;

/// The user of a connection-oriented stream. Called under the network lock; a buffer is null when
/// the packet had no payload.
class TransportEventHandler : public VirtualRootObject {
 public:
  /// A datagram from outside any connection.
  virtual void Receive(ConnectionOrientedStream*, Buffer*, const StationURL& /*from*/) {}

  /// True accepts the connection. What the handler leaves in `data` is returned to the peer.
  virtual bool ConnectionRequest(ConnectionOrientedStream*, const StationURL& /*from*/,
                                 Buffer* /*data*/, EndPoint*) {
    return false;
  }
};

/// A stream that owns an end point for each peer. Owned by the service that uses it; it keeps the
/// network alive. Safe on any thread.
class ConnectionOrientedStream : public Stream {
 public:
  ConnectionOrientedStream(Type type, RootTransport* transport)
      : Stream(type), m_pRootTransport(transport) {}

  virtual qResult Initialize() { return Result::kSuccess; }
  virtual qResult Teardown() { return Result::kSuccess; }

  /// Id 0 takes a free one. `boundID` may be null.
  virtual bool StartListen(uint8_t streamID, uint8_t* boundID = nullptr);
  virtual bool StopListen();
  bool IsListening() const { return m_byStreamID != 0; }
  uint8_t GetStreamID() const { return m_byStreamID; }
  RootTransport* GetTransport() const { return m_pRootTransport; }

  /// Only the first handler is accepted.
  virtual qResult RegisterEventHandler(TransportEventHandler* handler);

  /// The name of the scheme that the stream serves.
  virtual std::string_view GetURLType() const = 0;
  virtual bool ResponsibleForURL(const StationURL& url) const = 0;
  virtual bool IsCapable(uint32_t capability) const = 0;

  /// Each success is to be paired with a CloseEndPoint.
  virtual EndPoint* OpenEndPoint(const StationURL& url) = 0;
  virtual EndPoint* OpenEndPoint(uint32_t connectionID) = 0;
  virtual bool OpenEndPoint(EndPoint*) { return false; }
  virtual void CloseEndPoint(EndPoint* endPoint) = 0;

  /// What is found is not opened: it lasts only while the caller holds the network lock.
  virtual EndPoint* FindEndPointByPID(uint32_t) const { return nullptr; }
  virtual EndPoint* FindEndPointByCID(uint32_t) const { return nullptr; }
  /// The end points that have a connection id.
  virtual uint32_t GetEndPointNumber() const { return 0; }

  // For end points whose ids change.
  virtual void AddPIDEndPointAssociation(uint32_t, EndPoint*) {}
  virtual bool RemovePIDEndPointAssociation(uint32_t, EndPoint*) { return false; }
  virtual void AddCIDEndPointAssociation(uint32_t, EndPoint*) {}
  virtual bool RemoveCIDEndPointAssociation(uint32_t, EndPoint*) { return false; }

  /// Datagrams outside any connection.
  virtual qResult Send(const StationURL&, Buffer*) { return Result::kNotImplemented; }
  virtual qResult SendBroadcast(const StationURL*, Buffer*) { return Result::kNotImplemented; }

 protected:
  TransportEventHandler* GetEventHandler() const { return m_pEventHandler; }
  void UseNetworkTransportByDefault();

 private:
  Network::Use mNetwork;
  TransportEventHandler* m_pEventHandler = nullptr;
  RootTransport* m_pRootTransport;
  std::atomic<uint8_t> m_byStreamID = 0;
};

}  // namespace Dideze
