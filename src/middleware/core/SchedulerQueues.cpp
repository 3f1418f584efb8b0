#include <algorithm>
#include <ranges>

#include "middleware/core/Scheduler.h"

namespace Dideze {
namespace {

void Push(std::deque<Ref<Job>>& queue, Ref<Job>& job, bool atFront) {
  queue.insert(atFront ? queue.begin() : queue.end(), std::move(job));
}

Ref<Job> Take(std::deque<Ref<Job>>& queue, const Job* job) {
  const auto found = std::find(queue.begin(), queue.end(), job);
  if (found == queue.end()) return {};
  Ref<Job> taken = std::move(*found);
  queue.erase(found);
  return taken;
}

}  // namespace

void Scheduler::Queue(Ref<Job> job, bool atFront) {
  ScopedCS lock(m_csQueueLock);
  switch (job->GetState()) {
    case Job::Initial:
      job->SetToReady();
      [[fallthrough]];
    case Job::Ready:
      Push(m_oReadyJobs, job, atFront);
      break;
    case Job::Suspended:
      Push(m_oSuspendedJobs, job, atFront);
      break;
    case Job::Waiting: {
      const Time wakeUp = Time::GetTime() + std::max(job->GetWaitDelay(), 0);
      m_oWaitingJobs.emplace(wakeUp, std::move(job));
      break;
    }
    case Job::Running:
    case Job::Complete:
      return;
  }
  UpdateWaterMark();
  m_pJobQueuedEvent->Set();
}

bool Scheduler::Cancel(Job* job) {
  ScopedCS lock(SystemLock());
  if (TakeQueuedJob(job)) return true;
  const auto execution = std::ranges::find(m_oCurrentJobs, job, &Execution::job);
  return execution != m_oCurrentJobs.end() && !std::exchange(execution->cancelled, true);
}

void Scheduler::RegisterSpecialDispatchJob(Ref<Job> job) {
  ScopedCS lock(SystemLock());
  m_oSpecialDispatchJobs.push_back(std::move(job));
}

void Scheduler::UnregisterSpecialDispatchJob(Job* job) {
  ScopedCS lock(SystemLock());
  const Ref<Job> releasedLast = job;
  std::erase(m_oSpecialDispatchJobs, job);
}

uint32_t Scheduler::GetTotalQueueSize() const {
  ScopedCS lock(m_csQueueLock);
  return static_cast<uint32_t>(m_oReadyJobs.size() + m_oSuspendedJobs.size() +
                               m_oWaitingJobs.size());
}

Ref<Job> Scheduler::FindSessionJob() const {
  ScopedCS lock(m_csQueueLock);
  const auto belongs = [](const Ref<Job>& job) { return !job->OutlivesSession(); };
  for (const std::deque<Ref<Job>>* queue : {&m_oReadyJobs, &m_oSuspendedJobs}) {
    const auto found = std::ranges::find_if(*queue, belongs);
    if (found != queue->end()) return *found;
  }
  const auto waiting = std::views::values(m_oWaitingJobs);
  const auto found = std::ranges::find_if(waiting, belongs);
  return found != waiting.end() ? *found : nullptr;
}

void Scheduler::CancelSessionJobs() {
  ScopedCS lock(SystemLock());
  while (const Ref<Job> job = FindSessionJob()) Cancel(job.Get());
}

void Scheduler::ClearAllQueues() {
  ScopedCS systemLock(SystemLock());
  // The destructor of a job may queue another.
  while (GetTotalQueueSize() > 0) {
    ScopedCS queueLock(m_csQueueLock);
    const auto ready = std::exchange(m_oReadyJobs, {});
    const auto suspended = std::exchange(m_oSuspendedJobs, {});
    const auto waiting = std::exchange(m_oWaitingJobs, {});
    UpdateWaterMark();
    queueLock.EndScope();
  }
}

/// True when a job became ready.
bool Scheduler::QueueNewlyReadyJobs() {
  const bool waitingWoke = WakeWaitingJobs();
  const bool suspendedWoke = WakeSuspendedJobs();
  return waitingWoke || suspendedWoke;
}

bool Scheduler::WakeWaitingJobs() {
  const Time now = Time::GetTime();
  std::vector<Ref<Job>> due;
  ScopedCS lock(m_csQueueLock);
  for (auto entry = m_oWaitingJobs.begin(); entry != m_oWaitingJobs.end();) {
    auto& [wakeUp, job] = *entry;
    if (now >= wakeUp || job->GetState() == Job::Complete ||
        (m_bCompleteAllJobs && job->SkipWaitDelayAtTermination())) {
      due.push_back(std::move(job));
      entry = m_oWaitingJobs.erase(entry);
    } else {
      ++entry;
    }
  }
  if (due.empty()) return false;

  const size_t readyBefore = m_oReadyJobs.size();
  for (const Ref<Job>& job : due) {
    if (job->GetState() == Job::Waiting) job->SetToReady();
    Queue(job);
  }
  UpdateWaterMark();
  return m_oReadyJobs.size() > readyBefore;
}

bool Scheduler::WakeSuspendedJobs() {
  ScopedCS lock(m_csQueueLock);
  // A copy, since a job that tests its state may queue and cancel others.
  const std::vector<Ref<Job>> suspended(m_oSuspendedJobs.begin(), m_oSuspendedJobs.end());
  lock.EndScope();

  bool woke = false;
  for (const Ref<Job>& job : suspended) {
    if (job->GetState() == Job::Suspended) job->TestSuspendedJobState();
    if (job->GetState() == Job::Suspended || !TakeQueuedJob(job.Get())) continue;
    woke = woke || job->GetState() == Job::Ready;
    Queue(job);
  }
  return woke;
}

Ref<Job> Scheduler::TakeReadyJob() {
  ScopedCS lock(m_csQueueLock);
  if (m_oReadyJobs.empty()) return {};
  Ref<Job> job = std::move(m_oReadyJobs.front());
  m_oReadyJobs.pop_front();
  UpdateWaterMark();
  return job;
}

Ref<Job> Scheduler::TakeQueuedJob(const Job* job) {
  ScopedCS lock(m_csQueueLock);
  Ref<Job> taken = Take(m_oSuspendedJobs, job);
  if (!taken) taken = Take(m_oReadyJobs, job);
  if (!taken) {
    const auto waiting = std::ranges::find_if(
        m_oWaitingJobs, [job](const auto& entry) { return entry.second == job; });
    if (waiting == m_oWaitingJobs.end()) return {};
    taken = std::move(m_oWaitingJobs.extract(waiting).mapped());
  }
  UpdateWaterMark();
  return taken;
}

}  // namespace Dideze
