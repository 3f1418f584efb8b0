#pragma once

#include "middleware/base/RefCountedObject.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {

class JobConnectSecureEndPoint;
class SecureStream;

/// One end of a connection whose two sides have proved themselves with a ticket. Once connected it
/// stands for an ordinary end point inside it, which is the one that its handler hears from. Owned
/// by its stream.
class SecureEndPoint : public EndPoint {
 public:
  SecureEndPoint(SecureStream* stream, const StationURL& url);
  ~SecureEndPoint() override;

  /// Takes over an open end point.
  void SetAssociatedEndPoint(EndPoint* inner);
  /// Closes the inner end point without a word to the peer, and fails the calls that wait on it.
  void CompleteDisconnect();
  /// The same, and closes this one, which destroys it.
  void CompleteClose();

  /// The buffers are not used: the request and the response are those of the ticket exchange.
  qResult _Connect(Buffer*, Buffer*, Callback callback, uint32_t timeoutMs) override;
  qResult _Disconnect(Callback callback, uint32_t timeoutMs) override;
  qResult _Send(Buffer* data, uint32_t options) override;
  qResult RegisterEventHandler(EndPointEventHandler* handler) override;

  _ConnectionState GetConnectionState() const override;
  void SetConnectionState(_ConnectionState state) override;
  bool PeerIsConnected() const override { return mInner && mInner->PeerIsConnected(); }
  void SetPeerConnected() override;
  void SetPeerDisconnected() override;

  uint32_t GetKeepAliveTimeout() const override;
  void SetKeepAliveTimeout(uint32_t ms) override;
  uint32_t GetMaxSilenceTime() const override { return mInner ? mInner->GetMaxSilenceTime() : 0; }
  void SetMaxSilenceTime(uint32_t ms) override;
  uint32_t GetSilence() const override { return mInner ? mInner->GetSilence() : 0; }
  uint32_t GetRTT() const override { return mInner ? mInner->GetRTT() : 0; }
  uint32_t GetRTTAverage() const override { return mInner ? mInner->GetRTTAverage() : 0; }

 private:
  static void DisconnectCallback(const Callback& callback, EndPoint* inner, qResult result);

  SecureStream* mStream;
  EndPoint* mInner = nullptr;
  Ref<JobConnectSecureEndPoint> mConnectJob;
};

}  // namespace Dideze
