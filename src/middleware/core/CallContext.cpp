#include "middleware/core/CallContext.h"

#include "middleware/base/SystemError.h"
#include "middleware/base/threads/SpinTest.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {

/// Tells a function of the context whether a callback has destroyed the context under it.
class CallContext::DestructionWatch {
 public:
  explicit DestructionWatch(CallContext* context)
      : mContext(context), mOuter(std::exchange(context->m_pWatch, this)) {}
  ~DestructionWatch() {
    if (mContext) mContext->m_pWatch = mOuter;
  }

  bool IsAlive() const { return mContext != nullptr; }
  void SignalDestruction() {
    for (DestructionWatch* watch = this; watch; watch = watch->mOuter) watch->mContext = nullptr;
  }

 private:
  CallContext* mContext;
  DestructionWatch* mOuter;
};

CallContext::~CallContext() {
  ScopedCS lock(Scheduler::SystemLock());
  ClearFlag(ReleaseOnCompletion);
  if (CallIsInProgress()) Cancel();
  Unregister();
  m_lstCompletionCallbacks.clear();
  m_pCancelCallback = nullptr;
  if (m_pWatch) m_pWatch->SignalDestruction();
}

bool CallContext::InitiateCall() {
  ScopedCS lock(Scheduler::SystemLock());
  CallContextRegister* callRegister = CallContextRegister::GetInstance();
  if (!callRegister) return Refuse(SystemError::kNotInitialized);
  if (!InitiateSpecialCall()) return false;
  m_pRegister = callRegister;
  m_uiCallID = m_pRegister->Register(this);
  return true;
}

bool CallContext::InitiateSpecialCall() {
  ScopedCS lock(Scheduler::SystemLock());
  if (CallIsInProgress()) return false;
  Reset();
  SetStateImpl(CallInProgress, Result::kUnknown, false);
  return true;
}

void CallContext::Unregister() {
  if (m_pRegister) std::exchange(m_pRegister, nullptr)->Unregister(m_uiCallID.exchange(0));
}

void CallContext::SetStateImpl(_State state, qResult result, bool setResult) {
  ScopedCS lock(Scheduler::SystemLock());
  if (state == Available) m_oOutcome = Result::kUnknown;
  Unregister();
  BeginTransition(state, result, setResult);
  // The outcome goes first, for threads that poll the state.
  if (setResult) m_oOutcome = result;
  m_eState = state;
  if (IsCompleteState(state)) RunCompletion();
}

void CallContext::RunCompletion() {
  // A callback may hold the last reference to the context's owner, so these are destroyed last.
  std::list<CompletionCallback> spent;
  const DestructionWatch watch(this);
  // A callback that starts another call leaves the new callbacks to that call.
  while (CallIsComplete() && !m_lstCompletionCallbacks.empty()) {
    spent.splice(spent.end(), m_lstCompletionCallbacks, m_lstCompletionCallbacks.begin());
    spent.back()(*this);
    if (!watch.IsAlive()) return;
  }
  ProcessCallCompletion();
  if (watch.IsAlive() && FlagIsSet(ReleaseOnCompletion)) ReleaseRef();
}

bool CallContext::Cancel(_State state) {
  ScopedCS lock(Scheduler::SystemLock());
  if (!CallIsInProgress()) return CallIsComplete();
  if (!m_pCancelCallback || !IsCompleteState(state)) return false;
  const std::function<void()> cancel = std::exchange(m_pCancelCallback, nullptr);
  SetStateImpl(state, Result::kUnknown, false);
  cancel();
  return true;
}

void CallContext::Abandon() {
  ScopedCS lock(Scheduler::SystemLock());
  if (CallIsInProgress() && !Cancel()) SetStateImpl(CallCancelled, Result::kUnknown, false);
}

bool CallContext::Reset() {
  ScopedCS lock(Scheduler::SystemLock());
  if (CallIsInProgress()) return Refuse(SystemError::kInvalidOperation);
  if (m_eState == Available) return true;
  SetStateImpl(Available, Result::kUnknown, false);
  m_tiDeadline = Time();
  SetDependentConnection(nullptr, 0);
  m_pCancelCallback = nullptr;
  m_lstCompletionCallbacks.clear();
  return true;
}

bool CallContext::Wait(uint32_t timeoutMs) const {
  if (!CallIsInProgress()) return CallIsComplete();
  const Ref<const CallContext> heldThroughCompletion = this;
  if (timeoutMs > 0) {
    Scheduler::WaitUntil(timeoutMs, [this] { return !CallIsInProgress(); });
  } else {
    SpinTest spin(Scheduler::kWaitStepMs, 0);
    spin.LeaveOnTimeout();
    Scheduler::GlobalSingleThreadDispatch(0);
    spin.SpinOnce("GetState()==CallContext::CallInProgress");
  }
  return CallIsComplete();
}

void CallContext::RegisterCompletionCallback(CompletionCallback callback, bool append) {
  ScopedCS lock(Scheduler::SystemLock());
  auto& callbacks = m_lstCompletionCallbacks;
  callbacks.insert(append ? callbacks.end() : callbacks.begin(), std::move(callback));
}

void CallContext::RegisterSuccessCallback(CompletionCallback callback, bool append) {
  RegisterCompletionCallback(
      [callback = std::move(callback)](CallContext& context) {
        if (context.GetState() == CallSuccess) callback(context);
      },
      append);
}

void CallContext::SetCancelCallback(std::function<void()> callback) {
  ScopedCS lock(Scheduler::SystemLock());
  m_pCancelCallback = std::move(callback);
}

bool CallContext::FlagsAreValid() const {
  constexpr uint32_t kDependentFlag = 0x8;
  constexpr uint32_t kRequiredFlag = 0x4;
  return !FlagIsSet(kDependentFlag) || FlagIsSet(kRequiredFlag);
}

bool CallContext::HasExpired(Time now) const {
  const Time deadline = m_tiDeadline;
  return !deadline.IsZero() && deadline < now;
}

void CallContext::SetDependentConnection(const void* connection, uint32_t connectionID) {
  ScopedCS lock(Scheduler::SystemLock());
  m_pDependentConnection = connection;
  m_uiDependentConnectionID = connectionID;
}

bool CallContext::DependsOn(const void* connection, uint32_t connectionID) const {
  ScopedCS lock(Scheduler::SystemLock());
  return (connection && connection == m_pDependentConnection) ||
         (connectionID != 0 && connectionID == m_uiDependentConnectionID);
}

}  // namespace Dideze
