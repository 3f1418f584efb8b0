#include "game/net/peer/MessageBroker.h"

#include "game/net/peer/Declarations.h"
#include "middleware/core/Scheduler.h"
#include "middleware/objects/calls/RMCContext.h"
#include "middleware/session/Session.h"
#include "middleware/session/Station.h"

using Dideze::gMessageBroker;
using Dideze::RMCContext;
using Dideze::Station;

namespace {

void CreateMessageBroker() {
  if (MessageBroker* broker = MessageBroker::CreateWellKnown(gMessageBroker)) broker->Publish();
}

}  // namespace

void MessageBroker::Init() {
  Dideze::Session::RegisterWellKnownDOsFactory(CreateMessageBroker);
  TheNetMessenger->SetCarrier(Send);
}

void MessageBroker::Terminate() {
  Dideze::Session::UnregisterWellKnownDOsFactory(CreateMessageBroker);
}

void MessageBroker::Declare(Dideze::DOClass& broker) {
  broker.Describe("MessageBroker", Dideze::DOClass::kGlobal);
  broker.DeclareMethod<&MessageBroker::ProcessMessage>("ProcessMessage");
}

void MessageBroker::Send(const NetMessenger::Envelope& envelope) {
  Dideze::ScopedCS lock(Dideze::Scheduler::SystemLock());
  const Dideze::DOHandle target = Station::ConvertIDToDOHandle(envelope.machine);
  const Station* station = Station::Find(target);
  if (!station || station->GetStationID() != envelope.machine) return;
  const Dideze::RefTemplate<MessageBroker> broker(gMessageBroker);
  if (!broker) return;

  RMCContext context(target);
  context.SetFlag(RMCContext::OneWay);
  if (envelope.stamp != 0) context.SetFlag(RMCContext::Unreliable);
  if (envelope.voice) context.SetFlag(RMCContext::SendOption2);

  Dideze::qBuffer frame;
  frame.push_back(envelope.frame);
  const uint32_t sender = Station::ConvertDOHandleToID(Station::GetLocalStation());
  broker->Call<&MessageBroker::ProcessMessage>(&context, sender, frame, envelope.stamp);
}

void MessageBroker::ProcessMessage(uint32_t sender, const Dideze::qBuffer& frame, uint32_t stamp) {
  // The argument is only a claim; the connection says who it is.
  if (sender != Station::ConvertDOHandleToID(GetCaller())) return;
  TheNetMessenger->Receive({sender, NetBlob(frame.begin(), frame.end()), stamp});
}
