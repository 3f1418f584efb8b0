#include "middleware/core/Job.h"

#include "middleware/base/diagnostics/StackTracer.h"
#include "middleware/base/threads/SpinTest.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {

void Job::SetState(State state) {
  m_eState = state;
  if (state == Complete && m_pfCompletionCallback) m_pfCompletionCallback(*this);
}

void Job::SetToWaiting(int32_t delayMs) {
  m_iWaitDelay = delayMs;
  SetState(Waiting);
}

void Job::PerformExecution(Time deadline) {
  m_tiExecutionDeadline = deadline;
  DecoratedExecute();
  if (m_eState == Running) SetDefaultPostExecutionState();
  ++m_uiExecutionCount;
}

bool Job::WaitForCompletion(uint32_t timeoutMs) const {
  const auto isComplete = [this] { return m_eState == Complete; };
  if (timeoutMs > 0) return Scheduler::WaitUntil(timeoutMs, isComplete);

  SpinTest spin(Scheduler::kWaitStepMs, 0);
  spin.LeaveOnTimeout();
  if (!isComplete()) spin.SpinOnce("GetState()!=Complete");
  return isComplete();
}

void Job::AddActivity(const char* supplement) {
  const String info = GetTraceInfo();
  StackTracer::Instance()->AddActivity(supplement ? info + ", suppl=" + supplement : info);
}

void PeriodicJob::SetDefaultPostExecutionState() {
  if (const int32_t period = m_iPeriod; period > 0) {
    SetToWaiting(period);
  } else {
    SetToComplete();
  }
}

}  // namespace Dideze
