#pragma once

#include <atomic>

#include "middleware/rudp/PacketDispatchQueue.h"
#include "middleware/rudp/RTT.h"
#include "middleware/rudp/SlidingWindow.h"
#include "middleware/transport/EndPoint.h"
#include "middleware/transport/TransportPerfCounters.h"

namespace Dideze {

class RUDPStream;
struct StreamSettings;

/// One end of a reliable UDP connection. Owned by its stream.
///
/// The initiator sends a Syn, which the peer's stream answers with a signature; then a Connect with
/// that signature and its own, which the peer acknowledges with its handler's reply. Connect,
/// reliable Data and Disconnect share one numbered sequence. Both ends ping while idle, and give
/// the other up when it has been silent for too long.
class RUDPEndPoint : public EndPoint {
 public:
  /// A peer that sends a larger message is faulted.
  static constexpr uint32_t kMaxMessageSize = 16 << 20;
  /// The same while only the peer has connected. It may be anybody, and with many connections.
  static constexpr uint32_t kMaxStrangersMessageSize = 512 << 10;
  /// How many packets may wait for such a peer to acknowledge them, before it is faulted.
  static constexpr size_t kMaxStrangersPackets = 1024;

  RUDPEndPoint(RUDPStream* stream, const StationURL& peer, uint16_t localPort);
  ~RUDPEndPoint() override;

  qResult _Connect(Buffer* connectData, Buffer* responseData, Callback callback,
                   uint32_t timeoutMs) override;
  /// Waits for the reliable data sent so far to be acknowledged.
  qResult _Disconnect(Callback callback, uint32_t timeoutMs) override;
  /// Only a reliable message may be larger than one packet.
  qResult _Send(Buffer* data, uint32_t options) override;
  void SignalFaultEvent(uint32_t reason, bool immediate) override;

  _ConnectionState GetConnectionState() const override { return mState; }
  void SetConnectionState(_ConnectionState state) override;
  bool PeerIsConnected() const override { return mPeerConnected; }
  void SetPeerConnected() override { mPeerConnected = true; }
  void SetPeerDisconnected() override { mPeerConnected = false; }

  uint32_t GetKeepAliveTimeout() const override { return mKeepAliveTimeout; }
  /// Starts the keep-alive checks, even without a connection.
  void SetKeepAliveTimeout(uint32_t ms) override;
  uint32_t GetMaxSilenceTime() const override { return mMaxSilenceTime; }
  void SetMaxSilenceTime(uint32_t ms) override { mMaxSilenceTime = ms; }
  uint32_t GetSilence() const override;
  uint32_t GetRTT() const override;
  uint32_t GetRTTAverage() const override;

  // For the stream and its timers, under the network lock.
  const InetAddress& GetPeerAddress() const { return mPeerAddress; }
  uint8_t GetPeerPort() const { return mPeerPort; }
  void SetConnectReply(Buffer* reply) { mConnectReply = reply; }
  void ServiceIncomingPacket(Packet* packet);
  void ServiceTimeout(PacketOut* packet);

 private:
  /// The connect or disconnect in progress.
  struct IORequestContext {
    Ref<Buffer> request;
    Ref<Buffer> response;
    Callback callback;
  };

  const StreamSettings& Settings() const;
  void Count(TransportPerfCounterType counter, int32_t amount = 1) const;
  bool HasConnection() const { return IsConnected() || PeerIsConnected(); }

  qResult StartConnect(IORequestContext request, uint32_t timeoutMs);
  qResult StartDisconnect(Callback callback, uint32_t timeoutMs);
  qResult WaitForState(_ConnectionState passing, _ConnectionState goal, uint32_t timeoutMs);

  bool CheckSession(const Packet& packet);
  void Acknowledge(const Packet& packet);
  void ServiceSynAck(const Packet& ack);
  void ServiceConnect(const Packet& packet);
  void ServiceDisconnect(const Packet& packet);
  void ServicePing(const Packet& packet);
  bool HasBeenSentEnough(const PacketOut& packet) const;
  void GiveUp(const PacketOut& packet);
  void ProcessFaultEvent(uint32_t reason);

  bool KeepAliveIsOn() const;
  void StartPing();
  void StopPing();
  void TimeToPing();

  qResult Frag(const Buffer& data, uint32_t options);
  qResult SendData(Ref<Buffer> payload, uint32_t options, uint8_t partNumber);
  bool Send(PacketOut* packet);
  bool ReplaceRefusedConnect(PacketOut* connect);
  void SendNextReliable();
  void SendReliable(PacketOut* packet);
  uint32_t ComputeRTO(const PacketOut& packet) const;
  void PacketAcknowledged(const Packet& ack);

  void ServiceData(const Packet& packet);
  void DispatchInOrder();
  Ref<Buffer> Defrag(const Packet& fragment);
  void Dispatch(Buffer* message);

  RUDPStream* const mStream;
  const InetAddress mPeerAddress;
  const uint8_t mPeerPort;
  const uint16_t mLocalPort;

  std::atomic<_ConnectionState> mState = NotConnected;
  std::atomic<bool> mPeerConnected = false;
  IORequestContext mRequest;
  Ref<PacketOut> mSyn;
  bool mSynAcknowledged = false;
  /// Goes out again with every acknowledgement of the peer's Connect.
  Ref<Buffer> mConnectReply;
  uint32_t mPeerSignature = 0;
  uint8_t mPeerSessionID = 0;  ///< 0 until the peer's first packet.
  const uint8_t mSessionID;

  Ref<PacketOut> mPing;
  std::atomic<uint32_t> mKeepAliveTimeout;
  std::atomic<uint32_t> mMaxSilenceTime;
  uint32_t mDeferredFault = 0;
  Time mLastReliableSendTime;
  Time mLastReceiveTime;

  SlidingWindow mWindow;
  RTT mRTT;
  SequenceId mNextUnreliableID;

  PacketDispatchQueue mDispatchQueue;
  SequenceId mExpectedUnreliableID;
  Ref<Buffer> mReassembly;
  uint8_t mExpectedPart = 1;
};

}  // namespace Dideze
