#include "middleware/replication/ObjectMessageHandlers.h"

#include "middleware/core/Scheduler.h"
#include "middleware/objects/ObjectMessages.h"
#include "middleware/objects/calls/CallRegister.h"
#include "middleware/replication/MessageJobs.h"
#include "middleware/session/Station.h"

namespace Dideze {
namespace {

DOHandle SenderOf(const Message& message) { return DOHandle(message.GetSourceStation()); }

/// While a duplica's master is in doubt, its successor may speak before this station knows of it.
bool TakesOrdersFrom(const DORef& object, DOHandle sender) {
  if (!object || object->IsADuplicationMaster()) return false;
  if (object->GetMasterStation() == sender || object->IsAnOrphan()) return true;
  const Station* master = Station::Find(object->GetMasterStation());
  return !master || master->IsDeparting() || master->IsFaulty();
}

/// Null unless the call waits for an answer from the message's sender.
Ref<DOCallContext> FindAnsweredCall(const Message& answer, uint16_t callID) {
  Ref<DOCallContext> call = CallRegister::GetInstanceRef().AcquireRef(callID);
  return call && call->GetTargetStation() == SenderOf(answer) ? call : nullptr;
}

qResult GrantFetch(DOHandle handle, DOHandle requester) {
  const RefTemplate<RootDO> object(handle);
  if (!object || !object->HasMainReference()) return DOCallContext::ErrorObjectNotFound;
  return object->AddDuplicaLocation(requester, requester, true, {})
             ? DOCallContext::Success
             : DOCallContext::ErrorAccessDenied;
}

}  // namespace

void ProcessUpdateMessage(Message& message) {
  DOHandle handle;
  uint8_t dataset = 0;
  if (ExtractValues(message, handle, dataset) &&
      TakesOrdersFrom(DORef(handle), SenderOf(message))) {
    DuplicatedObject::UpdateDatasets(message, handle, dataset);
  }
}

void ProcessDeleteMessage(Message& message) {
  DOHandle handle;
  if (!ExtractValues(message, handle)) return;
  const DORef object(handle);
  if (TakesOrdersFrom(object, SenderOf(message)) && object->HasMainReference()) {
    object->RemoveFromStore(SenderOf(message), true, false);
  }
}

void ProcessActionMessage(Message& message) {
  DOHandle handle;
  uint16_t methodID = 0;
  if (!ExtractValues(message, handle, methodID)) return;
  if (const DORef object{handle}) object->GetDOClass()->DispatchAction(*object, methodID, message);
}

void ProcessFetchRequestMessage(Message& message) {
  uint16_t callID = 0;
  DOHandle object, requester;
  if (!ExtractValues(message, callID, object, requester) || requester != SenderOf(message)) return;
  // The duplica itself is the answer to a fetch that is granted.
  if (const qResult outcome = GrantFetch(object, requester); !outcome) {
    Station::SendTo(requester, *ObjectMessages::CreateCallOutcomeMessage(callID, outcome),
                    EndPoint::kReliable);
  }
}

void ProcessRMCCallMessage(std::unique_ptr<Message> message) {
  uint16_t callID = 0, methodID = 0;
  uint32_t flags = 0;
  DOHandle caller, target;
  if (!ExtractValues(*message, callID, flags, caller, target, methodID)) return;
  if (caller != SenderOf(*message)) return;

  auto call =
      std::make_unique<CallMethodOperation>(callID, caller, flags, target, methodID, *message);
  call->PerformLocalCall();
  if (!call->OperationIsPostponed()) return call->SendResponse();
  call->CancelResponse();
  Scheduler::GetInstance()->Queue(
      MakeRef<JobExecuteDelayedRMC>(std::move(call), std::move(message)));
}

void ProcessRMCResponseMessage(Message& message) {
  uint16_t callID = 0;
  if (!ExtractValues(message, callID)) return;
  const Ref<DOCallContext> call = FindAnsweredCall(message, callID);
  if (call && call->GetType() == DOCallContext::kMethodCall) {
    static_cast<RMCContext&>(*call).SignalResponse(message);
  }
}

void ProcessCallOutcomeMessage(Message& message) {
  uint16_t callID = 0;
  qResult outcome;
  if (!ExtractValues(message, callID, outcome)) return;
  const Ref<DOCallContext> call = FindAnsweredCall(message, callID);
  if (call && call->GetType() != DOCallContext::kMethodCall) {
    call->SignalOutcome(SenderOf(message), outcome);
  }
}

}  // namespace Dideze
