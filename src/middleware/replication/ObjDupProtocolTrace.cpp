// The texts of messages, for traces.

#include "middleware/objects/calls/DOCallContext.h"
#include "middleware/replication/ObjDupProtocol.h"
#include "middleware/session/ProcessAuthentication.h"

namespace Dideze {
namespace {

DOHandle GetHandle(Message& message) { return DOHandle(message.Get<uint32_t>()); }

String DescribeJoinRequest(Message& message) {
  ProcessAuthentication authentication;
  authentication.Extract(message);
  return "JOIN_REQUEST message. " + authentication.ToString();
}

String DescribeUpdate(Message& message) {
  const DOHandle object = GetHandle(message);
  const auto dataset = message.Get<uint8_t>();
  return String::Formatted("UPDATE message for object %x (%s), dataset %d (%s)", object.GetValue(),
                           object.GetClassNameString(), dataset,
                           object.GetDatasetNameString(dataset));
}

String DescribeDelete(Message& message) {
  const DOHandle object = GetHandle(message);
  return String::Formatted("DELETE message for object %s %x", object.GetClassNameString(),
                           object.GetValue());
}

String DescribeAction(Message& message) {
  const DOHandle object = GetHandle(message);
  return String::Formatted("ACTION message for object %s %x. MethodID: %d",
                           object.GetClassNameString(), object.GetValue(), message.Get<uint16_t>());
}

String DescribeOutcome(Message& message) {
  const auto callID = message.Get<uint16_t>();
  return String::Formatted("CALL_OUTCOME message for call %d. Outcome is %s", callID,
                           DOCallContext::GetOutcomeString(qResult(message.Get<uint32_t>())));
}

String DescribeCall(Message& message) {
  uint16_t callID = 0, methodID = 0;
  uint32_t flags = 0, source = 0, target = 0;
  ExtractValues(message, callID, flags, source, target, methodID);
  return String::Formatted(
      "RMC_CALL message RMC_ID: %d, Flags: %d, Source: %x, TargetObject: %x, MethodID: %d", callID,
      flags, source, target, methodID);
}

String DescribeFetch(Message& message) {
  uint16_t callID = 0;
  DOHandle object, requester;
  ExtractValues(message, callID, object, requester);
  return String::Formatted("FETCH message for object %s %x, SourceStation: %x",
                           object.GetClassNameString(), object.GetValue(), requester.GetValue());
}

}  // namespace

String ObjDupProtocol::Describe(Message& original) {
  Message message(MakeRef<Buffer>(*original.GetBuffer()));
  switch (message.Get<MessageType>()) {
    using enum MessageType;
    case JOIN_REQUEST:
      return DescribeJoinRequest(message);
    case JOIN_RESPONSE:
      return String::Formatted("JOIN_RESPONSE message. Response is %d", message.Get<uint8_t>());
    case UPDATE:
      return DescribeUpdate(message);
    case DELETE:
      return DescribeDelete(message);
    case ACTION:
      return DescribeAction(message);
    case CALL_OUTCOME:
      return DescribeOutcome(message);
    case RMC_CALL:
      return DescribeCall(message);
    case RMC_RESPONSE:
      return String::Formatted("RMC_RESPONSE message RMC_ID: %d", message.Get<uint16_t>());
    case FETCH:
      return DescribeFetch(message);
    case MESSAGE_BUNDLE:
      return String::Formatted("MESSAGE_BUNDLE message. Size: %d", message.GetSize());
    case DOPROTOCOL:
      return "DOPROTOCOL message";
    case GET_PARTICIPANTS_REQUEST:
      return "GET_PARTICIPANTS_REQUEST message.";
    case GET_PARTICIPANTS_RESPONSE:
      return "GET_PARTICIPANTS_RESPONSE message.";
    case EOS:
      return String::Formatted("EOS message for station %x", message.Get<uint32_t>());
  }
  return {};
}

}  // namespace Dideze
