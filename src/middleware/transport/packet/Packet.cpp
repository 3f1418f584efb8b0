#include "middleware/transport/packet/Packet.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/base/diagnostics/WaterMark.h"
#include "middleware/transport/Stream.h"

namespace Dideze {
namespace {

WaterMark& NbPackets() {
  static WaterMark s_wmNbPackets("Packet Quantity");
  return s_wmNbPackets;
}

const char* TypeName(PacketType type) {
  constexpr const char* kNames[] = {"SYN",  "CONNECT", "DATA",  "DISCONNECT",
                                    "PING", "USER",    "ROUTE", "RAW"};
  return kNames[static_cast<size_t>(type)];
}

}  // namespace

Packet::Packet(Ref<Buffer> payload) : mPayload(std::move(payload)) { NbPackets().Inc(); }

Packet::~Packet() { NbPackets().Dec(); }

uint32_t Packet::GetNbPackets() { return NbPackets().GetCurrent(); }

uint16_t Packet::GetSize() const {
  const uint32_t payloadSize = mPayload ? mPayload->GetContentSize() : 0;
  return GetType() == PacketType::Raw ? payloadSize : payloadSize + GetOverhead();
}

void Packet::TraceImpl(uint32_t flag, VirtualPort localPort) const {
  TraceLog* log = TraceLog::GetInstance();
  if (!log->IsEnabled(flag) && !Stream::GetSettings(localPort.GetStreamType())->packetTrace) return;

  using enum PacketHeader::Flag;
  const auto letter = [this](PacketHeader::Flag bit, char c) { return HasFlag(bit) ? c : ' '; };
  log->Output("(%5d)(%5d)(%5d) %-11s(%c%c%c%c)", mHeader.sessionID, GetSeqId().GetValue(),
              GetSize(), TypeName(GetType()), letter(kReliable, 'R'), letter(kAck, 'A'),
              letter(kNeedsAck, 'W'), letter(kMarked, 'V'));
}

}  // namespace Dideze
