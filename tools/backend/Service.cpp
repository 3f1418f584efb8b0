#include "backend/Service.h"

#include "backend/BackEndServer.h"

namespace Dideze {

Service::Service(BackEndServer& server, uint8_t protocolID, Audience audience)
    : ServerProtocol(0), mServer(server), mAudience(audience) {
  SetProtocolID(protocolID);
}

const String& Service::GetCallerName() const {
  return mServer.GetAccounts().Find(GetCallerPID())->name;
}

bool Service::AdmitsCaller() const {
  if (mAudience == Audience::kAnybody) return true;
  if (!mServer.FindLogin(GetCallerCID())) return false;
  return mAudience == Audience::kGuests || GetCallerPID() != Accounts::kGuestID;
}

// Even an unknown method is answered, since a game that is left waiting logs out.
bool Service::DispatchProtocolMessage(Message& request, Message& results) {
  if (AdmitsCaller()) {
    ServerProtocol::DispatchProtocolMessage(request, results);
  } else {
    Refuse(Result::kAccessDenied);
  }
  return true;
}

}  // namespace Dideze
