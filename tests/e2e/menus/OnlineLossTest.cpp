// Machines that leave or vanish, and who goes on.

#include "e2e/menus/OnlinePlay.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/menus/save/MemcardMgr.h"

namespace {

TEST_F(OnlinePlay, ScoresOutliveACrashOnTheResults) {
  Gather({kTrackBass, kTrackGuitar});
  Meet();
  StartSong();
  ExpectTheSameResults();
  const String song = Run(kBob, "{results_panel get song}");
  const String score = Run(kBob, "{results_panel get score}");
  On(kBob, [] { TheMemcardMgr->FinishSaving(); });
  Kill(kBob);
  mPlayers.clear();
  Quit();

  Launch({"--user_folder", mUserFolder.PathOf("Bob")});
  ASSERT_TRUE(RunUntil([] { return Screen() == "title_screen"; }));
  EXPECT_EQ(std::to_string(Owner().GetSongHighScore(song, kTrackNone)), score);
}

TEST_F(OnlinePlay, AHostIsAskedBeforeTheOthersHaveToLeave) {
  Gather({kTrackGuitar});
  Choose(kAnn, {"main_online", "online_host_band"});
  Await("{== {session num_players} 1}", {kAnn});
  Press(kAnn, {kPadGreen});
  // To look for players again keeps nobody here from joining.
  Press(kAnn, {kPadYellow, kPadYellow});
  JoinAsSecond(kAnn, kTrackDrum);
  Press(kAnn, {kPadRed, kPadRed});
  EXPECT_EQ(Run(kAnn, "{duvi_ui current_event}"), "remote_exit");
  EXPECT_EQ(Run(kAnn, "{session num_players}"), "2");
}

TEST_F(OnlinePlay, AHostWhoQuitsWhileTheOthersStandStillKeepsThemTogether) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  On(kBob, [this] {
    mPlayers.clear();
    Quit();
  });
  Kill(kBob);
  Await("{== {session num_players} 2}", Alive());
}

TEST_F(OnlinePlay, EachNextLeaderGoesOnWhereTheLastOneLeft) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass, kTrackVocals});
  Meet();
  On(kBob, [this] { Leader().Tap(kPadGreen); });
  while (Run(kAnn, "{ui in_transition}") != "1") Step(1);
  Kill(kBob);
  AwaitScreen("song_select_screen", Alive());
  EXPECT_THAT(RunOnAll("{gamecfg is_joining_allowed}"), testing::Each("0"));

  Run(Leading(), "{band go_home}");
  Await("{|| {session is_local} {== {session num_players} 2}}", Alive());
  Step(App::kFramesPerSecond);
  EXPECT_THAT(RunOnAll("{== {band leads} {with helpbar {confirm.grp showing}}}"),
              testing::Each("1"));
}

TEST_F(OnlinePlay, WhoeverVanishesAsTheBandMovesOnHasNoCardThere) {
  Gather({kTrackDrum, kTrackGuitar, kTrackVocals});
  Meet();
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Kill(kCat);
  Press(kBob, {kPadGreen});
  AwaitScreen("setup_screen", Alive());
  EXPECT_THAT(RunOnAll("{with setup_panel {size {filter $slot {range 0 4}"
                       "  {{object {sprint slot $slot}} showing}}}}"),
              testing::Each("2"));
}

TEST_F(OnlinePlay, ANewLeaderStaysWhenTheLastFollowerGoesHome) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Kill(kBob);
  Await("{== {session num_players} 2}", Alive());
  const Who leader = Leading(), other = leader == kAnn ? kCat : kAnn;
  Run(other, "{band go_home}");
  Await("{session is_local}", {leader});
  Step(App::kFramesPerSecond);
  EXPECT_EQ(Run(leader, "{duvi_ui current_event}"), "");
  AwaitScreen("song_select_screen", {leader});
}

TEST_F(OnlinePlay, AHostWhoLeavesAfterASongHoldsNobodyUp) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Run(kBob, "{meta_performer set_songs (slowneon papersatellites)} {song_select_panel play}");
  AwaitScreen("setup_screen", Alive());
  GetReady();
  Await("{game is_game_over}", Alive());
  while (Run(kAnn, "{ui in_transition}") != "1") Step(1);
  Kill(kBob);
  AwaitScreen("results_screen", Alive());

  for (const Who who : Alive()) On(who, [this] { mPlayers.front().SetIdle(false); });
  const Who leader = Leading(), other = leader == kAnn ? kCat : kAnn;
  Press(leader, {kPadGreen});
  Await("{== {session state} 3}", Alive());
  EXPECT_THAT(RunOnAll("{meta_performer song}"), testing::Each("papersatellites"));
  Await("{game is_game_over}", Alive());
  Run(leader, "{band go_home}");
  AwaitScreen("results_screen", {other});
}

TEST_F(OnlinePlay, WhatIsChosenWhileNobodyHasMissedTheHostCounts) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  ChooseSong();
  Kill(kBob);
  Press(kAnn, {kPadDown});
  Press(kCat, {kPadUp});
  GetReady();
  EXPECT_EQ(Run(kAnn, "{session num_players}"), "3") << "Bob has not been missed yet";
  Await("{== {session state} 3}", Alive());
  const std::vector<String> levels = RunOnAll("{map $user {band members} {$user get_difficulty}}");
  EXPECT_THAT(levels, testing::Each(levels.front()));
  ExpectTheSameResults();
}

TEST_F(OnlinePlay, AHostWhoVanishesAsTheBandFailsLeavesTheOthersAnotherTry) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  PlayOrRest(false);
  StartSong(kLongestSongSeconds);
  while (Run(kAnn, "{&& {game lost} {ui in_transition}}") != "1") Step(1);
  Kill(kBob);
  AwaitScreen("lose_screen", Alive());
  PlayOrRest(true);
  Press(Leading(), {kPadGreen});
  Await("{== {session state} 3}", Alive());
  Step(8 * App::kFramesPerSecond);
  Shoot(kAnn, "without_host");
  ExpectTheSameResults();
  EXPECT_EQ(Run(kAnn, "{size {results_panel get players}}"), "2");
  EXPECT_EQ(Run(kAnn, "{results_panel get stars}"), "5") << "Nobody counts who was gone before";
}

TEST_F(OnlinePlay, AHostWhoVanishesWithTheNextTryLeavesItToTheOthers) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  PlayOrRest(false);
  StartSong();
  AwaitScreen("lose_screen", Alive());
  PlayOrRest(true);
  On(kBob, [this] { Leader().Tap(kPadGreen); });
  while (Run(kBob, "{game is_game_over}") == "1") Step(1);
  Kill(kBob);
  ExpectTheSameResults();
}

TEST_F(OnlinePlay, OnlyThoseWhoStayHearThatSomebodyHasLeft) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  EXPECT_EQ(Run(kCat, "{passive_messages_panel is_up}"), "0") << "The others were there before";
  StartSong();
  Await("{game is_game_over}", Alive());
  Run(kCat, "{band go_home}");
  Step(App::kFramesPerSecond);
  EXPECT_THAT(Notices(), testing::ElementsAre("Cat has left", "Cat has left", ""));
  Shoot(kAnn, "left_after_song");
}

TEST_F(OnlinePlay, ASongThatAllTheOthersHaveLeftStillEnds) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  StartSong();
  Kill(kCat);
  Await("{== {session num_players} 2}", {kAnn, kBob});
  Kill(kBob);
  AwaitScreen("results_screen", {kAnn});
}

TEST_F(OnlinePlay, WhoeverIsLeftAloneInASongMayPauseAndTryAgain) {
  Gather({kTrackVocals, kTrackGuitar});
  Meet();
  StartSong(kLongestSongSeconds);
  Kill(kBob);
  Await("{session is_local}", {kAnn});
  Press(kAnn, {kPadStart});
  AwaitScreen("pause_screen", {kAnn});
  Press(kAnn, {kPadDown, kPadGreen});
  AwaitScreen("game_screen", {kAnn});
  Await("{$world get rolling}", {kAnn});
  EXPECT_EQ(Run(kAnn, "{{{$world find screen.video} get target} name}"), "close_up")
      << "There is no lane but the singer's";
}

enum Moment : int { kInTheLobby, kWhileLoading, kInMidSong };

class OnlineLoss : public OnlinePlay, public testing::WithParamInterface<Moment> {
 protected:
  void PlayUpToTheMoment(int songSeconds = kShortSongSeconds) {
    Gather({kTrackDrum, kTrackGuitar, kTrackBass});
    Meet();
    if (GetParam() == kInTheLobby) return;
    ChooseSong();
    GetReady(songSeconds);
    if (GetParam() == kWhileLoading)
      return Await("{== {ui current_screen} loading_screen}", {kBob});
    Await("{== {session state} 3}", Alive());
    Step(10 * App::kFramesPerSecond);
  }
};

TEST_P(OnlineLoss, OfAClientLeavesTheOthersPlaying) {
  PlayUpToTheMoment();
  Kill(kCat);
  Await("{== {session num_players} 2}", Alive());
  if (GetParam() == kInTheLobby) StartSong();
  ExpectTheSameResults();
}

TEST_P(OnlineLoss, OfTheHostLeavesTheOthersPlayingAndOpenToNewcomers) {
  PlayUpToTheMoment();
  Kill(kBob);
  Await("{== {session num_players} 2}", Alive());
  if (GetParam() == kInTheLobby) StartSong();
  ExpectTheSameResults();

  const Who leader = Leading(), other = leader == kAnn ? kCat : kAnn;
  Press(leader, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Press(leader, {kPadRed});
  AwaitScreen("matchmaking_screen", Alive());
  Run(other, "{band go_home}");
  Await("{session is_local}", {leader});
  Choose(other, {"online_join_band"});
  AwaitScreen("matchmaking_screen", {other});
  Await("{== {session num_players} 2}", Alive());
}

TEST_P(OnlineLoss, OfTheBackEndIsToldOnceTheBandHasSeenItsResults) {
  PlayUpToTheMoment(kLongestSongSeconds);
  mBackEnd->Kill();
  if (GetParam() != kInTheLobby) {
    ExpectTheSameResults();
    Press(kBob, {kPadGreen});
  }
  ExpectDialogOverAWorkingMenu({kBob}, "lost_connection");
  // The others may see their leader go before they miss the back end.
  ExpectDialogOverAWorkingMenu({kAnn, kCat}, "lost_connection disband");
}

TEST_P(OnlineLoss, OfTheHostIsToldToALonePlayerOnceTheSongIsOver) {
  if (GetParam() != kInMidSong) return;
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  StartSong(kLongestSongSeconds);
  Kill(kBob);
  AwaitScreen("results_screen", {kAnn}, kLongestSongSeconds);
  Press(kAnn, {kPadGreen});
  ExpectDialogOverAWorkingMenu({kAnn}, "disband");
}

INSTANTIATE_TEST_SUITE_P(Menus, OnlineLoss,
                         testing::Values(kInTheLobby, kWhileLoading, kInMidSong));

}  // namespace
