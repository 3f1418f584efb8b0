#include "middleware/core/StepSequenceJob.h"

#include "middleware/core/CallContext.h"
#include "middleware/core/SystemComponent.h"

namespace Dideze {

void StepSequenceJob::SetStep(Step step) {
  m_tiStepStart = Time::GetTime();
  m_oCurrentStep = step;
}

int32_t StepSequenceJob::GetStepDuration() const {
  return static_cast<int32_t>(Time::GetTime() - m_tiStepStart);
}

void StepSequenceJob::Execute() {
  while (GetState() == Running) {
    CheckExceptions();
    if (GetState() != Running) return;
    (this->*m_oCurrentStep.mFunction)();
    ++m_uiStepCount;
  }
}

void StepSequenceJob::ResumeOnCallCompletion(CallContext* context, Step next) {
  context->RegisterCompletionCallback(
      [job = Ref(this), next](CallContext&) { job->ProcessCallResult(next); });
}

void StepSequenceJob::AwaitCall(CallContext* context, Step next) {
  if (!context->CallIsInProgress()) return SetStep(next);
  SetToSuspended();
  ResumeOnCallCompletion(context, next);
}

void StepSequenceJob::ProcessCallResult(Step next) {
  // A job that was cancelled meanwhile must not come back to life.
  if (GetState() == Complete) return;
  SetToReady();
  SetStep(next);
}

void StepSequenceJob::TerminateComponent(SystemComponent* component, Step next) {
  constexpr int32_t kPollDelayMs = 50;
  if (component->Terminate() == SystemComponent::Terminated) {
    SetStep(next);
  } else {
    SetToWaiting(kPollDelayMs);
  }
}

}  // namespace Dideze
