#pragma once

#include "middleware/backend/accounts/AccountManagementCommand.h"
#include "middleware/core/StepSequenceJob.h"
#include "middleware/crypto/Key.h"
#include "middleware/rmc/ProtocolCallContext.h"

namespace Dideze {

/// Derives the key of a password, makes one request with it, and completes the caller's call as
/// that request ends. It ends silently once the caller has given up. Owned by the scheduler.
class JobManageAccount : public StepSequenceJob {
 public:
  /// Starts the call with the key's text. False when it could not be sent.
  using Request = std::function<bool(ProtocolCallContext* context, const String& key)>;

  /// `onSuccess` may be empty. It hands over the results just before the caller's call succeeds.
  JobManageAccount(uint32_t callerID, String password, Request request,
                   std::function<void()> onSuccess);
  /// Derives the key of the command's password, and invokes the command in place of a request.
  JobManageAccount(uint32_t callerID, std::unique_ptr<AccountManagementCommand> command);

  bool OutlivesSession() const override { return true; }

 private:
  void CheckExceptions() override;
  void PasswordInitialHash();
  void PasswordInitialHashCompletion();
  void CompleteJob();

  bool CallAccountManagementCommand(ProtocolCallContext* context, const String& key);
  CallContext* FindCaller() const;
  void CompleteCaller(CallContext::_State state, qResult result);

  uint32_t mCallerID;
  String mPassword;
  Request mRequest;
  std::function<void()> mOnSuccess;
  std::unique_ptr<AccountManagementCommand> mCommand;
  Key mKey;
  CallContext mKeyContext;
  ProtocolCallContext mCallContext;
};

}  // namespace Dideze
