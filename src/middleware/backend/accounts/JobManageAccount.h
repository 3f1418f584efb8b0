#pragma once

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

 private:
  void CheckExceptions() override;
  void PasswordInitialHash();
  void PasswordInitialHashCompletion();
  void CompleteJob();

  CallContext* FindCaller() const;
  void CompleteCaller(CallContext::_State state, qResult result);

  uint32_t mCallerID;
  String mPassword;
  Request mRequest;
  std::function<void()> mOnSuccess;
  Key mKey;
  CallContext mKeyContext;
  ProtocolCallContext mCallContext;
};

}  // namespace Dideze
