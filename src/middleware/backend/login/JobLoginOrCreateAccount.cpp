#include "middleware/backend/login/JobLoginOrCreateAccount.h"

#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/login/BackEndServices.h"

namespace Dideze {

JobLoginOrCreateAccount::JobLoginOrCreateAccount(uint32_t callID, BackEndServices& services,
                                                 const SandboxConnectionInfo& sandbox,
                                                 NewAccount account, Credentials** credentials,
                                                 String* returnMessage,
                                                 const DataHolder* customData)
    : BackEndJob("JobLoginOrCreateAccount", callID),
      mServices(services),
      mSandbox(sandbox),
      mAccount(std::move(account)),
      mCredentialsOut(credentials),
      mReturnMessageOut(returnMessage),
      mCustomData(customData ? customData->Clone() : DataHolder()),
      mDeadline(Time::ConvertTimeoutToDeadline(BackEndServices::kDefaultLoginTimeoutMs)) {
  if (mCredentialsOut) *mCredentialsOut = nullptr;
  SetStep(&JobLoginOrCreateAccount::BackEndLogin);
}

void JobLoginOrCreateAccount::BackEndLogin() {
  if (!mServices.EffectiveTimeoutIsSet()) {
    if (LoginTimeoutIsReached()) return CompleteJob(Result::kTimeout);
    mServices.SetEffectiveLoginTimeout(Time::ConvertDeadlineToTimeout(mDeadline));
  }
  const auto& service = mSandbox.GetCredentialsProd();
  if (!mServices.LoginImpl(&mCall, nullptr, mAccount.name, mAccount.password, service.host,
                           service.port, nullptr, &mReturnMessage, &mCustomData)) {
    return CompleteJob(Result::kCallInitiationFailure);
  }
  AwaitCall(&mCall, &JobLoginOrCreateAccount::ProcessBackEndLoginResult);
}

void JobLoginOrCreateAccount::ProcessBackEndLoginResult() {
  if (mCall.GetOutcome() != Result::kInvalidUsername) return CompleteJob(mCall.GetOutcome());
  if (std::exchange(mCreationTried, true)) return CompleteJob(Result::kOperationAborted);
  SetStep(&JobLoginOrCreateAccount::CreateAccount);
}

void JobLoginOrCreateAccount::CreateAccount() {
  if (!mCommand || !mCommand->Invoke(&mCall)) return CompleteJob(Result::kCallInitiationFailure);
  AwaitCall(&mCall, &JobLoginOrCreateAccount::ProcessCreateAccountResult);
}

void JobLoginOrCreateAccount::ProcessCreateAccountResult() {
  if (mCall.GetState() != CallContext::CallSuccess) return CompleteJob(mCall.GetOutcome());
  SetStep(&JobLoginOrCreateAccount::BackEndLogin);
}

void JobLoginOrCreateAccount::CompleteJob(qResult result) {
  if (FindCaller()) {
    if (mReturnMessageOut) *mReturnMessageOut = mReturnMessage;
    if (mCredentialsOut && result) *mCredentialsOut = mServices.GetCredentials();
  }
  SetFinalState(result);
}

}  // namespace Dideze
