#include "middleware/rmc/ClientProtocol.h"

#include "middleware/base/Platform.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"
#include "middleware/rmc/ProtocolRequestBroker.h"
#include "middleware/rmc/ServerProtocol.h"

namespace Dideze {
namespace {

bool Fail(CallContext& context, qResult result) {
  context.SignalFailure(result);
  return false;
}

/// For a client that is not set up. The caller's failure outputs are left alone.
bool FailUnsent(CallContext& context) {
  context.SetStateImpl(CallContext::CallFailure, Result::kUnknown, false);
  return false;
}

}  // namespace

bool ClientProtocol::IsAKindOf(std::string_view type) const {
  return type == ClientProtocol::GetType() || Protocol::IsAKindOf(type);
}

bool ClientProtocol::MakeCall(ProtocolCallContext* context, uint32_t methodID,
                              const std::function<ResultReader(Message&)>& addArguments) {
  ScopedCS lock(Scheduler::SystemLock());
  Message request;
  ProtocolRequestBroker::InitMessage(request, GetProtocolID(), ServerProtocolType);
  if (!context || !RegisterCallContext(request, *context)) return false;
  AddMethodID(request, methodID);
  context->ExpectResults(methodID, addArguments(request));
  if (request.HasError()) return Fail(*context, Result::kInvalidArgument);
  if (UsesLocalLoopback() && FlagIsSet(ReleaseLockBeforeLoopback)) lock.EndScope();
  return SendRMCMessage(context, request);
}

bool ClientProtocol::SendRMCMessage(ProtocolCallContext* context, Message& request) {
  if (!context) return false;
  if (!GetProtocolRequestBroker()) return FailUnsent(*context);
  if (UsesLocalLoopback()) return SendOverLocalLoopback(*context, request);

  ScopedCS lock(Scheduler::SystemLock());
  EndPoint* connection = GetOutgoingConnection();
  if (!connection) return FailUnsent(*context);
  context->SetRoute(GetProtocolID(), connection);
  const qResult sent = connection->_Send(request.GetBuffer(), EndPoint::kReliable);
  if (!sent) return Fail(*context, sent);
  context->SetDependentConnection(connection, connection->GetConnectionID());
  return true;
}

bool ClientProtocol::SendOverLocalLoopback(ProtocolCallContext& context, Message& request) {
  auto* server = static_cast<ServerProtocol*>(
      GetProtocolRequestBroker()->GetProtocol(ProtocolRequestBroker::ChangeType(GetProtocolID())));
  if (!server) return Fail(context, Result::kNotImplemented);

  context.SetRoute(GetProtocolID(), nullptr);
  const uint32_t callID = context.GetID();
  Message received(request.GetBuffer());
  received.Get<uint8_t>();
  const qResult result =
      server->GetProtocolRequestBroker()->NewDispatchLocalRMC(received, *this, *server);
  if (result) return true;

  // A completion callback may have destroyed the context.
  ScopedCS lock(Scheduler::SystemLock());
  CallContext* pending = CallContextRegister::GetInstance()->GetCallContext(callID);
  return pending && Fail(*pending, result);
}

void ClientProtocol::ProcessResponse(Message& response, EndPoint* caller) {
  qResult outcome = ExtractCallOutcome(response);
  auto* context = dynamic_cast<ProtocolCallContext*>(RetrieveCallContext(response));
  if (!context || !context->WasSentOver(GetProtocolID(), caller)) return;

  SetIncomingConnection(caller);
  if (outcome) outcome = ExtractCallSpecificResults(response, *context);
  if (!outcome) Platform::Breakpoint();
  context->SetStateImpl(outcome ? CallContext::CallSuccess : CallContext::CallFailure, outcome,
                        true);
}

qResult ClientProtocol::ExtractCallSpecificResults(Message& response,
                                                   const ProtocolCallContext& context) const {
  const uint32_t methodID = ExtractMethodID(response);
  if (response.HasError()) return Result::kBufferOverflow;
  if (methodID != context.GetMethodID() + kResponseBit) return Result::kNotImplemented;
  if (HoldsDeclaredResults(response, context.GetMethodID())) context.ReadResults(response);
  return response.GetLastError();
}

bool ClientProtocol::HoldsDeclaredResults(Message& response, uint32_t methodID) const {
  const auto declared = mDeclaredResults.find(methodID);
  if (declared == mDeclaredResults.end()) return true;
  const uint32_t start = response.GetPosition();
  declared->second(response);
  return !response.HasError() && response.SetPosition(start);
}

}  // namespace Dideze
