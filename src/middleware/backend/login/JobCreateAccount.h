#pragma once

#include <memory>

#include "middleware/backend/accounts/AccountManagementCommand.h"
#include "middleware/backend/client/SandboxConnectionInfo.h"
#include "middleware/backend/data/Data.h"
#include "middleware/backend/login/BackEndJob.h"
#include "middleware/rmc/ProtocolCallContext.h"

namespace Dideze {

class AccountManagementClient;
class Credentials;
class Selvane;

/// What the account service is told about a new account.
struct NewAccount {
  String name;
  String password;
  uint32_t value = 0;
  String email;
};

/// What the guest asks the account service to do with a NewAccount.
struct GuestOperation {
  enum FuncType {
    kCreateAccount,
    kCreateAccountWithCustomData,  ///< sends both data objects
    kChangePasswordByGuest,
    kCustomCreateAccount,  ///< sends the first, and is answered with an id
  };

  FuncType type = kCreateAccount;
  DataHolder firstData{};
  DataHolder secondData{};
  uint32_t* customID = nullptr;  ///< Written only while the caller still waits.
};

/// Creates an account or changes its password from a session of its own, as the back end's guest.
/// Held by the scheduler.
class JobCreateAccount : public BackEndJob {
 public:
  JobCreateAccount(uint32_t callID, const String& guestPassword, const String& host, uint16_t port,
                   NewAccount account, GuestOperation operation = {});
  ~JobCreateAccount() override;

 private:
  void LoginGuest();
  void ProcessLoginGuestResult();
  void CreateAccount();
  void ProcessCreateAccountResult();
  void LogoutGuest();
  void ProcessLogoutGuestResult();

  bool StartOperation();

  String mGuestPassword;
  String mHost;
  uint16_t mPort;
  NewAccount mAccount;
  GuestOperation mOperation;

  std::unique_ptr<Selvane> mGuest;
  Credentials* mGuestCredentials = nullptr;
  std::unique_ptr<AccountManagementClient> mClient;
  ProtocolCallContext mCall;
  qResult mCreationResult = Result::kSuccess;
  uint32_t mCustomID = 0;
};

/// Creates an account as the guest of the production environment.
class GuestCreateAccountCommand : public AccountManagementCommand {
 public:
  GuestCreateAccountCommand(const SandboxConnectionInfo& sandbox, NewAccount account)
      : AccountManagementCommand(account.password),
        mGuest(sandbox.GetCredentialsProd()),
        mAccount(std::move(account)) {}

 private:
  bool InvokeImpl(ProtocolCallContext* context) override;

  SandboxConnectionInfo::HostCredentials mGuest;
  NewAccount mAccount;
};

}  // namespace Dideze
