#pragma once

#include <optional>

#include "middleware/core/StepSequenceJob.h"
#include "middleware/core/SystemComponent.h"
#include "middleware/objects/operations/SessionOperation.h"
#include "middleware/session/ProcessAuthentication.h"
#include "middleware/session/Station.h"

namespace Dideze {

/// The contact station's side of a join. The session master checks the request, makes the joiner's
/// Station, connects back, welcomes it and hands it that object; any other station sends the joiner
/// on to the master. The scheduler owns it.
class JobProcessJoinRequest : public StepSequenceJob {
 public:
  struct Applicant {
    ProcessAuthentication authentication;
    StationIdentification identification;
  };

  /// Without an applicant, the request was unreadable and is denied.
  JobProcessJoinRequest(EndPoint* endPoint, std::optional<Applicant> applicant);

 private:
  void CheckExceptions() override;

  void CheckStationState();
  void AuthenticateRequest();
  void CreateStation();
  void AddJoinerURL();
  void ApproveJoinOperation();
  void InitiateConnection();
  void CompleteConnection();
  void WaitValidURLs();
  void SendWelcomeMessage();
  void PublishStation();
  void DuplicateOnSessionMaster();
  void WaitForParticipating();

  void TransitiveJoinAttempt();
  void JoinDenied();
  void JoinFailed();

  EndPointHolder m_pEndPoint;
  std::optional<Applicant> mApplicant;
  RefTemplate<Station> m_refStation;
  std::optional<JoinSessionOperation> m_pJoinOperation;
  SystemComponent::Use m_oJoinProcessingUse;
  bool m_bWaitingForParticipation = false;
};

}  // namespace Dideze
