#include "middleware/backend/secure/SecureStream.h"

#include <algorithm>

#include "middleware/backend/auth/KerberosAuthentication.h"
#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/secure/SecureEndPoint.h"
#include "middleware/base/BitStream.h"

namespace Dideze {

SecureStream::SecureStream() : ConnectionOrientedStream(Type::BackEnd, nullptr) {}

SecureStream::~SecureStream() {
  ScopedCS lock(Network::GetLock());
  while (!mEndPoints.empty()) SecureStream::CloseEndPoint(mEndPoints.back().get());
}

SecureStream* SecureStream::AttachTo(StreamManager& manager) {
  auto owned = std::make_unique<SecureStream>();
  SecureStream* stream = owned.get();
  stream->SetAssociatedStream(manager.GetStream());
  manager.AssociateSecureStream(std::move(owned),
                                std::bind_front(&SecureStream::FilterIncomingConnection, stream));
  return stream;
}

bool SecureStream::FilterIncomingConnection(Buffer* request, Buffer* response, EndPoint* endPoint) {
  if (!request) return false;
  BitStream in(request);
  BitStream out(response);
  uint32_t connectionID = 0;
  Ref<Ticket> ticket;
  if (!KerberosAuthentication::ValidateConnectionRequest(
          &in, &out, mAuthenticationClient.GetPrincipalID(), mAuthenticationClient.GetCipher(),
          &connectionID, &ticket)) {
    return false;
  }
  endPoint->SetPrincipalID(ticket->GetSource());
  endPoint->SetConnectionID(connectionID);
  return true;
}

uint32_t SecureStream::GetNbLocalURL() const {
  const StationURL url = GetLocalURL();
  return url.GetConnectionID() != 0 && url.GetPrincipalID() != 0 ? 1 : 0;
}

StationURL SecureStream::GetLocalURL() const {
  ScopedCS lock(Network::GetLock());
  return mCredentials ? BuildURL(mCredentials->GetConnectionID(), mCredentials->GetPrincipalID())
                      : BuildURL(0, 0);
}

StationURL SecureStream::BuildURL(uint32_t connectionID, uint32_t principalID) {
  StationURL url;
  url.SetURLType(StationURL::URLType::RUDPS);
  url.SetConnectionID(connectionID);
  url.SetPrincipalID(principalID);
  return url;
}

bool SecureStream::ResponsibleForURL(const StationURL& url) const {
  return url.GetURLType() == StationURL::URLType::RUDPS;
}

EndPoint* SecureStream::OpenEndPoint(const StationURL& url) {
  ScopedCS lock(Network::GetLock());
  return mEndPoints.emplace_back(std::make_unique<SecureEndPoint>(this, url)).get();
}

void SecureStream::CloseEndPoint(EndPoint* endPoint) {
  ScopedCS lock(Network::GetLock());
  const auto found = std::ranges::find(mEndPoints, endPoint,
                                       [](const auto& owned) -> EndPoint* { return owned.get(); });
  if (found == mEndPoints.end()) return;
  // It leaves the list first: its end fails calls, whose callbacks may open and close others.
  const std::unique_ptr<SecureEndPoint> closed = std::move(*found);
  mEndPoints.erase(found);
}

EndPoint* SecureStream::FindEndPointByPID(uint32_t id) const {
  return mAssociatedStream->FindEndPointByPID(id);
}

EndPoint* SecureStream::FindEndPointByCID(uint32_t id) const {
  return mAssociatedStream->FindEndPointByCID(id);
}

uint32_t SecureStream::GetEndPointNumber() const { return mAssociatedStream->GetEndPointNumber(); }

qResult SecureStream::Send(const StationURL&, Buffer*) { return Result::kTransportFailure; }

}  // namespace Dideze
