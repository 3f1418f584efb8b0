#include "middleware/backend/accounts/AccountManagementProtocol.h"
#include "middleware/backend/auth/TicketGrantingProtocolClient.h"
#include "middleware/backend/matchmaking/CompetitionClient.h"
#include "middleware/backend/matchmaking/MatchMakingProtocol.h"
#include "middleware/backend/messaging/MessagingProtocol.h"
#include "middleware/backend/services/FriendsClient.h"
#include "middleware/backend/services/PersistentStoreClient.h"
#include "middleware/backend/services/ServiceTest.h"

namespace Dideze {
namespace {

/// Calls methods that have no stub.
class DeclaredResultsTest : public ServiceTest {
 protected:
  template <class Client, class... Results>
  bool Succeeds(uint32_t method, const Bytes& answer, Results*... results) {
    Client client;
    Broker().RegisterProtocol(&client);
    client.SetOutgoingConnection(mConnection);
    EXPECT_TRUE(client.Call(&mContext, method, results...));
    ExpectRequest(client.GetProtocolID(), method, {});
    Answer(answer);
    Broker().UnregisterProtocol(&client);
    return mContext.GetState() == CallContext::CallSuccess;
  }

  template <class Client>
  void ExpectNeedsAllOf(uint32_t method, Bytes answer) {
    SCOPED_TRACE(testing::Message() << int(Client::kProtocolID) << '.' << method);
    EXPECT_TRUE(Succeeds<Client>(method, answer));
    answer.pop_back();
    EXPECT_FALSE(Succeeds<Client>(method, answer));
  }
};

TEST_F(DeclaredResultsTest, AnAnswerMustHoldThemAllThoughNobodyTakesThem) {
  AllowDamage();
  const Bytes yes{1};
  ExpectNeedsAllOf<TicketGrantingProtocolClient>(5, Text("a"));
  ExpectNeedsAllOf<FriendsProtocolClient>(9, U32(1) + U32(7));
  ExpectNeedsAllOf<MatchMakingProtocolClient>(9, U32(1) + U32(2) + U32(3) + Text("a"));
  ExpectNeedsAllOf<MessagingProtocolClient>(7, U32(2));
  ExpectNeedsAllOf<PersistentStoreProtocolClient>(4, yes + U32(2) + Bytes{8, 9});
  ExpectNeedsAllOf<AccountManagementProtocolClient>(19, Bytes(24, 0));
  ExpectNeedsAllOf<CompetitionProtocolClient>(3, yes + U32(1) + U32(7));
  ExpectNeedsAllOf<MatchMakingProtocolExtClient>(3, U32(1) + U32(2) + Text("a") + Text("b"));
}

TEST_F(DeclaredResultsTest, ACallerMayTakeOnlyTheFirst) {
  AllowDamage();
  bool first = false;
  EXPECT_FALSE(Succeeds<MatchMakingProtocolClient>(29, {1}, &first));
  EXPECT_FALSE(first);
  EXPECT_TRUE(Succeeds<MatchMakingProtocolClient>(29, Bytes{1} + U32(0), &first));
  EXPECT_TRUE(first);
}

}  // namespace
}  // namespace Dideze
