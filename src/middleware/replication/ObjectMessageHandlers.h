// What a station does with each message about an object. The message stands after its type, and
// its source station is known. One that is cut short, or that this sender may not send, is dropped.

#pragma once

#include <memory>

namespace Dideze {

class Message;

void ProcessUpdateMessage(Message& message);
void ProcessDeleteMessage(Message& message);
void ProcessActionMessage(Message& message);
void ProcessFetchRequestMessage(Message& message);
/// A call that is postponed keeps the message.
void ProcessRMCCallMessage(std::unique_ptr<Message> message);
void ProcessRMCResponseMessage(Message& message);
void ProcessCallOutcomeMessage(Message& message);

}  // namespace Dideze
