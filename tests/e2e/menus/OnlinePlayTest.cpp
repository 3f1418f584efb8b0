#include <cmath>
#include <ranges>
#include <span>

#include "backend/BackEndServer.h"
#include "backend/services/BattlesService.h"
#include "backend/services/ScoresService.h"
#include "backend/settings/BattleSettings.h"
#include "e2e/menus/OnlinePlay.h"
#include "engine/os/input/JoypadMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/synth/SynthWii.h"
#include "engine/system/data/DataFile.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIPanel.h"
#include "engine/ui/list/UIList.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/Controllers.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/track/DuviTrack.h"
#include "game/menus/lobby/MatchmakingScreen.h"
#include "game/menus/lobby/MatchmakingSlot.h"
#include "game/online/gateway/OrbhallGateway.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/PlayMessages.h"
#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"
#include "support/audio/Recording.h"
#include "support/audio/Singer.h"
#include "support/backend/BackEndProcess.h"
#include "support/backend/Homes.h"

namespace {

using testing::Each;

TEST_F(OnlinePlay, FourMachinesMeetAndPlayASongToTheSameScores) {
  Gather({kTrackBass, kTrackGuitar, kTrackDrum, kTrackVocals});
  Meet();
  Shoot(kAnn, "lobby");
  EXPECT_EQ(Text("slot0/name.lbl"), "Bob");
  EXPECT_EQ(Text("slot3/name.lbl"), "Ann");
  ChooseSong();
  Press(kCat, {kPadGreen});
  Shoot(kAnn, "setup");
  GetReady();
  Await("{== {session state} 3}", Alive());
  Step(8 * App::kFramesPerSecond);
  const float songMs = std::stof(Run(kAnn, "{beatmatch get_song_ms}"));
  for (const String& ms : RunOnAll("{beatmatch get_song_ms}"))
    EXPECT_NEAR(std::stof(ms), songMs, 50);
  ExpectTheSameResults();
  Step(2 * App::kFramesPerSecond);
  Shoot(kAnn, "results");
  EXPECT_EQ(Text("card1/part.lbl"), "Bass");

  // From a machine on a slow link.
  Stats late;
  late.mNotesHitFraction = 0.42f;
  const int bob =
      Script("{{find_value {elem {results_panel get players} 0} user} get_player_num}").Int();
  PlayerStatsMsg(bob, late, 9).Dispatch();
  Step(2 * App::kFramesPerSecond);
  EXPECT_EQ(Text("card0/percent.lbl"), "42%");
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
}

TEST_F(OnlinePlay, ScoresOutliveACrashOnTheResults) {
  Gather({kTrackBass, kTrackGuitar});
  Meet();
  StartSong();
  ExpectTheSameResults();
  const String song = Run(kBob, "{results_panel get song}");
  const String score = Run(kBob, "{results_panel get score}");
  Kill(kBob);
  mPlayers.clear();
  Quit();

  Launch({"--user_folder", mUserFolder.PathOf("Bob")});
  ASSERT_TRUE(RunUntil([] { return Screen() == "title_screen"; }));
  EXPECT_EQ(std::to_string(Owner().GetSongHighScore(song, kTrackNone)), score);
}

TEST_F(OnlinePlay, TheBackEndProgramBringsTwoMachinesTogether) {
  BackEndProcess program;
  Gather({kTrackDrum, kTrackGuitar}, program.Address());
  mKeepsRealTime = true;
  Meet();
  EXPECT_EQ(Text("slot0/name.lbl"), "Bob");
}

// It plays in real time, so it runs only on request.
TEST_F(OnlinePlay, DISABLED_TheBackEndProgramSeesThreeMachinesThroughASongOnAGoodAndABadLink) {
  BackEndProcess program;
  Gather({kTrackDrum, kTrackGuitar, kTrackVocals}, program.Address());
  mKeepsRealTime = true;
  Meet();
  StartSong();
  ExpectTheSameResults();

  RunOnAll("{emulator enable} {emulator set_latency 0 100} {emulator set_dropprob 0 5}");
  for (const Who who : Alive()) On(who, [this] { mPlayers.front().SetIdle(false); });
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Press(kBob, {kPadGreen});
  AwaitScreen("setup_screen", Alive());
  GetReady();
  ExpectTheSameResults();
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

TEST_F(OnlinePlay, TheBandGoesBackToTheLobbyAndThenThroughASetList) {
  Gather({kTrackBass, kTrackGuitar});
  Meet();
  ChooseSong();
  Press(kAnn, {kPadGreen});
  Press(kBob, {kPadRed});
  AwaitScreen("song_select_screen", Alive());
  Press(kBob, {kPadRed});
  AwaitScreen("matchmaking_screen", Alive());
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());

  Run(kBob, "{meta_performer set_songs (slowneon papersatellites)} {song_select_panel play}");
  AwaitScreen("setup_screen", Alive());
  Press(kBob, {kPadDown});
  GetReady();
  ExpectTheSameResults();
  EXPECT_EQ(Text("card0/part.lbl"), "Bass");
  EXPECT_EQ(Text("card1/part.lbl"), "Guitar");
  for (const Who who : Alive()) On(who, [this] { mPlayers.front().SetIdle(false); });
  Press(kBob, {kPadGreen});
  Await("{== {session state} 3}", Alive());
  EXPECT_THAT(RunOnAll("{meta_performer song}"), Each("papersatellites"));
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

/// Ann listens to the others, unless somebody else is named.
class OnlineVoices : public OnlinePlay {
 protected:
  static constexpr float kNote = 57;
  static constexpr double kHz = 220;
  static constexpr float kSilent = 0.002f;
  static constexpr float kLoud = 0.02f;

  ~OnlineVoices() override { TheWiiSynth->GetMixer().SetPump({}); }

  void GatherAndListen(const std::vector<TrackType>& parts, Who listener = kAnn) {
    Gather(parts);
    Meet();
    // Only the players are to be heard.
    for (const char* sound : {"background", "foreground", "vocal_cue", "crowd"})
      Run(listener, MakeString("{profile_mgr set_%s_volume 0}", sound));
    On(listener, [this] { mHeard.StartRecording(TheWiiSynth->GetMixer()); });
  }

  /// A singer at a microphone who hums all the time.
  void Hum(Who who) {
    On(who, [this] {
      mPlayers.front().SetIdle(true);
      mPlayers.front().Voice().Sing(kNote);
    });
  }

  void HoldTalkButton(Who who, bool held) {
    On(who, [this, held] { Leader().Press(kPadL2, held); });
  }

  float HumHeard(Who listener = kAnn) {
    Step(3 * App::kFramesPerSecond / 2);
    return On(listener, [this] {
      const float level = mHeard.ToneLevel(kHz, 500);
      mHeard.Clear();
      return level;
    });
  }

  Recording mHeard;
};

TEST_F(OnlineVoices, WhoeverHoldsTheButtonInTheLobbyIsHeardUnlessMuted) {
  GatherAndListen({kTrackBass, kTrackGuitar, kTrackVocals});
  Hum(kCat);
  EXPECT_LT(HumHeard(), kSilent);
  HoldTalkButton(kCat, true);
  EXPECT_GT(HumHeard(), kLoud);
  On(kCat, [] { controllers::AssignUSBMics(); });
  EXPECT_GT(HumHeard(), kLoud) << "Whoever joins beside Cat does not cut her off";

  Press(kAnn, {kPadYellow, kPadGreen});
  EXPECT_GT(HumHeard(), kLoud) << "Only Bob is muted";
  Press(kAnn, {kPadDown, kPadGreen});
  Shoot(kAnn, "players");
  EXPECT_LT(HumHeard(), kSilent);
  Press(kAnn, {kPadGreen, kPadUp, kPadGreen, kPadRed});
  EXPECT_GT(HumHeard(), kLoud);

  Kill(kCat);
  Await("{== {session num_players} 2}", Alive());
  EXPECT_LT(HumHeard(), kSilent);
  // A guitarist, who has no microphone of his own.
  On(kBob, [] {
    static Singer sSpare;
    sSpare.Sing(kNote);
  });
  Step(App::kFramesPerSecond);
  HoldTalkButton(kBob, true);
  EXPECT_GT(HumHeard(), kLoud);
  HoldTalkButton(kBob, false);
  Step(App::kFramesPerSecond);
  EXPECT_LT(HumHeard(), kSilent);
  On(kBob, [] { TheSynth->AssignUSBMic(0, JoypadMgr::kNumUsers - 1); });
  HoldTalkButton(kBob, true);
  EXPECT_GT(HumHeard(), kLoud) << "A singer beside Bob has the only microphone";
}

TEST_F(OnlineVoices, WhoeverComesLaterHearsThoseWhoAlreadyTalk) {
  GatherAndListen({kTrackBass, kTrackGuitar, kTrackVocals});
  Run(kAnn, "{band go_home}");
  AwaitScreen("main_screen", {kAnn});
  Hum(kCat);
  HoldTalkButton(kCat, true);
  Choose(kAnn, {"online_join_band"});
  AwaitScreen("matchmaking_screen", {kAnn});
  EXPECT_GT(HumHeard(), kLoud);
}

// The host may take the stream in the very frame in which Ann's speech on it ends.
TEST_F(OnlineVoices, AHostWhoAnswersDoesNotHearTheLastWordsAgain) {
  GatherAndListen({kTrackVocals, kTrackGuitar}, kBob);
  Hum(kAnn);
  On(kBob, [] { static const Singer sSpare; });
  for (const int frames : {29, 30, 31}) {
    HoldTalkButton(kAnn, true);
    EXPECT_GT(HumHeard(kBob), kLoud);
    HoldTalkButton(kAnn, false);
    Step(frames);
    HoldTalkButton(kBob, true);
    EXPECT_LT(HumHeard(kBob), kSilent) << frames;
    HoldTalkButton(kBob, false);
    Step(App::kFramesPerSecond);
  }
}

TEST_F(OnlineVoices, ASingerCanTalkDuringASong) {
  GatherAndListen({kTrackDrum, kTrackVocals});
  StartSong();
  Hum(kBob);
  EXPECT_LT(HumHeard(), kSilent);
  HoldTalkButton(kBob, true);
  EXPECT_GT(HumHeard(), kLoud);
  ExpectTheSameResults();
  Hum(kBob);
  EXPECT_GT(HumHeard(), kLoud) << "The song's end does not cut the singer off";
}

TEST_F(OnlinePlay, ABadLinkChangesNoScore) {
  Gather({kTrackDrum, kTrackGuitar});
  RunOnAll("{emulator enable} {emulator set_latency 0 100} {emulator set_dropprob 0 5}");
  Meet();
  StartSong(kLongestSongSeconds);
  ExpectTheSameResults();
  EXPECT_EQ(Run(kAnn, "{results_panel get stars}"), "5");
}

/// Watches what every machine shows of every player.
class OnlineCopies : public OnlinePlay {
 protected:
  struct Standing {
    bool operator==(const Standing&) const = default;

    int score, streak, multiplier, jolt, energy, deploying, state;
  };
  using Standings = std::array<Standing, kMaxUsers>;  ///< By user number.

  static Standings TakeStandings() {
    Standings standings{};
    for (const Player* player : TheGame->GetActivePlayers()) {
      StreakMeter& dial = *player->GetDuviTrack()->GetStreakMeter();
      standings[player->UserNum()] = {player->GetScore(),
                                      player->GetCurrentStreak(),
                                      dial.GetMultiplierToShow(),
                                      dial.Find<RndAnimatable>("jolt.tnm")->IsAnimating(),
                                      static_cast<int>(std::round(100 * player->GetEnergy())),
                                      player->IsDeployingDuviEnergy(),
                                      player->GetEnabledState()};
    }
    return standings;
  }

  void Watch(int seconds) {
    for (int frame = 0; frame < seconds * App::kFramesPerSecond; ++frame) {
      Step(1);
      for (const Who who : Alive()) mSeen[who].push_back(On(who, TakeStandings));
    }
  }

  void Fail(Who who) {
    On(who, [] {
      Player& own = *TheGame->GetLocalPlayer(0);
      own.SetEnabledState(kPlayerFailed, own.UserNum());
    });
  }
  void Deploy(Who who) {
    Run(who, "{{beatmatch local_player 0} fill_duvi_energy}");
    Watch(1);
    EXPECT_EQ(Run(who, "{{beatmatch local_player 0} deploy_if_possible}"), "1");
  }

  int UserOf(Who who) { return std::stoi(Run(who, "{{beatmatch local_player 0} player_num}")); }

  /// A copy may lag behind, but shows nothing that its owner has not been through meanwhile.
  void ExpectOwnersWord(Who owner, Who other, int Standing::*value, std::string_view name) {
    const int user = UserOf(owner);
    for (int frame = kMaxLagFrames; frame < std::ssize(mSeen[owner]); ++frame) {
      const auto meanwhile =
          std::span(mSeen[owner]).subspan(frame - kMaxLagFrames, kMaxLagFrames + 1);
      const auto [least, most] =
          std::ranges::minmax(meanwhile | std::views::transform([&](const Standings& all) {
                                return all[user].*value;
                              }));
      const int shown = mSeen[other][frame][user].*value;
      ASSERT_TRUE(least <= shown && shown <= most)
          << kNames[other] << " sees " << kNames[owner] << " with " << name << " " << shown
          << " in frame " << frame << ", not " << least << " to " << most;
    }
  }

  static constexpr int kMaxLagFrames = 30;
  std::array<std::vector<Standings>, kMaxUsers> mSeen;
};

TEST_F(OnlineCopies, ShowWhatTheirOwnersHaveShown) {
  Gather({kTrackDrum, kTrackGuitar, kTrackVocals});
  RunOnAll("{emulator enable} {emulator set_latency 0 100}");
  Meet();
  On(kBob, [this] { mPlayers.front().Skip([](int gem) { return gem % 37 == 0; }); });
  StartSong(kLongestSongSeconds);
  Watch(30);
  On(kCat, [this] { mPlayers.front().SetIdle(true); });
  Fail(kAnn);
  Watch(10);
  On(kCat, [this] { mPlayers.front().SetIdle(false); });
  Deploy(kBob);  // Ann is saved.
  Watch(10);
  Deploy(kBob);
  Watch(5);
  Deploy(kCat);  // Before hearing that Ann has failed again.
  Fail(kAnn);
  Watch(15);
  for (const Who owner : Alive()) {
    for (const Who other : Alive()) {
      ExpectOwnersWord(owner, other, &Standing::score, "a score of");
      ExpectOwnersWord(owner, other, &Standing::streak, "a streak of");
      ExpectOwnersWord(owner, other, &Standing::multiplier, "a multiplier of");
      ExpectOwnersWord(owner, other, &Standing::jolt, "a jolt of the dial of");
      ExpectOwnersWord(owner, other, &Standing::energy, "an energy of");
      ExpectOwnersWord(owner, other, &Standing::deploying, "deployment");
      ExpectOwnersWord(owner, other, &Standing::state, "a state of");
    }
  }
}

TEST_F(OnlineCopies, WhoeverVanishesHasHitWhatTheyHit) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Run(kBob, "{modifier_mgr activate_modifier mod_nofail}");
  Meet();
  On(kBob, [this] { mPlayers.front().Skip([](int gem) { return gem % 2 == 0; }); });
  StartSong(2 * kShortSongSeconds);
  Step(40 * App::kFramesPerSecond);
  const int bob = UserOf(kBob);
  Kill(kBob);
  Await(MakeString("{== {{beatmatch player %d} enabled_state} 3}", bob), Alive());
  Step(App::kFramesPerSecond);
  const Standing last = On(kAnn, TakeStandings)[bob];
  EXPECT_EQ(last, On(kCat, TakeStandings)[bob]);
  EXPECT_EQ(last.streak, 0);
  EXPECT_EQ(last.energy, 0);
  ExpectTheSameResults();
  EXPECT_NEAR(std::stoi(Run(kAnn, "{find_value {elem {results_panel get players} 0} percent}")), 50,
              2);
}

TEST_F(OnlinePlay, ADuelHasTheSameWinnerOnBothMachines) {
  Gather({kTrackDrum, kTrackDrum});
  Meet({"main_online", "online_duels", "online_host_duel"},
       {"main_online", "online_duels", "online_join_duel"});
  On(kBob, [this] { mPlayers.front().Skip([](int gem) { return gem % 9 == 0; }); });
  StartSong();
  ExpectTheSameResults();
  EXPECT_EQ(Text("score.lbl"), "Ann wins");

  Run(kBob, "{band go_home}");
  Await("{session is_local}", {kAnn});
  Step(App::kFramesPerSecond);
  AwaitScreen("results_screen", {kAnn});
  Press(kAnn, {kPadGreen});
  Await("{== {duvi_ui current_event} disband}", {kAnn});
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
      Each("((bass hard) (bass hard))"));
  ExpectTheSameResults();
}

TEST_F(OnlinePlay, WhoeverIsGivenAPartFromAfarChoosesAmongItsLevels) {
  Gather({kTrackGuitar, kTrackGuitar});
  Meet();
  ChooseSong();
  for (const Who who : Alive()) {
    On(who, [] {
      TheSongMgr->Data("papersatellites")->Append(EngineTest::Data("lacks (guitar expert)"));
    });
  }
  Press(kAnn, {kPadDown, kPadDown, kPadDown, kPadGreen});
  EXPECT_EQ(Text("slot3/ready_level.lbl"), "Expert");
  Press(kBob, {kPadDown});
  Await("{== {{user_mgr get_user_from_slot 3} get_track_sym} guitar}", Alive());
  GetReady();
  Await("{== {session state} 3}", Alive());
  EXPECT_THAT(RunOnAll("{{user_mgr get_user_from_slot 3} get_difficulty_sym}"), Each("easy"));
}

TEST_F(OnlinePlay, OnlySongsThatAllHaveCanBeChosenAndTheOthersSeeTheLeadersChoice) {
  mUserFolder.Write("Bob/packs/rare/songs/songs.dta", R"(
    (rare (format 2) (name "Rare") (artist "Nobody") (master 1) (genre rock) (year_released 2026)
      (bank "sfx/song_bank.vesk") (anim_tempo 32) (song_scroll_speed 2300)
      (rank (duvi 1) (drum 1) (guitar 1) (bass 1))
      (song (name "songs/rare") (midi_file "songs/rare.mid") (tracks ((drum 0) (guitar 1) (bass 2)))
        (pans (0 0 0)) (vols (0 0 0)) (cores (-1 -1 -1)))))");
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  EXPECT_EQ(Run(kBob, "{song_mgr is_song_shared rare}"), "1");
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  EXPECT_EQ(Run(kBob, "{song_mgr is_song_shared rare}"), "0");
  for (int i = 0; i < 4 && Run(kBob, "{song_select_panel get last_song}") != "slowneon"; ++i) {
    Press(kBob, {kPadDown});
  }
  Press(kAnn, {kPadDown, kPadGreen});
  Shoot(kAnn, "song_select");
  EXPECT_THAT(RunOnAll("{song_select_panel get last_song}"), Each("slowneon"));

  Press(kAnn, {kPadRed});
  EXPECT_EQ(Run(kAnn, "{duvi_ui current_event}"), "remote_exit");
  Shoot(kAnn, "remote_exit");
  Press(kAnn, {kPadGreen});
  AwaitScreen("main_screen", {kAnn});
  Await("{session is_local}", {kBob});
  Run(kBob, "{band go_home}");
  AwaitScreen("main_screen", {kBob});
  EXPECT_EQ(Run(kBob, "{song_mgr is_song_shared rare}"), "1");
}

TEST_F(OnlinePlay, ABandThatFailsTriesAgainTogether) {
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  for (const Who who : Alive()) On(who, [this] { mPlayers.front().SetIdle(true); });
  StartSong();
  AwaitScreen("lose_screen", Alive());
  for (const Who who : Alive()) On(who, [this] { mPlayers.front().SetIdle(false); });
  Press(kBob, {kPadGreen});
  ExpectTheSameResults();
}

TEST_F(OnlinePlay, TheLeadersNoFailHoldsForTheOthersUntilTheyLeave) {
  const String isOn = "{modifier_mgr is_modifier_active mod_nofail}";
  Gather({kTrackDrum, kTrackGuitar});
  Run(kBob, "{modifier_mgr activate_modifier mod_nofail}");
  Meet();
  StartSong();
  EXPECT_THAT(RunOnAll(isOn), Each("1"));
  Run(kAnn, "{band go_home}");
  AwaitScreen("main_screen", {kAnn});
  EXPECT_THAT(RunOnAll(isOn), testing::ElementsAre("0", "1"));
}

TEST_F(OnlinePlay, TheOthersSeeTheLeadersSetListButNotItsKeys) {
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Press(kBob, {kPadUp, kPadUp, kPadGreen, kPadGreen});
  Step(App::kFramesPerSecond);
  Shoot(kAnn, "set_list");
  EXPECT_THAT(RunOnAll("{song_select_panel in_set_list}"), Each("1"));
  EXPECT_THAT(RunOnAll("{with helpbar {confirm.grp showing}}"), testing::ElementsAre("0", "1"));
  Press(kBob, {kPadRed, kPadRed});
  EXPECT_THAT(RunOnAll("{song_select_panel in_set_list}"), Each("0"));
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

TEST_F(OnlinePlay, AHostIsAskedBeforeTheOthersHaveToLeave) {
  Gather({kTrackGuitar});
  Choose(kAnn, {"main_online", "online_host_band"});
  Await("{== {session num_players} 1}", {kAnn});
  Press(kAnn, {kPadGreen});
  JoinAsSecond(kAnn, kTrackDrum);
  Press(kAnn, {kPadRed, kPadRed});
  EXPECT_EQ(Run(kAnn, "{duvi_ui current_event}"), "remote_exit");
  EXPECT_EQ(Run(kAnn, "{session num_players}"), "2");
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

TEST_F(OnlinePlay, EachNextLeaderGoesOnWhereTheLastOneLeft) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass, kTrackVocals});
  Meet();
  On(kBob, [this] { Leader().Tap(kPadGreen); });
  while (Run(kAnn, "{ui in_transition}") != "1") Step(1);
  Kill(kBob);
  AwaitScreen("song_select_screen", Alive());
  EXPECT_THAT(RunOnAll("{gamecfg is_joining_allowed}"), Each("0"));

  Run(Leading(), "{band go_home}");
  Await("{|| {session is_local} {== {session num_players} 2}}", Alive());
  Step(App::kFramesPerSecond);
  EXPECT_THAT(RunOnAll("{== {band leads} {with helpbar {confirm.grp showing}}}"), Each("1"));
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
  EXPECT_THAT(RunOnAll("{meta_performer song}"), Each("papersatellites"));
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
  EXPECT_THAT(levels, Each(levels.front()));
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

TEST_F(OnlinePlay, ASongThatAllTheOthersHaveLeftStillEnds) {
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  StartSong();
  Kill(kCat);
  Await("{== {session num_players} 2}", {kAnn, kBob});
  Kill(kBob);
  AwaitScreen("results_screen", {kAnn});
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

TEST_F(OnlinePlay, NoNoteAnswersADialogOverTheSong) {
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  StartSong();
  const auto tap = [&](JoypadButton button) {
    On(kAnn, [this, button] { mPlayers.back().Pad().Tap(button); });
    Step(2);
    On(kAnn, [this, button] { mPlayers.back().Pad().Release(button); });
    Step(2);
    return Run(kAnn, "{duvi_ui current_event}");
  };
  EXPECT_EQ(tap(kPadStart), "remote_exit");
  Shoot(kAnn, "leave_song");
  On(kAnn, [this] { Arrive(kTrackGuitar); });
  EXPECT_EQ(tap(kPadGreen), "remote_exit") << "Somebody else's";
  EXPECT_EQ(tap(kPadRed), "remote_exit") << "Somebody else's";
  EXPECT_EQ(tap(kPadStart), "");
  On(kAnn, [this] { mPlayers.clear(); });
  Step(2);
  EXPECT_EQ(Run(kAnn, "{duvi_ui current_event}"), "");
  Shoot(kAnn, "pad_lost");
  On(kAnn, [this] { Arrive(kTrackDrum); });
  ExpectTheSameResults();
}

TEST_F(OnlinePlay, AMachineThatStoodStillGoesOnWhereTheOthersAre) {
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  StartSong(kLongestSongSeconds);
  Step(5 * App::kFramesPerSecond);
  const auto songMs = [&] { return std::stof(Run(kAnn, "{beatmatch get_song_ms}")); };
  const float beforeMs = songMs();
  // Meanwhile the sound card asked for nothing.
  platform::Mixer& mixer = TheWiiSynth->GetMixer();
  mixer.SetPump({.pace = 0.001});
  Step(1);
  mixer.SetPump({});
  platform::Clock::Step(5 * platform::Clock::kNanosPerSecond / 2);
  Step(2 * App::kFramesPerSecond);
  EXPECT_NEAR(songMs(), beforeMs + 2500 + 2017, 50);
}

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
  EXPECT_THAT(RunOnAll(kFans), Each(testing::Not("0")));
  EXPECT_THAT(RunOnAll(kFans), Each(Run(kBob, kFans)));
  EXPECT_EQ(Text("band.lbl"), "The Testers: " + Run(kBob, kFans) + " fans");
  EXPECT_EQ(Tour::ChosenDuvi()->Fans(), 0);
  const auto& scores = *(*mBackEnd)->FindService<Dideze::ScoresService>();
  EXPECT_EQ(scores.Fans().Entries().size(), 1u);
  EXPECT_EQ(scores.Bands("papersatellites").Entries().size(), 1u);

  Run(kAnn, "{band go_home}");
  AwaitScreen("main_screen", {kAnn});
  ExpectBand({kAnn}, "");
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
  Shoot(kAnn, "battle_outcome");
  EXPECT_THAT(RunOnAll("{{tour get_duvi} event_result}"),
              Each(Run(kAnn, "{results_panel get score}")));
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
  const Who leader = Leading();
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
