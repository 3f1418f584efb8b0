#include "middleware/core/CallContextRegister.h"

#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/CallContext.h"
#include "middleware/core/Core.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {
namespace {

constexpr int32_t kExpiryCheckPeriodMs = 100;

}  // namespace

CallContextRegister::~CallContextRegister() {
  Stop();
  if (m_mapCallContexts.empty()) return;
  _QLOG(EventLog::Error, "Canceling pending calls on teardown.");
  while (!m_mapCallContexts.empty()) {
    CallContext* context = m_mapCallContexts.extract(m_mapCallContexts.begin()).mapped();
    context->SetStateImpl(CallContext::CallCancelled, Result::kUnknown, true);
  }
}

CallContextRegister* CallContextRegister::GetInstance() {
  const Core* core = Core::GetInstance();
  return core ? core->GetCallContextRegister() : nullptr;
}

uint32_t CallContextRegister::Register(CallContext* context) {
  while (m_uiNextCallID == 0 || m_mapCallContexts.contains(m_uiNextCallID)) ++m_uiNextCallID;
  m_mapCallContexts[m_uiNextCallID] = context;
  return m_uiNextCallID++;
}

CallContext* CallContextRegister::GetCallContext(uint32_t id) const {
  const auto found = m_mapCallContexts.find(id);
  return found != m_mapCallContexts.end() ? found->second : nullptr;
}

void CallContextRegister::CancelCallContexts(const void* connection, uint32_t connectionID) {
  FailCalls(Result::kOperationAborted,
            [=](const CallContext& call) { return call.DependsOn(connection, connectionID); });
}

void CallContextRegister::CancelExpiredCalls() {
  FailCalls(Result::kTimeout,
            [now = Time::GetTime()](const CallContext& call) { return call.HasExpired(now); });
}

// The calls are chosen first, since the callbacks of one may end others and start new ones.
void CallContextRegister::FailCalls(qResult result,
                                    const std::function<bool(const CallContext&)>& matches) {
  std::vector<uint32_t> ids;
  for (const auto& [id, context] : m_mapCallContexts) {
    if (matches(*context)) ids.push_back(id);
  }
  for (const uint32_t id : ids) {
    if (CallContext* context = GetCallContext(id)) context->SignalFailure(result);
  }
}

bool CallContextRegister::BeginInitialization() {
  m_pExpiryJob = MakeRef<MethodCallJob<PeriodicJob>>("CallContextRegister::CheckExpiredCalls",
                                                     [this] { CancelExpiredCalls(); });
  m_pExpiryJob->SetPeriod(kExpiryCheckPeriodMs);
  Scheduler::GetInstance()->Queue(m_pExpiryJob);
  return true;
}

bool CallContextRegister::BeginTermination() {
  Stop();
  return true;
}

void CallContextRegister::Stop() {
  if (!m_pExpiryJob) return;
  Scheduler::GetInstance()->Cancel(m_pExpiryJob.Get());
  m_pExpiryJob.Reset();
}

}  // namespace Dideze
