// The connection: handshake, disconnection, keep-alive and faults.

#include "middleware/rudp/RUDPEndPoint.h"

#include "middleware/base/threads/SpinTest.h"
#include "middleware/core/Scheduler.h"
#include "middleware/rudp/RUDPStream.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

using enum PacketHeader::Flag;

constexpr uint8_t kSequenced = kReliable | kNeedsAck;

// In milliseconds.
constexpr uint32_t kLongestConnect = 10'000'000;
constexpr uint32_t kBlockingPollPeriod = 50;
constexpr uint32_t kFirstDisconnectRTO = 500;
constexpr uint32_t kCheckPeriodWithoutKeepAlive = 1000;

/// Counts on, since a peer would take a connection for the last one if it had the same id.
uint8_t NewSessionID() {
  static uint8_t sLastID = Time::GetTime().Millis();
  if (++sLastID == 0) ++sLastID;
  return sLastID;
}

}  // namespace

RUDPEndPoint::RUDPEndPoint(RUDPStream* stream, const StationURL& peer, uint16_t localPort)
    : EndPoint(stream, peer),
      mStream(stream),
      mPeerAddress(peer.GetInetAddress()),
      mPeerPort(peer.GetStreamID()),
      mLocalPort(localPort),
      mSyn(MakeRef<PacketOut>(this, PacketType::Syn, kNeedsAck)),
      mSessionID(NewSessionID()),
      mKeepAliveTimeout(Settings().keepAliveTimeout),
      mMaxSilenceTime(Settings().maxSilenceTime),
      mWindow(Settings().windowSize),
      mRTT(Settings().initialRTT) {}

RUDPEndPoint::~RUDPEndPoint() {
  StopPing();
  mStream->mTimeouts.CancelPacketTimeout(mSyn.Get());
  mWindow.ForEachPacket(
      [this](PacketOut* packet) { mStream->mTimeouts.CancelPacketTimeout(packet); });
}

const StreamSettings& RUDPEndPoint::Settings() const { return *mStream->GetSettings(); }

void RUDPEndPoint::Count(TransportPerfCounterType counter, int32_t amount) const {
  mStream->GetTransport()->GetPerfCounters().Inc(counter, amount);
}

qResult RUDPEndPoint::_Connect(Buffer* connectData, Buffer* responseData, Callback callback,
                               uint32_t timeoutMs) {
  if (timeoutMs == kInfiniteTimeout) timeoutMs = kLongestConnect;
  const bool blocking = !callback;
  const qResult started = StartConnect({connectData, responseData, std::move(callback)}, timeoutMs);
  return started && blocking ? WaitForState(Connecting, Connected, timeoutMs) : started;
}

qResult RUDPEndPoint::StartConnect(IORequestContext request, uint32_t timeoutMs) {
  ScopedCS lock(Network::GetLock());
  if (IsConnecting() || IsConnected() || (!IsNotConnected() && !PeerIsConnected())) {
    return Result::kConnectionFailure;
  }
  // No answer would arrive, and no timer would end the wait for one.
  if (!mStream->IsListening()) return Result::kConnectionFailure;
  mSynAcknowledged = false;
  SetConnectionState(Connecting);
  mRequest = std::move(request);

  // The Syn bypasses Send: it carries neither a session id nor a signature.
  mSyn->GetTimeout().SetRelativeExpirationTime(timeoutMs);
  mSyn->SetPeerAddress(mPeerAddress);
  SendReliable(mSyn.Get());
  return Result::kSuccess;
}

qResult RUDPEndPoint::_Disconnect(Callback callback, uint32_t timeoutMs) {
  const bool blocking = !callback;
  const qResult started = StartDisconnect(std::move(callback), timeoutMs);
  return started && blocking ? WaitForState(Disconnecting, NotConnected, timeoutMs) : started;
}

qResult RUDPEndPoint::StartDisconnect(Callback callback, uint32_t timeoutMs) {
  ScopedCS lock(Network::GetLock());
  if (!IsConnected()) return Result::kConnectionFailure;

  const auto packet = MakeRef<PacketOut>(this, PacketType::Disconnect, kSequenced);
  packet->GetTimeout().SetRelativeExpirationTime(timeoutMs);
  packet->GetTimeout().SetRTO(kFirstDisconnectRTO);
  if (!Send(packet.Get())) return Result::kIOError;
  // Behind a full window it still needs its timer, in order to expire.
  if (packet->GetSendCount() == 0) mStream->mTimeouts.SchedulePacketTimeout(packet);

  SetConnectionState(Disconnecting);
  mRequest = {.callback = std::move(callback)};
  return Result::kSuccess;
}

qResult RUDPEndPoint::WaitForState(_ConnectionState passing, _ConnectionState goal,
                                   uint32_t timeoutMs) {
  SpinTest spin(kBlockingPollPeriod, timeoutMs);
  spin.LeaveOnTimeout();
  const char* condition = passing == Connecting ? "IsConnecting()" : "IsDisconnecting()";
  do {
    Scheduler::GlobalSingleThreadSpecialDispatch();
  } while (mState == passing && spin.SpinOnce(condition));

  ScopedCS lock(Network::GetLock());
  if (mState == goal) return Result::kSuccess;
  SetConnectionState(NotConnected);
  return Result::kTransportTimeout;
}

void RUDPEndPoint::SetConnectionState(_ConnectionState state) {
  ScopedCS lock(Network::GetLock());
  const _ConnectionState old = mState.exchange(state);
  const IORequestContext request = std::exchange(mRequest, {});
  if (!request.callback) return;
  const bool succeeded =
      (old == Connecting && state == Connected) || (old == Disconnecting && state == NotConnected);
  request.callback(this, succeeded ? Result::kSuccess : Result::kIOError);
}

void RUDPEndPoint::ServiceIncomingPacket(Packet* packet) {
  if (packet->GetType() == PacketType::Syn) return ServiceSynAck(*packet);
  if (!CheckSession(*packet)) return;
  const bool isReliable = packet->HasFlag(PacketHeader::kReliable);
  // Unacknowledged, it comes again.
  if (isReliable && !mDispatchQueue.HasRoomFor(packet->GetSeqId())) return;
  if (packet->GetType() == PacketType::Connect && !packet->HasFlag(kAck)) {
    mPeerSignature = packet->Header().connectionSignature;
  }
  if (packet->HasFlag(kNeedsAck)) Acknowledge(*packet);
  mLastReceiveTime = Time::GetTime();
  if (isReliable) mDispatchQueue.Queue(packet);

  switch (packet->GetType()) {
    case PacketType::Connect:
      ServiceConnect(*packet);
      break;
    case PacketType::Data:
      ServiceData(*packet);
      break;
    case PacketType::Disconnect:
      ServiceDisconnect(*packet);
      break;
    case PacketType::Ping:
      ServicePing(*packet);
      break;
    default:
      break;
  }
  DispatchInOrder();
}

bool RUDPEndPoint::CheckSession(const Packet& packet) {
  const PacketHeader& header = packet.Header();
  const bool isConnect = packet.GetType() == PacketType::Connect;
  // Any other packet may be a late one of the peer's last connection.
  if (mPeerSessionID == 0 && isConnect) mPeerSessionID = header.sessionID;
  const bool isRequest = isConnect && !packet.HasFlag(kAck);
  // A peer that has restarted may draw the same id, but it signs with another key.
  const bool isNewPeer =
      isRequest && mPeerSignature != 0 && header.connectionSignature != mPeerSignature;
  if (mPeerSessionID != 0 && header.sessionID == mPeerSessionID && !isNewPeer) return true;
  if (isRequest) ProcessFaultEvent(Result::kConnectionReset.GetCode());
  return false;
}

void RUDPEndPoint::Acknowledge(const Packet& packet) {
  const PacketType type = packet.GetType();
  const auto ack = MakeRef<PacketOut>(this, type, kAck,
                                      type == PacketType::Connect ? mConnectReply : Ref<Buffer>());
  ack->SetSeqId(packet.GetSeqId());
  ack->Header().partNumber = packet.Header().partNumber;
  Send(ack.Get());
}

void RUDPEndPoint::ServiceSynAck(const Packet& ack) {
  // Anyone can forge this packet, so it counts only while it is awaited.
  if (!IsConnecting() || mSynAcknowledged) return;
  mSynAcknowledged = true;
  mStream->mTimeouts.CancelPacketTimeout(mSyn.Get());
  mPeerSignature = ack.Header().connectionSignature;
  mLastReceiveTime = Time::GetTime();

  const auto connect = MakeRef<PacketOut>(this, PacketType::Connect, kSequenced, mRequest.request);
  connect->Header().connectionSignature = mStream->mSignatures.ComputeSourceSignature(mPeerAddress);
  connect->GetTimeout().SetExpirationTime(mSyn->GetTimeout().GetExpirationTime());
  Send(connect.Get());
}

void RUDPEndPoint::ServiceConnect(const Packet& packet) {
  StartPing();
  if (!packet.HasFlag(kAck)) {
    SetPeerConnected();
  } else if (IsConnecting()) {
    if (mRequest.response) *mRequest.response = *packet.GetPayload();
    PacketAcknowledged(packet);
    SetConnectionState(Connected);
  }
}

void RUDPEndPoint::ServiceDisconnect(const Packet& packet) {
  if (packet.HasFlag(kAck)) {
    if (IsDisconnecting()) SetConnectionState(NotConnected);
    PacketAcknowledged(packet);
    return;
  }
  mStream->RememberDisconnect({mPeerAddress, mPeerPort}, packet, mPeerSignature, mSessionID);
  const bool wasConnected = mPeerConnected.exchange(false);
  if (wasConnected && GetEventHandler()) GetEventHandler()->PeerDisconnected(this);
  mStream->ReleaseEndPoint(this);
}

void RUDPEndPoint::ServicePing(const Packet& packet) {
  if (packet.HasFlag(kAck) && mPing && packet.GetSeqId() == mPing->GetSeqId()) {
    mRTT.Adjust(packet.GetIOTime() - mPing->GetIOTime());
  }
}

void RUDPEndPoint::ServiceTimeout(PacketOut* packet) {
  if (mPing == packet) {
    TimeToPing();
  } else if (HasBeenSentEnough(*packet) || packet->GetTimeout().IsExpired() ||
             RootTransport::PatienceIsOver()) {
    GiveUp(*packet);
  } else {
    SendReliable(packet);
  }
}

// On a fast link the sends are used up within a second. Packets go on being sent for as long as
// silence is borne, or a short outage would end the connection, or keep its end from the peer.
bool RUDPEndPoint::HasBeenSentEnough(const PacketOut& packet) const {
  return packet.GetSendCount() >= Settings().maxRetransmission &&
         Time::GetTime() - packet.GetFirstSendTime() > mMaxSilenceTime;
}

void RUDPEndPoint::GiveUp(const PacketOut& packet) {
  if (packet.GetType() == PacketType::Data) {
    // Everything behind the gap would be held back for good.
    ProcessFaultEvent(kPeerLost);
  } else if (packet.Header().IsHandshake() ? IsConnecting() : IsDisconnecting()) {
    SetConnectionState(NotConnected);
  }
}

void RUDPEndPoint::SignalFaultEvent(uint32_t reason, bool immediate) {
  ScopedCS lock(Network::GetLock());
  if (immediate) {
    ProcessFaultEvent(reason);
  } else {
    mDeferredFault = reason;
  }
}

void RUDPEndPoint::ProcessFaultEvent(uint32_t reason) {
  if (!HasConnection()) {
    if (IsConnecting() || IsDisconnecting()) SetConnectionState(NotConnected);
    return;
  }
  // A handler that signals the fault back, while it is being told, must not be told again.
  if (IsFaulty()) return;
  SetConnectionState(Faulty);
  StopPing();
  if (GetEventHandler()) GetEventHandler()->FaultDetection(this, reason);
  SetPeerDisconnected();
  mStream->ReleaseEndPoint(this);
}

void RUDPEndPoint::SetKeepAliveTimeout(uint32_t ms) {
  ScopedCS lock(Network::GetLock());
  mKeepAliveTimeout = ms;
  StopPing();
  StartPing();
}

uint32_t RUDPEndPoint::GetSilence() const {
  ScopedCS lock(Network::GetLock());
  return Time::GetTime() - mLastReceiveTime;
}

bool RUDPEndPoint::KeepAliveIsOn() const {
  return mKeepAliveTimeout != 0 && mKeepAliveTimeout != kInfiniteTimeout;
}

void RUDPEndPoint::StartPing() {
  if (mPing) return;
  mPing = MakeRef<PacketOut>(this, PacketType::Ping, kNeedsAck);
  mPing->GetTimeout().SetRTO(KeepAliveIsOn() ? GetKeepAliveTimeout()
                                             : kCheckPeriodWithoutKeepAlive);
  mStream->mTimeouts.SchedulePacketTimeout(mPing);
}

void RUDPEndPoint::StopPing() {
  if (mPing) mStream->mTimeouts.CancelPacketTimeout(mPing.Get());
  mPing.Reset();
}

void RUDPEndPoint::TimeToPing() {
  const Time now = Time::GetTime();
  if (mDeferredFault != 0 || now - mLastReceiveTime > mMaxSilenceTime ||
      RootTransport::PatienceIsOver()) {
    StopPing();
    ProcessFaultEvent(mDeferredFault != 0 ? mDeferredFault : kPeerLost);
    return;
  }
  if (now - mLastReliableSendTime > mKeepAliveTimeout && Settings().faultDetectionIsActive) {
    mPing->SetSeqId(mPing->GetSeqId() + 1);
    if (KeepAliveIsOn()) Send(mPing.Get());
  }
  mStream->mTimeouts.SchedulePacketTimeout(mPing);
}

}  // namespace Dideze
