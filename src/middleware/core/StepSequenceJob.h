#pragma once

#include <concepts>
#include <cstdint>

#include "middleware/core/Job.h"

namespace Dideze {

class CallContext;
class SystemComponent;

/// A job written as a chain of steps, each one a member function. The constructor sets the first:
/// `SetStep(&JobConnect::ResolveAddress)`. A step that only sets the next one lets it run at once;
/// a step that changes the job's state ends the execution.
class StepSequenceJob : public Job {
 public:
  class Step {
   public:
    Step() = default;
    template <std::derived_from<StepSequenceJob> T>
    Step(void (T::*function)()) : mFunction(static_cast<Function>(function)) {}

    bool operator==(const Step&) const = default;

   private:
    friend class StepSequenceJob;
    using Function = void (StepSequenceJob::*)();
    Function mFunction = nullptr;
  };

  using Job::Job;

  void SetStep(Step step);
  /// Milliseconds since the current step was set.
  int32_t GetStepDuration() const;
  uint32_t GetStepCount() const { return m_uiStepCount; }

  /// Makes the job ready at step `next` when the context completes, whatever the outcome. The
  /// context keeps the job alive until then. The caller suspends the job.
  void ResumeOnCallCompletion(CallContext* context, Step next);
  /// The same for a call that has been started: suspends the job while the call is in progress,
  /// and goes straight on to `next` if it is not.
  void AwaitCall(CallContext* context, Step next);

  void AddActivity(const char*) override {}

 protected:
  void Execute() override;
  /// Runs before every step, and may switch to one that handles a cancellation or a failure.
  virtual void CheckExceptions() {}

  /// Goes on to `next` once the component has terminated; until then the current step repeats.
  void TerminateComponent(SystemComponent* component, Step next);

 private:
  void ProcessCallResult(Step next);

  Step m_oCurrentStep;
  Time m_tiStepStart;
  uint32_t m_uiStepCount = 0;
};

}  // namespace Dideze
