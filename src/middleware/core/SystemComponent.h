#pragma once

#include <atomic>
#include <cstdint>
#include <string_view>

#include "middleware/base/RefCountedObject.h"
#include "middleware/base/Result.h"
#include "middleware/base/String.h"

namespace Dideze {

class SystemComponentGroup;

/// A named service that is initialised and terminated in steps, and whose termination waits for its
/// users. Driven under the system lock; any thread may read its state.
class SystemComponent : public RefCountedObject {
 public:
  /// One bit each, so that a group can combine those of its members.
  enum _State : uint32_t {
    Uninitialized = 1,
    Initializing = 2,
    Ready = 4,
    ReadyInUse = 8,
    Terminating = 16,
    TerminatingInUse = 32,
    Terminated = 64,
    Faulty = 128,
    Unknown = 256,
  };

  /// Counts as a user of the component while it lives, if the component allowed that.
  class Use {
   public:
    [[nodiscard]] explicit Use(SystemComponent* component)
        : mComponent(component), mGranted(component->IncrementInUseCount()) {}
    Use(const Use&) = delete;
    Use& operator=(const Use&) = delete;
    ~Use() {
      if (mGranted) mComponent->DecrementInUseCount();
    }

    bool IsGranted() const { return mGranted; }

   private:
    SystemComponent* mComponent;
    bool mGranted;
  };

  explicit SystemComponent(String name) : mName(std::move(name)) {}
  /// A component that is a member of another object leaves its group here.
  ~SystemComponent() override;

  const String& GetName() const { return mName; }
  void SetName(String name) { mName = std::move(name); }
  virtual const char* GetType() const { return "SystemComponent"; }
  /// A class that has subclasses adds its own type name.
  virtual bool IsAKindOf(std::string_view type) const;

  _State GetState() const { return mState; }
  /// Does any pending work first.
  virtual _State TestState() { return mState; }
  bool IsReady() const { return (mState & (Ready | ReadyInUse)) != 0; }
  bool IsTerminating() const { return (mState & (Terminating | TerminatingInUse)) != 0; }
  /// False when the transition is not valid and not forced.
  bool SetState(_State state, bool force = false);

  /// One step towards Ready or Terminated; the result is the state reached.
  _State Initialize();
  _State Terminate();
  /// Terminates repeatedly; a time-out of 0 tries once. See Scheduler::WaitUntil.
  qResult WaitForTerminatedState(uint32_t timeoutMs);

  bool IncrementInUseCount();
  void DecrementInUseCount();
  int32_t GetInUseCount() const { return mInUseCount; }

  void Trace(uint32_t flags, bool enabled = true) const;

 protected:
  /// Each answers true when the work is done. Until then, its End counterpart is polled.
  virtual bool BeginInitialization() { return true; }
  virtual bool EndInitialization() { return true; }
  virtual bool BeginTermination() { return true; }
  virtual bool EndTermination() { return true; }

  /// Called first in every Initialize and Terminate.
  virtual void OnInitialize() { TestState(); }
  virtual void OnTerminate() { TestState(); }
  /// Called before the new state is stored.
  virtual void StateTransition(_State /*state*/) {}
  virtual bool ValidTransition(_State state) const;
  virtual bool UseIsAllowed() const { return IsReady(); }
  virtual void DoWork() {}
  virtual void TraceImpl(uint32_t /*flags*/) const {}

 private:
  friend class SystemComponentGroup;

  void StartTermination();

  String mName;
  std::atomic<_State> mState = Uninitialized;
  int32_t mInUseCount = 0;
  SystemComponentGroup* mParent = nullptr;
};

/// A component that is used only for its state.
class ComponentState : public SystemComponent {
 public:
  using SystemComponent::SystemComponent;
  const char* GetType() const override { return "ComponentState"; }
};

}  // namespace Dideze
