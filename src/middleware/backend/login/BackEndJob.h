#pragma once

#include "middleware/core/CallContext.h"
#include "middleware/core/StepSequenceJob.h"

namespace Dideze {

/// A job that runs to its end whether or not its caller still waits, and then tells that caller.
class BackEndJob : public StepSequenceJob {
 public:
  bool OutlivesSession() const override { return true; }

 protected:
  BackEndJob(DebugString name, uint32_t callID) : StepSequenceJob(name), mCallID(callID) {}

  /// Null once the caller has given up.
  CallContext* FindCaller() const;
  /// Completes the job, and then the caller's call as a success or a failure.
  void SetFinalState(qResult result);

 private:
  uint32_t mCallID;
};

}  // namespace Dideze
