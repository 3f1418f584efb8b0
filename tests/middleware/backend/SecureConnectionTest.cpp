#include "middleware/backend/TestBackEnd.h"
#include "middleware/backend/auth/KerberosAuthentication.h"
#include "middleware/backend/secure/SecureEndPoint.h"
#include "middleware/backend/secure/SecureStream.h"
#include "middleware/base/BitStream.h"
#include "middleware/support/net/TransportTest.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using Fault = TestBackEnd::Fault;

constexpr uint32_t kAnn = TestBackEnd::kAnn;
constexpr uint32_t kBob = TestBackEnd::kBob;
constexpr uint32_t kTimeoutMs = 5000;

struct Token : DataKind<Token> {
  static constexpr const char* kTypeName = "Token";
  uint8_t value = 0x7A;
  static constexpr std::tuple kFields{&Token::value};
};
const Bytes kTokenBytes = Text("Token") + Counted(U32(0) + Bytes{0x7A});

Bytes Request(uint8_t protocolID, uint32_t methodID, const Bytes& arguments) {
  return Counted(Bytes{uint8_t(0x80 | protocolID)} + U32(0) + U32(methodID) + arguments);
}

struct Console {
  Console() { EXPECT_TRUE(manager.Initialize(0, 0, StreamManager::kAcceptConnections)); }

  AuthenticationClient& Auth() { return *stream->GetAuthenticationClient(); }
  TicketManager& Tickets() { return Auth().GetTicketManager(); }
  SecureConnectionClient& Secure() { return *stream->GetSecureConnectionClient(); }

  ClientStreamManager manager{StreamType::BackEnd};
  SecureStream* stream = SecureStream::AttachTo(manager);
  Ref<Credentials> credentials = MakeRef<Credentials>(0, &manager);
};

class SecureConnectionTest : public TransportTest {
 protected:
  SecureConnectionTest() {
    AnyDataAdapter::GetInstance().RegisterPrototype(std::make_unique<Token>());
  }
  ~SecureConnectionTest() override { AnyDataAdapter::GetInstance().UnregisterPrototype("Token"); }

  static uint32_t Await(CallContext& call) {
    EXPECT_TRUE(RunUntil([&] { return call.CallIsComplete(); }, 100'000));
    return call.GetOutcome().GetCode();
  }

  static EndPoint* Open(Console& console, const StationURL& url) {
    CallContext call;
    EndPoint* endPoint = nullptr;
    console.manager.GetConnectionManager()->Connect(&call, url, &endPoint, kTimeoutMs);
    Await(call);
    return endPoint;
  }

  void Reach(Console& console) {
    console.credentials->SetAuthenticationConnection(Open(console, mBackEnd.AuthenticationURL()));
    ASSERT_TRUE(console.Auth().Bind(console.credentials.Get()));
  }

  void Authenticate(Console& console, const String& name) {
    Reach(console);
    ProtocolCallContext call;
    ASSERT_TRUE(
        console.Auth().Login(&call, &mResult, name, name + "-secret", nullptr, nullptr, nullptr));
    ASSERT_EQ(Await(call), 0x00010001u);
    console.credentials->SetPrincipalID(console.Auth().GetPrincipalID());
    console.stream->SetCredentials(console.credentials.Get());
  }

  void LogIn(Console& console, const String& name) {
    Authenticate(console, name);
    console.credentials->SetSecureConnection(Open(console, mBackEnd.SecureURL()));
    ASSERT_TRUE(console.Secure().Bind(console.credentials.Get()));
    ProtocolCallContext call;
    ASSERT_TRUE(console.Secure().RegisterURLsEx(&call, &mResult, nullptr, {}));
    ASSERT_EQ(Await(call), 0x00010001u);
  }

  /// The result of a secure connect. The end point is left in mEndPoint.
  uint32_t ConnectSecurely(Console& console, const StationURL& url) {
    if (mEndPoint) mEndPoint->Close();
    mEndPoint = console.manager.GetConnectionManager()->OpenEndPoint(url);
    std::optional<qResult> result;
    EXPECT_TRUE(mEndPoint->_Connect(
        nullptr, nullptr, [&](EndPoint*, qResult outcome) { result = outcome; }, kTimeoutMs));
    EXPECT_TRUE(RunUntil([&] { return result.has_value(); }));
    return result.value_or(qResult()).GetCode();
  }

  Ref<Ticket> Acquire(uint32_t target) {
    CallContext call;
    Ref<Ticket> ticket;
    EXPECT_TRUE(mAnn.Tickets().AcquireTicket(&call, kAnn, target, &ticket));
    Await(call);
    return ticket;
  }

  TestBackEnd mBackEnd;
  Console mAnn;
  qResult mResult;
  EndPoint* mEndPoint = nullptr;
};

TEST_F(SecureConnectionTest, LoginGivesThePrincipalAndTheServicesAddresses) {
  mBackEnd.connectionData = {StationURL("rudps:/PID=2"), {20, 21}, StationURL("")};
  Reach(mAnn);
  ProtocolCallContext call;
  BackEndConnectionData data;
  String message;
  const DataHolder token(std::make_unique<Token>());
  ASSERT_TRUE(mAnn.Auth().Login(&call, &mResult, "ann", "ann-secret", &data, &message, &token));

  EXPECT_EQ(Await(call), 0x00010001u);
  EXPECT_EQ(mResult, Result::kSuccess);
  EXPECT_EQ(mAnn.Auth().GetPrincipalID(), kAnn);
  EXPECT_EQ(data.regularProtocolsURL, StationURL("rudps:/PID=2"));
  EXPECT_THAT(data.specialProtocols, ElementsAre(20, 21));
  EXPECT_EQ(data.specialProtocolsURL, StationURL(""));
  EXPECT_EQ(message, "Welcome");
  EXPECT_THAT(mBackEnd.requests, ElementsAre(Request(10, 2, Text("ann") + kTokenBytes)));
}

TEST_F(SecureConnectionTest, EachRefusedLoginHasItsOwnVerdict) {
  const struct {
    const char* name;
    const char* password;
    Fault fault;
    CallContext::_State state;
    uint32_t outcome, result;
  } cases[] = {
      {"ann", "guess", Fault::None, CallContext::CallSuccess, 0x8003006A, 0x80030065},
      {"eve", "", Fault::None, CallContext::CallSuccess, 0x00010001, 0x80030064},
      {"ann", "ann-secret", Fault::Silence, CallContext::CallFailure, 0x8001000B, 0x80010001},
  };
  ProtocolCallContext unconnected;
  EXPECT_FALSE(mAnn.Auth().Login(&unconnected, &mResult, "ann", "", nullptr, nullptr, nullptr));
  Reach(mAnn);
  for (const auto& test : cases) {
    mBackEnd.fault = test.fault;
    ProtocolCallContext call;
    call.SetDeadline(Time::ConvertTimeoutToDeadline(kTimeoutMs));
    qResult result;
    mAnn.Auth().Login(&call, &result, test.name, test.password, nullptr, nullptr, nullptr);
    EXPECT_EQ(Await(call), test.outcome);
    EXPECT_EQ(call.GetState(), test.state);
    EXPECT_EQ(result.GetCode(), test.result);
    EXPECT_EQ(mAnn.Auth().GetPrincipalID(), 0u);
  }
  EXPECT_THAT(mLog.Take(), testing::Not(testing::Contains(testing::HasSubstr("secret"))));
}

TEST_F(SecureConnectionTest, LoginThatIsGivenUpWritesNothing) {
  Reach(mAnn);
  ProtocolCallContext call;
  mAnn.Auth().Login(&call, &mResult, "ann", "ann-secret", nullptr, nullptr, nullptr);
  ASSERT_TRUE(RunUntil([&] { return !mBackEnd.requests.empty(); }));
  call.Abandon();
  RunFor(1000);
  EXPECT_EQ(mResult, qResult());
  EXPECT_EQ(mAnn.Auth().GetPrincipalID(), 0u);
}

TEST_F(SecureConnectionTest, LoginFailsWhenItsClientIsDestroyed) {
  mBackEnd.fault = Fault::Silence;
  ProtocolCallContext call;
  {
    Console console;
    Reach(console);
    console.Auth().Login(&call, &mResult, "ann", "ann-secret", nullptr, nullptr, nullptr);
    RunFor(100);
  }
  EXPECT_EQ(call.GetOutcome(), Result::kOperationAborted);
}

TEST_F(SecureConnectionTest, TicketIsCachedWhileSomebodyHoldsIt) {
  Authenticate(mAnn, "ann");
  Ref<Ticket> first = Acquire(kBob), second = Acquire(kBob);
  ASSERT_TRUE(first);
  EXPECT_EQ(first, second);
  EXPECT_EQ(first->GetRefCount(), 3u);
  EXPECT_THAT(mBackEnd.requests,
              ElementsAre(Request(10, 1, Text("ann")), Request(10, 3, U32(kAnn) + U32(kBob))));

  mAnn.Tickets().ReleaseTicket(std::move(first));
  EXPECT_TRUE(mAnn.Tickets().FindTicket(kBob));
  mAnn.Tickets().ReleaseTicket(std::move(second));
  EXPECT_FALSE(mAnn.Tickets().FindTicket(kBob));
}

TEST_F(SecureConnectionTest, RequestsToTheSecureServiceHaveTheirWireForm) {
  LogIn(mAnn, "ann");
  EXPECT_EQ(Bytes(mBackEnd.authenticator.begin(), mBackEnd.authenticator.end() - 4),
            U32(kAnn) + U32(0));
  EXPECT_EQ(mAnn.credentials->GetConnectionID(), kAnn);
  EXPECT_EQ(mAnn.stream->GetNbLocalURL(), 1u);
  EXPECT_EQ(mAnn.stream->GetLocalURL().GetURL(), "rudps:/CID=4;PID=4");

  Network& network = *Network::GetInstance();
  for (const StationURL& url : network.GetLocalURLs()) network.RemoveLocalURL(url);
  network.AddLocalURL(StationURL("rudp:/address=10.0.0.2;port=9103"));
  const std::string sid = std::to_string(mAnn.manager.GetStream()->GetStreamID());
  const Bytes urlList = U32(1) + Text("rudp:/address=10.0.0.2;port=9103;sid=" + sid);

  mBackEnd.requests.clear();
  ProtocolCallContext call;
  StationURL seen;
  qList<StationURL> urls;
  qList<ConnectionData> data(1);
  mAnn.Secure().RegisterURLsEx(&call, &mResult, nullptr, {});
  Await(call);
  mAnn.Secure().RegisterURLsEx(&call, &mResult, &seen, std::make_unique<Token>());
  Await(call);
  mAnn.Secure().RequestURLs(&call, kAnn, &urls);
  Await(call);
  mAnn.Secure().RequestConnectionData(&call, 7, kBob, &data);
  Await(call);

  EXPECT_THAT(mBackEnd.requests,
              ElementsAre(Request(11, 1, urlList), Request(11, 4, urlList + kTokenBytes),
                          Request(11, 3, U32(0) + U32(kAnn)), Request(11, 2, U32(7) + U32(kBob))));
  EXPECT_TRUE(seen.IsPublic());
  ASSERT_EQ(urls.size(), 2u);
  EXPECT_EQ(urls.front().GetAddress(), "10.0.0.2");
  EXPECT_EQ(urls.back().GetInetAddress(), seen.GetInetAddress());
  EXPECT_TRUE(data.empty());
}

TEST_F(SecureConnectionTest, EachFailedConnectHasItsOwnResult) {
  mLog.Allow("ByteStream limit is exceeded");
  LogIn(mAnn, "ann");
  Console other;
  Authenticate(other, "bob");
  const struct {
    Console& console;
    StationURL url;
    Fault fault;
    uint32_t result;
  } cases[] = {
      {mAnn, StationURL("rudps:/"), Fault::None, 0x80050003},
      {mAnn, StationURL("rudps:/CID=5"), Fault::None, 0x8001000D},
      {mAnn, StationURL("rudps:/PID=5"), Fault::None, 0x8001000D},
      {other, mBackEnd.SecureURL(), Fault::ForeignResponse, 0x8001000D},
      {other, mBackEnd.SecureURL(), Fault::ShortResponse, 0x8001000D},
      {other, mBackEnd.SecureURL(), Fault::ForgedTicket, 0x80050001},
      {other, mBackEnd.SecureURL(), Fault::EchoedCheck, 0x8005000A},
  };
  for (const auto& test : cases) {
    SCOPED_TRACE(&test - cases);
    mBackEnd.fault = test.fault;
    EXPECT_EQ(ConnectSecurely(test.console, test.url), test.result);
    EXPECT_EQ(mEndPoint->IsConnected(), test.fault == Fault::EchoedCheck);
    EXPECT_FALSE(test.console.Tickets().FindTicket(test.url.GetPrincipalID()));
  }
}

TEST_F(SecureConnectionTest, BlockingConnectTimesOutAndMayThenBeClosed) {
  Authenticate(mAnn, "ann");
  EndPoint* endPoint = mAnn.stream->OpenEndPoint(mBackEnd.SecureURL());
  mBackEnd.fault = Fault::Silence;
  EXPECT_EQ(endPoint->_Connect(nullptr, nullptr, nullptr, 1000).GetCode(), 0x80050008u);
  endPoint->Close();
  RunFor(100);

  mBackEnd.fault = Fault::None;
  endPoint = mAnn.stream->OpenEndPoint(mBackEnd.SecureURL());
  EXPECT_EQ(endPoint->_Connect(nullptr, nullptr, nullptr, kTimeoutMs), Result::kSuccess);
  EXPECT_EQ(endPoint->_Disconnect(nullptr, kTimeoutMs), Result::kSuccess);
  EXPECT_TRUE(endPoint->IsNotConnected());
  EXPECT_EQ(endPoint->GetPrincipalID(), 0u);
  EXPECT_EQ(endPoint->GetConnectionID(), 0u);
  EXPECT_FALSE(endPoint->_Send(BufferOf({1}).Get(), EndPoint::kReliable));
}

TEST_F(SecureConnectionTest, StationsFindAndProveEachOtherByPrincipal) {
  Console bob;
  LogIn(mAnn, "ann");
  LogIn(bob, "bob");
  mAnn.credentials->SetAuthenticationConnection(mAnn.credentials->GetSecureConnection());
  ASSERT_TRUE(mAnn.Auth().Rebind(mAnn.credentials.Get()));
  const EndPoint* bobAtBackEnd = mBackEnd.FindLoginOf(kBob)->connection;
  mBackEnd.candidates = {{StationURL("rudp:/address=127.0.0.1;port=9;sid=1"), 55},
                         {bobAtBackEnd->GetURL(), bobAtBackEnd->GetConnectionID()}};

  mBackEnd.fault = Fault::ForgedTicket;
  EXPECT_EQ(ConnectSecurely(mAnn, StationURL("rudps:/PID=5")), 0x80050001u);
  EXPECT_FALSE(bob.stream->FindEndPointByPID(kAnn));

  mBackEnd.fault = Fault::None;
  ASSERT_EQ(ConnectSecurely(mAnn, StationURL("rudps:/PID=5")), 0x00010001u);
  EXPECT_EQ(mEndPoint->GetPrincipalID(), kBob);
  EXPECT_EQ(mEndPoint->GetConnectionID(), bob.credentials->GetConnectionID());
  const EndPoint* annAtBob = bob.stream->FindEndPointByPID(kAnn);
  ASSERT_TRUE(annAtBob);
  EXPECT_EQ(annAtBob->GetConnectionID(), kAnn);
  EXPECT_FALSE(bob.credentials->IsOwnConnection(annAtBob));
  EXPECT_TRUE(bob.credentials->IsOwnConnection(bob.stream->FindEndPointByPID(2)));

  CallContext call;
  ASSERT_TRUE(mAnn.manager.GetConnectionManager()->Disconnect(&call, mEndPoint));
  EXPECT_EQ(Await(call), 0x00010001u);
  EXPECT_FALSE(bob.stream->FindEndPointByPID(kAnn));
  EXPECT_FALSE(mAnn.stream->FindEndPointByPID(kBob));
}

TEST_F(SecureConnectionTest, CallFailsWhenTheServiceDiesUnderIt) {
  Authenticate(mAnn, "ann");
  StationURL withoutConnectionID = mBackEnd.SecureURL();
  withoutConnectionID.SetConnectionID(0);
  auto* connection = static_cast<SecureEndPoint*>(Open(mAnn, withoutConnectionID));
  mAnn.credentials->SetSecureConnection(connection);
  mAnn.Secure().Bind(mAnn.credentials.Get());

  mWire.SetConditions({.loss = 1});
  ProtocolCallContext call;
  ASSERT_TRUE(mAnn.Secure().RequestURLs(&call, kBob, nullptr));
  EXPECT_EQ(Await(call), 0x80010004u);
  EXPECT_TRUE(mAnn.Secure().IsFaulty());
  connection->CompleteClose();
}

TEST_F(SecureConnectionTest, RequestIsAdmittedOnlyWithAWholeTicketAndAuthenticator) {
  mLog.Allow("ByteStream limit is exceeded");
  Authenticate(mAnn, "ann");
  const Bytes session(16, 9), proof = U32(kBob) + U32(77) + U32(0x11223344);
  const Bytes ticket = Counted(Sealed(U32(kBob) + session, mBackEnd.KeyOf(kAnn)));
  const Bytes authenticator = Counted(Sealed(proof, Key(session)));
  const std::pair<Bytes, uint32_t> cases[] = {
      {ticket + authenticator, 0x11223345},
      {Counted(Sealed(U32(kBob) + session, mBackEnd.KeyOf(kBob))) + authenticator, 0},
      {Counted(Sealed(U32(kBob), mBackEnd.KeyOf(kAnn))) + authenticator, 0},
      {ticket + Counted(Sealed(proof, mBackEnd.KeyOf(kBob))), 0},
      {ticket + Counted(Sealed(U32(kBob), Key(session))), 0},
      // Neither another principal's id nor the back end's connection id is Bob's to claim.
      {ticket + Counted(Sealed(U32(2) + U32(77) + U32(5), Key(session))), 0},
      {ticket + Counted(Sealed(U32(kBob) + U32(1) + U32(5), Key(session))), 0},
      {ticket, 0},
      {U32(0xFFFFFFFF), 0},
  };
  for (const auto& [request, answer] : cases) {
    BitStream in(BufferOf(request)), out;
    uint32_t connectionID = 0;
    Ref<Ticket> opened;
    EXPECT_EQ(KerberosAuthentication::ValidateConnectionRequest(
                  &in, &out, kAnn, mAnn.Auth().GetCipher(), &connectionID, &opened),
              answer != 0);
    EXPECT_EQ(BytesOf(*out.GetBuffer()), Counted(U32(answer)));
    EXPECT_EQ(connectionID, answer != 0 ? 77u : 0u);
  }
}

}  // namespace
}  // namespace Dideze
