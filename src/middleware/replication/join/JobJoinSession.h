#pragma once

#include "middleware/core/CallContext.h"
#include "middleware/core/StepSequenceJob.h"
#include "middleware/objects/store/DOHandle.h"
#include "middleware/replication/connection/EndPointHolder.h"
#include "middleware/transport/nat/StationProbe.h"

namespace Dideze {

/// The joiner's side of a join: it connects to the contact station, makes sure that it can reach
/// the others, asks to be let in, and waits for the session's objects. The scheduler owns it; the
/// outcome goes to the caller's context.
class JobJoinSession : public StepSequenceJob {
 public:
  JobJoinSession(const qList<StationURL>& urls, uint32_t callContextID);

  /// The contact station's answers, standing after their type. Any other is ignored.
  void ProcessJoinResponse(Message& response);
  void ProcessGetParticipantsResponse(Message& response);

 private:
  enum class Awaited { kNothing, kParticipants, kVerdict };

  bool IsAwaited(Awaited kind, const Message& answer) const;
  void Answered(Step next);
  void ProcessPositiveJoinResponse(Message& welcome);
  void ProcessRedirection(Message& response);
  void SetContactURLs(qList<StationURL> urls);

  void InitiateConnection();
  void ProcessConnectionResult();
  void SendGetParticipantsRequest();
  void TestConnection();
  void ProcessProbeResult();
  void SendJoinRequest();
  void SendRequest(Message& request, Awaited answer);
  void WaitForResponse();
  void WaitForJoinTermination();
  static bool SessionHasArrived();
  void JoinSuccess();

  void JoinFailed();
  void JoinDenied();
  void ConnectivityTestFailed();
  void GiveUp(qResult outcome);
  void InitiateDisconnect();
  void CompleteDisconnect();
  void CompleteJob(qResult outcome);

  uint32_t m_uiCallContextID;
  qList<StationURL> m_lstContactURLs;
  bool m_bNewContactPoint = false;
  EndPointHolder m_pEndPoint;
  Awaited mAwaited = Awaited::kNothing;
  StationProbeList m_oProbeList;
  /// For connecting, probing and disconnecting in turn.
  CallContext m_oCallContext;
  qResult m_qrResult;
};

}  // namespace Dideze
