#include "game/net/messages/NetMessenger.h"

#include <algorithm>

#include "engine/os/stream/BufStream.h"
#include "engine/system/Debug.h"
#include "engine/system/Timer.h"
#include "engine/system/data/DataArray.h"
#include "engine/system/data/DataFunc.h"
#include "game/net/messages/NetMessageFactory.h"

NetMessenger* TheNetMessenger = nullptr;

namespace {

/// A stamp that is further behind than this has wrapped round, and is in fact ahead.
constexpr uint32_t kStaleStampRange = 5'000'000;
constexpr int64_t kTrafficPeriodMs = 1000;
constexpr char kLoggingFunc[] = "set_bandwidth_logging";

DataNode OnSetBandwidthLogging(DataArray* call) {
  TheNetMessenger->SetBandwidthLogging(call->Bool(1));
  return 0;
}

}  // namespace

NetMessenger::NetMessenger() {
  TheNetMessenger = this;
  DataRegisterFunc(kLoggingFunc, OnSetBandwidthLogging);
}

NetMessenger::~NetMessenger() {
  DataUnregisterFunc(kLoggingFunc);
  TheNetMessenger = nullptr;
}

void NetMessenger::DeliverMsg(uint32_t machine, const NetMessage& msg, PacketType type) {
  MemStream frame;
  frame << msg.ByteCode();
  msg.Save(frame);
  if (frame.Fail() || frame.Bytes().size() > kMaxFrameBytes) {
    Warn("%s does not fit in a frame, and is not sent", msg.Name());
    return;
  }
  if (mLogging) mTraffic.outgoingBytes += frame.Size();
  mCarrier({.machine = machine,
            .frame = frame.TakeBytes(),
            .stamp = type == kPacketUnreliable ? NextStamp() : 0,
            .voice = msg.VoiceData()});
}

uint32_t NetMessenger::NextStamp() {
  if (++mLastStamp == 0) mLastStamp = 1;
  return mLastStamp;
}

void NetMessenger::Open() {
  ScopedLock lock(mLock);
  mReceived.clear();
  mNewestStamps.clear();
  mFlushedMachines.clear();
  mRefusing = false;
  ++mSessionCount;
}

void NetMessenger::Receive(Envelope envelope) {
  ScopedLock lock(mLock);
  if (!IsStale(envelope)) mReceived.push_back(std::move(envelope));
}

bool NetMessenger::IsStale(const Envelope& envelope) {
  if (envelope.stamp == 0) return false;
  uint32_t& newest = mNewestStamps[envelope.machine];
  if (envelope.stamp < newest && newest - envelope.stamp < kStaleStampRange) return true;
  newest = envelope.stamp;
  return false;
}

void NetMessenger::FlushMessages() {
  ScopedLock lock(mLock);
  mRefusing = true;
}

void NetMessenger::FlushClientMessages(uint32_t machine) {
  ScopedLock lock(mLock);
  mFlushedMachines.push_back(machine);
}

bool NetMessenger::Accepts(uint32_t machine) {
  ScopedLock lock(mLock);
  return !mRefusing && std::ranges::count(mFlushedMachines, machine) == 0;
}

void NetMessenger::Poll() {
  DispatchReceivedMessages();
  if (mLogging && SystemMs() - mTrafficStartMs > kTrafficPeriodMs) {
    mTrafficStartMs = SystemMs();
    mTraffic = {};
  }
}

void NetMessenger::DispatchReceivedMessages() {
  std::vector<Envelope> received;
  int session = 0;
  {
    ScopedLock lock(mLock);
    received.swap(mReceived);
    session = mSessionCount;
  }
  for (const Envelope& envelope : received) {
    // A handler may end the session, and even begin the next.
    if (session != mSessionCount) return;
    if (mLogging) mTraffic.incomingBytes += envelope.frame.size();
    if (Accepts(envelope.machine)) DispatchMsg(envelope.machine, envelope.frame);
  }
}

void NetMessenger::DispatchMsg(uint32_t sender, std::span<const uint8_t> frame) {
  if (frame.empty()) return;
  const std::unique_ptr<NetMessage> msg = TheNetMessageFactory->CreateNetMessage(frame.front());
  if (!msg) return;

  BufStream payload(frame.subspan(1));
  msg->Load(payload);
  if (!payload.Eof()) payload.SetFailed("it goes on past its end");
  if (!payload.Fail() && !msg->IsAllowedFrom(sender)) payload.SetFailed("it is not allowed");
  if (payload.Fail()) {
    Warn("Dropped %s from machine %u: %s", msg->Name(), sender, payload.FailReason());
    return;
  }
  mLastSender = sender;
  msg->Dispatch();
}
