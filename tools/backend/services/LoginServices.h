#pragma once

// The services that a station goes through to log in and to be found.

#include "backend/Held.h"
#include "backend/Service.h"
#include "middleware/backend/client/ConnectionData.h"

namespace Dideze {

/// Answers anybody, since what it hands out is sealed with the key of the principal concerned.
class TicketService : public Service {
 public:
  explicit TicketService(BackEndServer& server);

 private:
  qResult Login(const String& name, uint32_t* id, Buffer* challenge, BackEndConnectionData* where,
                String* greeting);
  qResult LoginEx(const String& name, const HeldAnything&, uint32_t* id, Buffer* challenge,
                  BackEndConnectionData* where, String* greeting) {
    return Login(name, id, challenge, where, greeting);
  }
  qResult RequestTicket(uint32_t sourceID, uint32_t targetID, Buffer* response);
};

class AccountService : public Service {
 public:
  explicit AccountService(BackEndServer& server);

 private:
  qResult CreateAccount(const String& name, const String& keyText, uint32_t, const String&);
};

/// Knows where each station can be reached.
class ConnectionService : public Service {
 public:
  explicit ConnectionService(BackEndServer& server);

 private:
  qResult Register(const qList<StationURL>& urls, uint32_t* connectionID, StationURL* seen);
  qResult RegisterEx(const qList<StationURL>& urls, const HeldAnything&, uint32_t* connectionID,
                     StationURL* seen) {
    return Register(urls, connectionID, seen);
  }
  bool RequestURLs(uint32_t, uint32_t principalID, qList<StationURL>* urls);
  bool RequestConnectionData(uint32_t, uint32_t principalID, qList<ConnectionData>* data);
};

/// Only acknowledges: the stations of one network need no help to reach each other.
class NATTraversalService : public Service {
 public:
  explicit NATTraversalService(BackEndServer& server);

 private:
  void RequestProbeInitiation(const qList<StationURL>&) {}
  void RequestProbeInitiationExt(const qList<StationURL>&, const StationURL&) {}
};

}  // namespace Dideze
