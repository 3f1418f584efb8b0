#include "middleware/backend/auth/TicketManager.h"

#include "middleware/backend/auth/AuthenticationClient.h"
#include "middleware/backend/auth/TicketManagerJobs.h"
#include "middleware/core/Scheduler.h"

namespace Dideze {

TicketManager::TicketManager(AuthenticationClient& client) : mClient(client) {}

TicketManager::~TicketManager() {
  ScopedCS lock(Scheduler::SystemLock());
  for (const auto& job : std::exchange(mJobs, {})) job->Abort();
}

bool TicketManager::Login(CallContext* context, qResult* result, const String& userName,
                          const String& password, uint32_t* principalID,
                          BackEndConnectionData* connectionData, String* returnMessage,
                          const DataHolder* extraData) {
  if (!context->InitiateCall()) return false;
  const JobTicketManagerLogin::Outputs outputs{result, principalID, connectionData, returnMessage};
  Start(MakeRef<JobTicketManagerLogin>(context->GetID(), mClient, userName, password, extraData,
                                       outputs));
  return true;
}

bool TicketManager::AcquireTicket(CallContext* context, uint32_t source, uint32_t target,
                                  Ref<Ticket>* ticket) {
  if (!context->InitiateCall()) return false;
  context->SetDeadline(mClient.GetLoginDeadline());
  Start(MakeRef<JobTicketManagerAcquireTicket>(context->GetID(), mClient, source, target, ticket));
  return true;
}

void TicketManager::Start(Ref<TicketManagerJob> job) {
  std::erase_if(mJobs, [](const auto& old) { return old->GetState() == Job::Complete; });
  mJobs.push_back(job);
  Scheduler::GetInstance()->Queue(std::move(job));
}

void TicketManager::ReleaseTicket(Ref<Ticket> ticket) {
  const auto cached = mTickets.find(ticket->GetTarget());
  ticket.Reset();
  if (cached != mTickets.end() && cached->second->GetRefCount() == 1) mTickets.erase(cached);
}

Ticket* TicketManager::FindTicket(uint32_t target) const {
  const auto cached = mTickets.find(target);
  return cached != mTickets.end() ? cached->second.Get() : nullptr;
}

}  // namespace Dideze
