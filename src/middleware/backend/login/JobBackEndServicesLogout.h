#pragma once

#include "middleware/backend/login/BackEndJob.h"

namespace Dideze {

class BackEndServices;
class Credentials;
class EndPoint;

/// Takes down all that a login has set up, however far it came. Only a special connection that
/// cannot be disconnected makes it report a failure. Held by the facade and the scheduler.
class JobBackEndServicesLogout : public BackEndJob {
 public:
  JobBackEndServicesLogout(uint32_t callID, BackEndServices& services);

 private:
  void TakeConnections();
  void DisconnectFromSpecialSecureConnection();
  void ProcessSpecialDisconnectionResult();
  void DisconnectFromSecureConnectionService();
  void DisconnectFromAuthenticationService();
  void UnregisterAllProtocols();
  void MarkCredentialsInvalid();
  void TerminateStreamManager();
  void CompleteLogout();

  void Disconnect(EndPoint* endPoint, Step next);

  BackEndServices& mServices;
  Credentials& mCredentials;
  EndPoint* mSpecial = nullptr;
  EndPoint* mSecure = nullptr;
  EndPoint* mAuthentication = nullptr;
  CallContext mDisconnection;
  qResult mResult = Result::kSuccess;
};

/// Waits for the facade's login or logout to end, and logs out if a principal is left.
class JobBackEndServicesTerminate : public BackEndJob {
 public:
  JobBackEndServicesTerminate(uint32_t callID, BackEndServices& services);

 private:
  void StepWaitOnPendingJobs();
  void StepInitLogoutIfRequired();
  void StepLogoutComplete() { SetFinalState(mLogout.GetOutcome()); }

  BackEndServices& mServices;
  CallContext mLogout;
};

}  // namespace Dideze
