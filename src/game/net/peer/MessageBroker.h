#pragma once

#include "game/net/messages/NetMessenger.h"
#include "middleware/base/qBuffer.h"
#include "middleware/objects/RootDO.h"

/// The replicated object whose remote method carries the messenger's frames. Every machine of a
/// session holds it under one well-known handle, and the middleware's store owns it. Only this
/// folder includes this header.
class MessageBroker : public Dideze::ReplicatedClass<MessageBroker> {
 public:
  /// Becomes the messenger's carrier, and has a broker made for every session.
  static void Init();
  static void Terminate();

  static void Declare(Dideze::DOClass& broker);

  MessageBroker() { TheNetMessenger->Open(); }

 private:
  /// Does nothing for a machine that is not in the session.
  static void Send(const NetMessenger::Envelope& envelope);
  /// Runs on the receiving machine's network thread.
  void ProcessMessage(uint32_t sender, const Dideze::qBuffer& frame, uint32_t stamp);
};
