#include "middleware/core/Core.h"

#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"
#include "middleware/core/SecurityContextManager.h"
#include "middleware/core/SystemComponentGroup.h"

namespace Dideze {

void Core::AcquireInstance() {
  ScopedCS lock(Scheduler::SystemLock());
  if (const Core* core = GetInstance()) {
    core->AcquireRef();
  } else {
    // The instance table keeps the pointer, and the first reference is the caller's.
    new Core;
  }
}

void Core::ReleaseInstance() {
  ScopedCS lock(Scheduler::SystemLock());
  if (const Core* core = GetInstance()) core->ReleaseRef();
}

Core::Core()
    : mSecurityContexts(std::make_unique<SecurityContextManager>()),
      mScheduler(std::make_unique<Scheduler>()),
      mComponents(MakeRef<SystemComponents>()),
      mCallContextRegister(MakeRef<CallContextRegister>()) {
  if (s_bUsesThreads) s_bIsThreadSafe = true;
  MutexPrimitive::s_bNoOp = !s_bIsThreadSafe;

  mComponents->GetCoreGroup()->RegisterComponent(mCallContextRegister);
  mComponents->GetCoreGroup()->Initialize();
  if (s_bUsesThreads) mScheduler->StartDispatcherThread();
}

// Whatever is destroyed here may still use the scheduler, so that goes last.
Core::~Core() {
  mScheduler->StopDispatcherThread();
  mComponents->GetCoreGroup()->Terminate();
  mComponents->WaitForTerminatedState(kInfiniteTimeout);

  mComponents->GetCoreGroup()->UnregisterComponent(mCallContextRegister.Get());
  mCallContextRegister.Reset();
  mScheduler->ClearAllQueues();
  mComponents.Reset();
  mScheduler->ClearAllQueues();
  mScheduler.reset();
}

}  // namespace Dideze
