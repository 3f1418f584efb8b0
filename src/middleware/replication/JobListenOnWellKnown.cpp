#include "middleware/replication/JobListenOnWellKnown.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/DOCore.h"
#include "middleware/replication/ObjDupProtocol.h"

namespace Dideze {

void JobListenOnWellKnown::Activate() {
  Scheduler::GetInstance()->Queue(MakeRef<JobListenOnWellKnown>());
}

void JobListenOnWellKnown::Execute() {
  constexpr int32_t kRetryDelayMs = 500;
  ObjDupProtocol* protocol = ObjDupProtocol::GetInstance();
  if (!protocol || DOCore::GetInstance()->IsTerminated()) return;
  if (protocol->ShouldGrabWellKnown()) protocol->ListenOnWellKnown();
  if (!protocol->IsListeningOnWellKnown() && mAttemptsLeft-- > 0) SetToWaiting(kRetryDelayMs);
}

}  // namespace Dideze
