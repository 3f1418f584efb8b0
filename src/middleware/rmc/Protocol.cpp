#include "middleware/rmc/Protocol.h"

#include "middleware/core/CallContext.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/rmc/Codec.h"
#include "middleware/rmc/ProtocolRequestBroker.h"

namespace Dideze {

bool Protocol::IsAKindOf(std::string_view type) const {
  return type == Protocol::GetType() || SystemComponent::IsAKindOf(type);
}

bool Protocol::BeginInitialization() {
  if (FlagIsSet(RegisterWithBroker) && mBroker) mBroker->RegisterProtocol(this);
  return true;
}

bool Protocol::BeginTermination() {
  if (FlagIsSet(RegisterWithBroker) && mBroker) mBroker->UnregisterProtocol(this);
  return true;
}

void Protocol::SetIncomingConnection(EndPoint* endPoint) {
  if (mLocalLoopback && !endPoint) return;
  mLocalLoopback = false;
  mIncomingConnection = endPoint;
  mCallerPID = endPoint ? endPoint->GetPrincipalID() : 0;
  mCallerCID = endPoint ? endPoint->GetConnectionID() : 0;
}

void Protocol::UseLocalLoopback(uint32_t pid, uint32_t cid) {
  mLocalLoopback = true;
  mIncomingConnection = nullptr;
  mCallerPID = pid;
  mCallerCID = cid;
}

CallProtocolMethodOperation* Protocol::GetCurrentOperation() const {
  return mBroker ? mBroker->GetCurrentOperation() : nullptr;
}

bool Protocol::RegisterCallContext(Message& message, CallContext& context) {
  if (!context.InitiateCall()) return false;
  message << context.GetID();
  return true;
}

CallContext* Protocol::RetrieveCallContext(Message& message) {
  const uint32_t id = ExtractCallContextID(message);
  const CallContextRegister* calls = CallContextRegister::GetInstance();
  return calls ? calls->GetCallContext(id) : nullptr;
}

uint32_t Protocol::ExtractCallContextID(Message& message) { return message.Get<uint32_t>(); }

void Protocol::AddMethodID(Message& message, uint32_t id) { message << id; }

// Only the lower half of the field counts.
uint32_t Protocol::ExtractMethodID(Message& message) {
  return message.Get<uint32_t>() & UINT16_MAX;
}

void Protocol::AddProtocolKey(Message& message, uint8_t key) { message << key; }

void Protocol::AddCallOutcome(Message& message, qResult outcome) {
  message << static_cast<bool>(outcome);
  if (!outcome) AddValues(message, outcome);
}

qResult Protocol::ExtractCallOutcome(Message& message) {
  if (message.Get<bool>()) return Result::kSuccess;
  qResult failure;
  ExtractValues(message, failure);
  // A failure stays one, whatever code comes with it.
  return failure ? Result::kUnknown : failure;
}

void Protocol::AddCallResponse(Message& message, const CallProtocolMethodOperation& operation,
                               uint32_t callID, const Message& results) {
  AddCallOutcome(message, operation.GetResult());
  message << callID;
  if (operation.GetResult()) message.AddDataFromMessage(results);
}

}  // namespace Dideze
