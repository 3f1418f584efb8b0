#include "middleware/backend/login/JobBackEndServicesLogin.h"

#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/login/BackEndServices.h"
#include "middleware/backend/secure/SecureStream.h"

namespace Dideze {
namespace {

using Login = JobBackEndServicesLogin;

constexpr int kServiceStream = static_cast<int>(StreamType::BackEnd);
constexpr int kServiceStreamID = 1;

bool IsEmpty(const StationURL& url) { return url.GetURL().empty(); }

StationURL AuthenticationURL(const String& host, uint16_t port) {
  return StationURL(String::Formatted("rudp:/address=%s;port=%d;stream=%d;sid=%d;type=%d",
                                      host.CStr(), port, kServiceStream, kServiceStreamID,
                                      StationURL::kPublic));
}

StationURL DefaultSecureURL(const String& host, uint16_t authenticationPort) {
  return StationURL(
      String::Formatted("rudps:/address=%s;port=%d;stream=%d;sid=%d;PID=%d;CID=1;type=%d",
                        host.CStr(), authenticationPort + 1, kServiceStream, kServiceStreamID,
                        Login::s_pidBackEnd, StationURL::kPublic));
}

}  // namespace

JobBackEndServicesLogin::JobBackEndServicesLogin(uint32_t callID, BackEndServices& services,
                                                 const String& host, uint16_t port,
                                                 const DataHolder* customData,
                                                 const Outputs& outputs, uint32_t timeoutMs)
    : BackEndJob("JobBackEndServicesLogin", callID),
      mServices(services),
      mCredentials(*services.GetCredentials()),
      mHost(host),
      mPort(port),
      mCustomData(customData ? customData->Clone() : DataHolder()),
      mOutputs(outputs),
      mDeadline(Time::ConvertTimeoutToDeadline(timeoutMs)) {
  if (mOutputs.credentials) *mOutputs.credentials = nullptr;
  SetStep(&Login::ValidateArguments);
}

void JobBackEndServicesLogin::TestSuspendedJobState() {
  if (!mServices.mLoginGivenUp || mHasEnded) return;
  mConnection.Abandon();
  mCall.Abandon();
}

void JobBackEndServicesLogin::ValidateArguments() {
  if (mCredentials.GetUserName().IsEmpty() || mCredentials.GetPassword().IsNull()) {
    return CompleteJob(Result::kInvalidArgument);
  }
  SetStep(&Login::ConnectToAuthenticationService);
}

void JobBackEndServicesLogin::ConnectToAuthenticationService() {
  Connect(AuthenticationURL(mHost, mPort), &Login::ProcessAuthConnectionResult);
}

void JobBackEndServicesLogin::ProcessAuthConnectionResult() {
  if (!HasConnected()) return;
  mCredentials.SetAuthenticationConnection(mEndPoint);
  mServices.GetAuthenticationClient()->Bind(&mCredentials);
  SetStep(&Login::Authenticate);
}

void JobBackEndServicesLogin::Authenticate() {
  AuthenticationClient& client = *mServices.GetAuthenticationClient();
  if (mServices.GetSecureStream()->GetCredentials()) {
    return CompleteJob(Result::kBackEndConnectionFailure);
  }
  if (!client.IsConnected()) return CompleteJob(Result::kNotAuthenticated);
  PrepareCall();
  if (!client.Login(&mCall, &mCallResult, mCredentials.GetUserName(), mCredentials.GetPassword(),
                    &mConnectionData, &mReturnMessage, &mCustomData)) {
    return CompleteJob(Result::kCallInitiationFailure);
  }
  AwaitCall(&mCall, &Login::ProcessAuthenticationResult);
}

void JobBackEndServicesLogin::ProcessAuthenticationResult() {
  if (const qResult verdict = GetCallVerdict(); !verdict) return CompleteJob(verdict);
  mCredentials.SetPrincipalID(mServices.GetAuthenticationClient()->GetPrincipalID());
  mServices.GetSecureStream()->SetCredentials(&mCredentials);
  SetStep(&Login::ConnectToSecureConnectionService);
}

void JobBackEndServicesLogin::ConnectToSecureConnectionService() {
  if (mCredentials.GetPrincipalID() == s_pidBackEnd) {
    mCredentials.SetConnectionID(Credentials::kBackEndConnectionID);
    return SetStep(&Login::CompleteLogin);
  }
  const StationURL& given = mConnectionData.regularProtocolsURL;
  Connect(IsEmpty(given) ? DefaultSecureURL(mHost, mPort) : given,
          &Login::ProcessSecConnConnectionResult);
}

void JobBackEndServicesLogin::ProcessSecConnConnectionResult() {
  if (!HasConnected()) return;
  mCredentials.SetSecureConnection(mEndPoint);
  mServices.GetSecureConnectionClient()->Bind(&mCredentials);
  SetStep(&Login::ConnectToSpecialConnection);
}

void JobBackEndServicesLogin::ConnectToSpecialConnection() {
  if (IsEmpty(mConnectionData.specialProtocolsURL)) return SetStep(&Login::RegisterURLs);
  Connect(mConnectionData.specialProtocolsURL, &Login::ProcessSpecialConnResult);
}

void JobBackEndServicesLogin::ProcessSpecialConnResult() {
  if (!HasConnected()) return;
  mCredentials.SetSpecialSecureConnection(mEndPoint);
  mCredentials.SetSpecialProtocolList(mConnectionData.specialProtocols);
  SetStep(&Login::RegisterURLs);
}

void JobBackEndServicesLogin::RegisterURLs() {
  PrepareCall();
  if (!mServices.GetSecureConnectionClient()->RegisterURLsEx(&mCall, &mCallResult, &mRegisteredURL,
                                                             BackEndServices::GetCustomData())) {
    return CompleteJob(Result::kCallInitiationFailure);
  }
  AwaitCall(&mCall, &Login::ProcessRegistrationResult);
}

void JobBackEndServicesLogin::ProcessRegistrationResult() {
  if (const qResult verdict = GetCallVerdict(); !verdict) return CompleteJob(verdict);
  SetStep(&Login::CompleteLogin);
}

void JobBackEndServicesLogin::CompleteLogin() {
  mRegisteredURL.SetBackEndConnectionID(mCredentials.GetConnectionID());
  Network::GetInstance()->AddLocalURL(mRegisteredURL);
  mServices.RegisterProtocols();
  SetStep(&Login::DisconnectFromAuthenticationService);
}

// The disconnect closes the end point however it ends, so the credentials let go of it first.
void JobBackEndServicesLogin::DisconnectFromAuthenticationService() {
  EndPoint* connection = mCredentials.GetAuthenticationConnection();
  mCredentials.SetAuthenticationConnection(mCredentials.GetSecureConnection());
  mServices.GetAuthenticationClient()->Rebind(&mCredentials);

  mConnection.Reset();
  mConnection.SetDeadline(mDeadline);
  if (!mServices.GetStreamManager()->GetConnectionManager()->Disconnect(&mConnection, connection)) {
    mConnection.Abandon();
    connection->Close();
  }
  AwaitCall(&mConnection, &Login::ProcessAuthDisconnectionResult);
}

void JobBackEndServicesLogin::ProcessAuthDisconnectionResult() {
  CompleteJob(mServices.mLoginGivenUp ? Result::kOperationAborted : Result::kSuccess);
}

void JobBackEndServicesLogin::Connect(const StationURL& url, Step next) {
  if (!mServices.GetStreamManager()->GetConnectionManager()->Connect(
          &mConnection, url, &mEndPoint, Time::ConvertDeadlineToTimeout(mDeadline))) {
    return CompleteJob(Result::kCallInitiationFailure);
  }
  AwaitCall(&mConnection, next);
}

/// Ends the job when the connect has failed.
bool JobBackEndServicesLogin::HasConnected() {
  if (mConnection.GetState() == CallContext::CallSuccess) return true;
  CompleteJob(mConnection.GetOutcome());
  return false;
}

void JobBackEndServicesLogin::PrepareCall() {
  mCall.Reset();
  mCall.SetDeadline(mDeadline);
}

qResult JobBackEndServicesLogin::GetCallVerdict() const {
  return mCall.GetState() == CallContext::CallSuccess ? mCallResult : mCall.GetOutcome();
}

void JobBackEndServicesLogin::CompleteJob(qResult result) {
  mJobResult = result;
  mHasEnded = true;
  if (!result && mServices.GetCredentials() && mServices.LogoutImpl(&mConnection)) {
    return AwaitCall(&mConnection, &Login::CompleteLogout);
  }
  if (FindCaller()) {
    if (mOutputs.result) *mOutputs.result = result;
    if (mOutputs.returnMessage) *mOutputs.returnMessage = mReturnMessage;
    if (mOutputs.credentials && result) *mOutputs.credentials = &mCredentials;
  }
  SetFinalState(result);
}

void JobBackEndServicesLogin::CompleteLogout() { CompleteJob(mJobResult); }

}  // namespace Dideze
