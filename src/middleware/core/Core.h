#pragma once

#include <atomic>
#include <memory>

#include "middleware/base/RefCountedObject.h"
#include "middleware/base/SystemSetting.h"
#include "middleware/core/PseudoSingleton.h"

namespace Dideze {

class CallContextRegister;
class Scheduler;
class SecurityContextManager;
class SystemComponents;

/// The root of the middleware instance. It exists while it has users; the last one to leave
/// terminates the components, cancels the pending calls and drops the queued jobs.
class Core : public RefCountedObject {
 public:
  /// Counts as a user of the core while it lives. As its owner's first member, it lets all the
  /// others rely on the core.
  class Use {
   public:
    [[nodiscard]] Use() { AcquireInstance(); }
    Use(const Use&) = delete;
    Use& operator=(const Use&) = delete;
    ~Use() { ReleaseInstance(); }
  };

  /// Read when a core is created. A host that dispatches the scheduler itself clears the first;
  /// one that also enters on a single thread may clear the second.
  static inline std::atomic<bool> s_bUsesThreads = true;
  static inline std::atomic<bool> s_bIsThreadSafe = true;
  /// The encoding of texts on the wire, as String names them.
  static inline SystemSetting s_oConnectionEncoding{"ConnectionEncoding", String::kUtf8};

  static Core* GetInstance() { return PseudoSingleton::FindInstance<Core>(InstanceSlot::kCore); }
  static void AcquireInstance();
  static void ReleaseInstance();

  Scheduler* GetScheduler() const { return mScheduler.get(); }
  CallContextRegister* GetCallContextRegister() const { return mCallContextRegister.Get(); }
  SystemComponents* GetSystemComponents() const { return mComponents.Get(); }
  SecurityContextManager* GetSecurityContextManager() const { return mSecurityContexts.get(); }

 private:
  Core();
  ~Core() override;

  std::unique_ptr<SecurityContextManager> mSecurityContexts;
  std::unique_ptr<Scheduler> mScheduler;
  Ref<SystemComponents> mComponents;
  Ref<CallContextRegister> mCallContextRegister;
  /// Last, so that other threads find only a whole core.
  PseudoSingleton mSingleton{InstanceSlot::kCore, this};
};

}  // namespace Dideze
