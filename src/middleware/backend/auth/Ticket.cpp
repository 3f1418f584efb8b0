#include "middleware/backend/auth/Ticket.h"

#include "middleware/base/ByteStream.h"
#include "middleware/crypto/KerberosEncryption.h"

namespace Dideze {

void Ticket::Decrypt(KerberosEncryption& cipher) {
  ByteStream content;
  if (!cipher.Decrypt(mSealed, content.GetBuffer())) return;
  const auto source = content.Get<uint32_t>();
  const Key sessionKey(content.ExtractView(kSessionKeyLength));
  if (content.HasError()) return;

  mValid = true;
  mSource = source;
  mSessionKey = sessionKey;
}

}  // namespace Dideze
