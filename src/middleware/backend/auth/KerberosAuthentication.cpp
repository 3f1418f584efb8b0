#include "middleware/backend/auth/KerberosAuthentication.h"

#include <optional>

#include "middleware/backend/auth/AuthenticationClient.h"
#include "middleware/base/BitStream.h"
#include "middleware/base/Platform.h"

namespace Dideze {
namespace {

constexpr uint32_t kRefusal = 0;

struct Authenticator {
  uint32_t principalID = 0;
  uint32_t connectionID = 0;
  uint32_t checkValue = 0;
};

void WriteAuthenticator(BitStream& request, const Authenticator& content, const Key& sessionKey) {
  BitStream plain;
  plain << content.principalID << content.connectionID << content.checkValue;
  Buffer sealed;
  KerberosEncryption::Encrypt(*plain.GetBuffer(), &sealed, sessionKey);
  request << sealed;
}

std::optional<Authenticator> ReadAuthenticator(BitStream& request, const Key& sessionKey) {
  Buffer sealed;
  request >> sealed;
  BitStream plain;
  if (!KerberosEncryption::Decrypt(sealed, plain.GetBuffer(), sessionKey)) return std::nullopt;
  plain.AdjustLength();
  Authenticator content;
  plain >> content.principalID >> content.connectionID >> content.checkValue;
  return plain.HasError() ? std::nullopt : std::optional(content);
}

Ref<Ticket> ReadTicket(BitStream& request, uint32_t target, KerberosEncryption& cipher) {
  Buffer sealed;
  request >> sealed;
  auto ticket = MakeRef<Ticket>(sealed, target);
  ticket->Decrypt(cipher);
  return ticket->IsValid() ? ticket : nullptr;
}

// The source writes its authenticator itself. With the back end's connection id, its leaving would
// pass for the loss of the back end.
bool IsTruthful(const Authenticator& claim, const Ticket& ticket) {
  return claim.principalID == ticket.GetSource() &&
         (claim.connectionID != Credentials::kBackEndConnectionID ||
          ticket.GetSource() == Credentials::kBackEndPrincipalID);
}

void WriteResponse(BitStream& response, uint32_t value) {
  BitStream content;
  content << value;
  response << *content.GetBuffer();
}

}  // namespace

void KerberosAuthentication::PrepareConnectionRequest(BitStream* request,
                                                      const AuthenticationClient& client,
                                                      const Ticket& ticket, uint32_t* checkValue) {
  *request << ticket.GetBuffer();
  // Below the bound, so that the answer cannot wrap round to the refusal.
  *checkValue = Platform::GetRandomNumber(UINT32_MAX);
  const Credentials* credentials = client.GetCredentials();
  const uint32_t connectionID = credentials ? credentials->GetConnectionID() : 0;
  WriteAuthenticator(*request, {client.GetPrincipalID(), connectionID, *checkValue},
                     ticket.GetSessionKey());
}

bool KerberosAuthentication::ValidateConnectionRequest(BitStream* request, BitStream* response,
                                                       uint32_t target, KerberosEncryption& cipher,
                                                       uint32_t* connectionID,
                                                       Ref<Ticket>* ticket) {
  Ref<Ticket> opened = ReadTicket(*request, target, cipher);
  const auto authenticator =
      opened ? ReadAuthenticator(*request, opened->GetSessionKey()) : std::nullopt;
  if (!authenticator || !IsTruthful(*authenticator, *opened)) {
    WriteResponse(*response, kRefusal);
    return false;
  }
  WriteResponse(*response, authenticator->checkValue + 1);
  *connectionID = authenticator->connectionID;
  *ticket = std::move(opened);
  return true;
}

bool KerberosAuthentication::ValidateConnectionResponse(BitStream* response, uint32_t checkValue) {
  BitStream content;
  *response >> content;
  uint32_t value = 0;
  content >> value;
  return !content.HasError() && value == checkValue + 1;
}

}  // namespace Dideze
