#pragma once

#include <cstdint>

#include "middleware/base/RefCountedObject.h"

namespace Dideze {

class AuthenticationClient;
class BitStream;
class KerberosEncryption;
class Ticket;

/// The exchange by which the two ends of a secure connection prove themselves. The request holds a
/// ticket and, sealed with its session key, the source's ids and a random check value. Only the
/// target can open the ticket, learn that key, and answer with the check value plus one.
class KerberosAuthentication {
 public:
  static void PrepareConnectionRequest(BitStream* request, const AuthenticationClient& client,
                                       const Ticket& ticket, uint32_t* checkValue);

  /// On the target, whose key the cipher holds. The response is a refusal when the result is false.
  static bool ValidateConnectionRequest(BitStream* request, BitStream* response, uint32_t target,
                                        KerberosEncryption& cipher, uint32_t* connectionID,
                                        Ref<Ticket>* ticket);

  static bool ValidateConnectionResponse(BitStream* response, uint32_t checkValue);
};

}  // namespace Dideze
