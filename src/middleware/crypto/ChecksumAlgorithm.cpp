#include "middleware/crypto/ChecksumAlgorithm.h"

#include <algorithm>

#include "middleware/core/CallContext.h"
#include "middleware/core/Scheduler.h"
#include "middleware/crypto/JobDeriveKey.h"
#include "middleware/crypto/MD5.h"

namespace Dideze {
namespace {

/// Takes the same time wherever they differ, so a forger learns nothing from the delay.
bool DigestsMatch(std::span<const uint8_t> a, std::span<const uint8_t> b) {
  if (a.size() != b.size()) return false;
  uint8_t difference = 0;
  for (size_t i = 0; i < a.size(); ++i) difference |= a[i] ^ b[i];
  return difference == 0;
}

}  // namespace

uint32_t ChecksumAlgorithm::ReduceChecksumLength(uint8_t length) {
  mReducedLength = length;
  return GetReducedLength();
}

uint32_t ChecksumAlgorithm::GetReducedLength() const {
  const uint32_t full = GetChecksumLength();
  return mReducedLength == 0 ? full : std::min<uint32_t>(mReducedLength, full);
}

void ChecksumAlgorithm::CompressChecksum(Buffer* digest) const {
  const uint32_t length = GetReducedLength();
  const std::span<uint8_t> bytes = digest->GetContent();
  if (bytes.size() <= length) return;
  for (const uint8_t surplus : bytes.subspan(length)) bytes[length - 1] ^= surplus;
  digest->SetContentSize(length);
}

Buffer ChecksumAlgorithm::ComputeReducedChecksum(const Buffer& data) const {
  Buffer digest(GetChecksumLength());
  ComputeChecksum(data, &digest);
  CompressChecksum(&digest);
  return digest;
}

bool ChecksumAlgorithm::AppendChecksum(Buffer* buffer) const {
  if (!IsReady()) return false;
  *buffer += ComputeReducedChecksum(*buffer);
  return true;
}

bool ChecksumAlgorithm::RemoveChecksum(Buffer* buffer) const {
  const uint32_t length = GetReducedLength();
  if (!IsReady() || buffer->GetContentSize() < length) return false;
  const std::span<const uint8_t> received = buffer->GetContent().last(length);
  buffer->SetContentSize(buffer->GetContentSize() - length);
  return DigestsMatch(received, ComputeReducedChecksum(*buffer).GetContent());
}

Key ChecksumAlgorithm::DeriveKey(std::span<const uint8_t> seed, uint32_t iterations) const {
  Buffer work(seed);
  Buffer digest(GetChecksumLength());
  for (uint32_t i = 0; i < iterations; ++i) {
    digest.Clear();
    ComputeChecksum(work, &digest);
    work = digest;
  }
  return Key(work.GetContent());
}

bool ChecksumAlgorithm::DeriveKey(CallContext* context,
                                  std::unique_ptr<ChecksumAlgorithm> algorithm,
                                  std::span<const uint8_t> seed, uint32_t iterations, Key* result,
                                  KeyCache* cache) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!context->InitiateCall()) return false;
  Scheduler::GetInstance()->Queue(MakeRef<JobDeriveKey>(context->GetID(), std::move(algorithm),
                                                        seed, iterations, result, cache));
  return true;
}

bool MD5Checksum::ComputeChecksum(const Buffer& data, Buffer* out) const {
  out->AppendData(MD5().update(data.GetContent()).finalize());
  return true;
}

void HMACChecksum::KeyHasChanged() {
  constexpr uint8_t kInnerMask = 0x36;
  constexpr uint8_t kOuterMask = 0x5C;
  const std::span<const uint8_t> key = GetKey().GetContent();
  for (size_t i = 0; i < kBlockSize; ++i) {
    const uint8_t byte = i < key.size() ? key[i] : 0;
    mInnerPad[i] = byte ^ kInnerMask;
    mOuterPad[i] = byte ^ kOuterMask;
  }
}

bool HMACChecksum::ComputeChecksum(const Buffer& data, Buffer* out) const {
  const MD5::Digest inner = MD5().update(mInnerPad).update(data.GetContent()).finalize();
  out->AppendData(MD5().update(mOuterPad).update(inner).finalize());
  return true;
}

}  // namespace Dideze
