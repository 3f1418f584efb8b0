#include "middleware/backend/client/Credentials.h"

#include <algorithm>

#include "middleware/transport/EndPoint.h"

namespace Dideze {

EndPoint* Credentials::GetConnection(uint8_t protocolID) const {
  if (protocolID == 0) return nullptr;
  if (protocolID == kTicketGrantingProtocolID) return mAuthenticationConnection;
  const bool special = std::ranges::count(mSpecialProtocolIDs, protocolID) != 0;
  return special ? mSpecialSecureConnection : mSecureConnection;
}

bool Credentials::IsOwnConnection(const EndPoint* source) const {
  if (!source) return false;
  // What a secure connection receives is reported by the end point inside it.
  if (const EndPoint* wrapper = source->GetSecureEndPoint()) source = wrapper;
  return source == mAuthenticationConnection || source == mSecureConnection ||
         source == mSpecialSecureConnection;
}

}  // namespace Dideze
