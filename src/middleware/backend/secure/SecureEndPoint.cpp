#include "middleware/backend/secure/SecureEndPoint.h"

#include "middleware/backend/secure/JobConnectSecureEndPoint.h"
#include "middleware/backend/secure/SecureStream.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {

SecureEndPoint::SecureEndPoint(SecureStream* stream, const StationURL& url)
    : EndPoint(stream, url), mStream(stream) {}

SecureEndPoint::~SecureEndPoint() {
  if (mConnectJob) mConnectJob->Abort();
  CompleteDisconnect();
}

void SecureEndPoint::SetAssociatedEndPoint(EndPoint* inner) {
  mInner = inner;
  mInner->SetSecureEndPoint(this);
  mInner->RegisterEventHandler(GetEventHandler());
}

void SecureEndPoint::CompleteDisconnect() {
  ScopedCS lock(Network::GetLock());
  EndPoint* inner = std::exchange(mInner, nullptr);
  if (!inner) return;
  for (EndPoint* endPoint : {inner, static_cast<EndPoint*>(this)}) {
    endPoint->SetPrincipalID(0);
    endPoint->SetConnectionID(0);
  }
  inner->SetSecureEndPoint(nullptr);
  inner->Close();
  CallContextRegister::GetInstance()->CancelCallContexts(static_cast<EndPoint*>(this), 0);
}

void SecureEndPoint::CompleteClose() {
  ScopedCS lock(Network::GetLock());
  CompleteDisconnect();
  Close();
}

qResult SecureEndPoint::_Connect(Buffer*, Buffer*, Callback callback, uint32_t timeoutMs) {
  ScopedCS lock(Network::GetLock());
  if (mInner || (mConnectJob && mConnectJob->GetState() != Job::Complete)) {
    return Result::kConnectionFailure;
  }
  const bool blocking = !callback;
  const auto job =
      MakeRef<JobConnectSecureEndPoint>(*mStream, *this, std::move(callback), timeoutMs);
  mConnectJob = job;
  Scheduler::GetInstance()->Queue(job);
  lock.EndScope();

  if (!blocking) return Result::kSuccess;
  return job->WaitForCompletion(timeoutMs) ? job->GetResult() : Result::kTransportTimeout;
}

qResult SecureEndPoint::_Disconnect(Callback callback, uint32_t timeoutMs) {
  ScopedCS lock(Network::GetLock());
  EndPoint* inner = mInner;
  if (!inner) return Result::kConnectionFailure;
  if (callback) {
    return inner->_Disconnect(std::bind_front(DisconnectCallback, std::move(callback)), timeoutMs);
  }
  lock.EndScope();
  const qResult result = inner->_Disconnect(nullptr, timeoutMs);
  CompleteDisconnect();
  return result;
}

void SecureEndPoint::DisconnectCallback(const Callback& callback, EndPoint* inner, qResult result) {
  auto* secure = static_cast<SecureEndPoint*>(inner->GetSecureEndPoint());
  if (!secure) return;
  secure->CompleteDisconnect();
  callback(secure, result);
}

qResult SecureEndPoint::_Send(Buffer* data, uint32_t options) {
  ScopedCS lock(Network::GetLock());
  return mInner ? mInner->_Send(data, options) : Result::kConnectionFailure;
}

qResult SecureEndPoint::RegisterEventHandler(EndPointEventHandler* handler) {
  ScopedCS lock(Network::GetLock());
  const qResult result = EndPoint::RegisterEventHandler(handler);
  return result && mInner ? mInner->RegisterEventHandler(handler) : result;
}

EndPoint::_ConnectionState SecureEndPoint::GetConnectionState() const {
  ScopedCS lock(Network::GetLock());
  return mInner ? mInner->GetConnectionState() : NotConnected;
}

void SecureEndPoint::SetConnectionState(_ConnectionState state) {
  if (mInner) mInner->SetConnectionState(state);
}

void SecureEndPoint::SetPeerConnected() {
  if (mInner) mInner->SetPeerConnected();
}

void SecureEndPoint::SetPeerDisconnected() {
  if (mInner) mInner->SetPeerDisconnected();
}

uint32_t SecureEndPoint::GetKeepAliveTimeout() const {
  return mInner ? mInner->GetKeepAliveTimeout() : 0;
}

void SecureEndPoint::SetKeepAliveTimeout(uint32_t ms) {
  if (mInner) mInner->SetKeepAliveTimeout(ms);
}

void SecureEndPoint::SetMaxSilenceTime(uint32_t ms) {
  if (mInner) mInner->SetMaxSilenceTime(ms);
}

}  // namespace Dideze
