#include "middleware/core/SystemComponent.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/core/SystemComponentGroup.h"

namespace Dideze {

SystemComponent::~SystemComponent() {
  ScopedCS lock(Scheduler::SystemLock());
  if (mParent) mParent->UnregisterComponent(this);
}

bool SystemComponent::IsAKindOf(std::string_view type) const {
  return type == GetType() || type == SystemComponent::GetType();
}

bool SystemComponent::SetState(_State state, bool force) {
  if (!force && !ValidTransition(state)) return false;
  StateTransition(state);
  mState = state;
  return true;
}

bool SystemComponent::ValidTransition(_State state) const {
  if (state == Faulty || state == Unknown) return true;
  switch (GetState()) {
    case Uninitialized:
      return state == Initializing || state == Terminating || state == Terminated;
    case Initializing:
      return state == Ready;
    case Ready:
      return state == ReadyInUse || state == Terminating;
    case ReadyInUse:
      return state == Ready || state == TerminatingInUse;
    case TerminatingInUse:
      return state == Terminating && mInUseCount == 0;
    case Terminating:
      return state == Terminated;
    case Terminated:
      return state == Uninitialized || state == Initializing;
    case Faulty:
    case Unknown:
      return true;
  }
  return false;
}

SystemComponent::_State SystemComponent::Initialize() {
  OnInitialize();
  if (mState & (Uninitialized | Terminated)) {
    SetState(Initializing);
    if (BeginInitialization()) SetState(Ready);
  } else if (mState == Initializing) {
    if (EndInitialization()) SetState(Ready);
  } else if (!IsReady()) {
    Trace(TraceLog::kAlways);
  }
  return mState;
}

SystemComponent::_State SystemComponent::Terminate() {
  OnTerminate();
  switch (GetState()) {
    case ReadyInUse:
      SetState(TerminatingInUse);
      break;
    case TerminatingInUse:
      if (mInUseCount == 0) StartTermination();
      break;
    case Terminating:
      if (EndTermination()) SetState(Terminated);
      break;
    case Terminated:
      break;
    default:
      StartTermination();
  }
  return mState;
}

void SystemComponent::StartTermination() {
  SetState(Terminating, true);
  if (BeginTermination()) SetState(Terminated);
}

qResult SystemComponent::WaitForTerminatedState(uint32_t timeoutMs) {
  const auto terminate = [this] {
    ScopedCS lock(Scheduler::SystemLock());
    Terminate();
    return TestState() == Terminated;
  };
  bool terminated = terminate();
  if (timeoutMs > 0) terminated = Scheduler::WaitUntil(timeoutMs, terminate);
  return terminated ? Result::kSuccess : Result::kTimeout;
}

bool SystemComponent::IncrementInUseCount() {
  ScopedCS lock(Scheduler::SystemLock());
  if (!UseIsAllowed()) return false;
  if (mState == Ready) SetState(ReadyInUse);
  ++mInUseCount;
  return true;
}

void SystemComponent::DecrementInUseCount() {
  ScopedCS lock(Scheduler::SystemLock());
  if (--mInUseCount > 0) return;
  if (mState == ReadyInUse) {
    SetState(Ready);
  } else if (mState == TerminatingInUse) {
    SetState(Terminating);
  }
}

void SystemComponent::Trace(uint32_t flags, bool enabled) const {
  if (!enabled) return;
  const TraceLog::ScopedIndent indent;
  TraceImpl(flags);
}

}  // namespace Dideze
