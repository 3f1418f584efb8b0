#pragma once

#include "middleware/crypto/ChecksumAlgorithm.h"

namespace Dideze {

class InetAddress;

/// Signs peer addresses with a random key that never leaves it. A peer learns its signature in the
/// handshake and shows it in every packet, which proves that it receives at that address. Part of
/// a stream.
class TransportSignatureGenerator {
 public:
  TransportSignatureGenerator();

  uint32_t ComputeSourceSignature(const InetAddress& peer) const;

 private:
  HMACChecksum mChecksum;
};

}  // namespace Dideze
