#pragma once

#include "middleware/core/Job.h"

namespace Dideze {

/// Tries for a few seconds to take the well-known port, which a station that has gone may have
/// freed. The scheduler owns it.
class JobListenOnWellKnown : public Job {
 public:
  JobListenOnWellKnown() : Job("JobListenOnWellKnown") {}
  static void Activate();
  bool SkipWaitDelayAtTermination() const override { return true; }

 private:
  void Execute() override;

  uint32_t mAttemptsLeft = 10;
};

}  // namespace Dideze
