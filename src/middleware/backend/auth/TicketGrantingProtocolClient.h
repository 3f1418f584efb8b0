#pragma once

#include "middleware/backend/client/ConnectionData.h"
#include "middleware/backend/client/Credentials.h"
#include "middleware/backend/data/Data.h"
#include "middleware/rmc/ClientProtocol.h"

namespace Dideze {

/// The calls of the authentication service. Owned by the AuthenticationClient.
class TicketGrantingProtocolClient : public ClientProtocol {
 public:
  static constexpr uint8_t kProtocolID = Credentials::kTicketGrantingProtocolID;
  enum Method : uint32_t { kLogin = 1, kLoginEx, kRequestTicket };

  TicketGrantingProtocolClient() : ClientProtocol(RegisterWithBroker) {
    SetProtocolID(kProtocolID);
    DeclareResults<uint32_t>({4});
    DeclareResults<String>({5});
  }

  /// `response` is sealed with the principal's key.
  bool CallLogin(ProtocolCallContext* context, qResult* result, const String& userName,
                 uint32_t* principalID, Buffer* response, BackEndConnectionData* connectionData,
                 String* returnMessage) {
    return Call(context, kLogin, result, userName, principalID, response, connectionData,
                returnMessage);
  }

  bool CallLoginEx(ProtocolCallContext* context, qResult* result, const String& userName,
                   const DataHolder& extraData, uint32_t* principalID, Buffer* response,
                   BackEndConnectionData* connectionData, String* returnMessage) {
    return Call(context, kLoginEx, result, userName, extraData, principalID, response,
                connectionData, returnMessage);
  }

  /// `response` is sealed with the source's key.
  bool CallRequestTicket(ProtocolCallContext* context, qResult* result, uint32_t source,
                         uint32_t target, Buffer* response) {
    return Call(context, kRequestTicket, result, source, target, response);
  }
};

}  // namespace Dideze
