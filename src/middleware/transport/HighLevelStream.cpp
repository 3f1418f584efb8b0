#include "middleware/transport/HighLevelStream.h"

#include "middleware/transport/RootTransport.h"
#include "middleware/transport/StationURL.h"
#include "middleware/transport/packet/PacketOut.h"

namespace Dideze {

HighLevelStream::HighLevelStream(Type type, uint8_t port, RootTransport* transport)
    : Stream(type), mTransport(transport ? transport : RootTransport::GetInstance()), mPort(port) {
  mRegistered = mTransport->GetStreamManager()->RegisterStream(this, port, &mPort);
}

HighLevelStream::~HighLevelStream() {
  if (mRegistered) mTransport->GetStreamManager()->UnregisterStream(GetType(), mPort);
}

void HighLevelStream::Send(const StationURL& to, Buffer* payload, uint16_t localPort) {
  const auto packet = MakeRef<PacketOut>(nullptr, PacketType::User, 0, payload);
  packet->SetPeerAddress(to.GetInetAddress());
  mTransport->Send(localPort != 0 ? localPort : mTransport->GetPreferredLocalPort(), GetType(),
                   mPort, to.GetStreamID(), packet.Get(), false);
}

bool HighLevelStream::ReceiveIncomingPacket(uint16_t localPort, uint8_t sourcePort,
                                            Packet* packet) {
  StationURL from(packet->GetPeerAddress());
  from.SetStreamType(packet->GetSourceVirtualPort().GetStreamType());
  from.SetStreamID(sourcePort);
  ReceiveIncomingMsg(from, packet->GetPayload(), localPort);
  return true;
}

}  // namespace Dideze
