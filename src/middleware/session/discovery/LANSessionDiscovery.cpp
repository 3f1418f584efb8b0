#include "middleware/session/discovery/LANSessionDiscovery.h"

#include "middleware/base/ByteStream.h"
#include "middleware/transport/HighLevelStream.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

constexpr uint8_t kStreamPort = 1;
/// Differs from the peers' type, so that a free port is never shared with them.
constexpr uint32_t kBroadcastSocket = 1;

}  // namespace

class LANSessionDiscovery::DiscoveryStream : public HighLevelStream {
 public:
  explicit DiscoveryStream(LANSessionDiscovery& owner)
      : HighLevelStream(StreamType::SessionDiscovery, kStreamPort, nullptr), mOwner(owner) {}

 private:
  void ReceiveIncomingMsg(const StationURL& from, Buffer* payload, uint16_t) override {
    mOwner.ReceiveMessage(*payload, from);
  }

  LANSessionDiscovery& mOwner;
};

TextSetting& LANSessionDiscovery::BroadcastAddressSetting() {
  static TextSetting s_broadcastAddress{"DiscoveryBroadcastAddress", "255.255.255.255"};
  return s_broadcastAddress;
}

TextSetting& LANSessionDiscovery::KeyTextSetting() {
  static TextSetting sText{"DiscoveryKeyText", "lan"};
  return sText;
}

SystemSetting& LANSessionDiscovery::KeyIterationsSetting() {
  static SystemSetting sIterations{"DiscoveryKeyIterations", 16};
  return sIterations;
}

LANSessionDiscovery::LANSessionDiscovery() {
  mCipher.SetKey(MD5Checksum::MD5DerivedKey(AsBytes(KeyTextSetting().GetValue()),
                                            KeyIterationsSetting().GetValue()));
  TryListenOnWellKnown();
}

LANSessionDiscovery::~LANSessionDiscovery() { StopListen(); }

void LANSessionDiscovery::TryListenOnWellKnown() {
  const uint16_t wanted = s_ui16DefaultPort;
  if (!s_bEnabled || (mStream && mPort == wanted)) return;
  StopListen();
  RootTransport* transport = mNetwork->GetRootTransport();
  if (transport->StartListen(wanted, &mPort, false, kBroadcastSocket) ||
      transport->StartListen(0, &mPort, false, kBroadcastSocket)) {
    mStream = std::make_unique<DiscoveryStream>(*this);
  }
}

void LANSessionDiscovery::StopListen() {
  if (!mStream) return;
  mStream.reset();
  mNetwork->GetRootTransport()->StopListen(std::exchange(mPort, 0));
}

void LANSessionDiscovery::SendMessage(const ByteStream& message, const InetAddress& to) {
  if (!mStream) return;
  Buffer* datagram = message.GetBuffer();
  mChecksum.AppendChecksum(datagram);
  mCipher.Encrypt(datagram);
  StationURL url(to);
  url.SetStreamID(kStreamPort);
  mStream->Send(url, datagram, mPort);
}

void LANSessionDiscovery::ProbeSessions() {
  mProbeTag = static_cast<uint32_t>(Time::GetTime().Millis());
  ByteStream request;
  request << kProbeRequest << mProbeTag;
  SendMessage(request, InetAddress(BroadcastAddressSetting().GetValue(), s_ui16DefaultPort));
}

bool LANSessionDiscovery::ReceiveMessage(const Buffer& datagram, const StationURL& from) {
  const auto plain = MakeRef<Buffer>(datagram);
  if (!GetTable() || !mCipher.Decrypt(plain.Get()) || !mChecksum.RemoveChecksum(plain.Get())) {
    return false;
  }
  ByteStream message(plain);
  const auto kind = message.Get<MessageKind>();
  if (kind == kProbeRequest) ProcessProbeRequest(message, from);
  if (kind == kProbeResponse) ProcessProbeResponse(message, from);
  return true;
}

void LANSessionDiscovery::ProcessProbeRequest(ByteStream& request, const StationURL& from) {
  SessionDiscoveryTable* table = GetTable();
  if (!table->IsInSession() || !(table->IsMaster() || s_bLetDuplicasRespond)) return;
  uint32_t tag = 0;
  if (!request.Extract(&tag)) return;
  ByteStream response;
  response << kProbeResponse << tag;
  table->GetLocalSessionDescription().AddSourceTo(&response);
  SendMessage(response, from.GetInetAddress());
}

void LANSessionDiscovery::ProcessProbeResponse(ByteStream& response, const StationURL& from) {
  SessionDescription found;
  if (response.Get<uint32_t>() != mProbeTag || !found.ExtractFrom(&response)) return;
  StationURL url(found.stationURL);
  if (!url.IsValid()) return;
  // The address at which the master is seen from here.
  url.SetInetAddress({from.GetInetAddress().GetAddress(), url.GetPortNumber()});
  found.stationURL = url.GetURL();
  found.discoveryType = kType;
  GetTable()->AddSessionDescription(found);
}

}  // namespace Dideze
