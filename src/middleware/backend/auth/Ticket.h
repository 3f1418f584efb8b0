#pragma once

#include "middleware/base/Buffer.h"
#include "middleware/crypto/Key.h"

namespace Dideze {

class KerberosEncryption;

/// Lets the source principal connect to the target, who alone can open it. Shared by the ticket
/// manager and the connects that use it.
class Ticket : public RefCountedObject {
 public:
  static constexpr uint32_t kSessionKeyLength = 16;

  /// As its target receives it: not valid until it is decrypted.
  Ticket(const Buffer& sealed, uint32_t target) : mSealed(sealed), mTarget(target) {}
  /// As the service hands it to its source.
  Ticket(const Buffer& sealed, uint32_t source, uint32_t target, const Key& sessionKey)
      : mValid(true), mSealed(sealed), mSource(source), mTarget(target), mSessionKey(sessionKey) {}

  /// Changes nothing unless the cipher's key opens the ticket and the content is whole.
  void Decrypt(KerberosEncryption& cipher);

  bool IsValid() const { return mValid; }
  const Buffer& GetBuffer() const { return mSealed; }
  uint32_t GetSource() const { return mSource; }
  uint32_t GetTarget() const { return mTarget; }
  const Key& GetSessionKey() const { return mSessionKey; }

 private:
  bool mValid = false;
  Buffer mSealed;
  uint32_t mSource = 0;
  uint32_t mTarget;
  Key mSessionKey;
};

}  // namespace Dideze
