#include "middleware/crypto/KerberosEncryption.h"

namespace Dideze {
namespace {

const KeyDerivation& GetKeyDerivation() {
  static const MD5KeyDerivation kDefault;
  const KeyDerivation* installed = KerberosEncryption::s_pKeyDerivation;
  return installed ? *installed : kDefault;
}

}  // namespace

// The checksum takes fewer lengths than the cipher, so a refused key changes neither.
bool KerberosEncryption::SetKey(const Key& key) {
  return mChecksum.SetKey(key) && mCipher.SetKey(key);
}

bool KerberosEncryption::Encrypt(const Buffer& plain, Buffer* sealed) {
  return mChecksum.IsReady() && mCipher.Encrypt(plain, sealed) && mChecksum.AppendChecksum(sealed);
}

bool KerberosEncryption::Decrypt(const Buffer& sealed, Buffer* plain) {
  Buffer enciphered = sealed;
  return mChecksum.RemoveChecksum(&enciphered) && mCipher.Decrypt(enciphered, plain);
}

bool KerberosEncryption::Encrypt(const Buffer& plain, Buffer* sealed, const Key& key) {
  KerberosEncryption encryption;
  return encryption.SetKey(key) && encryption.Encrypt(plain, sealed);
}

bool KerberosEncryption::Decrypt(const Buffer& sealed, Buffer* plain, const Key& key) {
  KerberosEncryption encryption;
  return encryption.SetKey(key) && encryption.Decrypt(sealed, plain);
}

Key KerberosEncryption::CreateKey(uint32_t principalID, std::string_view password) {
  KeyCache* cache = s_pKeyCache;
  Key key;
  if (cache && cache->RetrieveKey(principalID, AsBytes(password), &key)) return key;
  key = GetKeyDerivation().CreateKey(principalID, password);
  if (cache) cache->AddKey(principalID, AsBytes(password), key);
  return key;
}

bool KerberosEncryption::CreateKey(CallContext* context, uint32_t principalID,
                                   std::string_view password, Key* result) {
  return GetKeyDerivation().CreateKey(context, principalID, password, result, s_pKeyCache);
}

bool KerberosEncryption::InitializeKey(CallContext* context, std::string_view password,
                                       Key* result) {
  return GetKeyDerivation().InitializeKey(context, password, result);
}

}  // namespace Dideze
