#include "backend/BackEndServer.h"

#include "backend/Listener.h"
#include "backend/services/Services.h"
#include "middleware/backend/auth/KerberosAuthentication.h"
#include "middleware/backend/auth/Ticket.h"
#include "middleware/backend/client/Credentials.h"
#include "middleware/base/BitStream.h"
#include "middleware/base/diagnostics/Log.h"
#include "middleware/core/Scheduler.h"
#include "middleware/crypto/KerberosEncryption.h"
#include "platform/net/NativeSocket.h"

namespace Dideze {
namespace {

constexpr int kMaxPortAttempts = 100;

/// How often a silent station is asked for a sign of life, and how long it may go without one.
constexpr uint32_t kKeepAliveMs = 2'000;
constexpr uint32_t kMaxSilenceMs = 8'000;

/// The first of two ports that were free just now; 0 when the second was not.
uint16_t ProbeForPorts() {
  platform::NativeSocket first, second;
  constexpr auto kKind = platform::NativeSocket::Kind::Datagram;
  const bool found = first.Open(kKind) && first.Bind(0) && second.Open(kKind) &&
                     second.Bind(first.BoundPort() + 1);
  return found ? first.BoundPort() : 0;
}

}  // namespace

BackEndServer::BackEndServer(const String& guestPassword, const std::string& dataFolder)
    : mStorage(dataFolder), mAccounts(guestPassword, mStorage) {
  AddServices(*this);
}

BackEndServer::~BackEndServer() {
  ScopedCS lock(Scheduler::SystemLock());
  mAuthentication.reset();
  mSecure.reset();
}

bool BackEndServer::Listen(uint16_t port) {
  if (port != 0) return ListenOn(port);
  for (int attempt = 0; attempt < kMaxPortAttempts; ++attempt) {
    if (ListenOn(ProbeForPorts())) return true;
  }
  return false;
}

bool BackEndServer::ListenOn(uint16_t port) {
  if (port == 0 || port == UINT16_MAX) return false;
  ScopedCS lock(Scheduler::SystemLock());
  auto authentication = std::make_unique<Listener>(*this, nullptr);
  auto secure = std::make_unique<Listener>(*this, std::bind_front(&BackEndServer::Admit, this));
  if (!authentication->Listen(port) || !secure->Listen(port + 1)) return false;
  mAuthentication = std::move(authentication);
  mSecure = std::move(secure);
  mPort = port;
  return true;
}

uint32_t BackEndServer::CountConnections() const {
  return mSecure ? mAuthentication->GetConnectionCount() + mSecure->GetConnectionCount() : 0;
}

bool BackEndServer::Admit(Buffer* request, Buffer* reply, EndPoint* connection) {
  if (!request) return false;
  const Accounts::Account& self = *mAccounts.Find(Credentials::kBackEndPrincipalID);
  KerberosEncryption cipher;
  cipher.SetKey(self.key);
  BitStream in(request), out(reply);
  uint32_t claimedID = 0;
  Ref<Ticket> ticket;
  if (!KerberosAuthentication::ValidateConnectionRequest(&in, &out, self.id, cipher, &claimedID,
                                                         &ticket)) {
    return false;
  }

  Forget(*connection);
  const uint32_t principalID = ticket->GetSource();
  const uint32_t number = ++mLoginCount;
  // The others of a session go on knowing a player by the id with which the player joined them.
  const uint32_t connectionID =
      mLogins.contains(principalID) ? kFirstSpareConnectionID + number : principalID;
  connection->SetPrincipalID(principalID);
  connection->SetConnectionID(connectionID);
  connection->SetKeepAliveTimeout(kKeepAliveMs);
  mLogins[connectionID] = {principalID, connection, {}, number};
  _QLOG(EventLog::Info, "Principal %u has logged in from %s", principalID,
        connection->GetURL().GetAddress().c_str());
  return true;
}

void BackEndServer::Forget(const EndPoint& connection) {
  const uint32_t connectionID = connection.GetConnectionID();
  if (mLogins.erase(connectionID) == 0) return;
  for (const Ref<Service>& service : mServices) service->ConnectionClosed(connectionID);
  _QLOG(EventLog::Info, "Principal %u has left", connection.GetPrincipalID());
}

// Answered at once, since a station may disconnect straight after its last request.
void BackEndServer::Receive(EndPoint* connection, Buffer* message) {
  CallProtocolMethodOperation operation;
  mBroker.ProcessMessage(operation, connection, message);
}

BackEndServer::Login* BackEndServer::FindLogin(uint32_t connectionID) {
  const auto found = mLogins.find(connectionID);
  return found != mLogins.end() ? &found->second : nullptr;
}

BackEndServer::Login* BackEndServer::FindLoginOf(uint32_t principalID) {
  Login* latest = nullptr;
  for (auto& [connectionID, login] : mLogins) {
    if (login.principalID != principalID) continue;
    if (!latest || latest->number < login.number) latest = &login;
  }
  return latest;
}

bool BackEndServer::IsHeardFrom(uint32_t connectionID) {
  const Login* login = FindLogin(connectionID);
  return login && login->connection->GetSilence() <= kMaxSilenceMs;
}

ClientProtocol& BackEndServer::ClientFor(const Login& login, uint8_t protocolID) {
  Ref<ClientProtocol>& client = mClients[protocolID];
  if (!client) {
    client = MakeRef<ClientProtocol>(0);
    client->SetProtocolID(protocolID);
    mBroker.RegisterProtocol(client.Get());
  }
  client->SetOutgoingConnection(login.connection);
  return *client.Get();
}

}  // namespace Dideze
