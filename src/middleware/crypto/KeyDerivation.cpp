#include "middleware/crypto/KeyDerivation.h"

#include "middleware/crypto/ChecksumAlgorithm.h"

namespace Dideze {
namespace {

uint32_t FinalIterations(uint32_t principalID) {
  return principalID % MD5KeyDerivation::kIterationModulus;
}

bool StartDerivation(CallContext* context, std::span<const uint8_t> seed, uint32_t iterations,
                     Key* result, KeyCache* cache = nullptr) {
  return ChecksumAlgorithm::DeriveKey(context, std::make_unique<MD5Checksum>(), seed, iterations,
                                      result, cache);
}

}  // namespace

bool KeyCache::RetrieveKey(uint32_t id, std::span<const uint8_t> input, Key* key) const {
  ScopedCS lock(mLock);
  const auto found = mEntries.find(id);
  if (found == mEntries.end() || found->second.input != Key(input)) return false;
  *key = found->second.key;
  return true;
}

void KeyCache::AddKey(uint32_t id, std::span<const uint8_t> input, const Key& key) {
  ScopedCS lock(mLock);
  mEntries[id] = {Key(input), key};
}

Key MD5KeyDerivation::CreateKey(uint32_t principalID, std::string_view password) const {
  return FinalizeKey(principalID, InitializeKey(password));
}

Key MD5KeyDerivation::InitializeKey(std::string_view password) const {
  return MD5Checksum::MD5DerivedKey(AsBytes(password), kBaseIterations);
}

Key MD5KeyDerivation::FinalizeKey(uint32_t principalID, const Key& initialKey) const {
  return MD5Checksum::MD5DerivedKey(initialKey.GetContent(), FinalIterations(principalID));
}

bool MD5KeyDerivation::CreateKey(CallContext* context, uint32_t principalID,
                                 std::string_view password, Key* result, KeyCache* cache) const {
  return StartDerivation(context, AsBytes(password), kBaseIterations + FinalIterations(principalID),
                         result, cache);
}

bool MD5KeyDerivation::InitializeKey(CallContext* context, std::string_view password,
                                     Key* result) const {
  return StartDerivation(context, AsBytes(password), kBaseIterations, result);
}

bool MD5KeyDerivation::FinalizeKey(CallContext* context, uint32_t principalID,
                                   const Key& initialKey, Key* result) const {
  return StartDerivation(context, initialKey.GetContent(), FinalIterations(principalID), result);
}

}  // namespace Dideze
