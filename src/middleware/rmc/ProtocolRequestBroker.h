#pragma once

#include <map>
#include <memory>
#include <vector>

#include "middleware/base/diagnostics/BandwidthCounter.h"
#include "middleware/core/CallPolicy.h"
#include "middleware/rmc/CallProtocolMethodOperation.h"
#include "middleware/rmc/Protocol.h"
#include "middleware/transport/EndPoint.h"

namespace Dideze {

class ClientProtocol;
class ServerProtocol;

/// Stands between connections and protocols: it turns each received buffer into a job, routes
/// requests to servers and responses to clients, and fails the calls of a lost connection. Owned by
/// a service, as are the protocols. Messages that are still queued when it goes are dropped.
class ProtocolRequestBroker : public EndPointEventHandler {
 public:
  /// A broker with a parent serves copies of the parent's protocols and hands it the responses.
  explicit ProtocolRequestBroker(ProtocolRequestBroker* parent = nullptr);
  ProtocolRequestBroker(const ProtocolRequestBroker&) = delete;
  ProtocolRequestBroker& operator=(const ProtocolRequestBroker&) = delete;

  /// Writes the protocol byte of a message for that side.
  static void InitMessage(Message& message, uint8_t protocolID, Protocol::_Type receiver);
  /// The key of the other side.
  static uint8_t ChangeType(uint8_t key) { return key ^ kServerBit; }

  /// False when that side of the id is taken.
  bool RegisterProtocol(Protocol* protocol);
  void UnregisterProtocol(Protocol* protocol);
  /// `key` is a protocol byte.
  Protocol* GetProtocol(uint8_t key);

  void Receive(EndPoint* endPoint, Buffer* buffer) override;
  void PeerDisconnected(EndPoint* endPoint) override;
  void FaultDetection(EndPoint* endPoint, uint32_t reason) override;

  void ProcessMessage(CallProtocolMethodOperation& operation, EndPoint* endPoint, Buffer* buffer);
  /// Runs a request that stands at its call id as the current operation, and writes the response
  /// without a protocol byte. True when there is one.
  bool ProcessLocalCallRequest(ServerProtocol* server, Message& request, Message& response,
                               EndPoint* caller);
  /// Runs a loop-back request and completes its call.
  qResult NewDispatchLocalRMC(Message& request, ClientProtocol& client, ServerProtocol& server);

  OperationManager& GetOperationManager() { return mOperationManager; }
  CallProtocolMethodOperation* GetCurrentOperation() const;

 private:
  class JobProcessProtocolMessage;

  static constexpr uint8_t kServerBit = 0x80;

  static uint8_t GetKey(uint8_t protocolID, Protocol::_Type type);
  Protocol* CloneFromParent(uint8_t key);
  void AnswerRequest(CallProtocolMethodOperation& operation, uint8_t key, Message& request);
  bool ProcessCallRequest(uint8_t key, Message& request, Message& response);
  void ProcessCallResponse(uint8_t key, Message& response, EndPoint* endPoint);
  qResult DispatchBlockingLocalRMC(Message& request, ClientProtocol& client,
                                   ServerProtocol& server);
  qResult DispatchThreadSafeLocalRMC(Message& request, ClientProtocol& client,
                                     ServerProtocol& server);
  void ProcessConnectionLoss(EndPoint& endPoint, const std::function<void(Protocol&)>& tell);

  BandwidthCounterMap mBandwidth{"Protocol"};
  std::map<uint8_t, Protocol*> mProtocols;
  std::vector<Ref<Protocol>> mClones;
  EndPoint* mCurrentEndPoint = nullptr;  ///< The source of the message that is being processed.
  ProtocolRequestBroker* mParent;
  OperationManager mOperationManager;
  SingleThreadCallPolicy mCallPolicy;
  /// Queued jobs hold this weakly.
  std::shared_ptr<ProtocolRequestBroker*> mSelf = std::make_shared<ProtocolRequestBroker*>(this);
};

}  // namespace Dideze
