#include "middleware/rmc/ProtocolRequestBroker.h"

#include "middleware/base/StringStream.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/CallContextRegister.h"
#include "middleware/core/Scheduler.h"
#include "middleware/core/SecurityContextManager.h"
#include "middleware/rmc/ClientProtocol.h"
#include "middleware/rmc/ServerProtocol.h"

namespace Dideze {
namespace {

/// Requests for this protocol may come when no server is there; they are ignored.
constexpr uint8_t kOptionalProtocolID = 1;
/// The server of this protocol hears of the loss of an authenticated connection.
constexpr uint8_t kSecureConnectionProtocolID = 11;

WaterMark& MessagesInProgress() {
  static WaterMark sMark("Nb of Protocol Msg in progress");
  return sMark;
}

void LogDamagedMessage(const Buffer& buffer, uint8_t key, const EndPoint* source) {
  StringStream text;
  text << "ProtocolRequestBroker: Error processing message. pBuffer=" << &buffer
       << " key=" << uint32_t{key} << " CntSize=" << buffer.GetContentSize()
       << " Size=" << buffer.GetSize();
  if (source) {
    text << "  EndPoint: CID=" << source->GetConnectionID() << " PID=" << source->GetPrincipalID()
         << " URL=" << source->GetURL().GetURL();
  } else {
    text << "  <EndPoint is NULL>";
  }
  _QLOG(EventLog::Error, "%s", text.CStr());
}

}  // namespace

/// One received message. It holds the end point open until the message is dealt with.
class ProtocolRequestBroker::JobProcessProtocolMessage : public Job {
 public:
  JobProcessProtocolMessage(ProtocolRequestBroker& broker, EndPoint* endPoint, Buffer* buffer)
      : Job("ProcessProtocoMessage"), mBroker(broker.mSelf), mMessage(buffer) {
    mMessage.SetSourceEndPoint(endPoint);
    MessagesInProgress().Inc();
  }
  ~JobProcessProtocolMessage() override { MessagesInProgress().Dec(); }

 private:
  void Execute() override {
    const auto broker = mBroker.lock();
    if (!broker) return;
    (*broker)->ProcessMessage(mOperation, mMessage.GetSourceEndPoint(), mMessage.GetBuffer());
    if (mOperation.OperationIsPostponed()) SetToWaiting(mOperation.GetPostponeDelay());
  }

  std::weak_ptr<ProtocolRequestBroker*> mBroker;
  Message mMessage;
  CallProtocolMethodOperation mOperation;
};

ProtocolRequestBroker::ProtocolRequestBroker(ProtocolRequestBroker* parent) : mParent(parent) {
  OutputFormat::s_pfCIDResolver = &SecurityContextManager::StaticGetCurrentCID;
  OutputFormat::s_pfPIDResolver = &SecurityContextManager::StaticGetCurrentPID;
}

uint8_t ProtocolRequestBroker::GetKey(uint8_t protocolID, Protocol::_Type type) {
  return type == Protocol::ServerProtocolType ? protocolID | kServerBit : protocolID & ~kServerBit;
}

void ProtocolRequestBroker::InitMessage(Message& message, uint8_t protocolID,
                                        Protocol::_Type receiver) {
  Protocol::AddProtocolKey(message, GetKey(protocolID, receiver));
}

bool ProtocolRequestBroker::RegisterProtocol(Protocol* protocol) {
  ScopedCS lock(Scheduler::SystemLock());
  protocol->AssociateProtocolRequestBroker(this);
  return mProtocols
      .emplace(GetKey(protocol->GetProtocolID(), protocol->GetProtocolType()), protocol)
      .second;
}

void ProtocolRequestBroker::UnregisterProtocol(Protocol* protocol) {
  ScopedCS lock(Scheduler::SystemLock());
  std::erase_if(mProtocols, [protocol](const auto& entry) { return entry.second == protocol; });
}

Protocol* ProtocolRequestBroker::GetProtocol(uint8_t key) {
  ScopedCS lock(Scheduler::SystemLock());
  const auto found = mProtocols.find(key);
  return found != mProtocols.end() ? found->second : CloneFromParent(key);
}

Protocol* ProtocolRequestBroker::CloneFromParent(uint8_t key) {
  const Protocol* original = mParent ? mParent->GetProtocol(key) : nullptr;
  const Ref<Protocol> clone = original ? original->Clone() : nullptr;
  if (!clone) return nullptr;
  if (clone->GetProtocolID() == 0) clone->SetProtocolID(original->GetProtocolID());
  if (!RegisterProtocol(clone.Get())) return nullptr;
  return mClones.emplace_back(clone).Get();
}

CallProtocolMethodOperation* ProtocolRequestBroker::GetCurrentOperation() const {
  return static_cast<CallProtocolMethodOperation*>(mOperationManager.GetCurrentOperation());
}

void ProtocolRequestBroker::Receive(EndPoint* endPoint, Buffer* buffer) {
  Scheduler::GetInstance()->Queue(MakeRef<JobProcessProtocolMessage>(*this, endPoint, buffer));
}

void ProtocolRequestBroker::ProcessMessage(CallProtocolMethodOperation& operation,
                                           EndPoint* endPoint, Buffer* buffer) {
  EndPoint* const outer = std::exchange(mCurrentEndPoint, endPoint);
  Message message(buffer);
  const auto key = message.Get<uint8_t>();
  mBandwidth[key & ~kServerBit].incoming += buffer->GetContentSize();
  if (key & kServerBit) {
    AnswerRequest(operation, key, message);
  } else if (!message.HasError()) {
    (mParent ? mParent : this)->ProcessCallResponse(key, message, endPoint);
  }
  if (message.HasError()) LogDamagedMessage(*buffer, key, endPoint);
  mCurrentEndPoint = outer;
}

void ProtocolRequestBroker::AnswerRequest(CallProtocolMethodOperation& operation, uint8_t key,
                                          Message& request) {
  const CallProtocolMethodOperation::OperationWrapper attempt(mOperationManager, operation);
  Message response;
  const bool respond = ProcessCallRequest(key, request, response);
  if (!respond || operation.OperationIsPostponed() || !mCurrentEndPoint) return;
  mCurrentEndPoint->_Send(response.GetBuffer(), EndPoint::kReliable);
  mBandwidth[ChangeType(key)].outgoing += response.GetLength();
}

bool ProtocolRequestBroker::ProcessCallRequest(uint8_t key, Message& request, Message& response) {
  auto* server = static_cast<ServerProtocol*>(GetProtocol(key));
  const uint8_t protocolID = ChangeType(key);
  if (!server) {
    if (protocolID == kOptionalProtocolID) return false;
    _QLOG(EventLog::Warning, "Received a message sent to an unknown protocol (ID %d, Type server)",
          protocolID);
  }
  InitMessage(response, protocolID, Protocol::ClientProtocolType);
  return ProcessLocalCallRequest(server, request, response, mCurrentEndPoint);
}

bool ProtocolRequestBroker::ProcessLocalCallRequest(ServerProtocol* server, Message& request,
                                                    Message& response, EndPoint* caller) {
  const uint32_t callID = Protocol::ExtractCallContextID(request);
  if (request.HasError()) return false;
  Message results;
  if (server) {
    const CallPolicy::CallScope scope(mCallPolicy);
    if (!server->DispatchCallRequest(request, results, caller)) return false;
  } else {
    GetCurrentOperation()->SetResult(Result::kNotImplemented);
  }
  Protocol::AddCallResponse(response, *GetCurrentOperation(), callID, results);
  return true;
}

void ProtocolRequestBroker::ProcessCallResponse(uint8_t key, Message& response,
                                                EndPoint* endPoint) {
  ScopedCS lock(Scheduler::SystemLock());
  if (auto* client = static_cast<ClientProtocol*>(GetProtocol(key))) {
    client->ProcessResponse(response, endPoint);
  } else {
    _QLOG(EventLog::Warning, "Received a message sent to an unknown client protocol (ID %d)", key);
  }
}

qResult ProtocolRequestBroker::NewDispatchLocalRMC(Message& request, ClientProtocol& client,
                                                   ServerProtocol& server) {
  return server.FlagIsSet(Protocol::ThreadSafeDispatch)
             ? DispatchThreadSafeLocalRMC(request, client, server)
             : DispatchBlockingLocalRMC(request, client, server);
}

qResult ProtocolRequestBroker::DispatchBlockingLocalRMC(Message& request, ClientProtocol& client,
                                                        ServerProtocol& server) {
  ScopedCS lock(Scheduler::SystemLock());
  return DispatchThreadSafeLocalRMC(request, client, server);
}

qResult ProtocolRequestBroker::DispatchThreadSafeLocalRMC(Message& request, ClientProtocol& client,
                                                          ServerProtocol& server) {
  if (!server.GetProtocolRequestBroker()) server.AssociateProtocolRequestBroker(this);
  if (client.UsesLocalLoopback())
    server.UseLocalLoopback(client.GetCallerPID(), client.GetCallerCID());

  CallProtocolMethodOperation operation;
  Message response;
  bool respond = false;
  {
    const CallProtocolMethodOperation::OperationWrapper attempt(mOperationManager, operation);
    respond = ProcessLocalCallRequest(&server, request, response, nullptr);
  }
  if (respond) {
    ScopedCS lock(Scheduler::SystemLock());
    client.ProcessResponse(response, nullptr);
  }
  return operation.GetResult();
}

void ProtocolRequestBroker::PeerDisconnected(EndPoint* endPoint) {
  ProcessConnectionLoss(*endPoint,
                        [=](Protocol& server) { server.EndPointDisconnected(endPoint); });
}

void ProtocolRequestBroker::FaultDetection(EndPoint* endPoint, uint32_t reason) {
  ProcessConnectionLoss(*endPoint,
                        [=](Protocol& server) { server.FaultDetected(endPoint, reason); });
}

void ProtocolRequestBroker::ProcessConnectionLoss(EndPoint& endPoint,
                                                  const std::function<void(Protocol&)>& tell) {
  ScopedCS lock(Scheduler::SystemLock());
  const uint32_t pid = endPoint.GetPrincipalID();
  const uint32_t cid = endPoint.GetConnectionID();
  Protocol* server = GetProtocol(GetKey(kSecureConnectionProtocolID, Protocol::ServerProtocolType));
  if (server && pid != 0 && cid != 0) {
    SecurityContextManager::GetInstance()->Push(pid, cid);
    tell(*server);
    SecurityContextManager::GetInstance()->Pop();
  }
  // Calls over a secure connection depend on the wrapper, whose inner end point reports the loss.
  const EndPoint* wrapper = endPoint.GetSecureEndPoint();
  CallContextRegister::GetInstance()->CancelCallContexts(&endPoint, cid);
  if (wrapper) CallContextRegister::GetInstance()->CancelCallContexts(wrapper, 0);
}

}  // namespace Dideze
