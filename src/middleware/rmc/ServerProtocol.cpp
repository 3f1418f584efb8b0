#include "middleware/rmc/ServerProtocol.h"

#include <optional>

#include "middleware/core/Scheduler.h"
#include "middleware/core/SecurityContextManager.h"
#include "middleware/rmc/CallProtocolMethodOperation.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {
namespace {

constexpr int64_t kSlowRequestMs = 500;

struct SharedCounters {
  PerfCounter nonBlocking{"Non Blocking Requests"};
  PerfCounter blocking{"Blocking Requests"};
  PerfCounter slowInTotal{"Slow Requests - Total"};
  PerfCounter slowInExecution{"Slow Requests - Execution"};
};

SharedCounters& GetSharedCounters() {
  static SharedCounters sCounters;
  return sCounters;
}

}  // namespace

bool ServerProtocol::IsAKindOf(std::string_view type) const {
  return type == ServerProtocol::GetType() || Protocol::IsAKindOf(type);
}

bool ServerProtocol::DispatchCallRequest(Message& request, Message& results, EndPoint* caller) {
  if (mCalls.GetTotal() == 0) NameCounters();
  mCalls.Inc();

  SetIncomingConnection(caller);
  SecurityContextManager* security = SecurityContextManager::GetInstance();
  security->Push(GetCallerPID(), GetCallerCID());
  const bool respond = TimeDispatch(request, results) && !FlagIsSet(NoResponse);
  security->Pop();
  SetIncomingConnection(nullptr);

  if (FlagIsSet(RegisterWithBroker) && caller) {
    mRequestTraffic.Inc(request.GetPayloadSize());
    if (respond) mResponseTraffic.Inc(results.GetPayloadSize());
  }
  return respond;
}

void ServerProtocol::NameCounters() {
  const String name =
      GetName() == kUnnamed ? String::Formatted("Protocol %d", GetProtocolID()) : GetName();
  mCalls.SetName(name + "/Calls");
  mRequestTraffic.SetName(name + "/RequestTraffic");
  mResponseTraffic.SetName(name + "/ResponseTraffic");
}

bool ServerProtocol::TimeDispatch(Message& request, Message& results) {
  SharedCounters& counters = GetSharedCounters();
  const Time arrival = Time::GetTime();
  std::optional<ScopedCS> lock;
  if (!FlagIsSet(ThreadSafeDispatch)) lock.emplace(Scheduler::SystemLock());
  (lock ? counters.blocking : counters.nonBlocking).Inc();

  const Time start = Time::GetTime();
  const bool respond = DispatchProtocolMessage(request, results);
  const Time end = Time::GetTime();
  if (end - arrival > kSlowRequestMs) counters.slowInTotal.Inc();
  if (end - start > kSlowRequestMs) counters.slowInExecution.Inc();
  return respond;
}

bool ServerProtocol::DispatchProtocolMessage(Message& request, Message& results) {
  const uint32_t methodID = ExtractMethodID(request);
  const auto method = mMethods.find(methodID);
  if (method == mMethods.end()) {
    SetCallError(Result::kNotImplemented);
    return false;
  }
  AddMethodID(results, methodID + kResponseBit);
  if (!method->second(*this, request, results) || results.HasError()) {
    SetCallError(Result::kBufferOverflow);
  }
  return true;
}

void ServerProtocol::SetCallError(qResult result) {
  if (CallProtocolMethodOperation* operation = GetCurrentOperation()) operation->SetResult(result);
}

}  // namespace Dideze
