#pragma once

#include <atomic>
#include <cstdint>
#include <deque>
#include <functional>
#include <map>
#include <vector>

#include "middleware/base/Clocks.h"
#include "middleware/base/diagnostics/ProfilingUnit.h"
#include "middleware/base/diagnostics/WaterMark.h"
#include "middleware/base/threads/CriticalSection.h"
#include "middleware/base/threads/EventHandler.h"
#include "middleware/core/CallPolicy.h"
#include "middleware/core/Job.h"
#include "middleware/core/WorkerThreads.h"

namespace Dideze {

/// Runs the middleware's jobs, cooperatively, on whichever thread calls Dispatch. Owned by the
/// Core.
///
/// One lock, the system lock, guards all state that jobs touch. A dispatch holds it, so jobs and
/// their callbacks never take it; a function that the host calls on another thread starts with
/// `ScopedCS lock(Scheduler::SystemLock());`. It belongs to the process, so it also guards the
/// creation and destruction of the core, and its holder may wait for calls: waiting dispatches.
class Scheduler : public RootObject {
 public:
  /// Flags of Dispatch.
  static constexpr uint32_t kWaitForJobs = 1;
  static constexpr uint32_t kSpecialJobsOnly = 2;

  /// A longer gap between two dispatches, in milliseconds, is logged.
  static inline std::atomic<uint32_t> s_tiMaxDispatchInterval = 1000;

  Scheduler();
  ~Scheduler();

  /// Null without a core.
  static Scheduler* GetInstance();
  static const CriticalSection& SystemLock() { return s_csGlobalSystemLock; }

  /// Files the job according to its state, and holds it until it is complete or cancelled. A job
  /// that is running or complete is not stored. May be called without the system lock.
  void Queue(Ref<Job> job, bool atFront = false);
  /// Lets go of the job without changing its state. False when the scheduler does not hold it.
  bool Cancel(Job* job);
  /// Special jobs run at the start and at the end of every dispatch.
  void RegisterSpecialDispatchJob(Ref<Job> job);
  void UnregisterSpecialDispatchJob(Job* job);

  /// Special jobs are not counted, nor cleared.
  uint32_t GetTotalQueueSize() const;
  /// Whether it holds a job that does not outlive its session.
  bool HasSessionJobs() const { return static_cast<bool>(FindSessionJob()); }
  void CancelSessionJobs();
  void ClearAllQueues();
  /// In this mode, waiting jobs that allow it are woken at once.
  void SetTerminationMode(bool on) { m_bCompleteAllJobs = on; }

  /// Runs ready jobs until none is left or the time is spent, but at least one. The caller keeps
  /// the core alive; a host's thread that cannot promise that calls SingleThreadDispatch.
  void Dispatch(uint32_t timeoutMs, uint32_t flags = 0);
  /// These dispatch if there is a scheduler and it has no thread of its own.
  static void SingleThreadDispatch(uint32_t timeoutMs);
  static void SingleThreadSpecialDispatch();
  static void GlobalSingleThreadDispatch(uint32_t timeoutMs);
  static void GlobalSingleThreadSpecialDispatch();

  /// The blocking wait: dispatches and sleeps in turn until `done`, which is asked under the system
  /// lock. Fails with SystemError::kTimeout, or at once with kInvalidWait inside a dispatch.
  static bool WaitUntil(uint32_t timeoutMs, const std::function<bool()>& done);
  /// How long a blocking wait sleeps between two looks.
  static constexpr uint32_t kWaitStepMs = 10;

  static bool CurrentThreadIsDispatchingJobs();
  /// Whether jobs go on running while the calling thread blocks.
  static bool CurrentThreadCanWaitForJob();

  void StartDispatcherThread() { m_oWorkerThreads.Start(1); }
  void StopDispatcherThread() { m_oWorkerThreads.Stop(); }

 private:
  /// A job in execution. There are several when a job dispatches in its turn.
  struct Execution {
    Job* job = nullptr;
    bool cancelled = false;
  };

  static inline constinit CriticalSection s_csGlobalSystemLock;

  static void DispatchWithoutWorkers(uint32_t timeoutMs, uint32_t flags);
  void Work();
  void DispatchPass(Time deadline, uint32_t flags);
  void CheckDispatchInterval();
  void DispatchBegins();
  void DispatchImpl(Time deadline);
  void SpecialDispatch(Time deadline);
  void ProcessJob(Ref<Job> job, Time deadline);
  void WaitForJobToExecute(uint32_t timeoutMs);

  bool QueueNewlyReadyJobs();
  bool WakeWaitingJobs();
  bool WakeSuspendedJobs();
  Ref<Job> TakeReadyJob();
  Ref<Job> TakeQueuedJob(const Job* job);
  Ref<Job> FindSessionJob() const;
  void UpdateWaterMark() { m_wmQueuedJobs.SetCurrent(GetTotalQueueSize()); }

  /// Guards the three queues. No job is executed or destroyed under it.
  CriticalSection m_csQueueLock;
  std::deque<Ref<Job>> m_oReadyJobs;
  std::deque<Ref<Job>> m_oSuspendedJobs;
  std::multimap<Time, Ref<Job>> m_oWaitingJobs;

  std::vector<Ref<Job>> m_oSpecialDispatchJobs;
  std::vector<Execution> m_oCurrentJobs;
  std::atomic<bool> m_bCompleteAllJobs = false;
  SingleThreadCallPolicy m_oCallPolicy;
  EventHandler m_oEventHandler;
  Event* m_pJobQueuedEvent = m_oEventHandler.CreateEventObject();

  WaterMark m_wmQueuedJobs{"Scheduler Jobs"};
  WaterMark m_wmBusyRatio{"Scheduler Busy Ratio"};
  ProfilingUnit m_oJobProcessing{"JobProcessing"};
  ProfilingUnit m_oDispatchInterval{"SchedulerDispatch"};
  HighResolutionChrono m_oSinceLastDispatch;
  Time m_tiLastDispatchBegin;
  Time m_tiLastDispatchEnd;
  bool m_bDispatchedOnce = false;

  WorkerThreads m_oWorkerThreads;
};

}  // namespace Dideze
