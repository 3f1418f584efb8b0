#include "e2e/menus/MenuTest.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/ui/UIManager.h"
#include "game/band/users/DuviUser.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/lobby/MatchmakingSlot.h"
#include "game/net/session/NetSession.h"

namespace {

using testing::ElementsAre;

class Lobby : public MenuTest {
 protected:
  void Open(std::initializer_list<TrackType> parts) {
    Start();
    for (const TrackType part : parts) Arrive(part);
    Choose({"main_play"});
  }

  static MatchmakingSlot* Slot(int number) {
    return dynamic_cast<MatchmakingScreen&>(*TheUI->CurrentScreen()).GetSlotObj(number);
  }

  static std::vector<String> Options() {
    std::vector<String> options;
    for (int i = 0; Slot(i); ++i)
      options.push_back(Slot(i)->OptionName(Slot(i)->GetOption()).Str());
    return options;
  }
};

TEST_F(Lobby, PlayersJoinAndStepBack) {
  Open({kTrackDrum, kTrackGuitar, kTrackGuitar});
  EXPECT_THAT(Options(), ElementsAre("join", "ready", "no_instrument", "join"));
  EXPECT_TRUE(Slot(0)->CanPadJoin(1) && !Slot(0)->CanPadJoin(2));
  EXPECT_TRUE(Slot(3)->CanPadJoin(2) && !Slot(3)->CanPadJoin(1));
  UserNameProvider names(*Slot(3));
  names.Reload();
  EXPECT_EQ(names.Text(0, 5, "name"), "");
  EXPECT_EQ(names.Text(0, 6, "pad"), "Pad 3");

  VirtualPad& bassist = mPlayers[2].Pad();
  Press(bassist, {kPadGreen});
  EXPECT_THAT(Options(), ElementsAre("join", "ready", "no_instrument", "ready"));
  Look("lobby");

  Press(Leader(), {kPadRed});
  EXPECT_THAT(Options(), ElementsAre("join", "join", "no_instrument", "ready"))
      << "The session is made anew without its host";
  Press(bassist, {kPadRed});
  EXPECT_EQ(Screen(), "main_screen");
}

TEST_F(Lobby, FourControllersJoinBesideAKeyboardThatHasBeenUsed) {
  Start(true);
  Key("Return");
  for (const TrackType part : {kTrackGuitar, kTrackDrum, kTrackGuitar, kTrackVocals}) Arrive(part);
  RunSeconds(1);  // A microphone takes a moment to be found.
  Choose({"main_play"});
  for (const size_t i : {1, 2, 3}) Press(mPlayers[i].Pad(), {kPadGreen});
  EXPECT_THAT(Options(), ElementsAre("ready", "ready", "ready", "ready"));
  EXPECT_FALSE(Script("{band lacks_microphone}").Bool());
  Key("Return");
  EXPECT_EQ(Screen(), "char_select_screen") << "The keyboard speaks for the leader";
}

TEST_F(Lobby, AKeyboardThatChangesItsInstrumentStaysWithTheFriendWhoCameAfterIt) {
  Start(true);
  Choose({"main_play"});
  Press(Arrive(kTrackDrum).Pad(), {kPadGreen});
  EXPECT_THAT(Options(), ElementsAre("ready", "ready", "no_instrument", "no_instrument"));
  Key("F3");
  EXPECT_THAT(Options(), ElementsAre("no_instrument", "ready", "ready", "no_instrument"));
}

TEST_F(Lobby, ADuelTakesOnlyWhoPlaysTheSameAsTheOther) {
  Start();
  for (const TrackType part : {kTrackGuitar, kTrackVocals, kTrackGuitar}) Arrive(part);
  RunSeconds(1);
  Choose({"main_versus", "score_duel"});
  Press(Leader(), {kPadRed});
  for (const size_t i : {1, 2}) Press(mPlayers[i].Pad(), {kPadGreen});
  ASSERT_EQ(Screen(), "matchmaking_screen");
  std::vector<ControllerType> playing;
  for (const DuviUser* user : TheDuviUserMgr->GetLocalParticipants()) {
    playing.push_back(user->GetControllerType());
  }
  EXPECT_THAT(playing, ElementsAre(kControllerVocals));
}

TEST_F(Lobby, WaitingForOtherMachinesShows) {
  Open({kTrackDrum});
  const auto isUp = [] { return Script("{network_busy_panel is_up}").Bool(); };
  for (const bool online : {false, true}) {
    Script(MakeString("{gamemode set local_network %d}", !online));
    TheNetSession->Reset(0, true);
    EXPECT_EQ(isUp(), online);
    Settle();
  }
  EXPECT_TRUE(RunUntil([&] { return !isUp(); }, 2));
}

TEST_F(Lobby, APlayerLeavesWithTheirControllerOrTheirAccount) {
  Open({kTrackGuitar, kTrackDrum});
  Press(mPlayers[1].Pad(), {kPadGreen});
  mPlayers.pop_back();
  Settle();
  EXPECT_THAT(Options(), ElementsAre("ready", "no_instrument", "no_instrument", "no_instrument"));
  ThePlatformMgr->SetSigninMask(0);
  Settle();
  EXPECT_FALSE(Slot(0)->GetUser());
  EXPECT_FALSE(Script("{duvi_ui has_event}").Bool());
}

TEST_F(Lobby, TwoWhoLeaveAtOnceTakeNobodyAlong) {
  Open({kTrackGuitar, kTrackDrum, kTrackGuitar});
  for (const size_t i : {1, 2}) Press(mPlayers[i].Pad(), {kPadGreen});
  for (const size_t i : {0, 1}) Tap(mPlayers[i].Pad(), kPadRed);
  Settle();
  EXPECT_EQ(Screen(), "matchmaking_screen");
  EXPECT_EQ(Script("{session num_players}"), 2) << "The second came too early";
}

TEST_F(Lobby, AfterItAPlayerWhoSignsOutEndsTheBand) {
  Open({kTrackDrum});
  Press(Leader(), {kPadGreen});
  ThePlatformMgr->SetSigninMask(0);
  Look("sign_out");
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "sign_out");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "main_screen");
}

TEST_F(Lobby, ALeaderWhomTheSessionNeedsIsAskedForTheLostController) {
  Open({kTrackDrum});
  Script("{gamemode set online_play_required TRUE}");
  mPlayers.clear();
  Settle();
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "matchmaking_pad_lost");
  Arrive(kTrackDrum);
  Look("lobby_pad_lost");
  Press(Leader(), {kPadGreen, kPadGreen});
  EXPECT_EQ(Screen(), "char_select_screen");
}

TEST_F(Lobby, ARankedGuitaristChoosesAPartFirst) {
  Open({kTrackGuitar});
  Script(
      "{gamemode set local_network FALSE} {gamemode set ranked TRUE}"
      "{{user_mgr get_duvi_user 0} set_char 0} {matchmaking_screen update_all}");
  Press(Leader(), {kPadDown, kPadGreen});
  EXPECT_EQ(Slot(0)->GetUser()->GetTrackType(), kTrackBass);
  Look("lobby_character");
  EXPECT_TRUE(Script("{with helpbar {view_modify.grp showing}}").Bool());
  Press(Leader(), {kPadRed});
  EXPECT_EQ(Options().front(), "choose_part");
}

TEST_F(Lobby, ACancelledTransitionDoublesNoSlot) {
  Open({kTrackDrum});
  const MatchmakingSlot* slot = Slot(1);
  Script("{ui goto_screen controls_screen} {ui reset_screen matchmaking_screen}");
  Settle();
  EXPECT_EQ(Slot(1), slot);
  Script(
      "{matchmaking_screen export_all (load_char_from_list)} {matchmaking_screen abandon_session}");
  EXPECT_EQ(Script("{session num_players}"), 0);
}

}  // namespace
