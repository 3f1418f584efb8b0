#pragma once

#include "middleware/objects/calls/RMCContext.h"

namespace Dideze {

class PromotionReferee;

/// Finds one object a new master after the loss of its station: it asks the referee, applies the
/// verdict and, if this station was elected, confirms. Owned by a JobProcessFault, which polls it.
class FaultProcessingContext {
 public:
  explicit FaultProcessingContext(DuplicatedObject* object);

  /// True when the context has moved on.
  bool PerformWork();
  bool IsComplete() const { return m_uiState == FaultProcessingComplete; }

 private:
  enum State { ElectionInProgress, ElectionComplete, ConfirmingElection, FaultProcessingComplete };

  static PromotionReferee* GetReferee();
  State InitiateElection();
  State PollElectionResult();
  State CompleteFaultProcessing();

  DORef m_refDO;
  DOHandle m_hOldMaster;
  DOHandle m_hNewMaster;
  MasterVersion m_byNewMasterVersion;
  RMCContext m_oCallContext;
  State m_uiState;
};

}  // namespace Dideze
