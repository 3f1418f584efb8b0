#pragma once

#include "middleware/base/TimedSignal.h"
#include "middleware/core/StepSequenceJob.h"

namespace Dideze {

class ProductFacade;

/// Takes a facade's middleware down: the extensions, the store, the ports, the jobs that are left,
/// the core and the classes. The facade and the scheduler own it; the outcome goes to the caller's
/// context.
class JobTerminateFacade : public StepSequenceJob {
 public:
  JobTerminateFacade(ProductFacade& facade, uint32_t callID);

 private:
  void TerminateSessionGroup();
  void TerminateDOCoreGroup();
  void TerminateSystemComponents();
  void ClearTheStore();
  void StopToListen();
  void WaitForJobsTermination();
  void TerminateStationConnectionManager();
  void CompleteTeardown();

  ProductFacade& mFacade;
  uint32_t mCallID;
  Ref<Job> mClearing;
  TimedSignal mTraceSignal;
};

}  // namespace Dideze
