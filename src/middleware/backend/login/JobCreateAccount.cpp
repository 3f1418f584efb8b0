#include "middleware/backend/login/JobCreateAccount.h"

#include "middleware/backend/accounts/AccountManagementClient.h"
#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/login/BackEndServices.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {

JobCreateAccount::JobCreateAccount(uint32_t callID, const String& guestPassword, const String& host,
                                   uint16_t port, NewAccount account, GuestOperation operation)
    : BackEndJob("JobCreateAccount", callID),
      mGuestPassword(guestPassword),
      mHost(host),
      mPort(port),
      mAccount(std::move(account)),
      mOperation(std::move(operation)),
      mGuest(std::make_unique<Selvane>()),
      mClient(std::make_unique<AccountManagementClient>()) {
  SetStep(&JobCreateAccount::LoginGuest);
}

JobCreateAccount::~JobCreateAccount() = default;

void JobCreateAccount::LoginGuest() {
  mGuest->Login(&mCall, "guest", mGuestPassword, mHost, mPort, &mGuestCredentials);
  AwaitCall(&mCall, &JobCreateAccount::ProcessLoginGuestResult);
}

void JobCreateAccount::ProcessLoginGuestResult() {
  if (mCall.GetState() != CallContext::CallSuccess) return SetFinalState(mCall.GetOutcome());
  SetStep(&JobCreateAccount::CreateAccount);
}

void JobCreateAccount::CreateAccount() {
  mClient->Bind(mGuestCredentials);
  mCall.Reset();
  mCall.SetDeadline(Time::ConvertTimeoutToDeadline(BackEndServices::kDefaultLoginTimeoutMs));
  if (StartOperation()) return AwaitCall(&mCall, &JobCreateAccount::ProcessCreateAccountResult);
  mCreationResult = Result::kCallInitiationFailure;
  mClient.reset();
  SetStep(&JobCreateAccount::LogoutGuest);
}

bool JobCreateAccount::StartOperation() {
  const auto& [name, password, value, email] = mAccount;
  switch (mOperation.type) {
    case GuestOperation::kCreateAccount:
      return mClient->CreateAccount(&mCall, &mCreationResult, name, password, value, email);
    case GuestOperation::kCreateAccountWithCustomData:
      return mClient->CreateAccount(&mCall, name, password, value, email, mOperation.firstData,
                                    mOperation.secondData);
    case GuestOperation::kChangePasswordByGuest:
      return mClient->ChangePassword(&mCall, name, email, password);
    case GuestOperation::kCustomCreateAccount:
      return mClient->CustomCreateAccount(&mCall, name, password, value, email,
                                          mOperation.firstData, &mCustomID);
  }
  return false;
}

void JobCreateAccount::ProcessCreateAccountResult() {
  if (mCall.GetState() != CallContext::CallSuccess) mCreationResult = mCall.GetOutcome();
  if (mCreationResult && mOperation.customID && FindCaller()) *mOperation.customID = mCustomID;
  mClient.reset();
  SetStep(&JobCreateAccount::LogoutGuest);
}

void JobCreateAccount::LogoutGuest() {
  mGuestCredentials = nullptr;
  mGuest->Logout(&mCall);
  AwaitCall(&mCall, &JobCreateAccount::ProcessLogoutGuestResult);
}

void JobCreateAccount::ProcessLogoutGuestResult() {
  const qResult logout = mCall.GetOutcome();
  SetFinalState(logout && !mCreationResult ? mCreationResult : logout);
}

bool AccountManagementClient::CreateAccount(ProtocolCallContext* context,
                                            const String& guestPassword, const String& host,
                                            uint16_t port, const String& name,
                                            const String& password, uint32_t value,
                                            const String& email) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!Scheduler::GetInstance() || !context->InitiateCall()) return false;
  Scheduler::GetInstance()->Queue(MakeRef<JobCreateAccount>(
      context->GetID(), guestPassword, host, port, NewAccount{name, password, value, email}));
  return true;
}

bool GuestCreateAccountCommand::InvokeImpl(ProtocolCallContext* context) {
  return AccountManagementClient::CreateAccount(context, mGuest.password, mGuest.host, mGuest.port,
                                                mAccount.name, mAccount.password, mAccount.value,
                                                mAccount.email);
}

}  // namespace Dideze
