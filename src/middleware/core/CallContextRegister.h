#pragma once

#include <cstdint>
#include <functional>
#include <map>

#include "middleware/base/Result.h"
#include "middleware/core/Job.h"
#include "middleware/core/SystemComponent.h"

namespace Dideze {

class CallContext;

/// Numbers the calls in progress, fails those that are overdue, and cancels what is left when it is
/// destroyed. It holds no references. Owned by the Core; used under the system lock.
class CallContextRegister : public SystemComponent {
 public:
  CallContextRegister() : SystemComponent("CallContextRegister") {}
  ~CallContextRegister() override;

  /// Null without a core.
  static CallContextRegister* GetInstance();
  const char* GetType() const override { return "CallContextRegister"; }

  /// Null once the call has completed or its caller has given up.
  CallContext* GetCallContext(uint32_t id) const;
  /// Fails the calls that depend on the connection or, unless it is 0, on its id.
  void CancelCallContexts(const void* connection, uint32_t connectionID);

  // For CallContext.
  uint32_t Register(CallContext* context);
  void Unregister(uint32_t id) { m_mapCallContexts.erase(id); }

 private:
  bool BeginInitialization() override;
  bool BeginTermination() override;
  void Stop();
  void CancelExpiredCalls();
  void FailCalls(qResult result, const std::function<bool(const CallContext&)>& matches);

  std::map<uint32_t, CallContext*> m_mapCallContexts;
  uint32_t m_uiNextCallID = 1;
  Ref<PeriodicJob> m_pExpiryJob;
};

}  // namespace Dideze
