#pragma once

#include "middleware/core/StepSequenceJob.h"
#include "middleware/objects/calls/RMCContext.h"
#include "middleware/objects/store/DOFilter.h"

namespace Dideze {

/// Leaves the session and empties the store, in an order that keeps the session whole for those who
/// stay. A step that takes too long marks the core as corrupted. Started by the facade's teardown.
class JobTerminateDOCore : public StepSequenceJob {
 public:
  /// In milliseconds; raised to outlast a connection attempt. 0 is no limit.
  static inline std::atomic<uint32_t> s_uiMaximumStepDuration = 30000;

  JobTerminateDOCore();

 private:
  /// The steps that clear the store, by the numbers that the log gives them.
  enum Clearing : uint32_t {
    kNotClearing = 1,
    kCoreObjects = 6,
    kWellKnownObjects,
    kSessionHandOver,
    kStationManager,
    kStationMasters,
    kSession,
    kAllStations,
    kCleared,
  };

  void CheckExceptions() override;
  bool StepTimedOut() const;

  void WaitUntilReadyToTerminate();
  void SyncTermination();
  void SetTerminatingState();
  void ClearUserDOs();
  void SetStationLeavingFlag();
  void GenericExecutionStep();
  void ReportDOCoreCorruption();

  /// True when the present clearing step is done.
  bool ExecuteStep() const;
  static bool ClearSubset(const Ref<DOFilter>& filter, bool waitUntilGone);
  static bool HandSessionOver();

  Clearing m_uiStepIndex = kNotClearing;
  RMCContext m_oRMCContext;
  bool m_bTerminationGranted = false;
};

}  // namespace Dideze
