#include "engine/os/input/JoypadMgr.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/session/Matchmaker.h"
#include "game/band/session/SessionMgr.h"
#include "game/band/users/DuviUser.h"
#include "game/net/Net.h"
#include "game/net/game/NetGameTest.h"
#include "game/net/search/NetSearchResult.h"
#include "game/net/search/SessionSearcher.h"
#include "game/net/session/NetSession.h"
#include "game/net/session/SessionMessages.h"

using testing::ElementsAre;

namespace {

class LobbyTest : public NetGameTest {
 protected:
  LobbyTest() { TheSessionMgr->AddSink(&mEvents); }

  EventLog mEvents;
};

TEST_F(LobbyTest, TheFirstUserMakesTheSessionAndLeadsIt) {
  JoinWith("wii_roguitar");
  EXPECT_THAT(mEvents.Take(),
              ElementsAre("local_leader_changed_msg -1 0", "wait_for_session",
                          "add_local_user_result_msg 1 object", "session_ready_complete_msg 0"));
  JoinWith("wii_rodrums");
  EXPECT_THAT(mEvents.Take(), ElementsAre("add_local_user_result_msg 1 object"));
  EXPECT_EQ(UserAt(0).GetControllerType(), kControllerGuitar);
  EXPECT_EQ(UserAt(1).GetControllerType(), kControllerDrum);

  Script("{session_mgr set_leader_num 0} {session_mgr set_leader_num 7}");
  EXPECT_THAT(mEvents.Take(), ElementsAre("local_leader_changed_msg 0 -1"));
}

TEST_F(LobbyTest, AUserInheritsNothingFromWhoeverLeftTheSeatInMidSong) {
  JoinWith("wii_roguitar");
  UserAt(1).SetChar(PrefabChar::Get(0), false);
  UserAt(1).SetAutoplay(true);
  JoinWith("wii_rodrums");
  EXPECT_FALSE(UserAt(1).HasChar() || UserAt(1).IsAutoplay());
}

TEST_F(LobbyTest, ASessionThatEndsFromOutsideLeavesNoPadLocked) {
  JoinWith("wii_roguitar");
  ASSERT_TRUE(TheJoypadMgr->IsLocked(0));
  Script("{session clear} {band disband}");
  EXPECT_FALSE(TheJoypadMgr->IsLocked(0));
  EXPECT_EQ(TheRnd->GetUserNumber(), 0) << "The next players would get fewer particles";
}

TEST_F(LobbyTest, ANewSessionKnowsNothingOfTheHostThatTheLastOneLost) {
  JoinWith("wii_roguitar");
  TheNetSession->Export(BecameHostMsg(0), true);
  Script("{band disband}");
  TheSessionMgr->AddLocalUser(&UserAt(0));
  Settle();
  Admit(kPeer);
  Receive(kPeer, PlayerLeftMsg(1));
  EXPECT_EQ(Script("{duvi_ui current_event}"), Symbol());
}

TEST_F(LobbyTest, WhenTheHostLeavesTheLeaderHostsTheOthersAsTheyWere) {
  JoinWith("wii_roguitar");
  JoinWith("wii_rodrums");
  JoinWith("wii_roguitar");
  const std::pair slots(UserAt(1).GetSlot(), UserAt(2).GetSlot());
  TheSessionMgr->SetLeaderNum(2);

  Script("{session_mgr remove_local_player 0}");
  Settle();
  EXPECT_FALSE(TheNetSession->HasPlayer(0));
  EXPECT_EQ(TheNetSession->NumLocalPlayers(), 2);
  EXPECT_EQ(TheNetSession->GetLocalHost(), 2);
  EXPECT_EQ(TheSessionMgr->GetLeaderNum(), 2);
  EXPECT_EQ(std::pair(UserAt(1).GetSlot(), UserAt(2).GetSlot()), slots);
  EXPECT_EQ(UserAt(1).GetControllerType(), kControllerDrum);

  Script("{session_mgr remove_local_player 1} {session_mgr remove_local_player 2}");
  EXPECT_TRUE(TheNetSession->Disabled());
}

TEST_F(LobbyTest, AFailedRemakeForgetsThoseWhoWereToFollow) {
  JoinWith("wii_roguitar");
  JoinWith("wii_rodrums");
  JoinWith("wii_roguitar");
  Script("{session_mgr remove_local_player 0} {session clear}");
  EXPECT_THAT(mEvents.Take(), testing::Contains("add_local_user_result_msg 0 0"));

  for (const int player : {0, 1}) {
    TheSessionMgr->AddLocalUser(&UserAt(player));
    Settle();
  }
  TheSessionMgr->RemoveLocalPlayer(0);
  Settle();
  EXPECT_EQ(TheNetSession->NumPlayers(), 1);
}

TEST_F(LobbyTest, AUserWhoSignsOutWhileJoiningGetsNoSession) {
  Plug("wii_roguitar");
  TheSessionMgr->AddLocalUser(&UserAt(0));
  ThePlatformMgr->SetSigninMask(0);
  RunFrames(5);
  EXPECT_TRUE(TheNetSession->Disabled());
}

TEST_F(LobbyTest, KicksOnlyARowThatThereIs) {
  JoinWith("wii_roguitar");
  Admit(kPeer);
  Script("{remote_players_provider refresh_player_list}");
  EXPECT_EQ(Script("{remote_players_provider get_size}"), 1);
  Script("{foreach $row (-1 0 1) {remote_players_provider kick_player $row}}");
  EXPECT_THAT(TakeSentExceptState(), ElementsAre("70 KickPlayerMsg"));
}

TEST_F(LobbyTest, NoticesNameThosePlayersWhoComeAndGo) {
  JoinWith("wii_roguitar");
  UserAt(0).SetUserName("Ann");
  Admit(kPeer);
  Receive(kPeer, PlayerLeftMsg(1));
  const auto* notices = ObjectDir::sMainDir->Find<UIPanel>("passive_messages_panel");
  const auto isShown = [&](std::string_view text) {
    return notices->IsUp() && notices->FindInScene<UILabel>("message.lbl")->Text() == text;
  };
  EXPECT_TRUE(RunUntil([&] { return isShown("Ann has joined"); }, 1));
  EXPECT_TRUE(RunUntil([&] { return isShown("Ann has left"); }, 10));
}

TEST_F(LobbyTest, DescribesOpenPlacesAndWhatASearchNeeds) {
  JoinWith("wii_roguitar");
  JoinWith("wii_rodrums");
  const auto places = [](const MatchmakingSettings& settings) {
    return std::tuple(settings.GetCustomValueByID(kSettingDrumPlaces),
                      settings.GetCustomValueByID(kSettingVocalPlaces),
                      settings.GetCustomValueByID(kSettingGuitarPlaces));
  };
  Script("{matchmaker set_channel 9}");
  EXPECT_EQ(places(TheNetSession->Settings()), std::tuple(0, 1, 1));
  EXPECT_EQ(TheNetSession->Settings().GetCustomValueByID(kSettingChannel), 9);

  const Matchmaker& matchmaker = TheSessionMgr->GetMatchmaker();
  SearchSettings search(0, false, SearchSettings::kOrdinary);
  matchmaker.AddCustomSettings(search, true);
  EXPECT_EQ(places(search), std::tuple(1, 0, 1));

  search.SetRanked(true);
  Script("{main_h2h_seldiff_panel set difficulty hard}");
  matchmaker.AddCustomSettings(search, true);
  EXPECT_EQ(search.NumCustomSettings(), 2);
  EXPECT_EQ(search.GetCustomValueByID(kSettingDifficulty), kDifficultyHard);

  UserAt(0).SetTrackType(kTrackBass);
  Script("{gamemode set online_mode -1} {gamemode set separate_parts FALSE}");
  EXPECT_EQ(matchmaker.CurrentModeFilter(), 4);
}

TEST_F(LobbyTest, AnEmptySearchAdvertisesAndPausesForOneToTwoIntervals) {
  JoinWith("wii_roguitar");
  LogIn();
  SessionSearcher& searcher = *TheNet->GetSearcher();
  Script("{matchmaker set searching_interval 500} {matchmaker find_players}");
  Script("{session_searcher stop_searching}");
  EXPECT_TRUE(TheNetSession->Settings().IsPublic());
  const auto searchesAgain = [&] {
    TheSessionMgr->Poll();
    return searcher.IsSearching();
  };
  EXPECT_FALSE(RunUntil(searchesAgain, 0.45f));
  EXPECT_TRUE(RunUntil(searchesAgain, 0.6f));

  searcher.UpdateSearchList(NetSearchResult::New({1, 1}));
  Script("{session_searcher stop_searching}");
  EXPECT_EQ(TheNetSession->GetState(), NetSession::kJoining);
  Settle();
  Script("{matchmaker cancel_find}");
  EXPECT_EQ(Script("{matchmaker is_finding}"), 0);
}

}  // namespace
