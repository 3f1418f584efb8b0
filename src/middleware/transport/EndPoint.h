#pragma once

#include <functional>

#include "middleware/base/RootObject.h"
#include "middleware/transport/StationURL.h"

namespace Dideze {

class Buffer;
class ConnectionOrientedStream;
class EndPoint;

/// The user of an end point. Called under the network lock.
class EndPointEventHandler : public VirtualRootObject {
 public:
  /// One whole message. A handler that keeps the buffer takes a reference.
  virtual void Receive(EndPoint* endPoint, Buffer* message) = 0;
  virtual void FaultDetection(EndPoint* endPoint, uint32_t reason) = 0;
  virtual void PeerDisconnected(EndPoint* endPoint) = 0;
};

/// One end of a connection with a peer. Its stream owns it, and deletes it once nobody holds it
/// open and the peer is not connected.
///
/// A connection has two directions. The state tells how this station's own connect stands; the peer
/// is connected when its connect was accepted here. Either is enough to send.
///
/// Operations take the network lock; the plain accessors expect their caller to hold it.
class EndPoint : public VirtualRootObject {
 public:
  enum _ConnectionState : uint32_t { NotConnected, Connecting, Connected, Disconnecting, Faulty };

  /// Options of _Send.
  static constexpr uint32_t kReliable = 0x1;
  static constexpr uint32_t kMarked = 0x2;    ///< Sets a header flag that the transport ignores.
  static constexpr uint32_t kFlushNow = 0x8;  ///< Does not wait for the bundling delay.

  /// The fault reason for a peer that has gone silent or stopped acknowledging.
  static constexpr uint32_t kPeerLost = 2;

  /// Called once, under the network lock, with the outcome of a connect or disconnect.
  using Callback = std::function<void(EndPoint*, qResult)>;

  EndPoint(ConnectionOrientedStream* stream, const StationURL& url)
      : m_pStream(stream), m_oURL(url) {}
  EndPoint(const EndPoint&) = delete;
  EndPoint& operator=(const EndPoint&) = delete;
  ~EndPoint() override;

  /// `connectData` goes to the peer's connection filter, whose reply is copied to `responseData`;
  /// either may be null. Without a callback the call blocks until the outcome is known. A failure
  /// that is returned is not reported to the callback.
  virtual qResult _Connect(Buffer* connectData, Buffer* responseData, Callback callback,
                           uint32_t timeoutMs) = 0;
  virtual qResult _Disconnect(Callback callback, uint32_t timeoutMs) = 0;
  /// The buffer is shared, not copied: it must not change afterwards.
  virtual qResult _Send(Buffer* data, uint32_t options) = 0;
  /// Treats the peer as lost, at once or at the next keep-alive check.
  virtual void SignalFaultEvent(uint32_t /*reason*/, bool /*immediate*/) {}

  virtual _ConnectionState GetConnectionState() const = 0;
  virtual void SetConnectionState(_ConnectionState state) = 0;
  bool IsNotConnected() const { return GetConnectionState() == NotConnected; }
  bool IsConnecting() const { return GetConnectionState() == Connecting; }
  bool IsConnected() const { return GetConnectionState() == Connected; }
  bool IsDisconnecting() const { return GetConnectionState() == Disconnecting; }
  bool IsFaulty() const { return GetConnectionState() == Faulty; }

  virtual bool PeerIsConnected() const = 0;
  bool PeerIsDisconnected() const { return !PeerIsConnected(); }
  virtual void SetPeerConnected() = 0;
  virtual void SetPeerDisconnected() = 0;

  /// In milliseconds.
  virtual uint32_t GetKeepAliveTimeout() const = 0;
  virtual void SetKeepAliveTimeout(uint32_t ms) = 0;
  void DisableKeepAlive();
  virtual uint32_t GetMaxSilenceTime() const = 0;
  virtual void SetMaxSilenceTime(uint32_t ms) = 0;
  /// How long nothing has come from the peer.
  virtual uint32_t GetSilence() const = 0;
  virtual uint32_t GetRTT() const = 0;
  virtual uint32_t GetRTTAverage() const = 0;

  /// Only the first handler is accepted.
  virtual qResult RegisterEventHandler(EndPointEventHandler* handler);
  EndPointEventHandler* GetEventHandler() const { return m_pEventHandler; }

  /// Each user holds the end point open. After Close it may be gone.
  bool Open();
  void Close();
  /// The bare count, which does not have the stream release anything.
  void _Open() { ++m_iOpenCount; }
  void _Close() { --m_iOpenCount; }
  bool IsOpen() const { return m_iOpenCount > 0; }

  /// The stream finds the end point by either id; 0 means none.
  uint32_t GetConnectionID() const { return m_uiConnectionID; }
  void SetConnectionID(uint32_t id);
  uint32_t GetPrincipalID() const { return m_uiPrincipalID; }
  void SetPrincipalID(uint32_t id);

  ConnectionOrientedStream* GetStream() const { return m_pStream; }
  const StationURL& GetURL() const { return m_oURL; }

  /// The secure end point that wraps this one, if any.
  EndPoint* GetSecureEndPoint() const { return mSecureEndPoint; }
  void SetSecureEndPoint(EndPoint* wrapper) { mSecureEndPoint = wrapper; }

 private:
  ConnectionOrientedStream* m_pStream;
  StationURL m_oURL;
  EndPointEventHandler* m_pEventHandler = nullptr;
  EndPoint* mSecureEndPoint = nullptr;
  uint32_t m_uiConnectionID = 0;
  uint32_t m_uiPrincipalID = 0;
  int32_t m_iOpenCount = 0;
};

}  // namespace Dideze
