#include "middleware/core/Scheduler.h"

#include <algorithm>

#include "middleware/base/Platform.h"
#include "middleware/base/SystemError.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/base/threads/SpinTest.h"
#include "middleware/core/Core.h"
#include "platform/machine/Clock.h"

namespace Dideze {
namespace {

constexpr uint32_t kWorkerSpellMs = 100;

/// A stepped clock reaches no deadline while jobs run, so a count stands in for the time budget.
/// Without it, a job that polls would keep the dispatch from returning.
constexpr uint32_t kJobsPerSteppedPass = 1000;

bool DeadlineExpired(Time deadline) { return Time::ConvertDeadlineToTimeout(deadline) == 0; }

}  // namespace

Scheduler::Scheduler() : m_oWorkerThreads([this] { Work(); }) {}

Scheduler::~Scheduler() {
  StopDispatcherThread();
  while (!m_oSpecialDispatchJobs.empty()) {
    UnregisterSpecialDispatchJob(m_oSpecialDispatchJobs.front().Get());
  }
  ClearAllQueues();
}

Scheduler* Scheduler::GetInstance() {
  const Core* core = Core::GetInstance();
  return core ? core->GetScheduler() : nullptr;
}

void Scheduler::Dispatch(uint32_t timeoutMs, uint32_t flags) {
  const Time deadline = Time::ConvertTimeoutToDeadline(timeoutMs);
  DispatchPass(deadline, flags);
  if (!(flags & kWaitForJobs) || flags & kSpecialJobsOnly) return;
  while (!DeadlineExpired(deadline)) {
    WaitForJobToExecute(Time::ConvertDeadlineToTimeout(deadline));
    DispatchPass(deadline, flags);
  }
}

void Scheduler::DispatchPass(Time deadline, uint32_t flags) {
  ScopedCS lock(SystemLock());
  CallPolicy::CallScope call(m_oCallPolicy);
  const bool outermost = m_oCallPolicy.GetNestingLevel() == 1;
  if (outermost) CheckDispatchInterval();

  SpecialDispatch(deadline);
  if (!(flags & kSpecialJobsOnly)) {
    if (outermost) DispatchBegins();
    DispatchImpl(deadline);
    if (outermost) m_tiLastDispatchEnd = Time::GetTime();
  }
  if (!DeadlineExpired(deadline)) SpecialDispatch(deadline);

  m_oSinceLastDispatch.Reset();
  m_bDispatchedOnce = true;
}

void Scheduler::CheckDispatchInterval() {
  if (!m_bDispatchedOnce) return;
  const uint64_t micros = m_oSinceLastDispatch.GetElapsed();
  m_oDispatchInterval.IncTime(micros);
  if (const auto millis = static_cast<uint32_t>(micros / 1000); millis > s_tiMaxDispatchInterval) {
    _QLOG(EventLog::Warning,
          "A long delay has been observed between two calls to Scheduler::Dispatch (%u ms)",
          millis);
  }
}

void Scheduler::DispatchBegins() {
  const Time now = Time::GetTime();
  if (!m_tiLastDispatchEnd.IsZero() && now > m_tiLastDispatchBegin) {
    const int64_t busy = m_tiLastDispatchEnd - m_tiLastDispatchBegin;
    m_wmBusyRatio.SetCurrent(static_cast<uint32_t>(busy * 100 / (now - m_tiLastDispatchBegin)));
  }
  m_tiLastDispatchBegin = now;
}

void Scheduler::DispatchImpl(Time deadline) {
  QueueNewlyReadyJobs();
  uint32_t processed = 0;
  do {
    if (Ref<Job> job = TakeReadyJob()) {
      ProcessJob(std::move(job), deadline);
      if (++processed >= kJobsPerSteppedPass && platform::Clock::IsStepped()) return;
    } else if (processed == 0 || !QueueNewlyReadyJobs()) {
      return;
    }
  } while (!DeadlineExpired(deadline));
}

void Scheduler::ProcessJob(Ref<Job> job, Time deadline) {
  if (job->GetState() == Job::Ready) {
    ProfilingUnit::Scope timing(m_oJobProcessing);
    m_oCurrentJobs.push_back({job.Get()});
    job->SetToRunning();
    job->PerformExecution(deadline);
    const bool cancelled = m_oCurrentJobs.back().cancelled;
    m_oCurrentJobs.pop_back();
    if (cancelled) return;
  }
  Queue(std::move(job));
}

void Scheduler::SpecialDispatch(Time deadline) {
  for (size_t next = 0; next < m_oSpecialDispatchJobs.size();) {
    const Ref<Job> job = m_oSpecialDispatchJobs[next];
    // One that is running has started this dispatch itself.
    if (job->GetState() != Job::Running) {
      job->SetToRunning();
      job->PerformExecution(deadline);
      job->SetToInitial();
    }
    // The job may have unregistered itself or others.
    const auto place = std::ranges::find(m_oSpecialDispatchJobs, job);
    if (place != m_oSpecialDispatchJobs.end()) next = place - m_oSpecialDispatchJobs.begin() + 1;
  }
}

void Scheduler::WaitForJobToExecute(uint32_t timeoutMs) {
  ScopedCS lock(m_csQueueLock);
  if (!m_oWaitingJobs.empty()) {
    timeoutMs = std::min(timeoutMs, Time::ConvertDeadlineToTimeout(m_oWaitingJobs.begin()->first));
  }
  lock.EndScope();
  m_oEventHandler.WaitForEvent(timeoutMs);
}

// The thread that stops the worker holds the system lock, so the worker must never wait for it.
void Scheduler::Work() {
  ScopedCS lock(SystemLock(), std::try_to_lock);
  if (!lock.IsEntered()) return Platform::Sleep(1);
  Dispatch(kWorkerSpellMs);
  lock.EndScope();
  WaitForJobToExecute(kWaitStepMs);
}

void Scheduler::DispatchWithoutWorkers(uint32_t timeoutMs, uint32_t flags) {
  ScopedCS lock(SystemLock());
  Scheduler* scheduler = GetInstance();
  if (!scheduler || scheduler->m_oWorkerThreads.GetNbWorkers() > 0) return;
  const Core::Use core;
  scheduler->Dispatch(timeoutMs, flags);
}

void Scheduler::SingleThreadDispatch(uint32_t timeoutMs) { DispatchWithoutWorkers(timeoutMs, 0); }

// With no time to spare, the special jobs run once.
void Scheduler::SingleThreadSpecialDispatch() { DispatchWithoutWorkers(0, kSpecialJobsOnly); }

void Scheduler::GlobalSingleThreadDispatch(uint32_t timeoutMs) {
  SingleThreadDispatch(timeoutMs);
  PseudoSingleton::SetContext(PseudoSingleton::GetCurrentContext());
}

void Scheduler::GlobalSingleThreadSpecialDispatch() {
  SingleThreadSpecialDispatch();
  PseudoSingleton::SetContext(PseudoSingleton::GetCurrentContext());
}

bool Scheduler::WaitUntil(uint32_t timeoutMs, const std::function<bool()>& done) {
  if (CurrentThreadIsDispatchingJobs()) return Refuse(SystemError::kInvalidWait);
  const auto isDone = [&done] {
    ScopedCS lock(SystemLock());
    return done();
  };

  SpinTest spin(kWaitStepMs, timeoutMs);
  spin.LeaveOnTimeout();
  do {
    if (isDone()) return true;
    // In slices, since a job that polls would keep a dispatch without a deadline going for ever.
    SingleThreadDispatch(std::min(spin.GetRemainingTime(), kWaitStepMs));
    if (isDone()) return true;
  } while (spin.SpinOnce("done()"));
  return false;
}

bool Scheduler::CurrentThreadIsDispatchingJobs() {
  ScopedCS lock(SystemLock());
  const Scheduler* scheduler = GetInstance();
  return scheduler && scheduler->m_oCallPolicy.CurrentThreadIsDispatchingJobs();
}

bool Scheduler::CurrentThreadCanWaitForJob() {
  ScopedCS lock(SystemLock());
  const Scheduler* scheduler = GetInstance();
  return scheduler && scheduler->m_oWorkerThreads.GetNbWorkers() > 0 &&
         !CurrentThreadIsDispatchingJobs();
}

}  // namespace Dideze
