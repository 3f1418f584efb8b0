#include <signal.h>
#include <sys/resource.h>

#include "backend/BackEndServer.h"
#include "backend/Storage.h"
#include "backend/services/BattlesService.h"
#include "backend/services/EntitiesService.h"
#include "backend/services/FriendsService.h"
#include "backend/services/MessagingService.h"
#include "backend/services/ScoresService.h"
#include "middleware/crypto/KeyDerivation.h"
#include "middleware/support/MiddlewareTest.h"
#include "support/TempFolder.h"

namespace Dideze {
namespace {

using testing::HasSubstr;
using testing::Not;

constexpr char kFile[] = "backend.db";

class StorageTest : public MiddlewareTest {
 protected:
  std::vector<uint32_t> Numbers(Storage& storage) {
    std::vector<uint32_t> numbers;
    storage.ForEach<uint32_t, String>(
        "number", [&](uint32_t number, const String&) { numbers.push_back(number); });
    return numbers;
  }

  TempFolder mFolder;
};

TEST_F(StorageTest, ADatabaseThatCannotBeUsedIsRefusedAndLeftAlone) {
  {
    Storage storage(mFolder.Path());
    for (uint32_t number = 0; number < 2000; ++number) {
      storage.Put("number", Storage::Pack(number), Storage::Pack(String("one of many")));
    }
    ASSERT_TRUE(storage.Save());
    Storage second(mFolder.Path());
    EXPECT_FALSE(second.Save());
    EXPECT_THAT(second.GetError(), HasSubstr("locked"));
  }
  const std::string whole = mFolder.Read(kFile);
  std::string holed = whole;
  holed.replace(holed.size() / 2, 8192, 8192, '\xA5');
  std::string later = whole;
  later[63] = 2;
  const std::pair<std::string, const char*> kCases[] = {
      {std::string(5000, 'x'), "not a database"},
      {whole.substr(0, whole.size() / 2), "malformed"},
      {holed, "damaged"},
      {later, "later version"},
  };
  for (const auto& [content, why] : kCases) {
    mFolder.Write(kFile, content);
    Storage storage(mFolder.Path());
    storage.Put("number", Storage::Pack(1u), Storage::Pack(String("new")));
    EXPECT_FALSE(storage.Save()) << why;
    EXPECT_THAT(storage.GetError(), HasSubstr(why));
    EXPECT_EQ(mFolder.Read(kFile) == content, true) << why;
  }

  mFolder.Write(kFile, whole);
  Storage storage(mFolder.Path());
  storage.ForEach<uint32_t, uint64_t>("number", [](uint32_t, uint64_t) {});
  EXPECT_FALSE(storage.Save());
}

TEST_F(StorageTest, WhatAFullDiskRefusesIsSavedOnceThereIsRoom) {
  mLog.Allow("Cannot save");
  signal(SIGXFSZ, SIG_IGN);
  rlimit old;
  getrlimit(RLIMIT_FSIZE, &old);
  {
    Storage storage(mFolder.Path());
    const rlimit full{0, old.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    storage.Put("number", Storage::Pack(7u), Storage::Pack(String("seven")));
    EXPECT_FALSE(storage.Save());
    EXPECT_FALSE(storage.Save());
    setrlimit(RLIMIT_FSIZE, &old);
    EXPECT_TRUE(storage.Save());
  }
  Storage storage(mFolder.Path());
  EXPECT_THAT(Numbers(storage), testing::ElementsAre(7));
}

TEST_F(StorageTest, APlayerWhosePasswordIsInTheirNameComesBackWithoutItBeingKept) {
  const Key key = MD5KeyDerivation().InitializeKey("8127391824");
  uint32_t id = 0;
  {
    Storage storage(mFolder.Path());
    Accounts accounts("guest-secret", storage);
    id = accounts.Create("Ann;8127391824", key)->id;
    EXPECT_EQ(accounts.Find(id)->Alias(), "Ann;4");
    ASSERT_TRUE(storage.Save());
    for (const char* file : {"backend.db", "backend.db-wal"}) {
      EXPECT_THAT(mFolder.Read(file), Not(HasSubstr("8127391824")));
    }
  }
  Storage storage(mFolder.Path());
  Accounts accounts("guest-secret", storage);
  EXPECT_EQ(accounts.FindByName("Ann;4"), accounts.Find(id));
  EXPECT_FALSE(accounts.Create("Ann;4", RandomKey()));
  EXPECT_NE(accounts.Create("Ann;8127391825", RandomKey())->id, id);
  EXPECT_EQ(accounts.Create("Annie;8127391824", key)->id, id);
  EXPECT_EQ(accounts.FindByName("Annie;4"), accounts.Find(id));
}

TEST_F(StorageTest, ABattleClosesWhenItWouldHaveWithoutARestartAndOpensAnewAtTheNext) {
  const QKDaziOpenBattleInfo listing{.eventName = "duel"};
  const QKDaziBattleDetails details{.timeLeftInSeconds = 3600};
  const std::vector<Battle::Entry> results{{.band = {0, 0, 0, 1}, .score = 10}};
  const auto open = [&] {
    BackEndServer server("guest-secret", mFolder.Path());
    BattlesService& battles = *server.FindService<BattlesService>();
    const Battle& battle = battles.Open(listing, details, results);
    EXPECT_EQ(battles.Find(1)->NumRanked(), 1u);
    return std::pair(battle.Listing().battleID, battle.SecondsLeft());
  };
  EXPECT_EQ(open(), std::pair(1u, 3600u));
  StepClock(600'000);
  EXPECT_EQ(open(), std::pair(1u, 3000u));
  StepClock(3'600'000);
  EXPECT_EQ(open(), std::pair(2u, 3600u));
  StepClock(600'000);
  EXPECT_EQ(open(), std::pair(2u, 3000u));
}

TEST_F(StorageTest, NobodyCanFillItAlone) {
  constexpr uint32_t kMany = 30'000;
  constexpr uint32_t kRogue = 4, kOther = 5;
  BackEndServer server("guest-secret", mFolder.Path());
  EntitiesService& entities = *server.FindService<EntitiesService>();
  const auto claim = [&](uint32_t first, uint32_t player) {
    uint32_t count = 0;
    for (uint32_t i = 0; i < kMany; ++i) count += entities.Claim({first, 0, 0, i}, player);
    return count;
  };
  EXPECT_EQ(claim(1, kRogue), 500u);
  EXPECT_EQ(claim(1, kRogue), 500u) << "Those stay the player's";
  EXPECT_TRUE(entities.Claim({2, 0, 0, 0}, kOther));

  ScoresService& scores = *server.FindService<ScoresService>();
  for (uint32_t i = 0; i < kMany; ++i) scores.RecordPlayer(kRogue, 1, std::to_string(i), 7);
  EXPECT_EQ(scores.Players(1, "19999").ScoreOf(kRogue), 7u);
  EXPECT_EQ(scores.Players(1, "20000").ScoreOf(kRogue), 0u);
  scores.RecordPlayer(kRogue, 1, "0", 8);
  EXPECT_EQ(scores.Players(1, "0").ScoreOf(kRogue), 8u);
}

TEST_F(StorageTest, JunkAccountsCannotBuryAnOlderPlayersRequest) {
  constexpr uint32_t kAnn = 4, kBob = 500, kFriend = 9999;
  {
    BackEndServer server("guest-secret", mFolder.Path());
    FriendsService& friends = *server.FindService<FriendsService>();
    friends.Ask(kFriend, kAnn);
    friends.Ask(kAnn, kFriend);
    for (uint32_t junk = 1000; junk < 1300; ++junk) friends.Ask(junk, kAnn);
    friends.Ask(kBob, kAnn);
  }
  std::vector<uint32_t> askers;
  Storage(mFolder.Path())
      .ForEach<uint32_t, uint32_t>("friend request",
                                   [&](uint32_t asker, uint32_t) { askers.push_back(asker); });
  EXPECT_EQ(askers.size(), 102u);
  EXPECT_THAT(askers, testing::IsSupersetOf({kBob, kFriend, kAnn}));
}

TEST_F(StorageTest, MailFromStrangersPushesOutNeitherThatOfFriendsNorMuchOfEachOthers) {
  constexpr uint32_t kAnn = 4, kBob = 5, kFirstStranger = 10;
  const auto send = [](BackEndServer& server, uint32_t sender, uint32_t recipient) {
    MessagingService::Letter letter;
    letter.senderID = sender;
    letter.recipientID = recipient;
    server.FindService<MessagingService>()->Store(letter);
  };
  {
    Storage storage(mFolder.Path());
    storage.Put("friend request", Storage::Pack(kAnn, kBob), {});
    storage.Put("friend request", Storage::Pack(kBob, kAnn), {});
  }
  {
    BackEndServer server("guest-secret", mFolder.Path());
    send(server, kBob, kAnn);
    for (int i = 0; i < 200; ++i) send(server, kFirstStranger, kAnn);
    for (uint32_t i = 1; i < 200; ++i) send(server, kFirstStranger + i, kAnn);
    for (uint32_t i = 0; i < 200; ++i) send(server, kFirstStranger, 1000 + i);
  }
  std::map<uint32_t, int> received, sent;
  Storage(mFolder.Path())
      .ForEach<uint32_t, MessagingService::Letter>(
          "letter", [&](uint32_t, const MessagingService::Letter& letter) {
            ++received[letter.recipientID];
            ++sent[letter.senderID];
          });
  EXPECT_EQ(received[kAnn], 100);
  EXPECT_EQ(sent[kBob], 1);
  EXPECT_EQ(sent[kFirstStranger], 100);
}

}  // namespace
}  // namespace Dideze
