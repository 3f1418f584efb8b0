#include "middleware/replication/MessageJobs.h"

#include "middleware/objects/DuplicatedObject.h"
#include "middleware/replication/ObjDupProtocol.h"

namespace Dideze {

JobProcessMessage::JobProcessMessage(ObjDupProtocol& protocol, std::unique_ptr<Message> message)
    : Job("JobProcessMessage"), mProtocol(protocol), m_pMessage(std::move(message)) {
  GetMessagesInProgress().Inc();
}

WaterMark& JobProcessMessage::GetMessagesInProgress() {
  static WaterMark s_wmProcessMessage{"Nb ObjDup messages in progress"};
  return s_wmProcessMessage;
}

void JobProcessMessage::Execute() { mProtocol.Dispatch(*this); }

void JobExecuteDelayedRMC::Execute() {
  // Nobody waits for the answer of a call whose station has left.
  const DORef caller(mCall->GetOrigin());
  if (!caller || !caller->HasMainReference()) return;
  mCall->PerformLocalCall();
  if (!mCall->OperationIsPostponed()) return mCall->SendResponse();
  mCall->CancelResponse();
  SetToWaiting(mCall->GetPostponeDelay());
}

void JobExecuteDelayedOperation::Execute() {
  const auto operation = std::move(m_pOperation);
  operation->GetTargetObject()->ExecuteOperation(*operation);
}

}  // namespace Dideze
