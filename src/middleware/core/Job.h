#pragma once

#include <atomic>
#include <cstdint>
#include <functional>

#include "middleware/base/RefCountedObject.h"
#include "middleware/base/String.h"
#include "middleware/base/Time.h"

namespace Dideze {

/// The name of a job, for a debugger: a text that outlives the job.
using DebugString = const char*;

/// A unit of the Scheduler's work, which holds it until it is complete. Execute runs under the
/// system lock and ends in the state that it chose; if it chose none, the job completes.
class Job : public RefCountedObject {
 public:
  enum State {
    Initial,
    Waiting,    ///< runs again after its delay
    Suspended,  ///< parked until something makes it ready or complete
    Ready,
    Running,
    Complete,
  };

  explicit Job(DebugString name) : mName(name) {}

  DebugString GetName() const { return mName; }
  State GetState() const { return m_eState; }
  void SetState(State state);
  void SetToInitial() { SetState(Initial); }
  /// The delay counts from the moment at which the scheduler queues the job.
  void SetToWaiting(int32_t delayMs);
  void SetToSuspended() { SetState(Suspended); }
  void SetToReady() { SetState(Ready); }
  void SetToRunning() { SetState(Running); }
  void SetToComplete() { SetState(Complete); }
  void SetToCancel() { SetState(Complete); }
  void Resume() { SetState(Ready); }

  /// Called whenever the job becomes complete.
  void SetCompletionCallback(std::function<void(Job&)> callback) {
    m_pfCompletionCallback = std::move(callback);
  }
  /// Pumps the scheduler meanwhile, except with a time-out of 0. See Scheduler::WaitUntil.
  bool WaitForCompletion(uint32_t timeoutMs) const;

  int32_t GetWaitDelay() const { return m_iWaitDelay; }
  /// The executions that have ended.
  uint32_t GetExecutionCount() const { return m_uiExecutionCount; }

  /// Records the job in the StackTracer.
  virtual void AddActivity(const char* supplement);
  virtual String GetTraceInfo() const { return {}; }

  // For the scheduler.
  void PerformExecution(Time deadline);
  /// Called in every dispatch while the job is suspended, so that it may wake itself.
  virtual void TestSuspendedJobState() {}
  virtual bool SkipWaitDelayAtTermination() const { return false; }
  /// Whether it has nothing to do with the session, whose teardown waits for all other jobs.
  virtual bool OutlivesSession() const { return false; }

 protected:
  virtual void Execute() = 0;
  virtual void DecoratedExecute() { Execute(); }
  virtual void SetDefaultPostExecutionState() { SetToComplete(); }

  /// When a long job should stop its slice of work; 0 for never.
  Time GetExecutionDeadline() const { return m_tiExecutionDeadline; }

 private:
  DebugString mName;
  std::function<void(Job&)> m_pfCompletionCallback;
  std::atomic<State> m_eState = Initial;
  std::atomic<int32_t> m_iWaitDelay = 0;
  uint32_t m_uiExecutionCount = 0;
  Time m_tiExecutionDeadline;
};

/// A job that runs as soon as it is queued and then once in every period. With a period of 0 it
/// completes after its next run.
class PeriodicJob : public Job {
 public:
  explicit PeriodicJob(DebugString name) : Job(name) { SetToWaiting(0); }

  void SetPeriod(int32_t periodMs) { m_iPeriod = periodMs; }

  bool SkipWaitDelayAtTermination() const override { return m_iPeriod == 0; }

 protected:
  void SetDefaultPostExecutionState() override;

 private:
  std::atomic<int32_t> m_iPeriod = 0;
};

/// A Job or PeriodicJob whose work is one call:
/// `MakeRef<MethodCallJob<PeriodicJob>>("Table::Refresh", [this] { Refresh(); })`.
template <class Base = Job>
class MethodCallJob : public Base {
 public:
  MethodCallJob(DebugString name, std::function<void()> call)
      : Base(name), mCall(std::move(call)) {}

 private:
  void Execute() override { mCall(); }

  std::function<void()> mCall;
};

}  // namespace Dideze
