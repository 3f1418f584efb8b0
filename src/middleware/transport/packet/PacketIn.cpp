#include "middleware/transport/packet/PacketIn.h"

#include "middleware/base/ByteStream.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/crypto/CompressionAlgorithm.h"
#include "middleware/crypto/EncryptionAlgorithm.h"
#include "middleware/transport/Stream.h"

namespace Dideze {
namespace {

constexpr uint32_t kChecksumSize = 1;

template <class T>
bool ExtractField(ByteStream* in, T* value, const char* name) {
  if (in->Extract(value)) return true;
  _QLOG(EventLog::Warning, "Unable to extract: %s", name);
  return false;
}

void Decode(Buffer* payload, const StreamSettings& settings) {
  if (payload->GetContentSize() == 0) return;
  if (settings.encryption) settings.encryption->Decrypt(payload);
  if (settings.compression) settings.compression->Decompress(payload);
}

}  // namespace

bool PacketIn::Unpack(ByteStream* in) {
  const uint32_t start = in->GetPosition();
  uint32_t payloadSize = 0;
  if (in->GetRemaining() == 0 || !UnpackHeader(in) || !UnpackPayloadSize(in, &payloadSize)) {
    return false;
  }
  const StreamType streamType = GetSourceVirtualPort().GetStreamType();
  if (!IsValidStreamType(streamType)) return false;
  const StreamSettings& settings = *Stream::GetSettings(streamType);

  // The checksum counts words from the packet's first byte, so it is tested on a copy of the whole
  // packet, of which only the payload is then kept.
  const uint32_t headerSize = in->GetPosition() - start;
  in->SetPosition(start);
  Buffer* payload = GetPayload();
  payload->Clear();
  payload->AppendData(in->ExtractView(headerSize + payloadSize + kChecksumSize));
  if (!payload->IsCheckSumValid(settings.checksumSeed)) return false;
  payload->AppendData(payload->GetContentPtr() + headerSize, payloadSize, 0);
  payload->SetContentSize(payloadSize);

  Decode(payload, settings);
  return true;
}

bool PacketIn::UnpackHeader(ByteStream* in) {
  constexpr uint32_t kFixedSize = 10;
  if (!in->ValidateBufferLimit(kFixedSize)) return false;

  PacketHeader& header = Header();
  header.source = VirtualPort(in->Get<uint8_t>());
  header.destination = VirtualPort(in->Get<uint8_t>());
  const auto typeAndFlags = in->Get<uint8_t>();
  header.type = static_cast<PacketType>(typeAndFlags & PacketHeader::kTypeMask);
  header.flags = typeAndFlags & ~PacketHeader::kTypeMask;
  *in >> header.sessionID >> header.signature;
  header.sequenceID = SequenceId(in->Get<uint16_t>());

  if (header.IsHandshake()) {
    return ExtractField(in, &header.connectionSignature, "ConnectionSignature");
  }
  return header.type != PacketType::Data || ExtractField(in, &header.partNumber, "PartNumber");
}

bool PacketIn::UnpackPayloadSize(ByteStream* in, uint32_t* size) const {
  if (!HasFlag(PacketHeader::kHasSize)) {
    if (in->GetRemaining() < kChecksumSize) {
      _QLOG(EventLog::Warning,
            "Buffer content size is smaller than the position of the byte stream.");
      return false;
    }
    *size = in->GetRemaining() - kChecksumSize;
    return true;
  }

  uint16_t stated = 0;
  if (!ExtractField(in, &stated, "PayloadSize")) return false;
  if (stated + kChecksumSize > in->GetRemaining()) {
    _QLOG(EventLog::Warning, "Corrupted Payload size field from %s, ignoring the packet.",
          GetPeerAddress().ToStr().c_str());
    return false;
  }
  *size = stated;
  return true;
}

}  // namespace Dideze
