// The middleware's clients against duvi-backend in another process.

#include <poll.h>

#include "game/net/server/VeltranoGathering.h"
#include "game/online/protocols/QKDaziClient.h"
#include "game/online/protocols/QKEntitiesClient.h"
#include "game/online/protocols/QKLeaderboardsClient.h"
#include "game/online/protocols/QKScoresClient.h"
#include "middleware/backend/accounts/AccountManagementClient.h"
#include "middleware/backend/auth/KerberosAuthentication.h"
#include "middleware/backend/client/BackEndResult.h"
#include "middleware/backend/client/StreamManager.h"
#include "middleware/backend/login/BackEndServices.h"
#include "middleware/backend/matchmaking/MatchMakingClient.h"
#include "middleware/backend/messaging/MessagingClient.h"
#include "middleware/backend/secure/SecureStream.h"
#include "middleware/backend/services/FriendsClient.h"
#include "middleware/backend/services/NATTraversalClient.h"
#include "middleware/base/BitStream.h"
#include "middleware/core/Scheduler.h"
#include "middleware/support/MiddlewareTest.h"
#include "platform/machine/Storage.h"
#include "support/TempFolder.h"
#include "support/backend/BackEndProcess.h"
#include "support/backend/OwnPorts.h"

namespace Dideze {
namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;
using testing::Not;

constexpr const char* kHost = "127.0.0.1";

/// The clients of one login.
struct Clients : MessagingNotificationHandler {
  explicit Clients(Credentials* login) : id(login->GetPrincipalID()) {
    EXPECT_TRUE(matchMaking.Bind(login) && messaging.Bind(login) && friends.Bind(login) &&
                matchMaking.RegisterExtraProtocol(&search) &&
                matchMaking.RegisterExtraProtocol(&entities) &&
                matchMaking.RegisterExtraProtocol(&scores) &&
                matchMaking.RegisterExtraProtocol(&boards) &&
                matchMaking.RegisterExtraProtocol(&battles));
    matchMaking.RegisterPrototype(std::make_unique<VeltranoGathering>());
    messaging.RegisterMessagingNotificationHandler(this);
  }

  void DeliverInstantMessage(const DataHolder& message) override {
    delivered.push_back(*message.As<TextMessage>());
  }

  uint32_t id;
  CustomMatchMakingClient search;
  QKEntitiesClient entities;
  QKScoresClient scores;
  QKLeaderboardsClient boards;
  QKDaziClient battles;
  MatchMakingClient matchMaking;
  MessagingClient messaging{true};
  FriendsClient friends;
  std::vector<TextMessage> delivered;
};

struct Player {
  Clients* operator->() { return clients.get(); }

  String name;
  Selvane services{};
  std::unique_ptr<Clients> clients{};
};

class BackEndTest : public MiddlewareTest {
 protected:
  BackEndTest() { mLog.Allow("trying to bind UDP port"); }
  ~BackEndTest() override {
    LogOut(mAnn);
    LogOut(mBob);
    EXPECT_THAT(mBackEnd.Stop(), Not(HasSubstr("secret")));
    EXPECT_THAT(mLog.Take(), Not(testing::Contains(HasSubstr("secret"))));
  }

  std::string Configure() {
    Network::UseCompressionAlgorithm(Network::LZo);
    StreamManager::SetSandboxAccessKey("key-secret");
    UseOwnPorts();
    const std::string path = mFolder.Path() + "/server.dta";
    platform::WriteWholeFile(
        path, R"((port 1) (access_key "key-secret") (guest_password "guest-secret"))");
    return path;
  }

  std::string DescribeBattle() {
    const std::string path = mFolder.PathOf("battles.dta");
    platform::WriteWholeFile(path, R"(
        (house_bands)
        (battles
           (duel (title "Löwe’s Den – Again") (description "") (location a_b_01) (hours 1) (songs))))");
    return path;
  }

  /// While there is a back end to wait for, the clock runs no faster than its own.
  void Await(const std::function<bool()>& done) {
    EXPECT_TRUE(RunUntil(
        [&] {
          if (mBackEnd.IsResponsive()) poll(nullptr, 0, kTickMs);
          return done();
        },
        100'000));
  }

  qResult Finish(bool sent = true) {
    EXPECT_TRUE(sent);
    Await([&] { return !mCall.CallIsInProgress(); });
    return mCall.GetOutcome();
  }

  qResult CreateAccount(const Player& player) {
    return Finish(AccountManagementClient::CreateAccount(&mCall, "guest-secret", kHost,
                                                         mBackEnd.Port(), player.name,
                                                         player.name + "-secret", 32, ""));
  }

  qResult LogIn(Player& player, const String& suffix = "-secret") {
    Credentials* login = nullptr;
    const qResult result = Finish(player.services.Login(&mCall, player.name, player.name + suffix,
                                                        kHost, mBackEnd.Port(), &login));
    if (result) player.clients = std::make_unique<Clients>(login);
    return result;
  }

  void Enrol(Player& player) {
    ASSERT_TRUE(CreateAccount(player));
    ASSERT_TRUE(LogIn(player));
  }

  void LogOut(Player& player) {
    player.clients.reset();
    EXPECT_TRUE(Finish(player.services.Logout(&mCall)));
  }

  GatheringHolder Host(
      Player& host, void (*describe)(VeltranoGathering&) = [](auto&) {}) {
    auto record = std::make_unique<VeltranoGathering>();
    record->modeID = 7;
    record->isPublic = true;
    record->customs = {{5, 1, 1, 2}};
    record->snapshot = Buffer(Bytes{1, 2, 3});
    describe(*record);
    GatheringHolder gathering(std::move(record));
    EXPECT_TRUE(Finish(host->matchMaking.RegisterGathering(&mCall, gathering)));
    return gathering;
  }

  std::vector<uint32_t> Search(Player& player, bool ranked = false) {
    qList<GatheringHolder> found;
    EXPECT_TRUE(Finish(player->search.CallCustomFind(
        &mCall, 0, 7, ranked, {5, 1, 0, 1}, {CustomMatchMakingClient::kAnyOffset, 8}, &found)));
    std::vector<uint32_t> ids;
    for (const GatheringHolder& gathering : found) ids.push_back(gathering->id);
    return ids;
  }

  void PassAGathering() {
    const uint32_t id = Host(mAnn)->id;
    EXPECT_THAT(Search(mBob), ElementsAre(id));
    GatheringHolder found;
    ASSERT_TRUE(Finish(mBob->matchMaking.FindByID(&mCall, id, &found)));
    EXPECT_EQ(found->hostID, mAnn->id);
    EXPECT_THAT(BytesOf(found.As<VeltranoGathering>()->snapshot), ElementsAre(1, 2, 3));
    EXPECT_TRUE(Finish(mAnn->matchMaking.UnregisterGathering(&mCall, id)));
    EXPECT_FALSE(Finish(mBob->matchMaking.FindByID(&mCall, id, &found)));
  }

  void PassAMessage() {
    auto text = std::make_unique<TextMessage>();
    text->body = "Encore?";
    text->senderID = mBob->id;
    EXPECT_TRUE(Finish(mAnn->messaging.DeliverMessage(
        &mCall, {mBob->id, MessageRecipient::kPrincipal}, std::move(text), 0, 0)));
    Await([&] { return !mBob->delivered.empty(); });
    const TextMessage message = mBob->delivered.at(0);
    EXPECT_EQ(std::tuple(message.senderID, message.senderName, message.body),
              std::tuple(mAnn->id, "ann", "Encore?"));

    qList<DataHolder> stored;
    EXPECT_TRUE(Finish(mAnn->messaging.RetrieveMessages(&mCall, {message.id}, &stored, true)));
    EXPECT_THAT(stored, IsEmpty());
    EXPECT_TRUE(Finish(mBob->messaging.RetrieveMessages(&mCall, {message.id}, &stored, true)));
    EXPECT_EQ(stored.size(), 1u);
    EXPECT_TRUE(Finish(mBob->messaging.DeleteMessages(&mCall, {message.id})));
    qList<UserMessage> headers;
    EXPECT_TRUE(Finish(mBob->messaging.GetMessageHeaders(&mCall, {0, 20}, &headers)));
    EXPECT_TRUE(headers.empty());
  }

  /// A connection that bypasses the login.
  EndPoint* Connect(uint16_t port, Buffer* request) {
    StationURL url(InetAddress(InetAddress::kLoopback, port));
    url.SetStreamID(1);
    EndPoint* connection = nullptr;
    Finish(mIntruder.GetConnectionManager()->ConnectImpl(&mCall, request, nullptr, {url},
                                                         &connection, 500));
    return connection;
  }

  TempFolder mFolder;
  BackEndProcess mBackEnd{
      {"--settings", Configure(), "--battles", DescribeBattle(), "--data", mFolder.PathOf("data")}};
  ProtocolCallContext mCall;
  ClientStreamManager mIntruder{StreamType::BackEnd};
  Player mAnn{"ann"}, mBob{"bob"};
};

TEST_F(BackEndTest, PlayersEnrolGatherAndWriteAndThenDoItAllAgain) {
  for (const qResult creation : {Result::kSuccess, Result::kUsernameTaken}) {
    for (Player* player : {&mAnn, &mBob}) {
      EXPECT_EQ(CreateAccount(*player), creation);
      ASSERT_TRUE(LogIn(*player));
    }
    PassAGathering();
    PassAMessage();
    LogOut(mAnn);
    LogOut(mBob);
  }
}

TEST_F(BackEndTest, AMachineMayBeOnManyNetworks) {
  for (uint32_t network = 0; network < 20; ++network) {
    Network::GetInstance()->AddLocalURL(StationURL(InetAddress(0x0A000001 + (network << 8), 9103)));
  }
  Enrol(mAnn);
  qList<StationURL> band;
  ASSERT_TRUE(
      Finish(mAnn.services.GetSecureConnectionClient()->RequestURLs(&mCall, mAnn->id, &band)));
  // The back end runs on the same machine, and does not see at which address others reach it.
  qList<StationURL> tried = band;
  TransportAdapter().SortAndFilterTargetURLs({StationURL("rudp:/address=10.0.3.2")}, &tried);
  EXPECT_THAT(tried, testing::Contains(testing::Property(&StationURL::GetAddress, "10.0.3.1")));

  band.insert(band.end(), band.begin(), band.end());
  NATTraversalClient traversal;
  ASSERT_TRUE(traversal.Bind(mAnn.services.GetCredentials()));
  auto* protocol = static_cast<NATTraversalProtocolClient*>(
      mAnn.services.GetStreamManager()->GetProtocolRequestBroker()->GetProtocol(
          NATTraversalProtocolClient::kProtocolID));
  EXPECT_TRUE(Finish(protocol->CallRequestProbeInitiation(&mCall, band)));
}

TEST_F(BackEndTest, AnUnknownNameAndAWrongPasswordAreRefused) {
  EXPECT_EQ(LogIn(mAnn).GetCode(), 0x80030064);
  ASSERT_TRUE(CreateAccount(mAnn));
  EXPECT_EQ(LogIn(mAnn, "-guess-secret").GetCode(), 0x80030065);
  EXPECT_TRUE(LogIn(mAnn));
}

TEST_F(BackEndTest, NothingIsServedWithoutAGenuineTicket) {
  Enrol(mAnn);
  ASSERT_TRUE(mIntruder.Initialize(0, 0, 0));
  const Key guess(Bytes(16, 1));
  ByteStream content;
  content << mAnn->id << Buffer(guess.GetContent());
  Buffer sealed;
  KerberosEncryption::Encrypt(*content.GetBuffer(), &sealed, guess);
  BitStream request;
  uint32_t check = 0;
  KerberosAuthentication::PrepareConnectionRequest(&request,
                                                   *mAnn.services.GetAuthenticationClient(),
                                                   Ticket(sealed, mAnn->id, 2, guess), &check);
  EXPECT_FALSE(Connect(mBackEnd.Port() + 1, request.GetBuffer()));
  EXPECT_EQ(mCall.GetOutcome(), Result::kConnectionFailure);

  MatchMakingProtocolClient matchMaking;
  mIntruder.GetProtocolRequestBroker()->RegisterProtocol(&matchMaking);
  matchMaking.SetOutgoingConnection(Connect(mBackEnd.Port(), nullptr));
  EXPECT_EQ(Finish(matchMaking.CallUnregisterGathering(&mCall, nullptr, 1)), Result::kAccessDenied);
  mIntruder.GetProtocolRequestBroker()->UnregisterProtocol(&matchMaking);
}

TEST_F(BackEndTest, ASilentBackEndFailsTheLogin) {
  mBackEnd.Freeze();
  EXPECT_EQ(LogIn(mAnn), Result::kConnectionFailure);
  EXPECT_FALSE(mAnn.services.GetCredentials());
}

TEST_F(BackEndTest, ABackEndThatDiesInMidCallFailsItAndEndsTheLogin) {
  Enrol(mAnn);
  mBackEnd.Freeze();
  ASSERT_TRUE(mAnn->matchMaking.FindByID(&mCall, 1, nullptr));
  RunFor(100);
  mBackEnd.Kill();
  EXPECT_EQ(Finish(), Result::kOperationAborted);
  EXPECT_FALSE(mAnn.services.IsConnected());
}

TEST_F(BackEndTest, EveryAnsweredCallOutlivesAKill) {
  constexpr QKGuid kCharacter{1, 2, 3, 4}, kBand{5, 6, 7, 8};
  constexpr uint32_t kBattle = 1;
  const auto idsOf = [](const auto& list, auto field) {
    std::vector<uint32_t> ids;
    for (const auto& item : list) ids.push_back(item.*field);
    return ids;
  };
  Enrol(mAnn);
  Enrol(mBob);
  const uint32_t ann = mAnn->id, bob = mBob->id;
  EXPECT_TRUE(Finish(mAnn->friends.AddFriend(&mCall, bob, 0, "")));
  EXPECT_TRUE(Finish(mBob->friends.AcceptFriendship(&mCall, ann)));
  for (const char* body : {"One", "Two", "Three"}) {
    auto text = std::make_unique<TextMessage>();
    text->body = body;
    EXPECT_TRUE(Finish(mAnn->messaging.DeliverMessage(&mCall, {bob, MessageRecipient::kPrincipal},
                                                      std::move(text), 0, 0)));
  }
  EXPECT_TRUE(Finish(mBob->messaging.DeleteMessages(&mCall, {2})));
  const QKCharacter character{.m_strName = "Roxy", .m_bufData = Buffer(Bytes{9, 8})};
  EXPECT_TRUE(Finish(
      mAnn->entities.CallUpdateCharacter(&mCall, kCharacter, character, 0, nullptr, nullptr)));
  EXPECT_TRUE(Finish(mAnn->entities.CallUpdateDuvi(&mCall, kBand, {.m_strName = "The Kept"}, 0,
                                                   {kCharacter}, {}, nullptr, nullptr)));
  EXPECT_TRUE(Finish(mAnn->scores.CallRecordDuviScore(&mCall, kBand, "song", 700, 900, 50)));
  EXPECT_TRUE(Finish(mBob->scores.CallRecordSoloScore(&mCall, bob, 1, "song", 500, 500, 2)));
  EXPECT_TRUE(Finish(mAnn->scores.CallRecordSoloScore(&mCall, ann, 1, "song", 500, 500, 2)));
  EXPECT_TRUE(Finish(
      mAnn->battles.CallRecordBattleScore(&mCall, kBattle, kBand, 123'456, 4, {ann}, nullptr)));

  mBackEnd.Kill();
  LogOut(mAnn);
  LogOut(mBob);
  mBackEnd.StartAgain();
  ASSERT_TRUE(LogIn(mAnn));
  ASSERT_TRUE(LogIn(mBob));
  EXPECT_EQ(std::pair(mAnn->id, mBob->id), std::pair(ann, bob));

  qList<FriendData> friends;
  EXPECT_TRUE(Finish(mAnn->friends.GetDetailedFriends(&mCall, &friends)));
  EXPECT_THAT(idsOf(friends, &FriendData::principalID), ElementsAre(bob));
  qList<UserMessage> headers;
  EXPECT_TRUE(Finish(mBob->messaging.GetMessageHeaders(&mCall, {0, 20}, &headers)));
  EXPECT_THAT(idsOf(headers, &UserMessage::id), ElementsAre(3, 1));

  QKDuviProfile profile;
  EXPECT_TRUE(Finish(mBob->entities.CallGetDuvi(&mCall, kBand, &profile)));
  EXPECT_EQ(std::tuple(profile.band.m_strName, profile.tourScore, profile.fans),
            std::tuple("The Kept", 900u, 50u));
  ASSERT_EQ(profile.members.size(), 1u);
  EXPECT_EQ(profile.members.front().m_strName, "Roxy");
  EXPECT_EQ(Finish(mBob->entities.CallUpdateCharSecData(&mCall, kCharacter, 1, nullptr)),
            Result::kAccessDenied);

  qList<QKSoloResults> rows;
  EXPECT_TRUE(
      Finish(mBob->boards.CallGetSoloHighScoresByRankRange(&mCall, 1, "song", 1, 10, &rows)));
  EXPECT_THAT(idsOf(rows, &QKSoloResults::m_uiPID), ElementsAre(ann, bob));
  qList<QKDaziBattleRow> results;
  EXPECT_TRUE(
      Finish(mBob->battles.CallGetBattleResultsByDuvi(&mCall, kBattle, kBand, 1, 0, &results)));
  EXPECT_THAT(idsOf(results, &QKDaziBattleRow::score), ElementsAre(123'456));
}

// A game takes its texts in Latin-1, and cuts one at the first letter that this lacks.
TEST_F(BackEndTest, ABattlesTitleReachesAGameWhole) {
  String::s_uiDefaultStringEncoding = String::kLatin1;
  Enrol(mAnn);
  qList<QKDaziOpenBattleInfo> open;
  EXPECT_TRUE(Finish(mAnn->battles.CallGetOpenBattles(&mCall, {}, "B", "eng", &open)));
  ASSERT_EQ(open.size(), 1u);
  EXPECT_EQ(open.front().displayName, "L\xF6we's Den - Again");
}

TEST_F(BackEndTest, WhatIsNotServedFailsAtOnce) {
  Enrol(mAnn);
  EXPECT_EQ(Finish(mAnn->search.Call(&mCall, 99)), Result::kNotImplemented);
  ServiceProtocol<ClientProtocol, 127> unknown;
  mAnn->friends.RegisterExtraProtocol(&unknown);
  EXPECT_EQ(Finish(unknown.Call(&mCall, 1)), Result::kNotImplemented);
  mAnn->friends.UnregisterProtocol(&unknown);
}

TEST_F(BackEndTest, ASearchFindsTheOpenGatheringsOfOthersThatSuitIt) {
  Enrol(mAnn);
  Enrol(mBob);
  Host(mBob);
  Host(mAnn, [](auto& g) { g.isPublic = false; });
  Host(mAnn, [](auto& g) { g.modeID = 8; });
  Host(mAnn, [](auto& g) { g.customs[0] = 6; });
  Host(mAnn, [](auto& g) { g.customs[3] = 0; });
  Host(mAnn, [](auto& g) { g.ranked = true, g.customs[1] = 2; });
  const GatheringHolder ranked = Host(mAnn, [](auto& g) { g.ranked = true, g.customs[3] = 0; });
  const GatheringHolder open = Host(mAnn);
  EXPECT_THAT(Search(mBob), ElementsAre(open->id));
  EXPECT_THAT(Search(mBob, true), ElementsAre(ranked->id));

  EXPECT_EQ(Finish(mBob->matchMaking.UpdateGathering(&mCall, open)), Result::kAccessDenied);
  EXPECT_EQ(Finish(mBob->matchMaking.UnregisterGathering(&mCall, open->id)), Result::kAccessDenied);
  EXPECT_TRUE(Finish(mBob->matchMaking.Participate(&mCall, open->id, "")));
  EXPECT_EQ(Finish(mBob->matchMaking.UpdateSessionHost(&mCall, open->id)), Result::kAccessDenied);
  EXPECT_TRUE(Finish(mAnn->matchMaking.SetState(&mCall, open->id, VeltranoGathering::kPlaying)));
  EXPECT_TRUE(Finish(mAnn->matchMaking.UpdateGathering(&mCall, open)));
  EXPECT_THAT(Search(mBob), IsEmpty());

  LogOut(mAnn);
  EXPECT_THAT(Search(mBob, true), IsEmpty());
}

TEST_F(BackEndTest, WhatIsFarLargerThanAGameSendsIsNotKept) {
  constexpr QKGuid kGuid{1, 2, 3, 4};
  const String text(std::string(20'000, 'x'));
  Enrol(mAnn);
  for (const size_t size : {20'000, 100'000}) {
    const QKCharacter character{.m_strName = "Roxy", .m_bufData = Buffer(Bytes(size))};
    mAnn->entities.CallUpdateCharacter(&mCall, kGuid, character, 0, nullptr, nullptr);
    EXPECT_EQ(Finish(), Result::kInvalidArgument);
  }
  mAnn->entities.CallUpdateDuvi(&mCall, kGuid, {.m_strName = "The Heavy", .m_strLogo = text}, 0, {},
                                {}, nullptr, nullptr);
  EXPECT_EQ(Finish(), Result::kInvalidArgument);
  auto letter = std::make_unique<TextMessage>();
  letter->body = text;
  mAnn->messaging.DeliverMessage(&mCall, {mAnn->id, MessageRecipient::kPrincipal},
                                 std::move(letter), 0, 0);
  EXPECT_EQ(Finish(), Result::kInvalidArgument);
  EXPECT_FALSE(Finish(mAnn->entities.CallGetDuvi(&mCall, kGuid, nullptr)));
}

}  // namespace
}  // namespace Dideze
