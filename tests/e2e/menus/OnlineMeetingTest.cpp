// How players find each other, and who may join.

#include "e2e/menus/OnlinePlay.h"
#include "engine/rnd/Rnd.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "support/backend/BackEndProcess.h"
#include "support/backend/Homes.h"

namespace {

TEST_F(OnlinePlay, TheBackEndProgramBringsTwoMachinesTogether) {
  BackEndProcess program;
  Gather({kTrackDrum, kTrackGuitar}, program.Address());
  mKeepsRealTime = true;
  Meet();
  EXPECT_EQ(Text("slot0/name.lbl"), "Bob");
}

// It needs kernel namespaces and plays in real time, so it runs only on request.
TEST_F(OnlinePlay, DISABLED_PlayersInTwoHomesMeetAndPlayASongToTheSameScores) {
  Homes homes;
  mPlaces = {Homes::kFirst, Homes::kSecond, Homes::kFirstToo};
  BackEndProcess program({"--address", "0.0.0.0"});
  mKeepsRealTime = true;
  Gather({kTrackDrum, kTrackGuitar, kTrackVocals},
         MakeString("%s:%d", Homes::kInternetAddress, program.Port()));
  Meet();
  StartSong();
  ExpectTheSameResults();
}

TEST_F(OnlinePlay, DISABLED_TheBackEndInOneHomeBringsAnotherIn) {
  Homes homes;
  mPlaces = {Homes::kFirst, Homes::kSecond};
  Homes::Enter(Homes::kFirstToo);
  BackEndProcess program({"--address", "0.0.0.0", "--outside", Homes::kOutsideAddress});
  Homes::Forward(program.Port());
  mKeepsRealTime = true;
  Gather({kTrackDrum, kTrackGuitar}, MakeString("%s:%d", Homes::kOutsideAddress, program.Port()));
  Meet();
  StartSong();
  ExpectTheSameResults();
}

TEST_F(OnlinePlay, ASavedGameCanBeLoadedInTheLobbyAndIsForThePlayersHere) {
  Gather({kTrackBass, kTrackGuitar});
  Meet();
  for (const Who who : {kAnn, kBob}) {
    On(who, [] {
      Owner().SetSaveState(kSaveStateNone);
      Owner().Activate();
    });
    AwaitScreen("save_screen", {who});
    AwaitScreen("matchmaking_screen", {who});
  }
  const auto options = [](int slot) {
    return TheProfileMgr->GetGameplayOptionsFromUser(TheDuviUserMgr->GetUserFromSlot(slot));
  };
  EXPECT_NE(options(3), nullptr);
  EXPECT_EQ(options(0), nullptr) << "Bob's hands are his own machine's business";
  ChooseSong();
}

TEST_F(OnlinePlay, ASearchWaitsForAPlaceForItsInstrumentAndSaysWhyAnInvitationFails) {
  Gather({kTrackDrum, kTrackDrum});
  Choose(kBob, {"main_online", "online_host_band"});
  Await("{== {session num_players} 1}", {kBob});
  Press(kBob, {kPadGreen});
  Choose(kAnn, {"main_online", "online_join_band"});
  Step(12 * App::kFramesPerSecond);
  Shoot(kAnn, "searching");
  EXPECT_EQ(Text("status.lbl"), "Searching");

  Script("{finding_panel set invited TRUE}");
  for (const auto& [result, text] : {std::pair{"9 4", "Your instrument is taken"},
                                     {"9 2", "They have started without you"},
                                     {"5 0", "Cannot reach the host"},
                                     {"7 0", ""}}) {
    Script(MakeString("{finding_panel join_result %s}", result));
    EXPECT_EQ(Text("status.lbl"), text);
  }
  Press(kAnn, {kPadRed});
  AwaitScreen("main_screen", {kAnn});
}

TEST_F(OnlinePlay, ASearchPassesOverAHostWhoSleepsUntilTheyAreBack) {
  Gather({kTrackDrum, kTrackGuitar});
  Choose(kBob, {"main_online", "online_host_band"});
  Await("{== {session num_players} 1}", {kBob});
  Press(kBob, {kPadGreen});
  mFrozen = kBob;
  Step(10 * App::kFramesPerSecond);
  Choose(kAnn, {"main_online", "online_join_band"});
  Step(5 * App::kFramesPerSecond);
  EXPECT_EQ(Text("status.lbl"), "Searching");
  mFrozen.reset();
  AwaitScreen("matchmaking_screen", {kAnn});
}

TEST_F(OnlinePlay, ABackEndThatDoesNotAnswerIsReportedAndCanBeLeft) {
  Gather({kTrackDrum});
  mBackEnd->Kill();
  Choose(kAnn, {"main_online", "online_join_band"});
  Await("{! {|| {ui in_transition} {server is_logging_in}}}", {kAnn});
  Shoot(kAnn, "no_back_end");
  EXPECT_EQ(Text("status.lbl"), "Cannot connect");
  Press(kAnn, {kPadRed});
  AwaitScreen("main_screen", {kAnn});
}

TEST_F(OnlinePlay, AHostWhoseBackEndIsSilentCanGoHome) {
  Gather({kTrackDrum});
  Choose(kAnn, {"main_online", "online_host_band"});
  AwaitScreen("matchmaking_screen", {kAnn});
  Await("{== {session num_players} 1}", {kAnn});
  Press(kAnn, {kPadRed});
  Await("{== {session num_players} 0}", {kAnn});
  mBackEnd->Kill();
  for (const JoypadButton button : {kPadGreen, kPadGreen, kPadRed}) {
    On(kAnn, [this, button] {
      Leader().Release(button);
      Leader().Tap(button);
    });
    Step(App::kFramesPerSecond);
  }
  AwaitScreen("main_screen", {kAnn}, 1);
}

TEST_F(OnlinePlay, AFriendsInvitationLeadsIntoTheirLobby) {
  Gather({kTrackDrum, kTrackGuitar});
  for (const Who who : Alive()) Choose(who, {"main_online", "online_friends"});
  AwaitScreen("friends_screen", Alive());
  const String key = Run(kAnn, "{platform_mgr get_friend_key}");
  Press(kBob, {kPadGreen});
  AwaitScreen("add_friend_screen", {kBob});
  Run(kBob, MakeString("{add_friend_screen text_entered \"%s\"}", key));
  AwaitScreen("friends_screen", {kBob});
  Press(kBob, {kPadRed});
  Press(kAnn, {kPadRight});
  Shoot(kAnn, "friends");
  Press(kAnn, {kPadGreen, kPadRight});

  Choose(kBob, {"online_host_band"});
  Await("{== {session num_players} 1}", {kBob});
  Press(kBob, {kPadGreen});
  Shoot(kBob, "hosting");
  Press(kBob, {kPadYellow, kPadBlue});
  Await("{friends_provider get_friends_count}", {kBob});
  EXPECT_EQ(Run(kBob, "{friends_provider get_friend_nickname 0}"), "Ann (" + key + ")");
  EXPECT_EQ(Run(kBob, "{friends_provider get_friend_nickname 1}"), "");
  Press(kBob, {kPadGreen});

  Await("{messaging_provider get_messages_count}", {kAnn});
  const String bobsKey = Run(kBob, "{platform_mgr get_friend_key}");
  EXPECT_EQ(Run(kAnn, "{messaging_provider get_textbody 0}"),
            "Bob (" + bobsKey + ")Come and play!");
  EXPECT_EQ(std::stoull(Run(kAnn, "{messaging_provider get_senderid 0}")), std::stoull(bobsKey));

  // Another joins it in the open list.
  Press(kBob, {kPadBlue});
  Await("{friends_provider get_friends_count}", {kBob});
  Press(kBob, {kPadGreen});
  Await("{== {friends_panel get shown} 2}", {kAnn});
  Press(kAnn, {kPadGreen});
  Await("{== {duvi_ui current_event} invite_accepted}", {kAnn});
  Shoot(kAnn, "invitation");

  // The invitation is still good for another try.
  AwaitScreen("matchmaking_screen", {kBob});
  Run(kBob, "{gamecfg set_joining_allowed FALSE}");
  Press(kAnn, {kPadGreen});
  Await("{finding_panel get can_retry}", {kAnn});
  Shoot(kAnn, "refused");
  Run(kBob, "{gamecfg set_joining_allowed TRUE}");
  Press(kAnn, {kPadGreen});
  AwaitScreen("matchmaking_screen", Alive());
  Await("{== {gamecfg get_num_participants} 2}", Alive());
}

TEST_F(OnlinePlay, AHostedLobbyTakesPlayersInWheneverThereIsAPlace) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Choose(kBob, {"main_online", "online_host_band"});
  Await("{== {session num_players} 1}", {kBob});
  Press(kBob, {kPadGreen, kPadRed, kPadDown, kPadGreen});
  Choose(kAnn, {"main_online", "online_join_band"});
  AwaitScreen("matchmaking_screen", {kAnn});
  Press(kAnn, {kPadGreen});
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", {kAnn, kBob});
  Press(kBob, {kPadRed});
  AwaitScreen("matchmaking_screen", {kAnn, kBob});
  Choose(kCat, {"main_online", "online_join_band"});
  AwaitScreen("matchmaking_screen", Alive());

  // Unless its leader stops looking.
  Run(kCat, "{band go_home}");
  Await("{== {session num_players} 2}", {kBob});
  EXPECT_EQ(Run(kBob, "{matchmaker is_finding}"), "1");
  Press(kBob, {kPadYellow});
  Step(App::kFramesPerSecond);
  EXPECT_EQ(Run(kBob, "{matchmaker is_finding}"), "0");
}

TEST_F(OnlinePlay, TheHostCanSendAPlayerOut) {
  Gather({kTrackBass, kTrackGuitar, kTrackDrum});
  Meet();
  Press(kAnn, {kPadYellow, kPadYellow});
  EXPECT_EQ(Run(kBob, "{matchmaking_screen all_ready}"), "0") << "Ann is on another page";
  Press(kAnn, {kPadRed});
  AwaitScreen("matchmaking_screen", {kAnn});
  Await("{matchmaking_screen all_ready}", {kBob});
  Shoot(kAnn, "follower");
  EXPECT_EQ(Run(kBob, "{session num_players}"), "3") << "Only the host sends anybody out";
  Press(kBob, {kPadBlue, kPadRight});
  Shoot(kBob, "send_out");
  Press(kBob, {kPadYellow});
  ExpectDialogOverAWorkingMenu({kAnn}, "disband");
  Await("{== {session num_players} 2}", {kBob, kCat});
  Press(kBob, {kPadRed});
  AwaitScreen("matchmaking_screen", {kBob, kCat});
}

TEST_F(OnlinePlay, WhoeverHostsGoesByTheNameOfTheLoginWhateverPadTheyHold) {
  Gather({kTrackDrum});
  On(kAnn, [this] { Arrive(kTrackGuitar); });
  Run(kAnn,
      "{login_panel open"
      "  {array lobby_panel open online_coop {user_mgr get_user_from_pad_num 1}}}");
  Await("{== {session num_players} 1}", {kAnn});
  Press(kAnn, {kPadGreen});
  Await("{== {session num_players} 2}", {kAnn});
  EXPECT_EQ(Run(kAnn, "{sprint {map $user {band members} {$user get_user_name}}}"),
            R"(("Ann 2" "Ann"))");
}

TEST_F(OnlinePlay, ASecondPlayerAtEachMachineJoins) {
  Gather({kTrackBass, kTrackGuitar});
  Meet();
  JoinAsSecond(kBob, kTrackDrum);
  Shoot(kAnn, "second_player");
  JoinAsSecond(kAnn, kTrackDrum);
  Await("{! {session is_busy}}", {kAnn});
  EXPECT_EQ(TheRnd->GetUserNumber(), 1) << "There is no place for another drummer";
  JoinAsSecond(kAnn, kTrackVocals);
  Await("{&& {== {gamecfg get_num_participants} 4} {matchmaking_screen all_ready}}", Alive());
}

TEST_F(OnlinePlay, AFollowerWhoStaysSeesWhomItWaitsFor) {
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Press(kAnn, {kPadRed});
  Press(kBob, {kPadRed});
  AwaitScreen("matchmaking_screen", Alive());
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Shoot(kAnn, "remote_exit");
  EXPECT_EQ(Run(kAnn, "{duvi_ui current_event}"), "remote_exit");
  Press(kAnn, {kPadRed});
  Step(App::kFramesPerSecond / 2);
  Shoot(kAnn, "stays");
  EXPECT_EQ(Run(kAnn, "{with helpbar {&& {cancel.grp showing} {waiting.grp showing}}}"), "1");

  On(kAnn, [this] { Arrive(kTrackGuitar); });
  On(kAnn, [this] { mPlayers.back().Pad().Tap(kPadRed); });
  Step(App::kFramesPerSecond / 2);
  EXPECT_EQ(Run(kAnn, "{duvi_ui current_event}"), "") << "Of somebody without a place";

  // Another notice does not hide the end.
  Run(kAnn, "{duvi_ui trigger_event mic_lost}");
  Run(kBob, "{band go_home}");
  Await("{== {duvi_ui current_event} disband}", {kAnn});
  AwaitScreen("main_screen", {kAnn});
}

TEST_F(OnlinePlay, AFollowerWhoTurnsToAnotherPageAsTheBandSetsOutComesAlong) {
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  On(kAnn, [this] { Leader().Tap(kPadYellow); });
  On(kBob, [this] { Leader().Tap(kPadGreen); });
  AwaitScreen("song_select_screen", Alive());
}

TEST_F(OnlinePlay, AFollowerWhoLosesTheServiceAsTheBandSetsOutGoesHome) {
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  On(kAnn, [this] { Leader().Tap(kPadYellow); });
  On(kBob, [this] { Leader().Tap(kPadGreen); });
  while (Run(kAnn, "{net_sync has_destination_screen}") != "1") Step(1);
  Run(kAnn, "{duvi_ui trigger_event lost_connection}");
  ExpectDialogOverAWorkingMenu({kAnn}, "lost_connection");
}

TEST_F(OnlinePlay, GoingBackJustBeforeAJoinSucceedsHoldsNobodyUp) {
  Gather({kTrackDrum, kTrackGuitar});
  Choose(kBob, {"main_online", "online_host_band"});
  Await("{== {session num_players} 1}", {kBob});
  Press(kBob, {kPadGreen});
  Choose(kAnn, {"main_online"});
  const auto join = [&] {
    Choose(kAnn, {"online_join_band"});
    for (int left = 2000; left > 0 && Run(kAnn, "{session state}") != "1"; --left) Step(1);
  };
  join();
  int framesToJoin = 0;
  for (; Run(kAnn, "{session state}") == "1"; ++framesToJoin) Step(1);
  for (int early = 1; early <= 5; ++early) {
    Run(kAnn, "{band go_home}");
    AwaitScreen("main_screen", {kAnn});
    join();
    Step(std::max(framesToJoin - early, 0));
    On(kAnn, [this] {
      Leader().Release(kPadRed);
      Leader().Tap(kPadRed);
    });
    AwaitScreen("main_screen", {kAnn});
    Await("{session is_local}", {kBob});
  }
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", {kBob});
}

}  // namespace
