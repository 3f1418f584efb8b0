#include "middleware/transport/RootTransport.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/transport/Network.h"
#include "middleware/transport/packet/PacketOut.h"

namespace Dideze {
namespace {

constexpr int64_t kLogPeriodMs = 1000;
constexpr int kMaxLoggedPerPeriod = 10;

}  // namespace

RootTransport* RootTransport::GetInstance() {
  const Network* network = Network::GetInstance();
  return network ? network->GetRootTransport() : nullptr;
}

bool RootTransport::RejectPacket(Buffer* data, const InetAddress& from) {
  ScopedCS lock(Network::GetLock());
  for (PacketRecognizer* recognizer : mRecognizers) {
    if (recognizer->Recognize(data, StationURL(from))) return false;
  }
  if (LogsRejection()) {
    _QLOG(EventLog::Warning, "Received Invalid Packet of size %u from %s,  Rejecting !",
          data->GetContentSize(), from.ToStr().c_str());
  }
  return true;
}

/// A flood of bad data must not fill the log.
bool RootTransport::LogsRejection() {
  const Time now = Time::GetTime();
  if (now - mLogPeriodStart >= kLogPeriodMs) {
    mLogPeriodStart = now;
    mLoggedRejections = 0;
  }
  return ++mLoggedRejections <= kMaxLoggedPerPeriod;
}

void RootTransport::RegisterPacketRecognizer(PacketRecognizer* recognizer) {
  ScopedCS lock(Network::GetLock());
  mRecognizers.push_back(recognizer);
}

void RootTransport::UnregisterPacketRecognizer(PacketRecognizer* recognizer) {
  ScopedCS lock(Network::GetLock());
  std::erase(mRecognizers, recognizer);
}

void RootTransport::AttachVNATDevice(VirtualNATDevice* device) {
  ScopedCS lock(Network::GetLock());
  mNATDevice = device;
}

bool RootTransport::TranslateOutgoing(PacketOut* packet) {
  if (!mNATDevice) return false;
  StationURL destination(packet->GetPeerAddress());
  const bool taken = mNATDevice->TranslateOutgoing(&destination);
  packet->SetPeerAddress(destination.GetInetAddress());
  return taken;
}

}  // namespace Dideze
