// Duels and tugs of war between machines.

#include "e2e/menus/OnlinePlay.h"
#include "engine/ui/UIManager.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/lobby/MatchmakingSlot.h"

namespace {

TEST_F(OnlinePlay, ADuelHasTheSameWinnerOnBothMachines) {
  Gather({kTrackDrum, kTrackDrum});
  Meet({"main_online", "online_duels", "online_host_duel"},
       {"main_online", "online_duels", "online_join_duel"});
  On(kBob, [this] { mPlayers.front().Skip([](int gem) { return gem % 9 == 0; }); });
  StartSong();
  ExpectTheSameResults();
  EXPECT_EQ(Text("score.lbl"), "Ann wins");

  Run(kAnn, "{duvi_ui trigger_event lost_connection}");  // It is back before the news is told.
  Run(kBob, "{band go_home}");
  Await("{session is_local}", {kAnn});
  Step(App::kFramesPerSecond);
  AwaitScreen("results_screen", {kAnn});
  Press(kAnn, {kPadGreen});
  Await("{== {duvi_ui current_event} disband}", {kAnn});
}

TEST_F(OnlinePlay, NoNoteAnswersTheNewsThatTheRivalHasLeft) {
  Gather({kTrackGuitar, kTrackGuitar});
  Meet({"main_online", "online_duels", "online_host_duel"},
       {"main_online", "online_duels", "online_join_duel"});
  StartSong();
  Step(5 * App::kFramesPerSecond);
  Run(kAnn, "{band go_home}");
  Await("{duvi_ui has_event}", {kBob});
  On(kBob, [this] { Game().SetDrawing(true); });
  for (int note = 0; note < 5; ++note) {
    On(kBob, [this] { Leader().Tap(kPadGreen); });
    Step(5);
    On(kBob, [this] { Leader().Release(kPadGreen); });
    Step(5);
  }
  EXPECT_EQ(Run(kBob, "{duvi_ui current_event}"), "disband");
  Await("{&& {! {ui in_transition}} {== {{ui current_screen} name} main_screen}}", {kBob});
  Press(kBob, {kPadGreen});
  EXPECT_EQ(Run(kBob, "{duvi_ui current_event}"), "");
}

TEST_F(OnlinePlay, ATugOfWarHasTheSameWinnerOnBothMachines) {
  Gather({kTrackGuitar, kTrackGuitar});
  Meet({"main_online", "online_duels", "online_host_tug_of_war"},
       {"main_online", "online_duels", "online_join_tug_of_war"});
  On(kBob, [this] { mPlayers.front().Skip([](int gem) { return gem % 3 == 0; }); });
  StartSong(kLongestSongSeconds);
  ExpectTheSameResults();
  EXPECT_EQ(Text("score.lbl"), "Ann wins");
}

TEST_F(OnlinePlay, RivalsWithTheSamePartAndLevelFindEachOther) {
  Gather({kTrackGuitar, kTrackGuitar});
  Choose(kAnn, {"main_online", "online_duels"});
  AwaitScreen("main_screen", {kAnn});
  Step(App::kFramesPerSecond / 2);
  Shoot(kAnn, "duels");
  Choose(kAnn, {"matched_duel"});
  AwaitScreen("main_h2h_seldiff_screen", {kAnn});
  Step(App::kFramesPerSecond / 2);
  Shoot(kAnn, "matched_level");
  Press(kAnn, {kPadRed, kPadRed, kPadRed});
  for (const Who who : Alive()) {
    Choose(who, {"main_online", "online_duels", "matched_duel"});
    AwaitScreen("main_h2h_seldiff_screen", {who});
    Press(who, {kPadDown, kPadGreen});
    AwaitScreen("matchmaking_screen", {who});
    Await("{== {session num_players} 1}", {who});
    // Yellow stops no search here, nor the next one.
    Press(who, {kPadGreen, kPadGreen, kPadYellow, kPadRed, kPadRed});
    Press(who, {kPadDown, kPadGreen, kPadGreen});
  }
  Await("{&& {== {session num_players} 2} {matchmaking_screen all_ready}}", Alive());
  for (const Who who : Alive()) {
    Press(who, {kPadRed, kPadRed});
    EXPECT_EQ(Run(who, "{duvi_ui current_event}"), "remote_exit") << "The part stays";
    Shoot(who, "part_stays");
    Press(who, {kPadRed, kPadGreen});
  }
  Await("{matchmaking_screen all_ready}", Alive());
  StartSong();
  EXPECT_THAT(
      RunOnAll(
          "{map $user {band members} {array {$user get_track_sym} {$user get_difficulty_sym}}}"),
      testing::Each("((bass hard) (bass hard))"));
  ExpectTheSameResults();
}

TEST_F(OnlinePlay, ARivalComesAndGoesWhileTheHostInvitesAFriend) {
  Gather({kTrackDrum, kTrackDrum});
  Choose(kBob, {"main_online", "online_duels", "online_host_duel"});
  Await("{== {session num_players} 1}", {kBob});
  Press(kBob, {kPadGreen, kPadBlue});
  AwaitScreen("friends_screen", {kBob});
  Choose(kAnn, {"main_online", "online_duels"});
  for (int time = 0; time < 2; ++time) {
    Choose(kAnn, {"online_join_duel"});
    AwaitScreen("matchmaking_screen", {kAnn});
    Press(kAnn, {kPadGreen});
    if (time == 1) break;
    Run(kAnn, "{band go_home}");
    AwaitScreen("main_screen", {kAnn});
    Await("{session is_local}", {kBob});
    EXPECT_EQ(Run(kBob, "{duvi_ui current_event}"), "");
    AwaitScreen("friends_screen", {kBob});
  }
  Press(kBob, {kPadRed});
  Await("{matchmaking_screen all_ready}", Alive());
}

TEST_F(OnlinePlay, ADuelWhoseHostVanishesWaitsForAnotherRival) {
  Gather({kTrackDrum, kTrackDrum, kTrackDrum});
  Choose(kBob, {"main_online", "online_duels", "online_host_duel"});
  Await("{== {session num_players} 1}", {kBob});
  Press(kBob, {kPadGreen});
  const auto join = [&](Who who) {
    Choose(who, {"main_online", "online_duels", "online_join_duel"});
    AwaitScreen("matchmaking_screen", {who});
    Press(who, {kPadGreen});
  };
  join(kAnn);
  On(kAnn, [this] { Arrive(kTrackDrum); });
  Kill(kBob);
  Await("{== {session num_players} 1}", {kAnn});
  const auto& lobby = dynamic_cast<MatchmakingScreen&>(*TheUI->CurrentScreen());
  EXPECT_EQ(lobby.GetSlotObj(0)->GetOption(), MatchmakingSlot::Option::kRemoteOnly);
  join(kCat);
  Await("{matchmaking_screen all_ready}", Alive());
}

}  // namespace
