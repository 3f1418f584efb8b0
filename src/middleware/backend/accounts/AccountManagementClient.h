#pragma once

#include "middleware/backend/accounts/AccountManagementProtocol.h"
#include "middleware/backend/client/ServiceClient.h"

namespace Dideze {

/// Creates accounts and changes passwords. Owned by the host; safe on any thread.
///
/// Each operation runs as a job and is refused only when its context is already in a call. Data
/// objects are copied. Results are written as the call succeeds, and never after it has ended.
class AccountManagementClient : public ServiceClient {
 public:
  AccountManagementClient();
  ~AccountManagementClient() override;

  /// Creates the account from a session of its own, as the back end's guest. The call succeeds only
  /// if the guest's login, the creation and the logout all do.
  static bool CreateAccount(ProtocolCallContext* context, const String& guestPassword,
                            const String& host, uint16_t port, const String& name,
                            const String& password, uint32_t value, const String& email);

  /// `result` receives the service's own answer, which may be a failure in a call that succeeded.
  bool CreateAccount(ProtocolCallContext* context, qResult* result, const String& name,
                     const String& password, uint32_t value, const String& email);
  bool CreateAccount(ProtocolCallContext* context, const String& name, const String& password,
                     uint32_t value, const String& email, const DataHolder& first,
                     const DataHolder& second);
  bool CustomCreateAccount(ProtocolCallContext* context, const String& name, const String& password,
                           uint32_t value, const String& email, const DataHolder& data,
                           uint32_t* id);
  bool ChangePassword(ProtocolCallContext* context, const String& name, const String& email,
                      const String& newPassword);

 private:
  bool RegisterProtocols() override { return RegisterProtocol(mProtocol.Get()); }

  Ref<AccountManagementProtocolClient> mProtocol = MakeRef<AccountManagementProtocolClient>();
};

}  // namespace Dideze
