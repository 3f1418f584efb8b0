#pragma once

#include "middleware/backend/client/ConnectionData.h"
#include "middleware/backend/client/Credentials.h"
#include "middleware/backend/data/Data.h"
#include "middleware/backend/login/BackEndJob.h"
#include "middleware/rmc/ProtocolCallContext.h"

namespace Dideze {

class BackEndServices;

/// Logs the principal of the facade's credentials in: authenticates it, opens the secure
/// connections, and registers the station. Held by the facade and the scheduler.
class JobBackEndServicesLogin : public BackEndJob {
 public:
  /// The principal of the back end's own secure server.
  static constexpr uint32_t s_pidBackEnd = Credentials::kBackEndPrincipalID;

  /// Each may be null.
  struct Outputs {
    qResult* result = nullptr;
    Credentials** credentials = nullptr;
    String* returnMessage = nullptr;
  };

  JobBackEndServicesLogin(uint32_t callID, BackEndServices& services, const String& host,
                          uint16_t port, const DataHolder* customData, const Outputs& outputs,
                          uint32_t timeoutMs);

 private:
  void ValidateArguments();
  void ConnectToAuthenticationService();
  void ProcessAuthConnectionResult();
  void Authenticate();
  void ProcessAuthenticationResult();
  void ConnectToSecureConnectionService();
  void ProcessSecConnConnectionResult();
  void ConnectToSpecialConnection();
  void ProcessSpecialConnResult();
  void RegisterURLs();
  void ProcessRegistrationResult();
  void CompleteLogin();
  void DisconnectFromAuthenticationService();
  void ProcessAuthDisconnectionResult();
  void CompleteLogout();

  void TestSuspendedJobState() override;

  void Connect(const StationURL& url, Step next);
  bool HasConnected();
  void PrepareCall();
  qResult GetCallVerdict() const;
  void CompleteJob(qResult result);

  BackEndServices& mServices;
  /// The facade's, until a failure has logged out.
  Credentials& mCredentials;
  String mHost;
  uint16_t mPort;
  DataHolder mCustomData;
  Outputs mOutputs;
  Time mDeadline;

  CallContext mConnection;
  EndPoint* mEndPoint = nullptr;  ///< What the last connect opened.
  ProtocolCallContext mCall;
  qResult mCallResult;
  qResult mJobResult;
  bool mHasEnded = false;  ///< All that is left is to log out, if it has failed.
  BackEndConnectionData mConnectionData;
  String mReturnMessage;
  StationURL mRegisteredURL;
};

}  // namespace Dideze
