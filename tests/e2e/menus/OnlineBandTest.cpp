// The leader's band, its fans and its battles, on several machines.

#include "backend/BackEndServer.h"
#include "backend/services/BattlesService.h"
#include "backend/services/ScoresService.h"
#include "backend/settings/BattleSettings.h"
#include "e2e/menus/OnlinePlay.h"
#include "engine/system/data/DataFile.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/list/UIList.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/online/gateway/EntityUploader.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

/// Bob has a band of his own.
class OnlineBand : public OnlinePlay {
 protected:
  static void Found(const char* name) {
    Profile& owner = Owner();
    owner.AddNewDuvi(std::make_unique<TourDuviLocal>(name, "neonvale"));
    TheTour->ChooseDuvi(owner.GetDuvi(owner.NumBands() - 1));
  }

  void ExpectBand(const std::vector<Who>& machines, std::string_view name) {
    for (const Who who : machines)
      EXPECT_EQ(Run(who, "{if_else {tour get_duvi} {{tour get_duvi} duvi_name} ''}"), name)
          << kNames[who];
  }

  void GatherForBattles(const std::vector<TrackType>& parts) {
    Gather(parts);
    OpenBattles(*mBackEnd->operator->(), *DataReadFile("config/battles.dta"));
    On(kBob, [] { Found("The Testers"); });
  }
  Dideze::Battle& FirstBattle() {
    return *(*mBackEnd)->FindService<Dideze::BattlesService>()->Find(1);
  }
  void GoToBattles() {
    Meet({"main_online", "main_battles", "battle_host"},
         {"main_online", "main_battles", "battle_join"});
    Press(kBob, {kPadGreen});
    AwaitScreen("battle_list_screen", Alive());
    Await("{== {battle_list_panel get status} ''}", Alive());
  }
  /// As Ann sees the ranking, though Bob works it.
  static String SelectedBand() {
    const UIList& list = *TheUI->FocusPanel()->FindInScene<UIList>("overall.lst");
    return list.GetListState().Provider()->Text(list.Selected(), list.Selected(), "name");
  }

  static constexpr char kFans[] = "{{tour get_duvi} fans}";
};

TEST_F(OnlineBand, TheHostsBandPlaysAndWinsFansThatAllSee) {
  Gather({kTrackBass, kTrackGuitar, kTrackDrum});
  On(kBob, [] { Found("The Testers"); });
  On(kAnn, [] { Found("Left At Home"); });
  Meet();
  Step(App::kFramesPerSecond);
  Shoot(kAnn, "band_lobby");
  Shoot(kBob, "band_lobby_host");
  ExpectBand(Alive(), "The Testers");
  EXPECT_EQ(Text("rule.lbl"), "Playing as The Testers: 0 fans");
  ChooseSong();
  GetReady();
  ExpectTheSameResults();
  Step(2 * App::kFramesPerSecond);
  Shoot(kAnn, "band_results");
  EXPECT_THAT(RunOnAll(kFans), testing::Each(testing::Not("0")));
  EXPECT_THAT(RunOnAll(kFans), testing::Each(Run(kBob, kFans)));
  EXPECT_EQ(Text("band.lbl"), "The Testers: " + Run(kBob, kFans) + " fans");
  EXPECT_EQ(Tour::ChosenDuvi()->Fans(), 0);
  const auto& scores = *(*mBackEnd)->FindService<Dideze::ScoresService>();
  EXPECT_EQ(scores.Fans().Entries().size(), 1u);
  EXPECT_EQ(scores.Bands("papersatellites").Entries().size(), 1u);

  Run(kAnn, "{band go_home}");
  AwaitScreen("main_screen", {kAnn});
  ExpectBand({kAnn}, "");
}

TEST_F(OnlineBand, TheOthersReadANewNameAsSoonAsTheServiceHasApprovedIt) {
  Gather({kTrackBass, kTrackGuitar});
  On(kBob, [] { Found("The Testers"); });
  Meet();
  for (const Who who : {kAnn, kBob}) {
    Run(who, "{band go_home}");
    AwaitScreen("main_screen", {who});
    Press(who, {kPadRed});
  }
  On(kBob, [] { Owner().GetDuvi(0)->SetDuviName("Them"); });
  Meet();
  Step(App::kFramesPerSecond);
  ExpectBand({kAnn}, "Them");

  On(kBob, [] {
    const auto own = std::make_shared<TourCharLocal>(PrefabChar::Get(0)->GetCharData());
    own->SetCharName("Zed");
    Owner().AddNewChar(own);
    TheDuviUserMgr->GetLocalParticipants().front()->SetChar(own.get(), true);
    TheEntityUploader->UpdateFromProfile(&Owner(), nullptr);
  });
  Step(App::kFramesPerSecond);
  EXPECT_EQ(Text("slot0/char_name.lbl"), "Zed");
}

TEST_F(OnlineBand, AHostWhoLeavesTakesTheBandAwayAfterTheSet) {
  Gather({kTrackBass, kTrackGuitar, kTrackDrum});
  for (const Who who : Alive()) On(who, [who] { Found(kNames[who]); });
  Meet();
  StartSong();
  ExpectBand(Alive(), "Bob");
  Kill(kBob);
  ExpectTheSameResults();
  ExpectBand(Alive(), "Bob");
  const Who leader = Leading();
  Press(leader, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  ExpectBand(Alive(), kNames[leader]);

  Press(leader, {kPadRed});
  AwaitScreen("matchmaking_screen", Alive());
  ExpectBand(Alive(), kNames[leader]);
  Run(leader, "{band go_home}");
  const Who last = leader == kAnn ? kCat : kAnn;
  Await("{session is_local}", {last});
  Step(App::kFramesPerSecond);
  AwaitScreen("matchmaking_screen", {last});
  ExpectBand({last}, kNames[last]);
}

TEST_F(OnlineBand, AHostWithoutOneLeavesTheOthersWithoutOne) {
  Gather({kTrackBass, kTrackGuitar});
  On(kAnn, [] { Found("Left At Home"); });
  Meet();
  ExpectBand(Alive(), "");
  EXPECT_EQ(Text("rule.lbl"), "Up to two guitars, drums and a singer");
  StartSong();
  ExpectTheSameResults();
}

TEST_F(OnlineBand, ABattleIsFoughtByAllForTheHostsBand) {
  GatherForBattles({kTrackBass, kTrackGuitar, kTrackDrum});
  GoToBattles();
  Press(kBob, {kPadDown});
  Shoot(kAnn, "battle_list");
  EXPECT_EQ(Text("title.lbl"), "Unbroken");
  Press(kBob, {kPadUp, kPadGreen});
  AwaitScreen("battle_screen", Alive());
  Await("{dazi_panel can_cancel}", Alive());
  Press(kAnn, {kPadGreen});
  Step(App::kFramesPerSecond);
  Shoot(kAnn, "battle");

  Press(kBob, {kPadGreen});
  AwaitScreen("setup_screen", Alive());
  Press(kAnn, {kPadGreen});
  Press(kBob, {kPadRed});
  AwaitScreen("battle_screen", Alive());
  Press(kBob, {kPadGreen});
  AwaitScreen("setup_screen", Alive());
  EXPECT_EQ(Run(kBob, "{size {filter $user {band members} {$user is_ready}}}"), "0");
  GetReady();
  ExpectTheSameResults();
  Press(kBob, {kPadGreen});
  AwaitScreen("battle_outcome_screen", Alive());
  EXPECT_EQ(Run(kAnn, "{duvi_ui trigger_event lost_connection} {duvi_ui has_event}"), "0");
  Shoot(kAnn, "battle_outcome");
  EXPECT_THAT(RunOnAll("{{tour get_duvi} event_result}"),
              testing::Each(Run(kAnn, "{results_panel get score}")));
  EXPECT_EQ(FirstBattle().NumRanked(), 6u) << "Five house bands and this one, once";
  Press(kBob, {kPadGreen});
  AwaitScreen("battle_screen", Alive());
  Await("{dazi_panel can_cancel}", Alive());
  Press(kBob, {kPadUp, kPadGreen});
  Shoot(kAnn, "battle_rank");
  Press(kBob, {kPadUp, kPadGreen});
  AwaitScreen("band_profile_screen", Alive());
  Shoot(kAnn, "battle_profile");
  EXPECT_EQ(Text("band.lbl"), "Last Embers");

  // The host goes before its results have come, and its band has no more battles.
  On(kBob, [this] { Leader().Tap(kPadRed); });
  while (Run(kAnn, "{ui in_transition}") != "1") Step(1);
  Kill(kBob);
  Await("{== {session num_players} 2}", Alive());
  AwaitScreen("battle_screen", Alive());
  Await("{dazi_panel can_cancel}", Alive());
  const Who leader = Leading();
  Press(leader, {kPadRed, kPadDown, kPadGreen});
  Shoot(leader, Run(leader, "{duvi_ui current_event}"));
  Press(leader, {kPadGreen, kPadRed});
  AwaitScreen("battle_list_screen", Alive());
  Step(App::kFramesPerSecond);
  Shoot(kAnn, "battle_no_band");
  Press(leader, {kPadRed});
  AwaitScreen("matchmaking_screen", Alive());
}

TEST_F(OnlineBand, ABattleWhoseBandHasVanishedIsFollowedByTheNextLeadersBattles) {
  GatherForBattles({kTrackBass, kTrackGuitar, kTrackDrum});
  for (const Who who : {kAnn, kCat}) On(who, [who] { Found(kNames[who]); });
  GoToBattles();
  Press(kBob, {kPadGreen});
  AwaitScreen("battle_screen", Alive());
  Await("{dazi_panel can_cancel}", Alive());
  Press(kBob, {kPadGreen});
  AwaitScreen("setup_screen", Alive());
  GetReady();
  Await("{== {session state} 3}", Alive());
  Step(5 * App::kFramesPerSecond);
  Kill(kBob);
  ExpectTheSameResults();
  EXPECT_THAT(Notices(), testing::Each("This battle does not count: its band has left"));
  Shoot(kAnn, "battle_void");
  const Who leader = Leading();
  Press(leader, {kPadYellow});
  AwaitScreen("results_screen", {leader});
  Press(leader, {kPadGreen});
  AwaitScreen("battle_list_screen", Alive());
  ExpectBand(Alive(), kNames[leader]);
  Await("{== {battle_list_panel get status} ''}", Alive());
  Press(leader, {kPadGreen});
  AwaitScreen("battle_screen", Alive());
  Await("{dazi_panel can_cancel}", Alive());
  EXPECT_EQ(Run(leader, "{dazi_panel can_play}"), "1");
}

TEST_F(OnlineBand, AllSeeALongRankingWhereverTheLeaderIsInIt) {
  GatherForBattles({kTrackBass, kTrackGuitar});
  Dideze::Battle& battle = FirstBattle();
  for (uint32_t i = 1; i <= 200; ++i)
    battle.Record({{1, 1, 1, i}, MakeString("Band %d", i), "", 0, 6000 - i, 2, {}});
  const VtGuid own = On(kBob, [] { return Tour::ChosenDuvi()->Guid(); });
  battle.Record({OrbhallGateway::VtToQKGuid(own), "The Testers", "", 0, 5972, 2, {}});
  GoToBattles();
  Press(kBob, {kPadGreen});
  AwaitScreen("battle_screen", Alive());
  Await("{dazi_panel can_cancel}", Alive());

  Press(kBob, {kPadUp, kPadGreen});
  EXPECT_EQ(SelectedBand(), "The Testers");
  for (int row = 33; row > 4; --row) Press(kBob, {kPadUp});
  EXPECT_EQ(SelectedBand(), "The Ferrymen");
  Press(kBob, {kPadGreen});
  AwaitScreen("band_profile_screen", Alive());
  Press(kBob, {kPadRed});
  AwaitScreen("battle_screen", Alive());
  Step(App::kFramesPerSecond);
  Shoot(kAnn, "battle_ranking");
  EXPECT_EQ(SelectedBand(), "The Ferrymen");
}

TEST_F(OnlineBand, ANewLeaderGetsTheListOfBattlesAnew) {
  GatherForBattles({kTrackBass, kTrackGuitar, kTrackDrum});
  for (const Who who : {kAnn, kCat}) On(who, [who] { Found(kNames[who]); });
  GoToBattles();
  Kill(kBob);
  Await("{== {session num_players} 2}", Alive());
  Step(App::kFramesPerSecond);
  Await("{== {battle_list_panel get status} ''}", Alive());
  Press(Leading(), {kPadGreen});
  AwaitScreen("battle_screen", Alive());
}

}  // namespace
