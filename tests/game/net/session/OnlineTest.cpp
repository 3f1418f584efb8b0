#include "backend/BackEndServer.h"
#include "backend/services/MatchMakingService.h"
#include "engine/os/user/PlatformMgr.h"
#include "game/net/peer/Declarations.h"
#include "game/net/peer/DidezeSession.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/server/Server.h"
#include "game/net/session/NetSession.h"
#include "game/net/support/LocalBackEnd.h"
#include "game/net/support/NetTest.h"
#include "game/net/support/PlainGame.h"
#include "middleware/backend/console/NintendoClient.h"
#include "middleware/support/StationProcess.h"
#include "middleware/voice/VoiceChannel.h"
#include "platform/machine/Clock.h"
#include "platform/machine/Storage.h"
#include "support/backend/OwnPorts.h"

using Dideze::StationProcess;
using testing::Contains;
using testing::ElementsAre;

namespace {

constexpr int kMode = 3;

// Each process has its own.
std::optional<PlainGame> sGame;
std::vector<Friend> sFriends;

void LogIn(const char* name, uint16_t port) {
  // Whoever shares a folder is the same player, who has taken another name.
  platform::SetUserFolder(platform::UserFolder() + '/' + name);
  sGame->localNetwork = false;
  Server& server = *TheNet->GetServer();
  server.SetAddress("127.0.0.1:" + std::to_string(port));
  server.SetUsername(name);
  server.Login();
}

bool IsReady() { return TheNetSession->NumPlayers() == 1 && !TheNetSession->IsBusy(); }

/// Ann here, with the back end, and Bob and Cat each in a process of their own. All have logged in
/// and made a session. They talk over real sockets, and their clocks are stepped together.
class OnlineTest : public NetTest {
 protected:
  OnlineTest() {
    OnOthers([] {
      for (const char* noise : {"UDP", "unknown client protocol"}) StationProcess::Allow(noise);
    });
    OnAll([] { UseOwnPorts(), sGame.emplace(); });
    mBackEnd.emplace();
    const uint16_t port = (*mBackEnd)->GetPort();
    LogIn("Ann", port);
    Await([] { return TheNet->IsServerConnected(); });
    mBob.Run([port] { LogIn("Bob", port); });
    mCat.Run([port] { LogIn("Cat", port); });
    AwaitOnAll([] { return TheNet->IsServerConnected(); });
    OnAll([] { TheNetSession->Reset(0); });
    AwaitOnAll([] { return IsReady(); });
    OnAll([] { TheNetSession->Settings().SetMode("qp", kMode); });
    TheNetSession->AddSink(&mEvents);
    TheNet->GetSearcher()->AddSink(&mEvents);
  }

  ~OnlineTest() override {
    OnAll([] { TheNetSession->Clear(), TheNet->GetServer()->Logout(); });
    AwaitOnAll([] { return !DidezeSession::StillDeleting(); });
    mBackEnd.reset();
    sGame.reset();
  }

  void OnOthers(auto action) {
    for (StationProcess* other : {&mBob, &mCat}) {
      if (other->IsAlive()) other->Run(action);
    }
  }

  void OnAll(auto action) {
    action();
    OnOthers(action);
  }

  void Await(const std::function<bool()>& done) {
    RunUntil([&] { return OnOthers([] { Frame(); }), done(); });
  }

  void AwaitOnAll(auto done) {
    Await([&] { return done() && (!mBob.IsAlive() || mBob.Run(done)) && mCat.Run(done); });
  }

  void RunFrames(int count) {
    Await([&] { return --count < 0; });
  }

  const auto& Gatherings() {
    return (*mBackEnd)->FindService<Dideze::MatchMakingService>()->GetEntries();
  }

  static void StartSearch() {
    TheNet->GetSearcher()->StartSearching(0, {kMode, false, SearchSettings::kOrdinary});
  }

  /// Null when there is none.
  NetSearchResult* FindBob() {
    mBob.Run([] { TheNetSession->Settings().SetPublic(true); });
    RunFrames(20);
    StartSearch();
    Await([] { return !TheNet->GetSearcher()->IsSearching(); });
    return TheNet->GetSearcher()->GetNextResult();
  }

  /// The events of that.
  std::vector<String> Join(NetSearchResult* result) {
    mEvents.Take();
    EXPECT_TRUE(result && TheNetSession->Join(result));
    Await([] { return !TheNetSession->IsBusy(); });
    return mEvents.Take();
  }

  void GatherAtBobs() {
    ASSERT_THAT(Join(FindBob()), Contains("join_result 0 0"));
    mCat.Run([] { StartSearch(); });
    Await([&] { return mCat.Run([] { return !TheNet->GetSearcher()->IsSearching(); }); });
    mCat.Run([] { TheNetSession->Join(TheNet->GetSearcher()->GetNextResult()); });
    AwaitOnAll([] { return TheNetSession->NumPlayers() == 3; });
  }

  template <class Request>
  void Complete(Request request, bool success = true) {
    EventLog requester;
    ASSERT_TRUE(request(&requester));
    std::vector<String> answer;
    Await([&] { return !(answer = requester.Take()).empty(); });
    EXPECT_THAT(answer,
                ElementsAre(success ? "platform_mgr_op_complete 1" : "platform_mgr_op_complete 0"));
  }

  std::vector<String> FriendNames(PlatformMgr::FriendType type) {
    RunFrames(10);
    sFriends.clear();
    Complete([&](auto* to) { return ThePlatformMgr->EnumerateFriends(0, sFriends, to, type); });
    std::vector<String> names;
    for (const Friend& known : sFriends)
      names.push_back(PlatformMgr::ConvertUsername(known.username));
    std::ranges::sort(names);
    return names;
  }

  std::vector<OnlineMessage> Messages() {
    std::vector<OnlineMessage> messages;
    Complete([&](auto* to) { return ThePlatformMgr->EnumerateMessages(0, messages, to); });
    return messages;
  }

  StationProcess mBob{[] { sGame.reset(); }};
  StationProcess mCat{[] { sGame.reset(); }};
  std::optional<LocalBackEnd> mBackEnd;
  EventLog mEvents;
};

TEST_F(OnlineTest, ThreeMachinesFindEachOtherAndShareAGameAndAVoiceChannel) {
  GatherAtBobs();
  Await([&] { return Gatherings().size() == 1; });
  EXPECT_EQ(Gatherings().begin()->second.participants.size(), 3u);
  OnAll([] {
    const Dideze::RefTemplate<Dideze::VoiceChannel> channel(Dideze::gVoiceChannel);
    EXPECT_TRUE(channel && channel->GetCodec());
    TheNetSession->SetAllLocalReadyStatus(true);
  });
  AwaitOnAll([] { return TheNetSession->GetState() == NetSession::kLoading; });
  OnAll([] { TheNetSession->DoneLoading(); });
  AwaitOnAll([] { return TheNetSession->GetState() == NetSession::kInGame; });
  EXPECT_FALSE(FindBob());

  TheNetSession->Clear();
  Await([&] { return Gatherings().begin()->second.participants.size() == 2; });
}

TEST_F(OnlineTest, ARefusedOrCancelledJoinLeavesTheJoinerItsOwnSession) {
  NetSearchResult* bob = FindBob();
  mBob.Run([] { sGame->maxPlayers = 1; });
  EXPECT_THAT(Join(bob), Contains("join_result 3 -1"));
  Await([&] { return Gatherings().at(bob->Data().gatheringID).participants.size() == 1; });
  NetSearchResult gone({99, 99});
  EXPECT_THAT(Join(&gone), Contains("join_result 8 0"));

  mBob.Kill();
  ASSERT_TRUE(TheNetSession->Join(bob));
  RunFrames(30);
  TheNetSession->Disconnect(true);
  EXPECT_THAT(mEvents.Take(), Contains("join_result 8 0"));
  Await([] { return TheNetSession->IsHost(); });
  EXPECT_TRUE(TheNetSession->HasLocalPlayer(0));
}

TEST_F(OnlineTest, AHostWhoHasLoggedInAgainIsStillFound) {
  mBob.Run([] { TheNet->GetServer()->Logout(); });
  RunFrames(100);
  mBob.Run([] { TheNet->GetServer()->Login(); });
  AwaitOnAll([] { return TheNet->IsServerConnected(); });
  RunFrames(20);
  EXPECT_THAT(Join(FindBob()), Contains("join_result 0 0"));
}

class HostLossTest : public OnlineTest, public testing::WithParamInterface<bool> {};

TEST_P(HostLossTest, TheOthersStayTogetherAndOneOfThemTakesInTheNext) {
  GatherAtBobs();
  OnOthers([] { StationProcess::Allow(""); });
  if (GetParam()) {
    mBob.Kill();
  } else {
    mBob.Run([] { TheNetSession->Clear(), TheNetSession->Reset(0); });
  }
  Await([] { return TheNetSession->IsHost() && TheNetSession->NumPlayers() == 2; });
  EXPECT_THAT(mEvents.Take(), testing::IsSupersetOf({"became_host 1", "remote_player_left 0"}));
  Await([&] { return mCat.Run([] { return TheNetSession->NumPlayers() == 2; }); });
  const uint32_t ann = TheNet->GetServer()->GetPlayerID(0);
  const auto isHostedHere = [&](const auto& item) { return item.second.gathering.hostID == ann; };
  Await([&] { return std::ranges::count_if(Gatherings(), isHostedHere) == 1; });

  mCat.Run([] { TheNetSession->Clear(), TheNetSession->Reset(0); });
  AwaitOnAll([] { return IsReady(); });
  TheNetSession->Settings().SetPublic(true);
  RunFrames(20);
  mCat.Run([] { TheNetSession->Settings().SetMode("qp", kMode), StartSearch(); });
  Await([&] { return mCat.Run([] { return !TheNet->GetSearcher()->IsSearching(); }); });
  mCat.Run([] { TheNetSession->Join(TheNet->GetSearcher()->GetNextResult()); });
  Await([] { return TheNetSession->NumPlayers() == 2; });
}

INSTANTIATE_TEST_SUITE_P(Dies, HostLossTest, testing::Bool());

class SecondPlayerTest : public OnlineTest, public testing::WithParamInterface<bool> {};

TEST_P(SecondPlayerTest, LeavesForAllWhileNobodyHasMissedTheHost) {
  constexpr int kLastSeat = 3;
  const auto onOwner = [this](auto action) { GetParam() ? action() : mCat.Run(action); };
  GatherAtBobs();
  onOwner([] { TheNetSession->AddLocalPlayer(kLastSeat); });
  AwaitOnAll([] { return TheNetSession->HasPlayer(kLastSeat); });
  OnOthers([] { StationProcess::Allow(""); });
  mBob.Kill();
  onOwner([] { TheNetSession->RemoveLocalPlayer(kLastSeat); });
  AwaitOnAll([] { return TheNetSession->NumPlayers() == 2; });
}

INSTANTIATE_TEST_SUITE_P(OfTheNextHostOrAnother, SecondPlayerTest, testing::Bool());

TEST_F(OnlineTest, TheGameMayEndInTheMiddleOfAJoin) {
  ASSERT_TRUE(TheNetSession->Join(FindBob()));
  RunFrames(3);
  TheNet->SetGameData(nullptr);
  sGame.reset();
  sGame.emplace();
}

TEST_F(OnlineTest, TheGameMayEndAsSoonAsItHasBecomeTheHost) {
  GatherAtBobs();
  OnOthers([] { StationProcess::Allow(""); });
  mBob.Kill();
  Await([] { return TheNetSession->IsHost(); });
  TheNet->SetGameData(nullptr);
  sGame.reset();
  sGame.emplace();
  Await([&] { return mCat.Run([] { return TheNetSession->NumPlayers() == 1; }); });
}

TEST_F(OnlineTest, QuittingDoesNotWaitForMachinesThatAreSilent) {
  GatherAtBobs();
  OnOthers([] { StationProcess::Allow(""); });
  mBackEnd->Kill();
  TheNet->SetGameData(nullptr);
  const double start = platform::Clock::Millis();
  sGame.reset();  // The others stand still meanwhile.
  EXPECT_LT(platform::Clock::Millis() - start, 1500);
  sGame.emplace();
}

TEST_F(OnlineTest, ADeadBackEndHoldsUpNoLocalGame) {
  mBackEnd->Kill();
  TheNetSession->SetAllLocalReadyStatus(true);
  TheNetSession->DoneLoading();
  Await([] { return TheNetSession->GetState() == NetSession::kInGame; });
  sGame->localNetwork = true;
  TheNetSession->Reset(0);
  RunFrames(30);
  EXPECT_TRUE(IsReady());
}

TEST_F(OnlineTest, FriendsAreMadeByKeyAndLost) {
  using enum OnlineService::Friendship;
  const uint64_t key = std::stoull(ThePlatformMgr->GetFriendKey());
  OnOthers([key] { EXPECT_TRUE(ThePlatformMgr->ChangeFriendship<kAdd>(std::to_string(key))); });
  EXPECT_EQ(Script("{platform_mgr add_friend \"12x\"}"), 0);
  const uint64_t nobodys = Dideze::NintendoClient::PrincipalIDToFriendKey(99);
  for (const uint64_t useless : {key, nobodys}) {
    Complete(
        [=](auto* to) {
          return ThePlatformMgr->ChangeFriendship<kAdd>(std::to_string(useless), to);
        },
        false);
  }
  EXPECT_THAT(FriendNames(OnlineService::kAllFriends), ElementsAre());
  ASSERT_THAT(FriendNames(OnlineService::kPendingFriends), ElementsAre("Bob", "Cat"));

  for (const Friend& asker : sFriends) ThePlatformMgr->ChangeFriendship<kAccept>(asker.name);
  mCat.Run([] { TheNet->GetServer()->Logout(); });
  EXPECT_THAT(FriendNames(OnlineService::kAllFriends), ElementsAre("Bob", "Cat"));
  ASSERT_THAT(FriendNames(OnlineService::kOnlineFriends), ElementsAre("Bob"));
  ThePlatformMgr->ChangeFriendship<kRemove>(sFriends[0].name);
  EXPECT_THAT(FriendNames(OnlineService::kAllFriends), ElementsAre("Cat"));
}

TEST_F(OnlineTest, AnInvitationLeadsToASessionThatNoSearchFinds) {
  const uint64_t key = std::stoull(ThePlatformMgr->GetFriendKey());
  mBob.Run([key] { TheNetSession->InviteFriend({std::to_string(key), ""}, "From", "Come"); });
  Await([] { return ThePlatformMgr->InviteReceived(); });
  EXPECT_FALSE(ThePlatformMgr->InviteReceived());
  const OnlineMessage invitation = Messages().at(0);
  EXPECT_EQ(invitation.subject, "From Bob");
  ASSERT_THAT(invitation.body, testing::StartsWith("Come;"));

  for (const auto& [id, event] : {std::pair<String, String>{"99", "invite_accepted 0 0 1"},
                                  {invitation.body.substr(5), "invite_accepted 0 0 0"}}) {
    ThePlatformMgr->AcceptInvite(id);
    RunFrames(20);
    EXPECT_THAT(mEvents.Take(), ElementsAre(event));
  }
  EXPECT_THAT(Join(TheNet->GetSearcher()->GetLastInviteResult()), Contains("join_result 0 0"));
  ThePlatformMgr->DeleteMessage(invitation.id);
  EXPECT_TRUE(Messages().empty());
}

}  // namespace
