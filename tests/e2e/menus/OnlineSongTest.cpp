// Songs that several machines play together.

#include <cmath>
#include <ranges>
#include <span>

#include "e2e/menus/OnlinePlay.h"
#include "e2e/menus/PageRules.h"
#include "engine/rnd/scene/RndAnimatable.h"
#include "engine/synth/SynthWii.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/PlayMessages.h"
#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"
#include "support/backend/BackEndProcess.h"

namespace {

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
  EXPECT_THAT(RunOnAll("{meta_performer song}"), testing::Each("papersatellites"));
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

TEST_F(OnlinePlay, TheBannerOfAUnisonThatSomebodyMissesGoesWithItsLastNote) {
  const String isShown = "{{{track_panel loaded_dir} find \"ending_bonus/banner.grp\"} showing}";
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Run(kBob, "{meta_performer set_song ironweather} {song_select_panel play}");
  AwaitScreen("setup_screen", Alive());
  On(kAnn, [this] { mPlayers.front().Skip([](int gem) { return gem % 8 == 5; }); });
  GetReady();
  Await("{== {session state} 3}", Alive());
  Await(isShown, Alive());
  Await("{! " + isShown + "}", Alive(), 12);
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
  EXPECT_THAT(RunOnAll("{{user_mgr get_user_from_slot 3} get_difficulty_sym}"),
              testing::Each("easy"));
}

TEST_F(OnlinePlay, OnlySongsThatAllHaveCanBeChosenAndTheOthersSeeTheLeadersChoice) {
  static constexpr char kRecord[] = R"(
    (%s (format 2) (name "Rare") (artist "Nobody") (master 1) (genre rock) (year_released 2026)
      (bank "sfx/song_bank.vesk") (anim_tempo 32) (song_scroll_speed 2300)
      (rank (duvi 1) (guitar 1) (bass 1))
      (song (name "songs/rare") (midi_file "songs/rare.mid") (tracks ((guitar 0) (bass 1)))
        (pans (0 0)) (vols (0 0)) (cores (-1 -1)))))";
  const auto give = [this](const char* owner, const char* song) {
    mUserFolder.Write(MakeString("%s/packs/%s/songs/songs.dta", owner, song),
                      MakeString(kRecord, song));
  };
  give("Bob", "rare");
  give("Cat", "rare");
  give("Bob", "rarest");
  const auto isDisabled = [this](Who who, const char* song) {
    return Run(
        who,
        MakeString("{song_offer_provider is_disabled {song_offer_provider data_index %s}}", song));
  };
  Gather({kTrackDrum, kTrackGuitar, kTrackBass});
  Meet();
  EXPECT_EQ(Run(kBob, "{song_mgr is_song_shared rare}"), "1");
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  EXPECT_EQ(Run(kBob, "{song_mgr is_song_shared rare}"), "0");
  EXPECT_EQ(isDisabled(kBob, "rare"), "1");
  for (int i = 0; i < 4 && Run(kBob, "{song_select_panel get last_song}") != "slowneon"; ++i) {
    Press(kBob, {kPadDown});
  }
  Press(kAnn, {kPadDown, kPadGreen});
  Shoot(kAnn, "song_select");
  EXPECT_THAT(RunOnAll("{song_select_panel get last_song}"), testing::Each("slowneon"));
  for (const char* song : {"rare", "slowneon"}) {
    Run(kBob, MakeString("{song_select_panel fill %s}", song));
    Step(5);
    EXPECT_EQ(Run(kAnn, "{song_select_panel get last_song}"), "slowneon") << "She has no other";
  }

  Press(kAnn, {kPadRed});
  EXPECT_EQ(Run(kAnn, "{duvi_ui current_event}"), "remote_exit");
  Shoot(kAnn, "remote_exit");
  Press(kAnn, {kPadGreen});
  AwaitScreen("main_screen", {kAnn});
  Await("{== {session num_players} 2}", {kBob, kCat});
  Step(App::kFramesPerSecond);
  for (const Who who : {kBob, kCat}) {
    EXPECT_EQ(isDisabled(who, "rare"), "0") << "Who lacked it has gone, and no drummer misses it";
    EXPECT_EQ(Run(who, "{song_select_panel get last_song}"), "slowneon");
  }
  EXPECT_EQ(isDisabled(kBob, "rarest"), "1");

  Press(kBob, {kPadGreen});
  AwaitScreen("setup_screen", {kBob, kCat});
  Run(kCat, "{band go_home}");
  Await("{session is_local}", {kBob});
  Press(kBob, {kPadRed});
  AwaitScreen("song_select_screen", {kBob});
  EXPECT_EQ(isDisabled(kBob, "rarest"), "0");
  Run(kBob, "{band go_home}");
  AwaitScreen("main_screen", {kBob});
  EXPECT_EQ(Run(kBob, "{song_mgr is_song_shared rarest}"), "1");
}

TEST_F(OnlinePlay, WhoeverIsLeftWithTheSongListSeesWhatTheyHaveScoredAlone) {
  Gather({kTrackDrum, kTrackGuitar});
  On(kBob, [] { Owner().RecordHighScore("papersatellites", 3, 12345); });
  Meet();
  Press(kBob, {kPadGreen});
  AwaitScreen("song_select_screen", Alive());
  Run(kAnn, "{band go_home}");
  Await("{session is_local}", {kBob});
  Step(2);
  EXPECT_STREQ(On(kBob, [] { return Line(FaultOfPage()); }).chars, "");
}

TEST_F(OnlinePlay, ABandThatFailsTriesAgainTogether) {
  Gather({kTrackDrum, kTrackGuitar});
  Meet();
  for (const Who who : Alive()) On(who, [this] { mPlayers.front().SetIdle(true); });
  StartSong();
  AwaitScreen("lose_screen", Alive());
  Press(kAnn, {kPadRed});
  Shoot(kAnn, "leave_lost_song");  // Her notes would answer the dialog.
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
  EXPECT_THAT(RunOnAll(isOn), testing::Each("1"));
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
  EXPECT_THAT(RunOnAll("{song_select_panel in_set_list}"), testing::Each("1"));
  EXPECT_THAT(RunOnAll("{with helpbar {confirm.grp showing}}"), testing::ElementsAre("0", "1"));
  Press(kBob, {kPadRed, kPadRed});
  EXPECT_THAT(RunOnAll("{song_select_panel in_set_list}"), testing::Each("0"));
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

  // By then there are no notes, and whoever asked may have gone.
  Run(kAnn, "{duvi_ui trigger_event remote_exit (remote_exit init pad3)}");
  Shoot(kAnn, "leave_results");
  EXPECT_EQ(tap(kPadRed), "");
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

}  // namespace
