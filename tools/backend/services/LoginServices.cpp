#include "backend/services/LoginServices.h"

#include <algorithm>
#include <charconv>
#include <optional>
#include <set>

#include "backend/BackEndServer.h"
#include "middleware/backend/accounts/AccountManagementProtocol.h"
#include "middleware/backend/auth/Ticket.h"
#include "middleware/backend/auth/TicketGrantingProtocolClient.h"
#include "middleware/backend/secure/SecureConnectionClient.h"
#include "middleware/backend/services/NATTraversalClient.h"
#include "middleware/base/ByteStream.h"
#include "middleware/crypto/KerberosEncryption.h"

namespace Dideze {
namespace {

/// How many URLs are kept of a station, and how many stations one request can have probe the
/// caller.
constexpr size_t kMaxURLs = 16;
constexpr size_t kMaxTargets = 16;

Buffer Sealed(const Buffer& plain, const Key& key) {
  Buffer sealed;
  KerberosEncryption::Encrypt(plain, &sealed, key);
  return sealed;
}

uint32_t AddressOf(const StationURL& url) { return url.GetInetAddress().GetAddress(); }

/// Whether the address means something only within its own network.
bool IsPrivate(uint32_t address) {
  const uint32_t top = address >> 24;
  return top == 10 || top == 127 || address >> 20 == 0xAC1 || address >> 16 == 0xC0A8 ||
         address >> 16 == 0xA9FE;
}

std::optional<Key> ParseKey(std::string_view text) {
  if (text.size() != 2 * Ticket::kSessionKeyLength) return std::nullopt;
  Key key;
  const char* digits = text.data();
  for (uint8_t& byte : key.PrepareContent(Ticket::kSessionKeyLength)) {
    if (std::from_chars(digits, digits + 2, byte, 16).ptr != digits + 2) return std::nullopt;
    digits += 2;
  }
  return key;
}

}  // namespace

TicketService::TicketService(BackEndServer& server)
    : Service(server, TicketGrantingProtocolClient::kProtocolID, Audience::kAnybody) {
  using enum TicketGrantingProtocolClient::Method;
  DeclareMethod(kLogin, &TicketService::Login);
  DeclareMethod(kLoginEx, &TicketService::LoginEx);
  DeclareMethod(kRequestTicket, &TicketService::RequestTicket);
}

// Empty URLs send the station on to the next port. It tests its password on the challenge.
qResult TicketService::Login(const String& name, uint32_t* id, Buffer* challenge,
                             BackEndConnectionData* where, String* greeting) {
  *where = {StationURL(""), {}, StationURL("")};
  const Accounts::Account* account = Server().GetAccounts().FindByName(name);
  if (!account) return Result::kInvalidUsername;
  *id = account->id;
  *challenge = Sealed(Buffer(RandomKey().GetContent()), account->key);
  *greeting = "Welcome";
  return Result::kSuccess;
}

qResult TicketService::RequestTicket(uint32_t sourceID, uint32_t targetID, Buffer* response) {
  const Accounts::Account* source = Server().GetAccounts().Find(sourceID);
  const Accounts::Account* target = Server().GetAccounts().Find(targetID);
  if (!source || !target) return Result::kInvalidArgument;

  const Buffer sessionKey(RandomKey().GetContent());
  ByteStream ticket;
  ticket << sourceID << sessionKey;
  const Buffer sealedTicket = Sealed(*ticket.GetBuffer(), target->key);
  ByteStream content;
  content << sessionKey << targetID << sealedTicket.GetContentSize() << sealedTicket;
  *response = Sealed(*content.GetBuffer(), source->key);
  return Result::kSuccess;
}

AccountService::AccountService(BackEndServer& server)
    : Service(server, AccountManagementProtocolClient::kProtocolID, Audience::kGuests) {
  DeclareMethod(AccountManagementProtocolClient::kCreateAccount, &AccountService::CreateAccount);
}

qResult AccountService::CreateAccount(const String& name, const String& keyText, uint32_t,
                                      const String&) {
  const std::optional<Key> key = ParseKey(keyText);
  if (!key || name.IsEmpty() || name.GetLength() > Accounts::kMaxNameLength) {
    return Result::kInvalidArgument;
  }
  return Server().GetAccounts().Create(name, *key) ? Result::kSuccess : Result::kUsernameTaken;
}

ConnectionService::ConnectionService(BackEndServer& server)
    : Service(server, SecureConnectionProtocolClient::kProtocolID, Audience::kGuests) {
  using enum SecureConnectionProtocolClient::Method;
  DeclareMethod(kRegister, &ConnectionService::Register);
  DeclareMethod(kRegisterEx, &ConnectionService::RegisterEx);
  DeclareMethod(kRequestURLs, &ConnectionService::RequestURLs);
  DeclareMethod(kRequestConnectionData, &ConnectionService::RequestConnectionData);
}

// Other machines try only a station's public address, so the loopback must not pass for that.
StationURL ConnectionService::PublicURL(StationURL seen, const qList<StationURL>& own) const {
  const bool isHere = AddressOf(seen) == InetAddress::kLoopback && !own.empty();
  if (isHere) seen.SetAddress(own.front().GetAddress());
  if (mOutsideAddress != 0 && IsPrivate(AddressOf(seen))) {
    seen.SetInetAddress({mOutsideAddress, seen.GetPortNumber()});
  } else if (isHere && own.size() > 1) {
    // Only the others can find out which of its networks they share, so they try them all.
    return seen;
  }
  const bool isOwn = std::ranges::count(own, AddressOf(seen), AddressOf) != 0;
  seen.SetParamValue("type", StationURL::kPublic | (isOwn ? 0 : StationURL::kBehindNAT));
  return seen;
}

qResult ConnectionService::Register(const qList<StationURL>& urls, uint32_t* connectionID,
                                    StationURL* seen) {
  *connectionID = GetCallerCID();
  *seen = PublicURL(GetIncomingConnection()->GetURL(), urls);

  qList<StationURL>& known = Server().FindLogin(*connectionID)->urls;
  known = urls;
  known.resize(std::min(urls.size(), kMaxURLs));
  known.push_back(*seen);
  for (StationURL& url : known) url.SetBackEndConnectionID(*connectionID);
  return Result::kSuccess;
}

bool ConnectionService::RequestURLs(uint32_t, uint32_t principalID, qList<StationURL>* urls) {
  if (GetCallerPID() == Accounts::kGuestID) return Refuse<bool>(Result::kAccessDenied);
  if (const auto* login = Server().FindLoginOf(principalID)) *urls = login->urls;
  return !urls->empty();
}

bool ConnectionService::RequestConnectionData(uint32_t connectionID, uint32_t principalID,
                                              qList<ConnectionData>* data) {
  qList<StationURL> urls;
  const bool found = RequestURLs(connectionID, principalID, &urls);
  for (const StationURL& url : urls) data->push_back({url, url.GetBackEndConnectionID()});
  return found;
}

NATTraversalService::NATTraversalService(BackEndServer& server)
    : Service(server, NATTraversalProtocolClient::kProtocolID) {
  using enum NATTraversalProtocolClient::Method;
  DeclareMethod(kRequestProbeInitiation, &NATTraversalService::RequestProbeInitiation);
  DeclareMethod(kRequestProbeInitiationExt, &NATTraversalService::RequestProbeInitiationExt);
}

void NATTraversalService::RequestProbeInitiation(const qList<StationURL>& targets) {
  const qList<StationURL>& own = Server().FindLogin(GetCallerCID())->urls;
  // A station has many URLs, but needs to be told only once.
  std::set<uint32_t> stations;
  for (const StationURL& target : targets) stations.insert(target.GetBackEndConnectionID());
  if (own.empty() || stations.size() > kMaxTargets) return Refuse(Result::kInvalidArgument);
  for (const uint32_t id : stations) {
    if (const auto* station = Server().FindLogin(id)) {
      Server().Push(*station, GetProtocolID(), NATTraversalProtocolClient::kInitiateProbe,
                    own.back());
    }
  }
}

}  // namespace Dideze
