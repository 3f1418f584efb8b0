#pragma once

#include <map>
#include <vector>

#include "middleware/backend/auth/Ticket.h"
#include "middleware/backend/client/ConnectionData.h"
#include "middleware/backend/data/Data.h"

namespace Dideze {

class AuthenticationClient;
class CallContext;
class TicketManagerJob;

/// Logs a principal in, and keeps each of its tickets for as long as somebody uses it. Owned by the
/// AuthenticationClient and used under the system lock. Calls that are in progress when it goes
/// fail. The results of a call are written only while that call is in progress.
class TicketManager {
 public:
  explicit TicketManager(AuthenticationClient& client);
  TicketManager(const TicketManager&) = delete;
  TicketManager& operator=(const TicketManager&) = delete;
  ~TicketManager();

  /// The verdict is in `result`: a refused name or password still ends the call as CallSuccess.
  /// The pointers after the password may be null.
  bool Login(CallContext* context, qResult* result, const String& userName, const String& password,
             uint32_t* principalID, BackEndConnectionData* connectionData, String* returnMessage,
             const DataHolder* extraData);

  /// The verdict is in `ticket`, which is null after any failure and otherwise goes back through
  /// ReleaseTicket. The call has the deadline of the login.
  bool AcquireTicket(CallContext* context, uint32_t source, uint32_t target, Ref<Ticket>* ticket);
  void ReleaseTicket(Ref<Ticket> ticket);

  Ticket* FindTicket(uint32_t target) const;
  void InsertTicket(uint32_t target, Ref<Ticket> ticket) { mTickets[target] = std::move(ticket); }

 private:
  void Start(Ref<TicketManagerJob> job);

  std::map<uint32_t, Ref<Ticket>> mTickets;
  AuthenticationClient& mClient;
  std::vector<Ref<TicketManagerJob>> mJobs;
};

}  // namespace Dideze
