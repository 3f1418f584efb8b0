#include "middleware/backend/TestBackEnd.h"

#include "middleware/backend/client/Credentials.h"
#include "middleware/crypto/KerberosEncryption.h"

namespace Dideze {
namespace {

constexpr uint16_t kPort = 20'000;
constexpr uint8_t kRequestBit = 0x80;

Bytes OpenNext(ByteStream& in, const Key& key) {
  Buffer plain;
  KerberosEncryption::Decrypt(Buffer(in.ExtractView(in.Get<uint32_t>())), &plain, key);
  return BytesOf(plain);
}

}  // namespace

Bytes Sealed(const Bytes& plain, const Key& key) {
  Buffer sealed;
  EXPECT_TRUE(KerberosEncryption::Encrypt(Buffer(plain), &sealed, key));
  return BytesOf(sealed);
}

TestBackEnd::TestBackEnd() : BackEndServer("guest-secret") {
  for (const String name : {"ann", "bob"}) {
    GetAccounts().Create(name, MD5KeyDerivation().InitializeKey(name + "-secret"));
  }
  EXPECT_TRUE(Listen(kPort));
}

StationURL TestBackEnd::AuthenticationURL() const {
  StationURL url(InetAddress(InetAddress::kLoopback, kPort));
  url.SetStreamID(1);
  return url;
}

StationURL TestBackEnd::SecureURL() const {
  StationURL url = AuthenticationURL();
  url.SetURLType(StationURL::URLType::RUDPS);
  url.SetPortNumber(kPort + 1);
  url.SetPrincipalID(Credentials::kBackEndPrincipalID);
  url.SetConnectionID(Credentials::kBackEndConnectionID);
  return url;
}

bool TestBackEnd::Admit(Buffer* request, Buffer* reply, EndPoint* connection) {
  if (!BackEndServer::Admit(request, reply, connection)) return false;
  ByteStream in(request);
  const Bytes ticket = OpenNext(in, KeyOf(Credentials::kBackEndPrincipalID));
  authenticator = OpenNext(in, Key(std::span(ticket).subspan(4)));
  if (fault == Fault::EchoedCheck) {
    *reply = Buffer(Counted({authenticator.end() - 4, authenticator.end()}));
  }
  return true;
}

void TestBackEnd::Receive(EndPoint* connection, Buffer* message) {
  std::fill_n(requests.emplace_back(BytesOf(*message)).begin() + 5, 4, 0);
  if (fault == Fault::Silence) return;

  Message request(message);
  const uint8_t protocolID = request.Get<uint8_t>() ^ kRequestBit;
  const auto callID = request.Get<uint32_t>();
  const auto methodID = request.Get<uint32_t>();
  const std::optional<Bytes> results = TamperedResults(protocolID, methodID, request);
  if (!results) return BackEndServer::Receive(connection, message);
  const Bytes success = Bytes{protocolID, 1} + U32(callID) + U32(methodID + Protocol::kResponseBit);
  connection->_Send(BufferOf(Counted(success + *results)).Get(), EndPoint::kReliable);
}

std::optional<Bytes> TestBackEnd::TamperedResults(uint8_t protocolID, uint32_t methodID,
                                                  Message& arguments) {
  const bool spoilsTickets = fault != Fault::None && fault != Fault::EchoedCheck;
  if (protocolID == 10 && methodID == 3 && spoilsTickets) {
    const auto source = arguments.Get<uint32_t>();
    return Encoded(Result::kSuccess) +
           Counted(FaultyTicketResponse(source, arguments.Get<uint32_t>()));
  }
  if (protocolID == 10 && methodID != 3 && connectionData) {
    return Encoded(Result::kSuccess, kAnn, Buffer(Sealed({1, 2, 3}, KeyOf(kAnn))), *connectionData,
                   String("Welcome"));
  }
  if (protocolID == 11 && methodID == 2 && candidates) return Encoded(true, *candidates);
  if (protocolID == 25 && creationResult) return Encoded(*creationResult);
  return std::nullopt;
}

Bytes TestBackEnd::FaultyTicketResponse(uint32_t source, uint32_t target) {
  const Bytes sessionKey(16, 0x5E);
  const Key wrongKey(Bytes(16, 0xBA));
  const Bytes ticket =
      Sealed(U32(source) + sessionKey, fault == Fault::ForgedTicket ? wrongKey : KeyOf(target));
  Bytes content = sessionKey + U32(target) + Counted(ticket);
  if (fault == Fault::ShortResponse) content.pop_back();
  return Sealed(content, fault == Fault::ForeignResponse ? wrongKey : KeyOf(source));
}

}  // namespace Dideze
