#pragma once

#include "middleware/backend/data/Data.h"
#include "middleware/backend/login/JobCreateAccount.h"

namespace Dideze {

class BackEndServices;

/// Logs in to the production environment. If the back end does not know the user, it runs its
/// command once and tries again. It starts at BackEndLogin, unless a derived job sets steps of its
/// own before that. The facade outlives it.
class JobLoginOrCreateAccount : public BackEndJob {
 public:
  /// The pointers may be null.
  JobLoginOrCreateAccount(uint32_t callID, BackEndServices& services,
                          const SandboxConnectionInfo& sandbox, NewAccount account,
                          Credentials** credentials, String* returnMessage,
                          const DataHolder* customData);

  void SetCreateAccountCommand(std::unique_ptr<AccountManagementCommand> command) {
    mCommand = std::move(command);
  }

 protected:
  void BackEndLogin();
  void CompleteJob(qResult result);

  const NewAccount& GetAccount() const { return mAccount; }
  const SandboxConnectionInfo& GetSandbox() const { return mSandbox; }
  bool LoginTimeoutIsReached() const { return Time::GetTime() > mDeadline; }

 private:
  void ProcessBackEndLoginResult();
  void CreateAccount();
  void ProcessCreateAccountResult();

  BackEndServices& mServices;
  SandboxConnectionInfo mSandbox;
  NewAccount mAccount;
  Credentials** mCredentialsOut;
  String* mReturnMessageOut;
  DataHolder mCustomData;
  Time mDeadline;

  std::unique_ptr<AccountManagementCommand> mCommand;
  bool mCreationTried = false;
  String mReturnMessage;
  ProtocolCallContext mCall;
};

}  // namespace Dideze
