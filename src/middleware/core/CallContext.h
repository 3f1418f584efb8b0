#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <list>

#include "middleware/base/RefCountedObject.h"
#include "middleware/base/Result.h"
#include "middleware/base/Time.h"

namespace Dideze {

class CallContextRegister;

/// A caller's handle on one asynchronous operation. The operation starts the call and completes it;
/// the caller polls, waits or registers callbacks. The caller owns the context and may destroy it
/// at any time, so an operation keeps only its id and finds it again in the CallContextRegister.
/// Safe on any thread.
class CallContext : public RefCountedObject {
 public:
  enum _State { Available, CallInProgress, CallSuccess, CallFailure, CallCancelled, InvalidState };
  using CompletionCallback = std::function<void(CallContext&)>;

  /// The context releases one reference when its call completes. The other flags belong to the
  /// classes derived from this one.
  static constexpr uint32_t ReleaseOnCompletion = 0x2;

  CallContext() = default;
  ~CallContext() override;

  /// Starts a call and registers it under a new id. A completed context is reset first, which drops
  /// its deadline and callbacks. Refused while a call is in progress, and without a core.
  bool InitiateCall();
  /// Starts a call that has no id and never expires.
  bool InitiateSpecialCall();

  void SignalSuccess(qResult result = Result::kSuccess) { SetStateImpl(CallSuccess, result, true); }
  void SignalFailure(qResult result) { SetStateImpl(CallFailure, result, true); }
  /// The change behind all others. Completing the call may destroy the context.
  void SetStateImpl(_State state, qResult result, bool setResult);
  /// Asks the operation to give up, which only one that has set a cancel callback can do. True
  /// when the call is complete afterwards.
  bool Cancel(_State state = CallCancelled);
  /// Ends a call in progress as cancelled, whether or not the operation can give up.
  void Abandon();
  /// Makes the context available again. Refused while a call is in progress.
  bool Reset();

  /// True when the call is complete. A time-out of 0 dispatches once. See Scheduler::WaitUntil.
  bool Wait(uint32_t timeoutMs = kInfiniteTimeout) const;

  _State GetState() const { return m_eState; }
  bool CallIsInProgress() const { return m_eState == CallInProgress; }
  bool CallIsComplete() const { return IsCompleteState(m_eState); }
  qResult GetOutcome() const { return m_oOutcome; }
  /// 0 while not registered.
  uint32_t GetID() const { return m_uiCallID; }

  /// The callback runs once, at the next completion, under the system lock.
  void RegisterCompletionCallback(CompletionCallback callback, bool append = true);
  /// The same, but dropped without a call unless the completion is a success.
  void RegisterSuccessCallback(CompletionCallback callback, bool append = true);
  /// Lets Cancel succeed; runs after the completion callbacks.
  void SetCancelCallback(std::function<void()> callback);

  void SetFlag(uint32_t flags) { m_uiFlags |= flags; }
  void ClearFlag(uint32_t flags) { m_uiFlags &= ~flags; }
  /// Whether all of them are set.
  bool FlagIsSet(uint32_t flags) const { return (m_uiFlags & flags) == flags; }
  uint32_t GetFlags() const { return m_uiFlags; }
  virtual bool FlagsAreValid() const;

  /// Past its deadline a registered call fails with Result::kTimeout; 0 means none.
  void SetDeadline(Time deadline) { m_tiDeadline = deadline; }
  Time GetDeadline() const { return m_tiDeadline; }
  bool HasExpired(Time now) const;

  /// Names the connection whose loss fails the call.
  void SetDependentConnection(const void* connection, uint32_t connectionID);
  bool DependsOn(const void* connection, uint32_t connectionID) const;

 protected:
  /// Called in every change of state, before the new one is stored.
  virtual void BeginTransition(_State /*state*/, qResult /*result*/, bool /*setResult*/) {}
  /// Called after the completion callbacks.
  virtual void ProcessCallCompletion() {}

 private:
  class DestructionWatch;

  static bool IsCompleteState(_State state) {
    return state == CallSuccess || state == CallFailure || state == CallCancelled;
  }
  void Unregister();
  void RunCompletion();

  std::atomic<uint32_t> m_uiFlags = 0;
  std::atomic<_State> m_eState = Available;
  std::atomic<qResult> m_oOutcome;
  std::atomic<uint32_t> m_uiCallID = 0;
  std::atomic<Time> m_tiDeadline;
  CallContextRegister* m_pRegister = nullptr;
  std::list<CompletionCallback> m_lstCompletionCallbacks;
  std::function<void()> m_pCancelCallback;
  const void* m_pDependentConnection = nullptr;
  uint32_t m_uiDependentConnectionID = 0;
  DestructionWatch* m_pWatch = nullptr;
};

}  // namespace Dideze
