#include "middleware/backend/TestBackEnd.h"

#include "middleware/crypto/KerberosEncryption.h"

namespace Dideze {
namespace {

const std::map<String, uint32_t> kAccounts{{"ann", TestBackEnd::kAnn},
                                           {"bob", TestBackEnd::kBob},
                                           {"guest", TestBackEnd::kGuest},
                                           {"cat", TestBackEnd::kCat}};
const Bytes kSessionKey(16, 0x5E);

}  // namespace

Bytes operator+(Bytes a, const Bytes& b) {
  for (const uint8_t byte : b) a.push_back(byte);
  return a;
}

Bytes U32(uint32_t value) {
  return {uint8_t(value), uint8_t(value >> 8), uint8_t(value >> 16), uint8_t(value >> 24)};
}

Bytes Counted(const Bytes& bytes) { return U32(bytes.size()) + bytes; }

Bytes Text(std::string_view text) {
  return Bytes{uint8_t(text.size() + 1), 0} + Bytes(text.begin(), text.end()) + Bytes{0};
}

const Key& KeyOf(uint32_t principalID) {
  static const std::map<uint32_t, Key> kKeys = [] {
    std::map<uint32_t, Key> keys{{TestBackEnd::kPrincipalID, Key(Bytes(16, 2))}};
    for (const auto& [name, id] : kAccounts) {
      keys[id] = KerberosEncryption::CreateKey(id, name + "-secret");
    }
    return keys;
  }();
  return kKeys.at(principalID);
}

Bytes Sealed(const Bytes& plain, const Key& key) {
  Buffer sealed;
  EXPECT_TRUE(KerberosEncryption::Encrypt(Buffer(plain), &sealed, key));
  return BytesOf(sealed);
}

TestBackEnd::TestBackEnd() {
  mSecure.GetConnectionManager()->RegisterConnectionFilter(
      std::bind_front(&TestBackEnd::Admit, this));
  mSecure.GetProtocolRequestBroker()->RegisterProtocol(&mTicketService);
  mSecure.GetProtocolRequestBroker()->RegisterProtocol(&mAccountService);
}

uint32_t TestBackEnd::CountConnections() {
  return mAuthentication.GetStream()->GetConnectionCount() +
         mSecure.GetStream()->GetConnectionCount();
}

StationURL TestBackEnd::SecureURL() {
  StationURL url = mSecure.URL();
  url.SetURLType(StationURL::URLType::RUDPS);
  url.SetPrincipalID(kPrincipalID);
  url.SetConnectionID(1);
  return url;
}

bool TestBackEnd::Admit(Buffer* request, Buffer* reply, EndPoint* peer) {
  ByteStream in(request), ticket, proof;
  const Buffer sealedTicket(in.ExtractView(in.Get<uint32_t>()));
  const Buffer sealedProof(in.ExtractView(in.Get<uint32_t>()));
  if (!KerberosEncryption::Decrypt(sealedTicket, ticket.GetBuffer(), KeyOf(kPrincipalID)) ||
      !KerberosEncryption::Decrypt(sealedProof, proof.GetBuffer(), Key(kSessionKey))) {
    return false;
  }
  peer->SetPrincipalID(ticket.Get<uint32_t>());
  authenticator = BytesOf(*proof.GetBuffer());
  proof.SetPosition(8);
  *reply = Buffer(Counted(U32(proof.Get<uint32_t>() + (fault == Fault::EchoedCheck ? 0 : 1))));
  return true;
}

TestBackEnd::Listener::Listener(TestBackEnd& owner, Protocol& service, uint8_t streamID)
    : ClientStreamManager(StreamType::BackEnd), mOwner(owner) {
  EXPECT_TRUE(Initialize(0, streamID, kAcceptConnections));
  GetProtocolRequestBroker()->RegisterProtocol(&service);
}

StationURL TestBackEnd::Listener::URL() {
  StationURL url(InetAddress(InetAddress::kLoopback, GetPort()));
  url.SetStreamID(GetStream()->GetStreamID());
  return url;
}

void TestBackEnd::Listener::Receive(EndPoint* endPoint, Buffer* message) {
  Bytes& request = mOwner.requests.emplace_back(BytesOf(*message));
  std::fill_n(request.begin() + 5, 4, 0);
  if (mOwner.fault == Fault::Silence) return;
  // The ticket service is on both streams, and reports to the broker that it last joined.
  if (Protocol* service = GetProtocolRequestBroker()->GetProtocol(request[4])) {
    service->AssociateProtocolRequestBroker(GetProtocolRequestBroker());
  }
  ClientStreamManager::Receive(endPoint, message);
}

TestBackEnd::Services::Services(TestBackEnd& owner, uint8_t protocolID)
    : ServerProtocol(0), mOwner(owner) {
  SetProtocolID(protocolID);
  if (protocolID == 10) {
    DeclareMethod(1, &Services::Login);
    DeclareMethod(2, &Services::LoginEx);
    DeclareMethod(3, &Services::RequestTicket);
  } else if (protocolID == 25) {
    DeclareMethod(1, &Services::CreateAccount);
  } else {
    DeclareMethod(1, &Services::Register);
    DeclareMethod(2, &Services::RequestConnectionData);
    DeclareMethod(3, &Services::RequestURLs);
    DeclareMethod(4, &Services::RegisterEx);
  }
}

qResult TestBackEnd::Services::Login(const String& name, uint32_t* id, Buffer* response,
                                     BackEndConnectionData* data, String* message) {
  if (!kAccounts.contains(name) || (name == "cat" && !mOwner.mHasCat)) return qResult(0x80030064);
  *id = kAccounts.at(name);
  *response = Buffer(Sealed({1, 2, 3}, KeyOf(*id)));
  *data = mOwner.connectionData;
  *message = "Welcome";
  return Result::kSuccess;
}

qResult TestBackEnd::Services::LoginEx(const String& name, const DataHolder&, uint32_t* id,
                                       Buffer* response, BackEndConnectionData* data,
                                       String* message) {
  return Login(name, id, response, data, message);
}

qResult TestBackEnd::Services::CreateAccount(const String& name, const String& key, uint32_t,
                                             const String&) {
  EXPECT_EQ(GetCallerPID(), kGuest);
  EXPECT_EQ(key, MD5KeyDerivation().InitializeKey(name + "-secret").ToString());
  mOwner.mHasCat = mOwner.creationResult && mOwner.keepsNewAccounts;
  return mOwner.creationResult;
}

qResult TestBackEnd::Services::RequestTicket(uint32_t source, uint32_t target, Buffer* response) {
  const Key wrongKey(Bytes(16, 0xBA));
  const Bytes ticket = Sealed(U32(source) + kSessionKey,
                              mOwner.fault == Fault::ForgedTicket ? wrongKey : KeyOf(target));
  Bytes content = kSessionKey + U32(target) + Counted(ticket);
  if (mOwner.fault == Fault::ShortResponse) content.pop_back();
  *response =
      Buffer(Sealed(content, mOwner.fault == Fault::ForeignResponse ? wrongKey : KeyOf(source)));
  return Result::kSuccess;
}

qResult TestBackEnd::Services::Register(const qList<StationURL>&, uint32_t* connectionID,
                                        StationURL* seen) {
  *connectionID = kConnectionIDBase + GetCallerPID();
  *seen = mOwner.mRegistered[GetCallerPID()] = GetIncomingConnection()->GetURL();
  return Result::kSuccess;
}

qResult TestBackEnd::Services::RegisterEx(const qList<StationURL>& urls, const DataHolder&,
                                          uint32_t* connectionID, StationURL* seen) {
  return Register(urls, connectionID, seen);
}

bool TestBackEnd::Services::RequestConnectionData(uint32_t, uint32_t principalID,
                                                  qList<ConnectionData>* data) {
  if (!mOwner.mRegistered.contains(principalID)) return false;
  *data = mOwner.decoys;
  data->push_back({mOwner.mRegistered[principalID], kConnectionIDBase + principalID});
  return true;
}

bool TestBackEnd::Services::RequestURLs(uint32_t, uint32_t principalID, qList<StationURL>* urls) {
  if (mOwner.mRegistered.contains(principalID)) *urls = {mOwner.mRegistered[principalID]};
  return !urls->empty();
}

}  // namespace Dideze
