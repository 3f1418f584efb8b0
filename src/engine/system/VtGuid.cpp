#include "engine/system/VtGuid.h"

#include <random>

#include "engine/os/BinStream.h"
#include "engine/system/MakeString.h"

namespace {

constexpr int32_t kRevision = 1;

}  // namespace

VtGuid VtGuid::Generate() {
  // Not the game's generator, whose sequence two machines may share.
  std::random_device random;
  return {random(), random(), random(), random()};
}

std::string VtGuid::ToString() const {
  return MakeString("%08x%08x%08x%08x", mChunks[0], mChunks[1], mChunks[2], mChunks[3]);
}

BinStream& operator<<(BinStream& out, const VtGuid& guid) {
  out << kRevision;
  for (const uint32_t chunk : guid.mChunks) out << chunk;
  return out;
}

BinStream& operator>>(BinStream& in, VtGuid& guid) {
  in.SkipRevision();
  for (uint32_t& chunk : guid.mChunks) in >> chunk;
  return in;
}
