#pragma once

#include "middleware/backend/auth/TicketGrantingProtocolClient.h"
#include "middleware/backend/auth/TicketManager.h"
#include "middleware/backend/client/ServiceClient.h"
#include "middleware/crypto/KerberosEncryption.h"

namespace Dideze {

/// The client of the authentication service. After a login it holds the principal's id and key.
/// Owned by the SecureStream, and used under the system lock.
class AuthenticationClient : public ServiceClient {
 public:
  AuthenticationClient();
  ~AuthenticationClient() override;

  /// Registers the protocol anew, on the connection that the credentials now have for it.
  bool Rebind(Credentials* credentials);

  /// See TicketManager::Login. False when not connected. The context's deadline also applies to
  /// all later requests for tickets.
  bool Login(ProtocolCallContext* context, qResult* result, const String& userName,
             const String& password, BackEndConnectionData* connectionData, String* returnMessage,
             const DataHolder* extraData);
  void Logout() { mPrincipalID = 0; }

  /// 0 until a login succeeds.
  uint32_t GetPrincipalID() const { return mPrincipalID; }
  Time GetLoginDeadline() const { return mLoginDeadline; }

  TicketGrantingProtocolClient& GetProtocol() { return mProtocol; }
  KerberosEncryption& GetCipher() { return mCipher; }
  TicketManager& GetTicketManager() { return mTicketManager; }

 private:
  static constexpr uint32_t kDefaultLoginTimeoutMs = 30'000;

  bool RegisterProtocols() override { return RegisterProtocol(&mProtocol); }

  TicketGrantingProtocolClient mProtocol;
  KerberosEncryption mCipher;
  uint32_t mPrincipalID = 0;
  Time mLoginDeadline = Time::ConvertTimeoutToDeadline(kDefaultLoginTimeoutMs);
  TicketManager mTicketManager{*this};
};

}  // namespace Dideze
