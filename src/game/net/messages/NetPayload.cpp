#include "game/net/messages/NetPayload.h"

#include "engine/os/stream/Compress.h"

namespace net_payload {

void WritePackedBlock(BinStream& out, std::span<const uint8_t> plain) {
  const std::optional<NetBlob> packed = CompressMem(plain);
  if (!packed) return out.SetFailed("its block cannot be packed");
  out << static_cast<int32_t>(plain.size()) << *packed;
}

NetBlob ReadPackedBlock(BinStream& in) {
  const size_t plainSize = in.ReadInRange(0, kMaxPackedBytes);
  NetBlob packed(in.CheckCount(in.ReadInRange(0, kMaxPackedBytes)));
  in.Read(packed.data(), static_cast<int>(packed.size()));
  if (in.Fail()) return {};

  std::optional<NetBlob> plain = DecompressMem(packed, plainSize);
  if (plain && plain->size() == plainSize) return std::move(*plain);
  in.SetFailed("its packed block does not inflate to the stated size");
  return {};
}

bool SkipOversizedBlock(BinStream& in) {
  const int start = in.Tell();
  in.Skip(sizeof(int32_t));
  const bool oversized = in.Get<int32_t>() > kMaxPackedBytes;
  in.Seek(oversized ? in.Size() : start);
  return oversized;
}

}  // namespace net_payload
