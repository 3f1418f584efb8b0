#include "middleware/objects/ObjectMessages.h"

#include "middleware/objects/DuplicatedObject.h"
#include "middleware/objects/calls/FetchContext.h"
#include "middleware/objects/calls/MigrationContext.h"
#include "middleware/objects/calls/RMCContext.h"
#include "middleware/objects/operations/CallMethodOperation.h"
#include "middleware/objects/services/DOProtocolServer.h"

namespace Dideze {

std::unique_ptr<Message> ObjectMessages::CreateUpdateMessage(DOHandle object,
                                                             uint8_t datasetIndex) {
  return CreateMessage(MessageType::UPDATE, object, datasetIndex);
}

std::unique_ptr<Message> ObjectMessages::CreateDeleteMessage(DOHandle object) {
  return CreateMessage(MessageType::DELETE, object);
}

std::unique_ptr<Message> ObjectMessages::CreateActionMessage(DOHandle object, uint16_t methodID) {
  return CreateMessage(MessageType::ACTION, object, methodID);
}

std::unique_ptr<Message> ObjectMessages::CreateCallOutcomeMessage(uint16_t callID,
                                                                  qResult outcome) {
  return CreateMessage(MessageType::CALL_OUTCOME, callID, outcome);
}

std::unique_ptr<Message> ObjectMessages::CreateRMCResponseMessage(const CallMethodOperation& call) {
  return CreateMessage(MessageType::RMC_RESPONSE, call.GetCallID());
}

std::unique_ptr<Message> ObjectMessages::CreateDOProtocolMessage() {
  return CreateMessage(MessageType::DOPROTOCOL);
}

std::unique_ptr<Message> ObjectMessages::CreateRMCCallMessage(const RMCContext& context) {
  return CreateMessage(MessageType::RMC_CALL, context.GetCallID(), context.GetFlags(),
                       context.GetSourceStation(), context.GetTargetObject(),
                       context.GetMethodID());
}

std::unique_ptr<Message> ObjectMessages::CreateFetchRequestMessage(const FetchContext& context) {
  return CreateMessage(MessageType::FETCH, context.GetCallID(), context.GetTargetObject(),
                       context.GetSourceStation());
}

std::unique_ptr<Message> ObjectMessages::CreateMigrationMessage(const MigrationContext& context) {
  qList<DOHandle> locations;
  if (const DORef object(context.GetTargetObject()); object)
    object->FillDuplicaStationsList(&locations);
  auto message = CreateDOProtocolMessage();
  DOProtocolClient::MigrateObject_PrepareRequest(
      *message, context.GetCallID(), context.GetSourceStation(), context.GetTargetObject(),
      context.GetTargetStation(), context.GetNewMasterVersion(), locations);
  return message;
}

}  // namespace Dideze
