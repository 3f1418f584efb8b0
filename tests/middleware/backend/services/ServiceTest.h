#pragma once

#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/rmc/Codec.h"
#include "middleware/rmc/ProtocolCallContext.h"
#include "middleware/support/Wire.h"
#include "middleware/support/net/TransportTest.h"

namespace Dideze {

/// The bytes of a data holder.
Bytes Held(std::string_view type, const Bytes& fields);

/// A login whose secure connection leads to a station that only records what it is sent. The test
/// plays the back end.
class ServiceTest : public TransportTest {
 protected:
  static constexpr uint32_t kPrincipalID = 0x0102;
  static constexpr uint32_t kConnectionID = 77;

  struct RequestCase {
    std::function<bool()> send;
    uint8_t protocol;
    uint32_t method;
    Bytes arguments;
    Bytes results;
  };

  ServiceTest();

  void Bind(ServiceClient& client) { ASSERT_TRUE(client.Bind(&mLogin)); }
  void AllowDamage();
  ProtocolRequestBroker& Broker() { return *mStreams.GetProtocolRequestBroker(); }
  std::vector<Bytes> TakeSent();

  /// Expects exactly this request, and remembers it for Answer and Refuse.
  void ExpectRequest(uint8_t protocol, uint32_t method, const Bytes& arguments);
  void Answer(const Bytes& results);
  void Refuse(uint32_t code);
  /// Each call, made with mContext, must send its bytes and succeed with its answer.
  void ExpectCalls(const std::vector<RequestCase>& cases);

  /// Calls the station, by default over the back end's connection.
  void Push(uint8_t protocol, uint32_t method, const Bytes& arguments, EndPoint* from = nullptr);
  void ExpectAcknowledged(uint8_t protocol, uint32_t method);

  TestStation mLocal;
  TestStation mBackEnd;
  TestStation mStranger;
  EndPoint* mConnection = Connect(mLocal, mBackEnd);
  ClientStreamManager mStreams{StreamType::BackEnd};
  Credentials mLogin{kPrincipalID, &mStreams};
  ProtocolCallContext mContext;

 private:
  void Receive(const Bytes& payload, EndPoint* from);

  uint8_t mProtocol = 0;
  uint32_t mMethod = 0;
  Bytes mCallID;
};

}  // namespace Dideze
