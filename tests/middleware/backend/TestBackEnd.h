#pragma once

#include <optional>

#include "backend/BackEndServer.h"
#include "middleware/backend/client/ConnectionData.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/support/Wire.h"

namespace Dideze {

/// The back end in the test's process, with its requests on record and some of its answers open to
/// tampering. It knows "guest", "ann" and "bob". A password is the name plus "-secret".
class TestBackEnd : public BackEndServer {
 public:
  static constexpr uint32_t kAnn = 4;
  static constexpr uint32_t kBob = 5;

  enum class Fault { None, Silence, ForgedTicket, ForeignResponse, ShortResponse, EchoedCheck };

  TestBackEnd();

  StationURL AuthenticationURL() const;
  StationURL SecureURL() const;
  const Key& KeyOf(uint32_t principalID) { return GetAccounts().Find(principalID)->key; }

  Fault fault = Fault::None;
  /// While set, the account service answers this and keeps nothing.
  std::optional<qResult> creationResult;
  /// While set, every login is Ann's and answers this.
  std::optional<BackEndConnectionData> connectionData;
  /// While set, the answer about any principal's connection data.
  std::optional<qList<ConnectionData>> candidates;

  /// Every request as it arrived, with its call id set to 0.
  std::vector<Bytes> requests;
  /// The content of the last authenticator.
  Bytes authenticator;

 private:
  void Receive(EndPoint* connection, Buffer* message) override;
  bool Admit(Buffer* request, Buffer* reply, EndPoint* connection) override;

  std::optional<Bytes> TamperedResults(uint8_t protocolID, uint32_t methodID, Message& arguments);
  Bytes FaultyTicketResponse(uint32_t source, uint32_t target);
};

Bytes Sealed(const Bytes& plain, const Key& key);

}  // namespace Dideze
