#pragma once

#include <memory>

#include "middleware/objects/store/DOHandle.h"

namespace Dideze {

class CallMethodOperation;
class FetchContext;
class MigrationContext;
class RMCContext;

/// The first byte of a message between stations.
enum class MessageType : uint8_t {
  JOIN_REQUEST = 0,
  JOIN_RESPONSE = 1,
  UPDATE = 2,
  DELETE = 4,
  ACTION = 5,
  CALL_OUTCOME = 8,
  RMC_CALL = 10,
  RMC_RESPONSE = 11,
  FETCH = 13,
  MESSAGE_BUNDLE = 15,
  DOPROTOCOL = 16,
  GET_PARTICIPANTS_REQUEST = 20,
  GET_PARTICIPANTS_RESPONSE = 21,
  EOS = 255,
};

/// Writes the headers of the messages that concern objects. The peer layer reads them.
class ObjectMessages {
 public:
  template <class... Fields>
  static std::unique_ptr<Message> CreateMessage(MessageType type, const Fields&... fields) {
    auto message = std::make_unique<Message>();
    AddValues(*message, type, fields...);
    return message;
  }

  static std::unique_ptr<Message> CreateUpdateMessage(DOHandle object, uint8_t datasetIndex);
  static std::unique_ptr<Message> CreateDeleteMessage(DOHandle object);
  static std::unique_ptr<Message> CreateActionMessage(DOHandle object, uint16_t methodID);
  static std::unique_ptr<Message> CreateCallOutcomeMessage(uint16_t callID, qResult outcome);
  static std::unique_ptr<Message> CreateRMCResponseMessage(const CallMethodOperation& call);
  static std::unique_ptr<Message> CreateDOProtocolMessage();
  /// The context of each of these is registered.
  static std::unique_ptr<Message> CreateRMCCallMessage(const RMCContext& context);
  static std::unique_ptr<Message> CreateFetchRequestMessage(const FetchContext& context);
  static std::unique_ptr<Message> CreateMigrationMessage(const MigrationContext& context);
};

}  // namespace Dideze
