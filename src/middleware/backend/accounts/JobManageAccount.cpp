#include "middleware/backend/accounts/JobManageAccount.h"

#include "middleware/backend/client/BackEndResult.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/crypto/KerberosEncryption.h"

namespace Dideze {

JobManageAccount::JobManageAccount(uint32_t callerID, String password, Request request,
                                   std::function<void()> onSuccess)
    : StepSequenceJob("JobManageAccount"),
      mCallerID(callerID),
      mPassword(std::move(password)),
      mRequest(std::move(request)),
      mOnSuccess(std::move(onSuccess)) {
  SetStep(&JobManageAccount::PasswordInitialHash);
}

JobManageAccount::JobManageAccount(uint32_t callerID,
                                   std::unique_ptr<AccountManagementCommand> command)
    : JobManageAccount(callerID, command->GetPassword(),
                       std::bind_front(&JobManageAccount::CallAccountManagementCommand, this), {}) {
  mCommand = std::move(command);
}

bool JobManageAccount::CallAccountManagementCommand(ProtocolCallContext* context,
                                                    const String& key) {
  mCommand->SetKeyText(key);
  return mCommand->Invoke(context);
}

CallContext* JobManageAccount::FindCaller() const {
  return CallContextRegister::GetInstance()->GetCallContext(mCallerID);
}

void JobManageAccount::CheckExceptions() {
  if (!FindCaller()) SetToComplete();
}

void JobManageAccount::PasswordInitialHash() {
  if (!KerberosEncryption::InitializeKey(&mKeyContext, mPassword, &mKey)) {
    return CompleteCaller(CallContext::CallFailure, Result::kCallInitiationFailure);
  }
  AwaitCall(&mKeyContext, &JobManageAccount::PasswordInitialHashCompletion);
}

void JobManageAccount::PasswordInitialHashCompletion() {
  if (mKeyContext.GetState() != CallContext::CallSuccess) {
    return CompleteCaller(mKeyContext.GetState(), mKeyContext.GetOutcome());
  }
  if (!mRequest(&mCallContext, mKey.ToString())) {
    return CompleteCaller(CallContext::CallFailure, Result::kCallInitiationFailure);
  }
  AwaitCall(&mCallContext, &JobManageAccount::CompleteJob);
}

void JobManageAccount::CompleteJob() {
  if (mOnSuccess && mCallContext.GetState() == CallContext::CallSuccess) mOnSuccess();
  CompleteCaller(mCallContext.GetState(), mCallContext.GetOutcome());
}

void JobManageAccount::CompleteCaller(CallContext::_State state, qResult result) {
  SetToComplete();
  if (CallContext* caller = FindCaller()) caller->SetStateImpl(state, result, true);
}

}  // namespace Dideze
