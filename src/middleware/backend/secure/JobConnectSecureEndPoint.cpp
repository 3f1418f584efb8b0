#include "middleware/backend/secure/JobConnectSecureEndPoint.h"

#include "middleware/backend/auth/KerberosAuthentication.h"
#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/secure/SecureEndPoint.h"
#include "middleware/backend/secure/SecureStream.h"

namespace Dideze {

JobConnectSecureEndPoint::JobConnectSecureEndPoint(SecureStream& stream, SecureEndPoint& endPoint,
                                                   EndPoint::Callback callback, uint32_t timeoutMs)
    : StepSequenceJob("JobConnectSecureEndPoint"),
      mStream(stream),
      mEndPoint(endPoint),
      mCallback(std::move(callback)),
      mDeadline(Time::ConvertTimeoutToDeadline(timeoutMs)) {
  SetStep(&JobConnectSecureEndPoint::ParseURL);
}

void JobConnectSecureEndPoint::ParseURL() {
  const StationURL target = mEndPoint.GetURL();
  mTargetConnectionID = target.GetConnectionID();
  mTargetPrincipalID = target.GetPrincipalID();
  if (mTargetConnectionID == 0 && mTargetPrincipalID == 0) return Finish(Result::kInvalidURL);

  if (!target.GetAddress().empty() && target.GetPortNumber() != 0 && target.GetStreamID() != 0) {
    StationURL direct(target.GetInetAddress());
    direct.SetStreamID(target.GetStreamID());
    mCandidates.push_back({direct, mTargetConnectionID});
  }
  SetStep(&JobConnectSecureEndPoint::CheckConnectionData);
}

void JobConnectSecureEndPoint::CheckConnectionData() {
  SetStep(mTicket && !mCandidates.empty() ? &JobConnectSecureEndPoint::PerformConnect
                                          : &JobConnectSecureEndPoint::RequestConnectionData);
}

// Each request is made once. When none is left in progress, one of them has failed.
void JobConnectSecureEndPoint::RequestConnectionData() {
  if (!RequestTicketIfNeeded() || !RequestCandidatesIfNeeded() ||
      !(mTicketCall.CallIsInProgress() || mCandidatesCall.CallIsInProgress())) {
    return Finish(Result::kCallInitiationFailure);
  }
  SetStep(&JobConnectSecureEndPoint::CheckConnectionData);
  SetToSuspended();
}

bool JobConnectSecureEndPoint::RequestTicketIfNeeded() {
  if (mTargetPrincipalID == 0 || mTicketCall.GetState() != CallContext::Available) return true;
  const Credentials* credentials = mStream.GetCredentials();
  if (!credentials) return false;
  mTicketCall.RegisterCompletionCallback([this](CallContext&) { ClientRequestCallback(); });
  return mStream.GetAuthenticationClient()->GetTicketManager().AcquireTicket(
      &mTicketCall, credentials->GetPrincipalID(), mTargetPrincipalID, &mTicket);
}

bool JobConnectSecureEndPoint::RequestCandidatesIfNeeded() {
  if (!mCandidates.empty() || mCandidatesCall.GetState() != CallContext::Available) return true;
  mCandidatesCall.SetDeadline(mDeadline);
  mCandidatesCall.RegisterCompletionCallback([this](CallContext&) { ClientRequestCallback(); });
  return mStream.GetSecureConnectionClient()->RequestConnectionData(
      &mCandidatesCall, mTargetConnectionID, mTargetPrincipalID, &mCandidates);
}

void JobConnectSecureEndPoint::ClientRequestCallback() {
  if (GetState() == Suspended) Resume();
}

void JobConnectSecureEndPoint::PerformConnect() {
  const AuthenticationClient& client = *mStream.GetAuthenticationClient();
  BitStream request;
  KerberosAuthentication::PrepareConnectionRequest(&request, client, *mTicket, &mCheckValue);

  StreamManager* manager = client.GetStreamManager();
  if (!manager || !manager->GetConnectionManager()->ConnectImpl(
                      &mConnectCall, request.GetBuffer(), mResponse.GetBuffer(), BuildListURLs(),
                      &mInner, Time::ConvertDeadlineToTimeout(mDeadline))) {
    return Finish(Result::kCallInitiationFailure);
  }
  mConnectCall.RegisterSuccessCallback([this](CallContext&) { ConnectCompletion(); });
  AwaitCall(&mConnectCall, &JobConnectSecureEndPoint::ProcessConnectResult);
}

qList<StationURL> JobConnectSecureEndPoint::BuildListURLs() const {
  qList<StationURL> urls;
  for (const ConnectionData& candidate : mCandidates) {
    urls.emplace_back(candidate.url).SetConnectionID(candidate.connectionID);
  }
  return urls;
}

void JobConnectSecureEndPoint::ConnectCompletion() {
  mEndPoint.SetAssociatedEndPoint(mInner);
  mInner->SetPrincipalID(mTargetPrincipalID);
  mEndPoint.SetPrincipalID(mTargetPrincipalID);
  mEndPoint.SetConnectionID(mInner->GetConnectionID());
}

void JobConnectSecureEndPoint::ProcessConnectResult() {
  if (mConnectCall.GetState() != CallContext::CallSuccess) return Finish(Result::kTransportFailure);
  mResponse.AdjustLength();
  const bool proved = KerberosAuthentication::ValidateConnectionResponse(&mResponse, mCheckValue);
  Finish(proved ? Result::kSuccess : Result::kIncorrectRemoteAuthentication);
}

void JobConnectSecureEndPoint::Abort() {
  if (GetState() == Complete) return;
  Stop(Result::kOperationAborted);
  mCallback = nullptr;
}

void JobConnectSecureEndPoint::Stop(qResult result) {
  mResult = result;
  SetToComplete();
  mTicketCall.Abandon();
  mCandidatesCall.Abandon();
  mConnectCall.Abandon();
  if (mTicket) {
    mStream.GetAuthenticationClient()->GetTicketManager().ReleaseTicket(std::move(mTicket));
  }
}

void JobConnectSecureEndPoint::Finish(qResult result) {
  Stop(result);
  if (const auto callback = std::exchange(mCallback, nullptr)) callback(&mEndPoint, result);
}

}  // namespace Dideze
