#include "engine/os/stream/MemStream.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/net/Net.h"
#include "game/net/server/Server.h"
#include "game/online/battles/BattleTest.h"
#include "game/online/gateway/OrbhallGateway.h"
#include "game/online/records/DaziLists.h"
#include "game/online/records/DaziRecords.h"

namespace {

class BattleProtocol : public BattleTest {
 protected:
  void SetUp() override {
    BattleTest::SetUp();
    LogIn();
  }
  bool Succeeds() { return AwaitAnswer().starts_with('1'); }
};

TEST_F(BattleProtocol, RequestsAreExact) {
  const VtGuid band(0x11223344, 2, 3, 4);
  const String guid = "44332211 02000000 03000000 04000000";
  const String eng = "'eng'";
  const String players = MakeString("01000000 %02x000000", TheNet->GetServer()->GetPlayerID(0));
  const auto expect = [&](const String& hex) {
    Succeeds();
    EXPECT_EQ(BackEnd().requests.back(), Wire("eb" + hex)) << hex;
  };

  DaziBattleDetails details;
  Orbhall->GetBattleById(0x0102, "eng", &details, &mRequester);
  expect("01000000 02010000" + eng);
  DaziOpenBattlesList open;
  Orbhall->GetOpenBattles(band, "B", "eng", open, &mRequester);
  expect("02000000" + guid + "'B'" + eng);
  DaziBattleResultsByDuviInfo info;
  Orbhall->GetOpenBattleResultsByDuvi(7, band, &info, &mRequester);
  expect("03000000 07000000" + guid + players);
  DaziBattlesParticipatedInList history;
  Orbhall->GetBattlesByDuviByQuantity(band, 15, "eng", history, &mRequester);
  expect("05000000" + guid + "0f000000 01" + eng + players);
  DaziPlayBattleResponse play;
  Orbhall->PlayBattle(7, band, &play, &mRequester);
  expect("07000000 07000000" + guid + players);
  DaziBattleResultsList rows;
  Orbhall->GetBattleResultsByDuvi(7, band, 5, 0, rows, &mRequester);
  expect("08000000 07000000" + guid + "05000000 00000000");
  Orbhall->GetBattleResultsByRankRange(7, 17, 32, rows, &mRequester);
  expect("09000000 07000000 11000000 20000000");
  Orbhall->GetBattleResultsByFriends(7, band, rows, &mRequester);
  expect("0a000000 07000000" + guid + players);
  DaziRecordBattleResponse recorded;
  Orbhall->RecordBattleScore(7, band, 0x010000, 9, &recorded, &mRequester);
  expect("0b000000 07000000" + guid + "00000100 09000000" + players);
  // 2009 << 26 | 3 << 22 | 14 << 17 | 15 << 12 | 9 << 6 | 26
  DaziNewsList news;
  Orbhall->GetDailyNews(band, "eng", DateTime(2009, 3, 14, 15, 9, 26), "c", news, &mRequester);
  expect("0c000000" + guid + eng + "5af2dc641f000000" + players + "'c'");
}

TEST_F(BattleProtocol, DetailsAreReadWholeOrNotAtAll) {
  const Bytes whole = Wire(
      "01800000 01000000 '' 'T' 'D' 'A' '' 02000000 '' 0300000000000000 0400000000000000"
      "3c000000 'Lx' 'A' 'B' 01000000 's' 'S' '#cover#X' 05000000 06000000");
  DaziBattleDetails details;
  const auto fetch = [&](std::span<const uint8_t> answer) {
    BackEnd().answer.emplace(answer.begin(), answer.end());
    Orbhall->GetBattleById(1, "eng", &details, &mRequester);
    return Succeeds();
  };
  for (size_t length = 0; length < whole.size(); length += 7) {
    EXPECT_FALSE(fetch(std::span(whole).first(length))) << length;
  }
  EXPECT_EQ(details.Title(), "");

  ASSERT_TRUE(fetch(whole));
  EXPECT_EQ(details.Title() + details.Description() + details.ArtFilename(), "TDA");
  EXPECT_EQ(details.EntryConditions() + details.PerformanceModifiers(), "AB");
  EXPECT_EQ(details.GetWinMetric(), kWinMetricStreak);
  EXPECT_EQ(details.TimeLeftInSeconds(), 60);
  EXPECT_EQ(details.SecondsUntilStart(), 6);
  ASSERT_EQ(details.SetList().size(), 1u);
  EXPECT_EQ(details.SetList()[0].Artist(), "X");

  // Between machines the set list comes last, and an empty text has no bytes.
  const Bytes streamed = Wire(
      "00000001 00000001 000000025400 000000024400 000000024100 00000001 00000002 00000001"
      "0000000000000003 0000000000000004 0000003c 000000034c7800 000000024100 000000024200"
      "00000005 00000006 00000001 0000000173 0000000153 00000008 23636f7665722358");
  MemStream out;
  out << details;
  EXPECT_EQ(out.TakeBytes(), streamed);
  MemStream in(streamed);
  out << in.Get<DaziBattleDetails>();
  EXPECT_EQ(out.TakeBytes(), streamed);
}

TEST_F(BattleProtocol, AScoreStaysPendingUntilTheServiceHasTakenIt) {
  PendingBattleScore pending;
  pending.SetNewPendingBattleScore(7, 1000, 4, mBand->Guid());
  BackEnd().answer = Bytes();
  BackEnd().requests.clear();
  pending.SubmitScoreIfDirty();
  pending.SubmitScoreIfDirty();
  RunSeconds(1);
  EXPECT_EQ(BackEnd().requests.size(), 1u);
  EXPECT_TRUE(pending.IsDirty());

  MemStream saved;
  saved << pending;
  saved.Seek(0);
  PendingBattleScore loaded;
  saved >> loaded;
  BackEnd().answer = Wire("0b800000 '' 01000000 '' '' ''");
  loaded.SubmitScoreIfDirty();
  EXPECT_TRUE(RunUntil([&] { return !loaded.IsDirty(); }));
}

TEST(BattleStreams, APeersCountsAreNotBelieved) {
  const auto fails = []<class T>(T, std::string_view hex) {
    MemStream in(Wire(hex));
    in.Get<T>();
    return in.Fail();
  };
  EXPECT_TRUE(fails(DaziBattleResultsByDuviInfo(), "7fffffff 41 00000001 00000002"));
  EXPECT_TRUE(fails(DaziBattleResultsList(), "7fffffff 01"));
  EXPECT_FALSE(fails(DaziBattleResultsList(), "00000000 01"));

  // A text of count 0, and one that lacks its terminator.
  MemStream in(Wire("02 00000000 00000003 00000004 000000024142 0000000000000005 00000001"));
  const auto response = in.Get<DaziPlayBattleResponse>();
  EXPECT_TRUE(response.CanPlay() && in.Eof() && !in.Fail());
  EXPECT_EQ(response.RivalDuviName(), "");
  EXPECT_EQ(response.RivalDuviLogoName(), "AB");
}

}  // namespace
