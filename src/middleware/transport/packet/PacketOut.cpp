#include "middleware/transport/packet/PacketOut.h"

#include "middleware/base/ByteStream.h"
#include "middleware/crypto/CompressionAlgorithm.h"
#include "middleware/crypto/EncryptionAlgorithm.h"
#include "middleware/transport/Stream.h"

namespace Dideze {
namespace {

StreamSettings& SettingsOf(const Packet& packet) {
  return *Stream::GetSettings(packet.GetSourceVirtualPort().GetStreamType());
}

/// The payload as it goes on the wire. The packet's own buffer is shared, and is left alone.
Ref<Buffer> Encode(Buffer* payload, const StreamSettings& settings) {
  if (!payload || (!settings.compression && !settings.encryption)) return payload;

  // Enough for the compressors' worst case, so that they need not grow the buffer.
  const uint32_t size = payload->GetContentSize();
  auto encoded = MakeRef<Buffer>(size + size / 16 + 128);
  if (settings.compression) {
    settings.compression->Compress(*payload, encoded.Get());
  } else {
    *encoded = *payload;
  }
  // What cannot be enciphered must not leave in the clear.
  if (settings.encryption && !settings.encryption->Encrypt(encoded.Get())) encoded->Clear();
  return encoded;
}

}  // namespace

PacketOut::PacketOut(RUDPEndPoint* endPoint, PacketType type, uint8_t flags, Ref<Buffer> payload)
    : Packet(std::move(payload)), mEndPoint(endPoint) {
  Header().type = type;
  Header().flags = flags & ~PacketHeader::kTypeMask;
}

void PacketOut::Pack(ByteStream* out) {
  if (GetType() == PacketType::Raw) {
    if (GetPayload()) *out << *GetPayload();
    return;
  }
  if (IsBundlable()) Header().flags |= PacketHeader::kHasSize;
  PackHeader(out);
  PackPayload(out);
  out->GetBuffer()->AppendCheckSum(SettingsOf(*this).checksumSeed);
}

void PacketOut::PackHeader(ByteStream* out) const {
  const PacketHeader& header = Header();
  const uint8_t typeAndFlags = static_cast<uint8_t>(header.type) | header.flags;
  *out << header.source.GetByte() << header.destination.GetByte() << typeAndFlags
       << header.sessionID << header.signature << header.sequenceID.GetValue();
  if (header.IsHandshake()) *out << header.connectionSignature;
  if (header.type == PacketType::Data) *out << header.partNumber;
}

void PacketOut::PackPayload(ByteStream* out) const {
  const Ref<Buffer> data = Encode(GetPayload(), SettingsOf(*this));
  if (HasFlag(PacketHeader::kHasSize)) {
    *out << static_cast<uint16_t>(data ? data->GetContentSize() : 0);
  }
  if (data) *out << *data;
}

bool PacketOut::IsBundlable() const {
  return GetType() != PacketType::Raw && SettingsOf(*this).bundling.IsEnabled();
}

bool PacketOut::IsBundlableWith(const PacketOut& previous) const {
  // A raw payload has no header by which the receiver could find it behind another packet.
  return GetType() != PacketType::Raw && GetPeerAddress() == previous.GetPeerAddress() &&
         GetLocalPort() == previous.GetLocalPort() && previous.IsBundlable();
}

bool PacketOut::ReadyToSend() const {
  return GetType() == PacketType::Raw || mFlushNow ||
         SettingsOf(*this).bundling.GetLastFlushTime() >= GetQueuedTime();
}

}  // namespace Dideze
