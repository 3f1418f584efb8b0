// The conversions between principal ids and friend keys.

#include <cinttypes>

#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/console/NintendoClient.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/crypto/ChecksumAlgorithm.h"

namespace Dideze {
namespace {

// Keys pass between machines, so these never change.
constexpr uint32_t kChecksumMultiplier = 0x9E3779B1;
constexpr uint32_t kChecksumModulus = 127;
constexpr int kGroupBits = 7;
constexpr uint32_t kMaxChecksum = (1 << kGroupBits) - 1;

uint32_t Checksum(uint32_t principalID) {
  uint32_t sum = 0;
  for (uint32_t rest = principalID * kChecksumMultiplier; rest != 0; rest >>= kGroupBits) {
    sum = (sum + (rest & kMaxChecksum)) % kChecksumModulus;
  }
  return sum != 0 ? sum : 1;
}

/// Its own inverse.
uint32_t Scramble(uint32_t word) {
  MD5Checksum md5;
  Buffer digest;
  md5.ComputeChecksum(Buffer(AsBytes(StreamManager::GetSandboxAccessKey())), &digest);
  md5.ReduceChecksumLength(sizeof word);
  md5.CompressChecksum(&digest);

  uint32_t mask = 0;
  for (const uint8_t byte : digest.GetContent()) mask = mask << 8 | byte;
  return word ^ mask;
}

}  // namespace

uint64_t NintendoClient::PrincipalIDToFriendKey(uint32_t principalID) {
  return uint64_t{Checksum(principalID)} << 32 | Scramble(principalID);
}

uint32_t NintendoClient::FriendKeyToPrincipalID(uint64_t key) {
  return FriendKeyIsValid(key) ? Scramble(static_cast<uint32_t>(key)) : 0;
}

bool NintendoClient::FriendKeyIsValid(uint64_t key) {
  const auto checksum = static_cast<uint32_t>(key >> 32);
  const uint32_t principalID = Scramble(static_cast<uint32_t>(key));
  if (checksum > kMaxChecksum) {
    _QLOG(EventLog::Info,
          "Extracted checksum has a value higher than expected. fkey=%" PRIu64
          ", extracted checksum:%u, highest value expected:%u",
          key, checksum, kMaxChecksum);
    return false;
  }
  if (principalID == 0) {
    _QLOG(EventLog::Info, "Decrypted pid is not valid. fkey=%" PRIu64 ", decrypted pid:%u", key,
          principalID);
    return false;
  }
  if (checksum != Checksum(principalID)) {
    _QLOG(EventLog::Error,
          "Difference in the calculated checksum. fkey=%" PRIu64
          ", extracted checksum:%u, calculated checksum:%u",
          key, checksum, Checksum(principalID));
    return false;
  }
  return true;
}

}  // namespace Dideze
