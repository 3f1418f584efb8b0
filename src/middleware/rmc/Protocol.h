#pragma once

#include "middleware/core/SystemComponent.h"

namespace Dideze {

class CallContext;
class CallProtocolMethodOperation;
class EndPoint;
class Message;
class ProtocolRequestBroker;

/// One side of a remote interface, known to a broker by a 7-bit id. Owned by the service that uses
/// it, and used under the system lock.
///
/// After its size, a request holds the id with bit 7 set, the call id, the method id and the
/// arguments. A response holds the id, the outcome and the call id; a success goes on with the
/// method id plus kResponseBit and the results.
class Protocol : public SystemComponent {
 public:
  enum _Type { ClientProtocolType, ServerProtocolType };

  /// Joins the broker on initialisation and leaves it on termination. Traffic is counted.
  static constexpr uint32_t RegisterWithBroker = 0x01;
  /// The server's methods do not need the system lock.
  static constexpr uint32_t ThreadSafeDispatch = 0x02;
  static constexpr uint32_t NoResponse = 0x08;
  static constexpr uint32_t ReleaseLockBeforeLoopback = 0x10;

  static constexpr uint32_t kResponseBit = 0x8000;

  explicit Protocol(uint32_t flags) : SystemComponent(kUnnamed), mFlags(flags) {}

  const char* GetType() const override { return "Protocol"; }
  bool IsAKindOf(std::string_view type) const override;
  virtual _Type GetProtocolType() const = 0;
  virtual void EndPointDisconnected(EndPoint* /*endPoint*/) {}
  virtual void FaultDetected(EndPoint* /*endPoint*/, uint32_t /*reason*/) {}
  /// A copy for a child broker. Null keeps the protocol to the broker that has it.
  virtual Ref<Protocol> Clone() const { return nullptr; }

  uint8_t GetProtocolID() const { return mProtocolID; }
  void SetProtocolID(uint8_t id) { mProtocolID = id; }
  ProtocolRequestBroker* GetProtocolRequestBroker() const { return mBroker; }
  void AssociateProtocolRequestBroker(ProtocolRequestBroker* broker) { mBroker = broker; }
  void SetFlag(uint32_t flags) { mFlags |= flags; }
  bool FlagIsSet(uint32_t flags) const { return (mFlags & flags) == flags; }

  EndPoint* GetOutgoingConnection() const { return mOutgoingConnection; }
  void SetOutgoingConnection(EndPoint* endPoint) { mOutgoingConnection = endPoint; }
  /// The source of the message that is being handled. Setting one ends the loop-back.
  EndPoint* GetIncomingConnection() const { return mIncomingConnection; }
  void SetIncomingConnection(EndPoint* endPoint);
  /// Has requests go to the server of the same broker, on behalf of that caller.
  void UseLocalLoopback(uint32_t pid, uint32_t cid);
  bool UsesLocalLoopback() const { return mLocalLoopback; }
  uint32_t GetCallerPID() const { return mCallerPID; }
  uint32_t GetCallerCID() const { return mCallerCID; }

  /// The request that the broker is running, or null.
  CallProtocolMethodOperation* GetCurrentOperation() const;

  /// Starts the call and writes its id.
  static bool RegisterCallContext(Message& message, CallContext& context);
  /// Reads a call id. Null when no such call is pending.
  static CallContext* RetrieveCallContext(Message& message);
  static uint32_t ExtractCallContextID(Message& message);
  static void AddMethodID(Message& message, uint32_t id);
  static uint32_t ExtractMethodID(Message& message);
  static void AddProtocolKey(Message& message, uint8_t key);
  static void AddCallOutcome(Message& message, qResult outcome);
  static qResult ExtractCallOutcome(Message& message);
  static void AddCallResponse(Message& message, const CallProtocolMethodOperation& operation,
                              uint32_t callID, const Message& results);

 protected:
  static constexpr const char* kUnnamed = "<unknown>";

  bool BeginInitialization() override;
  bool BeginTermination() override;

 private:
  uint8_t mProtocolID = 0;
  EndPoint* mOutgoingConnection = nullptr;
  ProtocolRequestBroker* mBroker = nullptr;
  uint32_t mFlags;
  EndPoint* mIncomingConnection = nullptr;
  bool mLocalLoopback = false;
  uint32_t mCallerPID = 0;
  uint32_t mCallerCID = 0;
};

}  // namespace Dideze
