#pragma once

#include <atomic>
#include <functional>
#include <memory>

#include "middleware/backend/client/Credentials.h"
#include "middleware/backend/data/Data.h"
#include "middleware/core/CallContext.h"
#include "middleware/core/Job.h"
#include "middleware/transport/Network.h"

namespace Dideze {

class AuthenticationClient;
class NotificationEventManager;
class RemoteLogDeviceServer;
class SecureConnectionClient;
class SecureStream;

/// The host's way to the back end: it logs one principal in and out, and owns what that login
/// needs. An operation that is refused leaves its context alone; one that starts reports through
/// it, and writes its results only while the context's call is in progress.
///
/// The host terminates it before destroying it, and destroys the service clients that it has bound
/// before logging out. The operations are safe on any thread; the accessors need the system lock.
class BackEndServices : public RootObject {
 public:
  using StreamManagerFactory = std::function<std::unique_ptr<StreamManager>()>;
  /// Starts a call on the context; the termination begins when that call completes.
  using PreTerminateCallback = std::function<void(CallContext*)>;

  static constexpr int32_t kDefaultLoginTimeoutMs = 30'000;

  BackEndServices();
  BackEndServices(const BackEndServices&) = delete;
  BackEndServices& operator=(const BackEndServices&) = delete;
  /// Blocks until what is in progress has ended and the principal is logged out.
  virtual ~BackEndServices();

  static void SetSandboxAccessKey(const String& key);
  /// What every login sends along with the station's URLs. It may be empty.
  static void SetCustomData(DataHolder data);
  static const DataHolder& GetCustomData();

  /// The pointers may be null. A login that fails has logged out by the time it reports.
  bool LoginImpl(CallContext* context, qResult* result, const String& userName,
                 const String& password, const String& host, uint16_t port,
                 Credentials** credentials, String* returnMessage, const DataHolder* customData);
  bool Logout(CallContext* context);
  /// Fails a login in progress, which then cleans up and reports as usual.
  void GiveUpLogin() { mLoginGivenUp = true; }
  /// Waits for a login or logout in progress, and then logs out.
  bool Terminate(CallContext* context);
  void RegisterPreTerminateCallback(PreTerminateCallback callback);

  bool IsConnected() const;
  bool LoginJobIsInProgress() const { return IsInProgress(mLoginJob.Get()); }
  bool LogoutJobIsInProgress() const { return IsInProgress(mLogoutJob.Get()); }
  bool TerminateJobIsInProgress() const { return IsInProgress(mTerminateJob.Get()); }

  /// Applies to all later logins. The first login sets the default, unless one is set.
  void SetEffectiveLoginTimeout(int32_t ms) { mLoginTimeoutMs = ms; }
  bool EffectiveTimeoutIsSet() const { return mLoginTimeoutMs != 0; }
  void SetStreamManagerFactory(StreamManagerFactory factory) { mFactory = std::move(factory); }
  void IgnoreRemoteTraces();

  /// Each is null while there is no login.
  Credentials* GetCredentials() const { return mCredentials.Get(); }
  StreamManager* GetStreamManager() const;
  SecureStream* GetSecureStream() const;
  AuthenticationClient* GetAuthenticationClient() const;
  SecureConnectionClient* GetSecureConnectionClient() const;
  NotificationEventManager* GetNotificationEventManager() const { return mNotifications.Get(); }

 protected:
  static bool IsInProgress(const Job* job) { return job && job->GetState() != Job::Complete; }
  /// For a derived class whose login makes several attempts: giving up ends them all.
  void AllowLogin() { mLoginGivenUp = false; }
  virtual void PostLogoutCleanup() { mCredentials.Reset(); }

 private:
  friend class JobBackEndServicesLogin;
  friend class JobBackEndServicesLogout;
  friend class JobBackEndServicesTerminate;

  bool AnyJobIsInProgress() const;
  bool LogoutImpl(CallContext* context);
  void TerminateImpl(uint32_t callID);
  std::unique_ptr<StreamManager> CreateStreamManager() const;
  bool RegisterProtocols();
  void UnregisterAllProtocols();
  void UpdateRemoteLogDeviceServer();

  Network::Use mNetwork;
  PreTerminateCallback mPreTerminate;
  CallContext mPreTerminateCall;
  StreamManagerFactory mFactory;
  uint16_t mPort;
  int32_t mLoginTimeoutMs = 0;
  bool mRemoteTraces = false;
  std::atomic<bool> mLoginGivenUp = false;

  std::unique_ptr<StreamManager> mStreamManager;
  Ref<Credentials> mCredentials;
  Ref<RemoteLogDeviceServer> mRemoteLog;
  Ref<NotificationEventManager> mNotifications;

  Ref<Job> mLoginJob;
  Ref<Job> mLogoutJob;
  Ref<Job> mTerminateJob;
};

/// The plain login by name and password.
class Selvane : public BackEndServices {
 public:
  bool Login(CallContext* context, const String& userName, const String& password,
             const String& host, uint16_t port, Credentials** credentials,
             String* returnMessage = nullptr) {
    return LoginImpl(context, nullptr, userName, password, host, port, credentials, returnMessage,
                     nullptr);
  }
};

}  // namespace Dideze
