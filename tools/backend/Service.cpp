#include "backend/Service.h"

#include "backend/BackEndServer.h"

namespace Dideze {
namespace {

/// Several times what the game ever sends.
constexpr uint32_t kMaxRequestBytes = 64 << 10;

}  // namespace

Service::Service(BackEndServer& server, uint8_t protocolID, Audience audience)
    : ServerProtocol(0), mServer(server), mAudience(audience) {
  SetProtocolID(protocolID);
}

Storage& Service::GetStorage() const { return mServer.GetStorage(); }

bool Service::AdmitsCaller() const {
  if (mAudience == Audience::kAnybody) return true;
  if (!mServer.FindLogin(GetCallerCID())) return false;
  return mAudience == Audience::kGuests || GetCallerPID() != Accounts::kGuestID;
}

// Even an unknown method is answered, since a game that is left waiting logs out. While nothing can
// be saved every call fails, since games do not repeat one that was answered.
bool Service::DispatchProtocolMessage(Message& request, Message& results) {
  if (!AdmitsCaller()) {
    Refuse(Result::kAccessDenied);
  } else if (request.GetPayloadSize() > kMaxRequestBytes) {
    Refuse(Result::kInvalidArgument);
  } else {
    ServerProtocol::DispatchProtocolMessage(request, results);
  }
  if (!GetStorage().Save()) Refuse(Result::kIOError);
  return true;
}

}  // namespace Dideze
