// The data: fragments, retransmission, acknowledgements and delivery.

#include <algorithm>

#include "middleware/rudp/RUDPEndPoint.h"
#include "middleware/rudp/RUDPStream.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

using enum TransportPerfCounterType;

constexpr uint32_t kMaxPayload = RootTransport::kMTU - (Packet::GetOverhead() + 8);
constexpr uint8_t kLastPart = 0;
constexpr uint32_t kLateRTO = 250;

uint8_t NextPart(uint8_t part) { return part == UINT8_MAX ? 1 : part + 1; }

}  // namespace

uint32_t RUDPEndPoint::GetRTT() const {
  ScopedCS lock(Network::GetLock());
  return mRTT.GetLast();
}

uint32_t RUDPEndPoint::GetRTTAverage() const {
  ScopedCS lock(Network::GetLock());
  return mRTT.GetAverage();
}

qResult RUDPEndPoint::_Send(Buffer* data, uint32_t options) {
  ScopedCS lock(Network::GetLock());
  if (!HasConnection()) return Result::kConnectionFailure;
  if (data->GetContentSize() <= kMaxPayload) return SendData(data, options, kLastPart);
  return options & kReliable ? Frag(*data, options) : Result::kInvalidArgument;
}

qResult RUDPEndPoint::Frag(const Buffer& data, uint32_t options) {
  std::span<const uint8_t> rest = data.GetContent();
  for (uint8_t part = 1; rest.size() > kMaxPayload; part = NextPart(part)) {
    const qResult sent = SendData(MakeRef<Buffer>(rest.first(kMaxPayload)), options, part);
    if (!sent) return sent;
    rest = rest.subspan(kMaxPayload);
  }
  return SendData(MakeRef<Buffer>(rest), options, kLastPart);
}

qResult RUDPEndPoint::SendData(Ref<Buffer> payload, uint32_t options, uint8_t partNumber) {
  uint8_t flags = 0;
  if (options & kReliable) flags |= PacketHeader::kReliable | PacketHeader::kNeedsAck;
  if (options & kMarked) flags |= PacketHeader::kMarked;
  const auto packet = MakeRef<PacketOut>(this, PacketType::Data, flags, std::move(payload));
  packet->Header().partNumber = partNumber;
  packet->SetFlushNow(options & kFlushNow);
  return Send(packet.Get()) ? Result::kSuccess : Result::kIOError;
}

bool RUDPEndPoint::Send(PacketOut* packet) {
  packet->SetPeerAddress(mPeerAddress);
  packet->Header().signature = mPeerSignature;
  packet->Header().sessionID = mSessionID;

  if (packet->HasFlag(PacketHeader::kReliable)) {
    if (packet->GetType() == PacketType::Connect && ReplaceRefusedConnect(packet)) return true;
    const bool hasRoom = IsConnected() || mWindow.GetSize() < kMaxStrangersPackets;
    if (!hasRoom || !mWindow.Push(packet)) {
      ProcessFaultEvent(kPeerLost);
      return false;
    }
    Count(ReliablePacketsXmit);
    SendNextReliable();
    return true;
  }
  if (!packet->HasFlag(PacketHeader::kAck)) {
    Count(UnreliablePacketsXmit);
    if (packet->GetType() == PacketType::Data) packet->SetSeqId(mNextUnreliableID++);
  }
  return mStream->Send(mLocalPort, mPeerPort, packet);
}

// A peer leaves a Connect unanswered to refuse it, and goes on waiting for its number.
bool RUDPEndPoint::ReplaceRefusedConnect(PacketOut* connect) {
  PacketOut* refused = nullptr;
  mWindow.ForEachPacket([&](PacketOut* held) {
    if (held->GetType() == PacketType::Connect) refused = held;
  });
  if (!refused) return false;
  mStream->mTimeouts.CancelPacketTimeout(refused);
  mWindow.Replace(*refused, connect);
  SendReliable(connect);
  return true;
}

void RUDPEndPoint::SendNextReliable() {
  // The acknowledgement of the oldest packet can make room for several.
  while (PacketOut* packet = mWindow.GetNextToSend()) {
    mLastReliableSendTime = Time::GetTime();
    SendReliable(packet);
  }
}

void RUDPEndPoint::SendReliable(PacketOut* packet) {
  if (packet->GetType() == PacketType::Disconnect && mWindow.DataPending()) {
    mStream->mTimeouts.SchedulePacketTimeout(packet);
    return;
  }
  packet->CountSend();
  if (packet->GetSendCount() > 1) Count(ReliablePacketsRexmit);
  packet->GetTimeout().SetRTO(ComputeRTO(*packet));
  mStream->mTimeouts.SchedulePacketTimeout(packet);
  mStream->Send(mLocalPort, mPeerPort, packet);
}

uint32_t RUDPEndPoint::ComputeRTO(const PacketOut& packet) const {
  const StreamSettings& settings = Settings();
  const uint32_t sendCount = packet.GetSendCount();
  const float multiplier = sendCount < settings.extraRetransmitTimeoutTrigger
                               ? settings.retransmitTimeoutMultiplier
                               : settings.extraRetransmitTimeoutMultiplier;
  const uint32_t base = mRTT.GetAverage() + 4 * mRTT.GetDeviation();
  const uint32_t rto = Time(base * sendCount).Multiply(multiplier).Millis();
  // From then on the peer is probably out of reach.
  return sendCount < settings.maxRetransmission ? rto : std::max(rto, kLateRTO);
}

void RUDPEndPoint::PacketAcknowledged(const Packet& ack) {
  PacketOut* packet = mWindow.GetPacket(ack.GetSeqId());
  if (!packet || packet->GetType() != ack.GetType() || packet->GetSendCount() == 0) return;
  if (packet->GetSendCount() < Settings().rttRetransmit) {
    mRTT.Adjust(ack.GetIOTime() - packet->GetIOTime());
  }
  mStream->mTimeouts.CancelPacketTimeout(packet);
  mWindow.Acknowledged(ack.GetSeqId());
  SendNextReliable();
}

void RUDPEndPoint::ServiceData(const Packet& packet) {
  if (packet.HasFlag(PacketHeader::kAck)) return PacketAcknowledged(packet);
  if (packet.HasFlag(PacketHeader::kReliable)) return;

  // A late packet was counted as lost when it was overtaken.
  const int skipped = packet.GetSeqId() - mExpectedUnreliableID;
  Count(PacketsLost, std::max(skipped, -1));
  if (skipped >= 0) mExpectedUnreliableID = packet.GetSeqId() + 1;
  Dispatch(packet.GetPayload());
}

void RUDPEndPoint::DispatchInOrder() {
  while (!IsFaulty()) {
    const Ref<Packet> packet = mDispatchQueue.GetNextToDispatch();
    if (!packet) return;
    if (packet->GetType() != PacketType::Data) continue;
    if (const Ref<Buffer> message = Defrag(*packet)) Dispatch(message.Get());
  }
}

Ref<Buffer> RUDPEndPoint::Defrag(const Packet& fragment) {
  Ref<Buffer> message = std::move(mReassembly);
  const uint8_t part = fragment.Header().partNumber;
  if (part != kLastPart && part != mExpectedPart) return {};

  Buffer* payload = fragment.GetPayload();
  const uint32_t maxSize = IsConnected() ? kMaxMessageSize : kMaxStrangersMessageSize;
  if (!message) {
    message = payload;
  } else if (message->GetContentSize() + payload->GetContentSize() <= maxSize) {
    *message += *payload;
  } else {
    ProcessFaultEvent(Result::kBufferOverflow.GetCode());
    return {};
  }

  mExpectedPart = NextPart(part);
  if (part == kLastPart) return message;
  mReassembly = std::move(message);
  return {};
}

void RUDPEndPoint::Dispatch(Buffer* message) {
  if (GetEventHandler()) GetEventHandler()->Receive(this, message);
}

}  // namespace Dideze
