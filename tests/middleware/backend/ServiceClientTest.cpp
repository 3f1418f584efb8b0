#include "middleware/backend/client/SandboxConnectionInfo.h"
#include "middleware/backend/client/ServiceClient.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/rmc/ClientProtocol.h"
#include "middleware/support/net/TransportTest.h"

namespace Dideze {
namespace {

using testing::ElementsAre;

struct OneProtocolClient : ServiceClient {
  OneProtocolClient() : ServiceClient(Type::Friends) { protocol.SetProtocolID(20); }
  ~OneProtocolClient() override { UnregisterProtocols(); }
  bool RegisterProtocols() override { return RegisterProtocol(&protocol); }

  ClientProtocol protocol{0};
};

class ServiceClientTest : public TransportTest {
 protected:
  EndPoint* NewEndPoint(uint16_t port) {
    return mManager.GetStream()->OpenEndPoint(
        StationURL(InetAddress(InetAddress::kLoopback, port)));
  }
  void SetUp() override { ASSERT_TRUE(mManager.Initialize(0, 1, 0)); }

  ClientStreamManager mManager{StreamType::BackEnd};
  Credentials mCredentials{3, &mManager};
};

TEST_F(ServiceClientTest, CredentialsChooseTheConnectionByProtocol) {
  EndPoint *authentication = NewEndPoint(1), *secure = NewEndPoint(2), *special = NewEndPoint(3);
  mCredentials.SetAuthenticationConnection(authentication);
  mCredentials.SetSecureConnection(secure);
  mCredentials.SetSpecialSecureConnection(special);
  mCredentials.SetSpecialProtocolList({0, 10, 21});
  EXPECT_EQ(mCredentials.GetConnection(0), nullptr);
  EXPECT_EQ(mCredentials.GetConnection(10), authentication);
  EXPECT_EQ(mCredentials.GetConnection(20), secure);
  EXPECT_EQ(mCredentials.GetConnection(21), special);

  mCredentials.Logout();
  EXPECT_EQ(mCredentials.GetConnection(20), nullptr);
  EXPECT_FALSE(OneProtocolClient().Bind(&mCredentials));
}

TEST_F(ServiceClientTest, BindingGivesAndTakesTheConnection) {
  EndPoint* secure = NewEndPoint(2);
  secure->SetConnectionState(EndPoint::Connected);
  mCredentials.SetSecureConnection(secure);
  OneProtocolClient client, rival;
  EXPECT_TRUE(client.Unbind());
  EXPECT_FALSE(client.Bind(nullptr));
  ASSERT_TRUE(client.Bind(&mCredentials));
  EXPECT_EQ(client.protocol.GetOutgoingConnection(), secure);
  EXPECT_TRUE(client.IsConnected());

  EXPECT_FALSE(rival.Bind(&mCredentials));
  EXPECT_FALSE(rival.IsConnected());
  client.Unbind();
  EXPECT_EQ(client.protocol.GetOutgoingConnection(), nullptr);
  EXPECT_TRUE(client.UnregisterProtocols());
  EXPECT_TRUE(rival.Bind(&mCredentials));
}

TEST_F(ServiceClientTest, ExtraProtocolNeedsAHighIDAndAConnection) {
  ClientProtocol low(0), early(0), late(0);
  OneProtocolClient client;
  client.Bind(&mCredentials);
  EXPECT_FALSE(client.RegisterExtraProtocol(&early, 110));
  mCredentials.SetSecureConnection(NewEndPoint(2));
  EXPECT_FALSE(client.RegisterExtraProtocol(&low, 99));
  EXPECT_TRUE(client.RegisterExtraProtocol(&late, 100));
  EXPECT_FALSE(client.RegisterExtraProtocol(&late));

  mLog.Take();
  EXPECT_FALSE(client.UnregisterProtocol(&low));
  EXPECT_THAT(mLog.Take(), ElementsAre("(Fatal) The protocol is not found in the list (it was "
                                       "possibly never registered)"));
}

TEST_F(ServiceClientTest, StreamManagerFallsBackOnlyWhenAllowed) {
  mLog.Allow("failed to listen");
  constexpr uint16_t kBusyPort = 4000;
  const auto squatter = mWire.Create();
  ASSERT_TRUE(squatter->Bind(kBusyPort));
  EXPECT_FALSE(mManager.Initialize(0, 2, 0));

  ClientStreamManager second(StreamType::BackEnd);
  EXPECT_FALSE(second.Initialize(kBusyPort, 2, StreamManager::kExactAddress));
  EXPECT_FALSE(second.Initialize(kBusyPort + 1, 1, StreamManager::kExactAddress));
  EXPECT_EQ(Transport().GetNbListeningPorts(), 1u);
  ASSERT_TRUE(second.Initialize(kBusyPort, 1, 0));
  EXPECT_EQ(second.GetPort(), mManager.GetPort());
  EXPECT_NE(second.GetStream()->GetStreamID(), 1);
}

TEST_F(ServiceClientTest, DistinctPortIsNotPublished) {
  const qList<StationURL> published = Network::GetInstance()->GetLocalURLs();
  StreamManager::s_ssUseDistinctPort.SetValue(1);
  ClientStreamManager second(StreamType::BackEnd);
  EXPECT_TRUE(second.Initialize(0, 0, 0));
  StreamManager::s_ssUseDistinctPort.SetValue(0);
  EXPECT_NE(second.GetPort(), mManager.GetPort());
  EXPECT_EQ(second.GetStream()->GetPreferredPortNumber(), second.GetPort());
  EXPECT_EQ(Network::GetInstance()->GetLocalURLs(), published);
}

TEST_F(ServiceClientTest, AccessKeyIsCutAndReachesOnlyLaterManagers) {
  StreamSettings expected;
  expected.SetKey(std::string(127, 'k'));
  StreamManager::SetSandboxAccessKey(std::string(200, 'k'));
  EXPECT_EQ(StreamManager::GetSandboxAccessKey().GetLength(), 127u);
  EXPECT_NE(Settings(StreamType::BackEnd).checksumSeed, expected.checksumSeed);
  const ClientStreamManager later(StreamType::BackEnd);
  EXPECT_EQ(Settings(StreamType::BackEnd).checksumSeed, expected.checksumSeed);
  StreamManager::SetSandboxAccessKey("");
}

TEST_F(ServiceClientTest, InvalidSandboxSettingsAreKeptWithAWarning) {
  mLog.Take();
  EXPECT_EQ(SandboxConnectionInfo("host", 1, "guest", "").GetCredentialsProd().host, "host");
  EXPECT_TRUE(mLog.Take().empty());
  using Host = SandboxConnectionInfo::HostCredentials;
  for (const Host& bad :
       {Host{"", 1, "guest", "p"}, {"host", 0, "guest", "p"}, {"host", 1, "", "p"}}) {
    const SandboxConnectionInfo info(bad.host, bad.port, bad.userName, bad.password);
    EXPECT_EQ(info.GetCredentialsProd().password, "p");
    EXPECT_THAT(mLog.Take(), ElementsAre("(Warning) SandboxConnectionInfo: Invalid credentials for "
                                         "all environment(s)."));
  }
}

}  // namespace
}  // namespace Dideze
