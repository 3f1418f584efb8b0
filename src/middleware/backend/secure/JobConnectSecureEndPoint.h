#pragma once

#include "middleware/backend/auth/Ticket.h"
#include "middleware/backend/client/ConnectionData.h"
#include "middleware/base/BitStream.h"
#include "middleware/core/StepSequenceJob.h"
#include "middleware/rmc/ProtocolCallContext.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {

class SecureEndPoint;
class SecureStream;

/// Connects a secure end point to the principal that its URL names: finds addresses and a ticket,
/// connects with the ticket, and checks the answer. Held by the end point and the scheduler.
class JobConnectSecureEndPoint : public StepSequenceJob {
 public:
  /// `callback` may be empty.
  JobConnectSecureEndPoint(SecureStream& stream, SecureEndPoint& endPoint,
                           EndPoint::Callback callback, uint32_t timeoutMs);

  qResult GetResult() const { return mResult; }
  /// Stops without calling back, for an end point that is going.
  void Abort();
  bool OutlivesSession() const override { return true; }

 private:
  void ParseURL();
  void CheckConnectionData();
  void RequestConnectionData();
  void PerformConnect();
  void ProcessConnectResult();

  bool RequestTicketIfNeeded();
  bool RequestCandidatesIfNeeded();
  void ClientRequestCallback();
  qList<StationURL> BuildListURLs() const;
  void ConnectCompletion();
  void Stop(qResult result);
  void Finish(qResult result);

  SecureStream& mStream;
  SecureEndPoint& mEndPoint;
  EndPoint::Callback mCallback;
  Time mDeadline;
  qResult mResult = Result::kSuccess;

  uint32_t mTargetPrincipalID = 0;
  uint32_t mTargetConnectionID = 0;
  Ref<Ticket> mTicket;
  qList<ConnectionData> mCandidates;

  uint32_t mCheckValue = 0;
  BitStream mResponse;
  EndPoint* mInner = nullptr;

  CallContext mTicketCall;
  ProtocolCallContext mCandidatesCall;
  CallContext mConnectCall;
};

}  // namespace Dideze
