#include "middleware/rudp/TransportSignatureGenerator.h"

#include "middleware/base/ByteStream.h"
#include "middleware/sockets/InetAddress.h"
#include "platform/net/SecureRandom.h"

namespace Dideze {
namespace {

constexpr uint32_t kDigestSize = 16;

}  // namespace

TransportSignatureGenerator::TransportSignatureGenerator() {
  Key key;
  platform::FillSecureRandom(key.PrepareContent(kDigestSize));
  mChecksum.SetKey(key);
}

uint32_t TransportSignatureGenerator::ComputeSourceSignature(const InetAddress& peer) const {
  Buffer source(kDigestSize), digest(kDigestSize);
  ByteStream(&source) << peer.GetAddress() << peer.GetPortNumber();
  mChecksum.ComputeChecksum(source, &digest);
  return ByteStream(&digest).Get<uint32_t>();
}

}  // namespace Dideze
