#include "middleware/backend/login/BackEndServices.h"

#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/login/JobBackEndServicesLogin.h"
#include "middleware/backend/login/JobBackEndServicesLogout.h"
#include "middleware/backend/messaging/NotificationEventManager.h"
#include "middleware/backend/secure/SecureStream.h"
#include "middleware/backend/services/BackEndDeclarations.h"
#include "middleware/backend/services/RemoteLogDeviceServer.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/transport/RootTransport.h"

namespace Dideze {
namespace {

/// Guarded by the system lock.
DataHolder& CustomData() {
  static DataHolder s_hCustomData;
  return s_hCustomData;
}

Ref<Job> Start(Ref<Job> job) {
  Scheduler::GetInstance()->Queue(job);
  return job;
}

}  // namespace

BackEndServices::BackEndServices() : mPort(RootTransport::GetWellKnownPortNumber()) {
  SelvaneProductInfo::GetInstance();
}

BackEndServices::~BackEndServices() {
  ScopedCS lock(Scheduler::SystemLock());
  if (mCredentials) {
    _QLOG(EventLog::Error, "%s",
          "BackEndServices is destroyed with valid credentials, a blocking Terminate will now be "
          "done.  You should call Logout or Terminate prior to the object destruction.");
    if (!TerminateJobIsInProgress()) TerminateImpl(0);
  }
  if (AnyJobIsInProgress()) {
    Scheduler::WaitUntil(kInfiniteTimeout, [this] { return !AnyJobIsInProgress(); });
  }
  // Inside a dispatch there is no waiting, and the jobs must not come back to this object.
  for (Job* job : {mLoginJob.Get(), mLogoutJob.Get(), mTerminateJob.Get()}) {
    if (IsInProgress(job)) job->SetToCancel();
  }
}

void BackEndServices::SetSandboxAccessKey(const String& key) {
  StreamManager::SetSandboxAccessKey(key);
}

void BackEndServices::SetCustomData(DataHolder data) {
  ScopedCS lock(Scheduler::SystemLock());
  CustomData() = std::move(data);
}

const DataHolder& BackEndServices::GetCustomData() { return CustomData(); }

bool BackEndServices::AnyJobIsInProgress() const {
  return LoginJobIsInProgress() || LogoutJobIsInProgress() || TerminateJobIsInProgress();
}

bool BackEndServices::LoginImpl(CallContext* context, qResult* result, const String& userName,
                                const String& password, const String& host, uint16_t port,
                                Credentials** credentials, String* returnMessage,
                                const DataHolder* customData) {
  ScopedCS lock(Scheduler::SystemLock());
  if (mLoginGivenUp || AnyJobIsInProgress() || !context->InitiateCall()) return false;
  if (!mCredentials) {
    mStreamManager = CreateStreamManager();
    mCredentials = MakeRef<Credentials>(0, mStreamManager.get());
    UpdateRemoteLogDeviceServer();
  }
  if (!EffectiveTimeoutIsSet()) mLoginTimeoutMs = kDefaultLoginTimeoutMs;
  mCredentials->SetUserName(userName);
  mCredentials->SetPassword(password);

  const JobBackEndServicesLogin::Outputs outputs{result, credentials, returnMessage};
  mLoginJob = Start(MakeRef<JobBackEndServicesLogin>(context->GetID(), *this, host, port,
                                                     customData, outputs, mLoginTimeoutMs));
  return true;
}

bool BackEndServices::Logout(CallContext* context) {
  ScopedCS lock(Scheduler::SystemLock());
  return !AnyJobIsInProgress() && LogoutImpl(context);
}

bool BackEndServices::LogoutImpl(CallContext* context) {
  if (LogoutJobIsInProgress() || !context->InitiateCall()) return false;
  if (mCredentials) {
    mLogoutJob = Start(MakeRef<JobBackEndServicesLogout>(context->GetID(), *this));
  } else {
    context->SignalSuccess();
  }
  return true;
}

bool BackEndServices::Terminate(CallContext* context) {
  ScopedCS lock(Scheduler::SystemLock());
  const bool terminating = TerminateJobIsInProgress() || mPreTerminateCall.CallIsInProgress();
  if (terminating || !context->InitiateCall()) return false;
  if (!mPreTerminate) {
    TerminateImpl(context->GetID());
    return true;
  }
  mPreTerminateCall.Reset();
  mPreTerminateCall.RegisterCompletionCallback(
      [this, callID = context->GetID()](CallContext&) { TerminateImpl(callID); });
  mPreTerminate(&mPreTerminateCall);
  return true;
}

void BackEndServices::TerminateImpl(uint32_t callID) {
  mTerminateJob = Start(MakeRef<JobBackEndServicesTerminate>(callID, *this));
}

void BackEndServices::RegisterPreTerminateCallback(PreTerminateCallback callback) {
  ScopedCS lock(Scheduler::SystemLock());
  mPreTerminate = std::move(callback);
}

bool BackEndServices::IsConnected() const {
  ScopedCS lock(Scheduler::SystemLock());
  const SecureConnectionClient* client = GetSecureConnectionClient();
  return client && client->IsConnected();
}

StreamManager* BackEndServices::GetStreamManager() const {
  return mCredentials ? mCredentials->GetStreamManager() : nullptr;
}

SecureStream* BackEndServices::GetSecureStream() const {
  const StreamManager* manager = GetStreamManager();
  return manager ? static_cast<SecureStream*>(manager->GetSecureStream()) : nullptr;
}

AuthenticationClient* BackEndServices::GetAuthenticationClient() const {
  SecureStream* stream = GetSecureStream();
  return stream ? stream->GetAuthenticationClient() : nullptr;
}

SecureConnectionClient* BackEndServices::GetSecureConnectionClient() const {
  SecureStream* stream = GetSecureStream();
  return stream ? stream->GetSecureConnectionClient() : nullptr;
}

// A manager that cannot listen makes the login fail at its first connect.
std::unique_ptr<StreamManager> BackEndServices::CreateStreamManager() const {
  std::unique_ptr<StreamManager> manager =
      mFactory ? mFactory() : std::make_unique<ClientStreamManager>(StreamType::BackEnd);
  manager->Initialize(mPort, 0, StreamManager::kAcceptConnections);
  SecureStream::AttachTo(*manager);
  return manager;
}

bool BackEndServices::RegisterProtocols() {
  if (mNotifications) return false;
  const auto notifications = MakeRef<NotificationEventManager>();
  if (!mStreamManager->GetProtocolRequestBroker()->RegisterProtocol(notifications.Get())) {
    return false;
  }
  mNotifications = notifications;
  return true;
}

void BackEndServices::UnregisterAllProtocols() {
  if (!mNotifications) return;
  mStreamManager->GetProtocolRequestBroker()->UnregisterProtocol(mNotifications.Get());
  mNotifications.Reset();
}

void BackEndServices::IgnoreRemoteTraces() {
  ScopedCS lock(Scheduler::SystemLock());
  mRemoteTraces = false;
  UpdateRemoteLogDeviceServer();
}

void BackEndServices::UpdateRemoteLogDeviceServer() {
  if (!mRemoteTraces) {
    mRemoteLog.Reset();
  } else if (mStreamManager && !mRemoteLog) {
    mRemoteLog = MakeRef<RemoteLogDeviceServer>(mStreamManager->GetProtocolRequestBroker());
  }
}

}  // namespace Dideze
