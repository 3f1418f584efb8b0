#include <gmock/gmock.h>

#include "engine/obj/ObjectDir.h"
#include "engine/os/stream/MemStream.h"
#include "engine/system/data/DataFile.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/battles/DaziChallengeLoader.h"
#include "game/menus/battles/panel/DaziPanel.h"
#include "game/online/battles/BattleTest.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

class Battle : public BattleTest {
 protected:
  void SetUp() override {
    BattleTest::SetUp();
    Seat({"wii_roguitar"});
    LogIn();
  }

  bool Load(float maxSeconds = 5) {
    return RunUntil(
        [] { return TheDaziChallengeLoader->CheckLoad(), TheDaziChallengeLoader->IsUpToDate(); },
        maxSeconds);
  }

  static DaziPanel& Panel() { return *ObjectDir::sMainDir->Find<DaziPanel>("dazi_panel"); }
  static String Text(std::string_view label) { return Panel().FindInScene<UILabel>(label)->Text(); }
  void Goto(std::string_view screen) {
    Script(MakeString("{ui goto_screen %s}", screen));
    ASSERT_TRUE(RunUntil([] { return !Script("{ui in_transition}").Bool(); }));
  }
  void AwaitAnswer() {
    ASSERT_TRUE(RunUntil([] { return Panel().Progress() == DaziNetDone; }));
  }
  void Show(int battle) {
    Goto("title_screen");
    Panel().SetBattleData(battle, mBand);
    Goto("battle_screen");
    AwaitAnswer();
  }
  String Play() {
    Panel().TryToPlay();
    AwaitAnswer();
    RunSeconds(1);
    if (!Script("{duvi_ui has_event}").Bool()) return "";
    const auto* dialog = ObjectDir::sMainDir->Find<UIPanel>("event_dialog_panel");
    const String refusal = dialog->FindInScene<UILabel>("message.lbl")->Text();
    Script("{duvi_ui dismiss_event}");
    return refusal;
  }
};

TEST_F(Battle, OpenOnesBecomeEventsOfTheTour) {
  Open("both", [](auto&, auto& details) {
    details.setList = {{"slowneon", "", ""}, {"ironweather", "", ""}};
  });
  Open("songless",
       [](auto& listing, auto& details) { listing.kind = "S", details.setList.clear(); });
  Open("world", [](auto& listing, auto&) { listing.kind = "W"; });
  Open("neither", [](auto& listing, auto&) { listing.kind = "X"; });
  for (const char* nowhere : {"atlantis_small_club_01", "harborlight_arena", "harborlight"}) {
    Open(nowhere, [&](auto& listing, auto&) { listing.location = nowhere; });
  }
  ASSERT_TRUE(Load());

  const TourChallenge& challenges = TheTour->GetChallenge();
  ASSERT_EQ(challenges.NumEvents(), 2);
  EXPECT_EQ(challenges.EventAt(0)->Songs(), (std::vector<Symbol>{"slowneon", "ironweather"}));
  EXPECT_EQ(challenges.EventAt(0)->Venue(), "small_club_01");
  EXPECT_EQ(challenges.EventAt(1)->Songs(), std::vector<Symbol>{"papersatellites"});
  ASSERT_EQ(TheTour->GetWorld().NumEvents(), 2);
  EXPECT_EQ(TheTour->GetWorld().FindEvent("world")->BattleId(), 3);
}

TEST_F(Battle, AFailedLoadIsRetriedAfterAMinuteAndAnOvertakenOneAtOnce) {
  Open("duel");
  TheDaziChallengeLoader->CheckLoad();
  Orbhall->FailAllOutstandingCalls();
  EXPECT_FALSE(Load(59));
  EXPECT_TRUE(Load());

  TheTour->SetDirtyBattles(true);
  TheDaziChallengeLoader->CheckLoad();
  TheTour->SetDirtyBattles(true);
  EXPECT_TRUE(Load());
  EXPECT_EQ(TheTour->GetChallenge().NumEvents(), 1);
}

TEST_F(Battle, ASnapshotServesForAMinuteAndTheTimeRunsOn) {
  Dideze::Battle& battle =
      Open("duel", [](auto&, auto& details) { details.timeLeftInSeconds = 90; });
  const Dideze::QKGuid band = OrbhallGateway::VtToQKGuid(mBand->Guid());
  battle.Record({band, "Ours", "", 0, 100, 3, {}});
  Show(1);
  EXPECT_EQ(Text("best_score.lbl"), "Your best: 100");
  battle.Record({band, "Ours", "", 0, 200, 3, {}});
  Show(1);
  EXPECT_EQ(Text("best_score.lbl"), "Your best: 100");
  RunSeconds(60);
  Show(1);
  EXPECT_EQ(Text("best_score.lbl"), "Your best: 200");
  EXPECT_TRUE(Panel().CanPlay());
  EXPECT_EQ(Script("{dazi_panel has_ended}"), 0);

  RunSeconds(30);
  EXPECT_EQ(Script("{dazi_panel has_ended}"), 1);
  EXPECT_EQ(Text("mini_timeout.lbl"), "This battle is over");
  EXPECT_FALSE(Panel().CanPlay());
  EXPECT_EQ(Play(), "This battle is over.");
}

TEST_F(Battle, MissingSongsAndUnknownBandsAreTurnedAway) {
  Open("duel", [](auto&, auto& details) {
    details.setList = {{"a", "Ay", ""}, {"slowneon", "", ""}, {"b", "Bee", ""}};
  });
  Show(1);
  EXPECT_EQ(Text("mini_setlist.lbl"), "Ay, Slow Neon and one more");
  EXPECT_FALSE(Panel().ConditionsMet());
  EXPECT_EQ(Panel().FailedConditionsMessage(),
            "You don't have Ay and one other song. Add their song packs to play.");

  EXPECT_THAT(Play(), testing::HasSubstr("does not know your band"));
  // It has been uploaded since, but has no event into which the rules could go.
  EXPECT_EQ(Play(), "");
  EXPECT_EQ(Script("{{ui current_screen} name}").Str(), "battle_screen");
}

TEST_F(Battle, ASongWithoutAPartForSomebodyIsRefusedOnThePage) {
  const DataArrayPtr songs = DataReadString(R"((duet (format 2) (name "Duet") (artist "Two")
    (master 1) (genre rock) (year_released 2026) (bank "sfx/song_bank.vesk") (anim_tempo 32)
    (song_scroll_speed 2300) (rank (duvi 1) (drum 1) (vocals 1)) (song (name "songs/duet")
    (midi_file "songs/duet.mid") (tracks ((drum 0) (vocals 1))) (pans (0 0)) (vols (0 0))
    (cores (-1 -1)))))");
  TheSongMgr->AddSongData(songs, ".", kLocationDisc);
  Open("duel", [](auto&, auto& details) { details.setList = {{"duet", "", ""}}; });
  Show(1);
  EXPECT_FALSE(Panel().ConditionsMet());
  EXPECT_EQ(Panel().FailedConditionsMessage(), "Duet has no part for one of your players.");
}

TEST_F(Battle, TheLeadersPermissionToPlayIsMirrored) {
  Open("duel", [](auto&, auto& details) { details.performanceModifiers = "D"; });
  ASSERT_TRUE(Load());
  Show(1);
  const auto mirror = [] {
    MemStream in(
        Wire("00000f0f 01 000000025800 00000064 00000003 00000001 0000000000000000 00000001"));
    Panel().SyncLoad(in, DaziPanel::kSyncPlay);
    EXPECT_TRUE(in.Eof() && !in.Fail());
    Panel().OnSynchronized(DaziPanel::kSyncPlay);
  };
  mirror();
  mBand->SetEvent(TheTour->GetChallenge().EventAt(0));
  mirror();
  EXPECT_TRUE(mBand->GetNoOverdrive());
  EXPECT_STREQ(mBand->GetDaziRivalDuviName(), "X");
  EXPECT_EQ(mBand->GetDaziRivalDuviScore(), 100);
  TheTour->SetDuvi(nullptr);
  mirror();
}

TEST_F(Battle, TheServiceTakesOnlyAnOwnersResultAndTakesItAtTheNextLogin) {
  const Dideze::Battle& battle = Open("duel");
  Owner().SetPendingBattleScore(1, 500, 3, VtGuid(9, 9, 9, 9));
  Script("{orbhall update_duvi {tour get_duvi} ''}");
  RunSeconds(1);
  EXPECT_EQ(battle.NumRanked(), 0u);

  Orbhall->ForceLogout();
  RunSeconds(10);
  Owner().SetPendingBattleScore(1, 700, 3, mBand->Guid());
  LogIn();
  ASSERT_EQ(battle.NumRanked(), 1u);
  EXPECT_EQ(battle.At(1).score, 700u);
}

TEST(BattleStanding, FriendsComeFirstAmongGoals) {
  Dideze::QKDaziBattleDetails details;
  details.timeLeftInSeconds = 0;
  Dideze::Battle battle({1, "", "A|B", false, "", "", ""}, details);
  for (uint32_t i = 1; i <= 103; ++i) battle.Record({{0, 0, 0, i}, "Band", "", i, 1000 - i, 0, {}});
  const auto standing = [&](uint32_t band, const std::set<uint32_t>& friends) {
    return Dideze::Standing(battle, {0, 0, 0, band}, friends);
  };
  EXPECT_EQ(standing(1, {2}).Carrot(), "d");
  EXPECT_EQ(standing(5, {2, 3, 9}).Carrot(), "a|997|Band");
  EXPECT_EQ(standing(101, {102}).Carrot(), "c|900|Band|100");
  EXPECT_EQ(standing(102, {}).Carrot(), "b|899");
  EXPECT_EQ(standing(5, {2, 9}).FriendsRows().size(), 3u);
  EXPECT_EQ(standing(5, {2, 9}).News({})->text, "a|A/B|5|2");
  EXPECT_FALSE(standing(5, {}).News(battle.ClosingTime()));
}

}  // namespace
