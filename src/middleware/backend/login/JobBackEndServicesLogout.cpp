#include "middleware/backend/login/JobBackEndServicesLogout.h"

#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/login/BackEndServices.h"
#include "middleware/backend/secure/SecureStream.h"

namespace Dideze {
namespace {

using Logout = JobBackEndServicesLogout;

constexpr int32_t kTerminationPollMs = 50;
constexpr int32_t kPendingJobPollMs = 100;

void WithdrawLocalURL(uint32_t connectionID) {
  Network& network = *Network::GetInstance();
  for (const StationURL& url : network.GetLocalURLs()) {
    // Reading a parameter may reorder the text by which the URL is found.
    if (StationURL(url).GetBackEndConnectionID() != connectionID) continue;
    network.RemoveLocalURL(url);
    return;
  }
}

}  // namespace

JobBackEndServicesLogout::JobBackEndServicesLogout(uint32_t callID, BackEndServices& services)
    : BackEndJob("JobBackEndServicesLogout", callID),
      mServices(services),
      mCredentials(*services.GetCredentials()) {
  SetStep(&Logout::TakeConnections);
}

// Closing destroys an end point, so nothing may point at one from here on.
void JobBackEndServicesLogout::TakeConnections() {
  mSecure = mCredentials.GetSecureConnection();
  const auto unlessSecure = [this](EndPoint* other) { return other != mSecure ? other : nullptr; };
  mSpecial = unlessSecure(mCredentials.GetSpecialSecureConnection());
  mAuthentication = unlessSecure(mCredentials.GetAuthenticationConnection());

  mCredentials.SetSecureConnection(nullptr);
  mCredentials.SetSpecialSecureConnection(nullptr);
  mCredentials.SetAuthenticationConnection(nullptr);
  mServices.GetSecureConnectionClient()->Unbind();
  mServices.GetAuthenticationClient()->Unbind();
  SetStep(&Logout::DisconnectFromSpecialSecureConnection);
}

void JobBackEndServicesLogout::DisconnectFromSpecialSecureConnection() {
  if (mSpecial && mSecure && mSecure->IsConnected()) {
    return Disconnect(mSpecial, &Logout::ProcessSpecialDisconnectionResult);
  }
  if (mSpecial) mSpecial->Close();
  SetStep(&Logout::DisconnectFromSecureConnectionService);
}

void JobBackEndServicesLogout::ProcessSpecialDisconnectionResult() {
  if (mDisconnection.GetState() != CallContext::CallSuccess) mResult = Result::kUnknown;
  SetStep(&Logout::DisconnectFromSecureConnectionService);
}

void JobBackEndServicesLogout::DisconnectFromSecureConnectionService() {
  Disconnect(mSecure, &Logout::DisconnectFromAuthenticationService);
}

// A failed login leaves this connection, which the service could mistake for the next login's.
void JobBackEndServicesLogout::DisconnectFromAuthenticationService() {
  Disconnect(mAuthentication, &Logout::UnregisterAllProtocols);
}

/// An end point that is no longer connected is just closed.
void JobBackEndServicesLogout::Disconnect(EndPoint* endPoint, Step next) {
  ConnectionManager& connections = *mServices.GetStreamManager()->GetConnectionManager();
  if (endPoint && !connections.Disconnect(&mDisconnection, endPoint)) {
    mDisconnection.Abandon();
    endPoint->Close();
  }
  AwaitCall(&mDisconnection, next);
}

void JobBackEndServicesLogout::UnregisterAllProtocols() {
  mServices.IgnoreRemoteTraces();
  mServices.UnregisterAllProtocols();
  SetStep(&Logout::MarkCredentialsInvalid);
}

void JobBackEndServicesLogout::MarkCredentialsInvalid() {
  if (const uint32_t id = mCredentials.GetConnectionID()) WithdrawLocalURL(id);
  mCredentials.MarkInvalid();
  SetStep(&Logout::TerminateStreamManager);
}

void JobBackEndServicesLogout::TerminateStreamManager() {
  StreamManager& manager = *mServices.mStreamManager;
  manager.Terminate();
  if (!manager.IsTerminated()) return SetToWaiting(kTerminationPollMs);

  // Messages that are already queued hold end points of the stream, so they get their turn first.
  manager.GetStream()->StopListen();
  SetStep(&Logout::CompleteLogout);
  SetToReady();
}

void JobBackEndServicesLogout::CompleteLogout() {
  mServices.mStreamManager.reset();
  mServices.PostLogoutCleanup();
  SetFinalState(mResult);
}

JobBackEndServicesTerminate::JobBackEndServicesTerminate(uint32_t callID, BackEndServices& services)
    : BackEndJob("JobBackEndServicesTerminate", callID), mServices(services) {
  SetStep(&JobBackEndServicesTerminate::StepWaitOnPendingJobs);
}

void JobBackEndServicesTerminate::StepWaitOnPendingJobs() {
  if (mServices.LoginJobIsInProgress() || mServices.LogoutJobIsInProgress()) {
    return SetToWaiting(kPendingJobPollMs);
  }
  SetStep(&JobBackEndServicesTerminate::StepInitLogoutIfRequired);
}

void JobBackEndServicesTerminate::StepInitLogoutIfRequired() {
  mServices.LogoutImpl(&mLogout);
  AwaitCall(&mLogout, &JobBackEndServicesTerminate::StepLogoutComplete);
}

}  // namespace Dideze
