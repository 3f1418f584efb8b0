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

  /// Where other networks reach the stations of the back end's own, which it sees at their private
  /// addresses.
  void SetOutsideAddress(uint32_t address) { mOutsideAddress = address; }

 private:
  qResult Register(const qList<StationURL>& urls, uint32_t* connectionID, StationURL* seen);
  qResult RegisterEx(const qList<StationURL>& urls, const HeldAnything&, uint32_t* connectionID,
                     StationURL* seen) {
    return Register(urls, connectionID, seen);
  }
  StationURL PublicURL(StationURL seen, const qList<StationURL>& own) const;
  bool RequestURLs(uint32_t, uint32_t principalID, qList<StationURL>* urls);
  bool RequestConnectionData(uint32_t, uint32_t principalID, qList<ConnectionData>* data);

  uint32_t mOutsideAddress = 0;  ///< 0 for none.
};

/// Has the stations that a caller is about to reach send to the caller first, which opens the
/// routers that they are behind.
class NATTraversalService : public Service {
 public:
  explicit NATTraversalService(BackEndServer& server);

 private:
  void RequestProbeInitiation(const qList<StationURL>& targets);
  void RequestProbeInitiationExt(const qList<StationURL>& targets, const StationURL&) {
    RequestProbeInitiation(targets);
  }
};

}  // namespace Dideze
