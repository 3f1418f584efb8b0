// The venue behind a song, and its director.

#include <malloc.h>

#include "engine/char/clips/CharDriver.h"
#include "engine/char/skeleton/Character.h"
#include "engine/math/SongTime.h"
#include "engine/synth/SynthWii.h"
#include "engine/synth/sequence/Sequence.h"
#include "engine/world/lighting/Rocket.h"
#include "engine/world/lighting/WorldFireworks.h"
#include "engine/world/venue/WorldDir.h"
#include "game/play/player/Player.h"
#include "platform/audio/Mixer.h"
#include "support/audio/Recording.h"
#include "support/audio/Singer.h"
#include "support/play/PlayTest.h"

namespace {

using testing::StartsWith;

constexpr int kBeatsPerBar = 4;

class VenueTest : public PlayTest {
 protected:
  /// After a whole picture, the venue is polled on every frame that is not drawn.
  void Begin(Symbol song) {
    ASSERT_TRUE(Band().Start(song));
    DrawPicture([this] { Band().RunFrame(); });
  }

  /// To that bar's second beat.
  void RunToBar(int bar) { Band().RunToMs(BeatToMs(bar * kBeatsPerBar + 1)); }

  /// A song of twenty bars for the guitar, with these texts at the start of the second.
  void AddPlainSong(std::initializer_list<std::string_view> texts = {}) {
    constexpr int kBeats = 20 * kBeatsPerBar;
    ChartBuilder chart;
    chart.AddTrack("PART DRUMS");
    chart.AddTrack("PART BASS");
    ChartTrack& guitar = chart.AddTrack("PART GUITAR");
    chart.AddTrack("PART VOCALS");
    ChartTrack& beats = chart.AddTrack("BEAT");
    ChartTrack& events = chart.AddTrack("EVENTS").Text(kBeats * kTicksPerBeat, "[end]");
    for (int beat = 0; beat < kBeats; ++beat) {
      guitar.Gem(beat * kTicksPerBeat, {beat % 3});
      beats.Note(beat * kTicksPerBeat, beat % kBeatsPerBar ? 13 : 12);
    }
    for (const std::string_view text : texts) events.Text(kBeatsPerBar * kTicksPerBeat, text);
    AddSong("plain", chart, kBeats / 2 + 2);
  }

  std::vector<String> ShotsOfBars(int count) {
    std::vector<String> shots;
    for (int bar = 0; bar < count; ++bar) {
      RunToBar(bar);
      if (shots.empty() || shots.back() != Shot()) shots.push_back(Shot());
    }
    return shots;
  }

  static String Shot() { return Script("{{$world current_shot} name}").Str(); }
  static String Light() { return Script("{{$world current_lighting} name}").Str(); }
};

TEST_F(VenueTest, ShotsAndLightsFollowASongsCuesAndSolosAndStayBehindTheTrack) {
  struct Moment {
    int bar;
    const char* shot;
    const char* light;
  };
  constexpr Moment kMoments[] = {
      {0, "opening", "intro"},        {2, "guitar", "build_fire"},
      {10, "vocals", "verse_ice"},    {19, "far", "chorus_fire"},
      {38, "drum", "solo_drum_fire"}, {42, "guitar", "solo_guitar_fire"},
  };
  constexpr Picture::Region kBesideTheTrack{0, 0.2f, 0.3f, 0.8f};
  Form({{kTrackGuitar}});
  Begin("ironweather");
  for (const auto& [bar, shot, light] : kMoments) {
    RunToBar(bar);
    EXPECT_THAT(Shot(), StartsWith(shot)) << bar;
    EXPECT_THAT(Light(), StartsWith(light)) << bar;
    const auto* launcher = TheWorld->Find<WorldFireworks>("left.fireworks");
    EXPECT_EQ(launcher->RocketsInFlight().empty(), bar != 19) << bar;

    const Picture picture = DrawnScreenshot(MakeString("venue/%s", light));
    const Picture::Color color = picture.Average(kBesideTheTrack);
    EXPECT_GT(color.red + color.green + color.blue, 3 * 10) << bar;
    EXPECT_LT(color.red + color.green + color.blue, 3 * 90) << bar;
  }
}

TEST_F(VenueTest, IsLitFromItsFirstPictureOn) {
  Form({{kTrackGuitar}});
  ASSERT_TRUE(Band().Start("papersatellites"));
  TheWorld->Exit();
  TheWorld->Enter();
  EXPECT_THAT(Light(), StartsWith("intro"));
}

TEST_F(VenueTest, AnotherVenueIsDirectedAlike) {
  Form({{kTrackGuitar}});
  Script("{gamecfg set_venue beach_shell_01}");
  Begin("ironweather");
  EXPECT_EQ(TheWorld->Name(), "beach_shell_01");
  EXPECT_THAT(Shot(), StartsWith("opening"));
  RunToBar(19);
  EXPECT_THAT(Shot(), StartsWith("far"));
  EXPECT_THAT(Light(), StartsWith("chorus_fire"));
  EXPECT_FALSE(TheWorld->Find<WorldFireworks>("left.fireworks")->RocketsInFlight().empty());
  DrawnScreenshot("venue/beach_shell");
}

TEST_F(VenueTest, ASongWithoutCuesThatMakeSenseStillGetsCutsAndLight) {
  AddPlainSong({"[light]", "[light 7 (x)]", "[light danger]", "[shot]", "[shot (1 2) 3]"});
  Form({{kTrackGuitar}});
  Begin("plain");
  EXPECT_GE(ShotsOfBars(8).size(), 3u);
  EXPECT_THAT(Light(), StartsWith("verse"));
  RunToBar(8);
  EXPECT_THAT(Light(), StartsWith("chorus"));
}

TEST_F(VenueTest, AnotherAttemptWithTheSameSeedHasTheSameShots) {
  Form({{kTrackGuitar}});
  Begin("papersatellites");
  const std::vector<String> first = ShotsOfBars(20);
  EXPECT_GE(first.size(), 8u);
  Script("{$world fireworks} {game_restart}");
  for (const char* name : {"left.fireworks", "right.fireworks"}) {
    EXPECT_TRUE(TheWorld->Find<WorldFireworks>(name)->RocketsInFlight().empty());
  }
  EXPECT_EQ(ShotsOfBars(20), first);
}

TEST_F(VenueTest, TheLightTurnsRedForABandThatFails) {
  AddPlainSong();
  Form({{kTrackGuitar}});
  Begin("plain");
  Band()[0].SetIdle(true);
  Band().Finish();
  ASSERT_TRUE(Script("{game lost}").Bool());
  EXPECT_THAT(Light(), StartsWith("danger"));
  EXPECT_GT(Script(R"({{$world find "screen.video"} get snow_blend})").Float(), 0);
  EXPECT_LT(Script(R"({{$world find "shown.look"} get saturation})").Float(), 0);
  DrawnScreenshot("venue/danger");
}

TEST_F(VenueTest, ACrowdThatWasAboutToLeaveComesRoundForABandThatFinishes) {
  AddPlainSong();
  Form({{kTrackGuitar}});
  Script("{modifier_mgr activate_modifier mod_nofail}");
  Begin("plain");
  Band()[0].SetIdle(true);
  RunToBar(18);
  EXPECT_THAT(Light(), StartsWith("danger"));
  Band().Finish();
  EXPECT_FALSE(Script("{game lost}").Bool());
  EXPECT_THAT(Light(), StartsWith("finale"));
  EXPECT_EQ(Script(R"({{$world find "screen.video"} get snow_blend})").Float(), 0);
}

TEST_F(VenueTest, TheCrowdOfADuelGoesByWhoeverPleasesItMore) {
  AddPlainSong();
  Form({{kTrackGuitar}, {kTrackGuitar}}, "score_duel");
  Begin("plain");
  Band()[0].SetIdle(true);
  RunToBar(18);
  EXPECT_EQ(Script("{game get excitement}").Int(), kExcitementPeak);
}

TEST_F(VenueTest, TheCameraGoesToAMemberWhoFails) {
  Form({{kTrackGuitar}, {kTrackBass}});
  Begin("papersatellites");
  Band()[1].SetIdle(true);
  ASSERT_TRUE(Band().RunUntil([] { return PlayerOf(1).GetEnabledState() == kPlayerFailed; }));
  Band().RunFrame();
  EXPECT_THAT(Shot(), StartsWith("bass"));
}

TEST_F(VenueTest, AfterAWonSongTheCrowdAnswersTheSinger) {
  AddPlainSong();
  Form({{kTrackVocals}});
  Begin("plain");
  Band().Finish();
  const auto isAnswered = [] { return Script("{$world get singer_level}").Int() > 0; };
  EXPECT_FALSE(isAnswered());
  Band()[0].SetIdle(true);
  Band()[0].Voice().Hiss(0.5f);
  EXPECT_TRUE(Band().RunUntil(isAnswered, 2));
  EXPECT_FALSE(TheSynth->Find<Sequence>("crowd_upto_norm")->Instances().empty() &&
               TheSynth->Find<Sequence>("crowd_upto_peak")->Instances().empty());
  Band()[0].Voice().Rest();
  EXPECT_TRUE(Band().RunUntil([&] { return !isAnswered(); }, 2));
}

TEST_F(VenueTest, ADuelIsFilmedAroundItsRivalsAndTheCrowdCheersTheWinner) {
  Form({{kTrackGuitar}, {kTrackGuitar}}, "score_duel");
  Begin("papersatellites");
  std::set<String> categories;
  for (int bar = 2; bar < 30; ++bar) {
    RunToBar(bar);
    categories.insert(Script("{{$world current_shot} get category}").Str());
    if (bar == 5) DrawnScreenshot("venue/duel");
  }
  EXPECT_THAT(categories, testing::Contains("NORMAL1010"));
  EXPECT_THAT(categories, testing::Not(testing::Contains("NORMAL1111")));
  Band().Finish();
  EXPECT_TRUE(Script("{crowd_audio done}").Bool());
}

TEST_F(VenueTest, ASoloThatBothRivalsPlayPicksOutNeither) {
  Form({{kTrackGuitar}, {kTrackGuitar}}, "score_duel");
  Begin("ironweather");
  RunToBar(44);
  EXPECT_GT(Script("{size {stage_band get soloing}}").Int(), 0);
  EXPECT_THAT(Shot(), StartsWith("bass_guitar"));
  EXPECT_THAT(Light(), testing::Not(StartsWith("solo")));
}

// Code looks these up by name, and says nothing if they are not there.
TEST_F(VenueTest, FreeStrokesPassedGemsTheCrowdsMoodsAndRocketsHaveSounds) {
  const auto isHeard = [this](const char* name) {
    const Sequence* sound = TheSynth->Find<Sequence>(name);
    return sound && Band().RunUntil([&] { return !sound->Instances().empty(); });
  };
  Form({{kTrackDrum}});
  Begin("papersatellites");
  Band()[0].SetIdle(true);
  Band().RunToMs(500);
  Band()[0].Swing(1);
  for (const char* name : {"snare.cue", "miss_whoosh", "crowd_dnto_poor"}) {
    ASSERT_TRUE(isHeard(name)) << name;
  }
  Band()[0].SetIdle(false);
  EXPECT_TRUE(isHeard("crowd_upto_peak"));
  Script("{$world fireworks}");
  EXPECT_TRUE(isHeard("rocket_launch.cue") && isHeard("rocket_burst.cue"));
}

TEST_F(VenueTest, TheCrowdIsHeardBehindASilentSong) {
  AddPlainSong();
  Form({{kTrackGuitar}});
  Begin("plain");
  const auto quietestBlockUntilBar = [this](int bar) {
    float quietest = 1;
    TheWiiSynth->GetMixer().SetPump({.listener = [&](const platform::StereoBlock& block) {
      const auto [low, high] = std::ranges::minmax(block.left);
      quietest = std::min(quietest, high - low);
    }});
    RunToBar(bar);
    TheWiiSynth->GetMixer().SetPump({});
    return quietest;
  };
  RunToBar(1);
  EXPECT_GT(quietestBlockUntilBar(2), 0.001f);
  Script("{crowd_audio set_enabled FALSE}");
  EXPECT_LT(quietestBlockUntilBar(4), 0.0001f);
}

TEST_F(VenueTest, TheCrowdCheersASongThatIsWonAtThePeakAndFallsSilentAfterALostOne) {
  const auto isHeard = [](const char* name) {
    return !TheSynth->Find<Sequence>(name)->Instances().empty();
  };
  static Recording sHeard;  // The mixer plays on until the game has gone.
  AddPlainSong();
  Form({{kTrackGuitar}});
  Begin("plain");
  Band().Finish();
  Band().RunFrame();
  EXPECT_TRUE(isHeard("crowd_upto_peak"));
  EXPECT_FALSE(isHeard("crowd_dnto_good"));
  Band().Leave();

  Begin("plain");
  RunToBar(8);
  Band()[0].SetIdle(true);
  sHeard.StartRecording(TheWiiSynth->GetMixer());
  Band().Finish();
  EXPECT_TRUE(Script("{game lost}").Bool());
  RunSeconds(6);
  EXPECT_GT(sHeard.Peak(6000), 0.01f);
  EXPECT_LT(sHeard.Peak(500), 0.001f);
}

// Nothing is drawn, since a software driver keeps tens of megabytes for as long as it likes.
TEST_F(VenueTest, TwentyLoadsLeakNothing) {
  constexpr size_t kSlackBytes = 50'000;
  Form({{kTrackGuitar}});
  const auto bytesAfterVisits = [this](int count) {
    for (int visit = 0; visit < count; ++visit) {
      EXPECT_TRUE(Band().Start("papersatellites"));
      Script("{$world fireworks}");
      Band().Leave();
      EXPECT_FALSE(TheWorld || Script("{exists crowd_audio}").Bool());
    }
    return mallinfo2().uordblks + mallinfo2().hblkhd;
  };
  const size_t before = bytesAfterVisits(2);
  EXPECT_LE(bytesAfterVisits(20), before + kSlackBytes);
}

}  // namespace
