#pragma once

#include "middleware/core/Job.h"
#include "middleware/core/SystemComponent.h"
#include "middleware/replication/fault/FaultProcessingContext.h"
#include "middleware/session/Station.h"

namespace Dideze {

/// Sees that each object of a lost station gets a new master or disappears: first the referee, then
/// the ordinary objects, then the stations. Every surviving station runs one. The scheduler owns
/// it.
class JobProcessFault : public Job {
 public:
  /// Has a station that loses an older one give up all its other peers as well.
  static inline std::atomic<bool> s_bTreatFaultAsPartial = false;

  explicit JobProcessFault(DOHandle station);
  bool FaultProcessingShouldStop() const;
  bool SkipWaitDelayAtTermination() const override { return true; }

 private:
  void Execute() override;
  bool WorkOnFaultProgressingInProgress();
  bool InitiateNewDOFaultProcessing();
  bool InitiateBatch(bool (*isMember)(const DuplicatedObject&));
  void ProcessPartialFault() const;

  RefTemplate<Station> m_refFaultyStation;
  qList<FaultProcessingContext> m_lstContexts;
  SystemComponent::Use m_oFaultProcessingUse;
};

}  // namespace Dideze
