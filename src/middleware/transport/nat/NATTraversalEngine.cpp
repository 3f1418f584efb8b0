#include "middleware/transport/nat/NATTraversalEngine.h"

#include "middleware/base/ByteStream.h"
#include "middleware/transport/HighLevelStream.h"
#include "middleware/transport/Network.h"

namespace Dideze {

/// Carries the engine's probes and gives it its periodic work.
class NATTraversalStream : public HighLevelStream {
 public:
  explicit NATTraversalStream(NATTraversalEngine* engine)
      : HighLevelStream(StreamType::NATTraversal, kPort, nullptr), mEngine(engine) {}

  void SendMsg(StationURL to, Buffer* data) {
    to.SetStreamID(kPort);
    Send(to, data, 0);
  }

  void DoWork() override { mEngine->Execute(); }

 private:
  static constexpr uint8_t kPort = 1;

  void ReceiveIncomingMsg(const StationURL& from, Buffer* payload, uint16_t) override {
    mEngine->ReceiveMessage(from, payload);
  }

  NATTraversalEngine* mEngine;
};

void NATRelayInterface::RequestProbe(const StationURL& url) {
  ScopedCS lock(Network::GetLock());
  if (mEngine) mEngine->AddURLToProbe(url, false);
}

NATTraversalEngine::NATTraversalEngine() = default;
NATTraversalEngine::~NATTraversalEngine() = default;

bool NATTraversalEngine::RegisterRelay(NATRelayInterface* relay) {
  ScopedCS lock(Network::GetLock());
  if (mRelay) return false;
  mRelay = relay;
  relay->mEngine = this;
  mNextWorkTime = Time::GetTime() + s_tiFrequency;
  mStream = std::make_unique<NATTraversalStream>(this);
  return true;
}

bool NATTraversalEngine::UnregisterRelay() {
  ScopedCS lock(Network::GetLock());
  if (!mRelay) return false;
  mStream.reset();
  std::exchange(mRelay, nullptr)->mEngine = nullptr;
  return true;
}

bool NATTraversalEngine::RegisterEcho(NATEchoInterface* echo) {
  ScopedCS lock(Network::GetLock());
  if (mEcho) return false;
  mEcho = echo;
  return true;
}

bool NATTraversalEngine::UnregisterEcho() {
  ScopedCS lock(Network::GetLock());
  return std::exchange(mEcho, nullptr) != nullptr;
}

bool NATTraversalEngine::PrepareNATTraversal(const StationURL& url) {
  ScopedCS lock(Network::GetLock());
  if (!mRelay || url.GetBackEndConnectionID() == 0) return false;
  AddURLToProbe(url, true);
  return true;
}

bool NATTraversalEngine::PrepareNATTraversal(const qList<StationURL>& urls) {
  ScopedCS lock(Network::GetLock());
  if (!mRelay) return false;
  for (const StationURL& url : urls) PrepareNATTraversal(url);
  return true;
}

bool NATTraversalEngine::AddURLToProbe(const StationURL& url, bool requestRelay) {
  ScopedCS lock(Network::GetLock());
  if (!mRelay) return false;
  const Time now = Time::GetTime();
  const Time expiry = now + s_tiProbeLifetime;
  URLProbe* known = mProbes.FindProbe(url);
  if (known && !known->IsSpent(now)) {
    known->expiry = expiry;
    return false;
  }
  URLProbe& probe = known ? *known : mProbes.emplace_back();
  probe = {.url = url, .expiry = expiry, .relayRequested = requestRelay};
  return true;
}

bool NATTraversalEngine::GetUpdatedURL(const StationURL& url, StationURL* out) {
  ScopedCS lock(Network::GetLock());
  const URLProbe* probe = mProbes.FindProbe(url);
  if (!probe || probe->url == url) return false;
  *out = probe->url;
  return true;
}

uint32_t NATTraversalEngine::GetURLPingTime(const StationURL& url) {
  ScopedCS lock(Network::GetLock());
  const URLProbe* probe = mProbes.FindProbe(url);
  return probe ? probe->pingTime : kUnreached;
}

void NATTraversalEngine::Execute() {
  const Time now = Time::GetTime();
  if (now <= mNextWorkTime) return;
  mNextWorkTime = now + s_tiFrequency;

  mProbes.remove_if([now](const URLProbe& probe) { return probe.IsExpired(now); });
  qList<StationURL> toRelay;
  for (URLProbe& probe : mProbes) {
    if (probe.relayRequested && probe.url.GetBackEndConnectionID() != 0) {
      if (probe.url.GetURLType() == StationURL::URLType::RUDP) toRelay.push_back(probe.url);
      probe.relayRequested = false;
    } else if (mLocalCID != 0 && probe.UpdateIsNeeded(now)) {
      SendProbe(Msg::Probe, probe.url, now);
      ++probe.probesSent;
    }
  }
  if (!toRelay.empty()) mRelay->RelayProbeRequest(toRelay);
}

void NATTraversalEngine::SendProbe(Msg type, const StationURL& to, Time time) {
  if (to.GetURLType() == StationURL::URLType::UDP) return;
  ByteStream message;
  message << type << GetLocalCID() << time;
  mStream->SendMsg(to, message.GetBuffer());
}

void NATTraversalEngine::ReceiveMessage(const StationURL& from, Buffer* data) {
  if (data->GetContentSize() <= sizeof(Msg)) return;
  ByteStream in(data);
  const auto type = in.Get<Msg>();
  if (type != Msg::Probe && type != Msg::ProbeReply) return;
  uint32_t connectionID = 0;
  Time time;
  if (in.Extract(&connectionID) && in.Extract(&time)) ReceiveProbe(type, from, connectionID, time);
}

void NATTraversalEngine::ReceiveProbe(Msg type, const StationURL& from, uint32_t connectionID,
                                      Time time) {
  if (connectionID == 0) return;
  StationURL sender = from;
  sender.SetBackEndConnectionID(connectionID);
  mProbes.UpdateProbe(sender, type == Msg::ProbeReply ? time : Time());
  if (type == Msg::Probe && mLocalCID != 0) SendProbe(Msg::ProbeReply, sender, time);
}

}  // namespace Dideze
