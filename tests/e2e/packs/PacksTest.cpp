// Songs of one's own, from the files that a player has to the results.

#include <map>

#include "e2e/packs/PackSource.h"
#include "engine/ui/UIManager.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/session/GamePanel.h"
#include "game/play/song/SongDB.h"
#include "platform/machine/Storage.h"
#include "support/audio/AudioRig.h"
#include "support/play/PlayTest.h"

namespace {

using testing::HasSubstr;

constexpr char kFullRank[] = "(rank (duvi 5) (drum 5) (bass 5) (guitar 5) (vocals 5))";

struct PackCase {
  const char* name;
  const char* rank;
  const char* chartParts;
  const char* tracks;
  std::vector<BotBand::Part> band;
  const char* texts = R"((name "Tune") (artist "Nobody"))";
  bool hasHard = true;
};

const std::vector<BotBand::Part> kFullBand{
    {kTrackDrum}, {kTrackBass}, {kTrackGuitar}, {kTrackVocals}};

const PackCase kSoundPacks[] = {
    {"AMixOnly", kFullRank, "DRUMS BASS GUITAR VOCALS", R"((backing "mono.wav"))", kFullBand},
    {"AMixForTwoGuitars",
     kFullRank,
     "DRUMS BASS GUITAR VOCALS",
     R"((backing "mono.wav"))",
     {{kTrackGuitar}, {kTrackGuitar}}},
    {"OnePart", "(rank (drum 5))", "DRUMS", R"((drum "mono.wav"))", {{kTrackDrum}}},
    {"TracksThatNobodyPlays",
     "(rank (duvi 5) (bass 5) (vocals 5))",
     "BASS GUITAR VOCALS",
     R"((drum "mono.wav") (guitar "stereo.ogg") (vocals "mono.wav") (bass "mono.wav"))",
     {{kTrackBass}, {kTrackVocals}}},
    {"APartWithoutADifficulty",
     "(rank (duvi 5) (guitar 5))",
     "GUITAR",
     R"((guitar "mono.wav"))",
     {{kTrackGuitar, kDifficultyExpert}},
     R"((name "Tune") (artist "Nobody"))",
     false},
    {"SoundOfEveryKind", kFullRank, "DRUMS BASS GUITAR VOCALS",
     R"((drum "mono.wav") (drum "wide.wav" "stereo.ogg") (bass "mono.wav")
        (guitar "wide.wav") (vocals "stereo.ogg") (backing "wide.wav"))",
     kFullBand},
    {"TextsOfSeveralLanguages", kFullRank, "DRUMS BASS GUITAR VOCALS", R"((backing "mono.wav"))",
     kFullBand, R"((name "L'été \"à deux\"; 100%") (artist "Владимир & Søn") (genre "Chanson d'été")
                   (year_released 1999) (preview 1000 4000) (format 1) (version 99)
                   (song (name "elsewhere")))"},
};

class PackTest : public PlayTest, public testing::WithParamInterface<PackCase> {};

TEST_P(PackTest, IsPlayedToItsEndWithEveryPart) {
  const PackCase& pack = GetParam();
  PackSource source;
  source.WriteChart({.parts = pack.chartParts, .hasHard = pack.hasHard});
  source.Write("wide.wav", WaveFileBytes({.bits = 24, .channels = 2, .isExtensible = true}));
  const std::string mogg = MoggFile(MakeTones({300, 500}, 12, 0.1f, 8000));
  source.Write("stereo.ogg", mogg.substr(mogg.find("OggS")));
  source.WriteSong(MakeString("%s %s", pack.texts, pack.rank), pack.tracks);
  const std::string said = source.MakePack(mUserFolder.PathOf("packs/mine"));
  ASSERT_THAT(said, HasSubstr("converted"));

  Form(pack.band);
  ASSERT_TRUE(Band().Start("tune")) << said;
  Band().Finish();
  EXPECT_EQ(TheGamePanel->GetResult(), kGameWon);
  EXPECT_GT(TheGame->GetSongMs(), TheSongDB->GetSongDurationMs() - 100);
  for (const Player* player : TheGame->GetActivePlayers()) {
    EXPECT_EQ(player->GetNotesHitFraction(), 1) << player->GetUser()->GetTrackSym().View();
    EXPECT_GT(player->GetScore(), 0);
  }
}

INSTANTIATE_TEST_SUITE_P(Packs, PackTest, testing::ValuesIn(kSoundPacks),
                         [](const auto& info) { return info.param.name; });

using PackedSong = PlayTest;

TEST_F(PackedSong, IsPreloadedAndListsItsSectionsWithADotInItsName) {
  const PackSource source("no.1");
  source.WriteSong(MakeString("%s %s", kSoundPacks[0].texts, kFullRank), R"((backing "mono.wav"))");
  ASSERT_THAT(source.MakePack(mUserFolder.PathOf("packs/mine")), HasSubstr("converted"));
  Form({{kTrackVocals}});
  Script(
      "{new UIScreen preload_screen (panels preload_panel)}"
      "{meta_performer set_song no.1} {ui goto_screen preload_screen}");
  ASSERT_TRUE(Band().RunUntil([] { return !TheUI->InTransition(); }));
  EXPECT_TRUE(Script("{preload_panel get preload_ok}").Bool());
  Script("{practice_section_provider init_sections}");
  EXPECT_EQ(Script("{practice_section_provider num_sections}").Int(), 1) << "Two begin as one";
}

class PackMistakesTest : public testing::Test {
 protected:
  static constexpr char kRecord[] = R"((name "Tune") (artist "Nobody") (rank (duvi 5) (drum 5)))";
  static constexpr char kFullRecord[] =
      R"((name "Tune") (artist "Nobody") (rank (duvi 5) (drum 5) (vocals 5)))";
  static constexpr char kTracks[] = R"((drum "mono.wav"))";

  std::string Pack() const { return mPacks.PathOf("mine"); }

  /// The bytes of each file of the pack.
  std::map<std::string, std::string> PackFiles() const {
    std::map<std::string, std::string> files;
    for (const std::string folder : {"mine/songs/tune/", "mine/songs/tune/gen/"}) {
      for (const std::string& name : platform::ListFolder(mPacks.PathOf(folder))) {
        files[folder + name] = mPacks.Read(folder + name);
      }
    }
    return files;
  }

  PackSource mSource;
  TempFolder mPacks;
};

TEST_F(PackMistakesTest, AreNamedAndLeaveThePackAsItWas) {
  mSource.WriteSong(kRecord, kTracks);
  ASSERT_THAT(mSource.MakePack(Pack()), HasSubstr("converted"));
  const auto before = PackFiles();
  ASSERT_EQ(before.size(), 6u);

  const auto record = [](const char* entries) {
    return MakeString(R"((name "Tune") (artist "Nobody") %s)", entries);
  };
  const struct {
    String record;
    const char* tracks;
    const char* message;
  } kMistakes[] = {
      {record(""), kTracks, "must rank a part"},
      {record("(rank (duvi 5))"), kTracks, "must rank a part"},
      {record("(rank (durm 5))"), kTracks, "durm"},
      {record("(rank (drum hard))"), kTracks, "hard"},
      {R"((name "Tune") (rank (drum 5)))", kTracks, "artist"},
      {record("(rank (drum 5)) (year_released \"2020\")"), kTracks, "year_released"},
      {record("(rank (drum 5)) (preview 10000)"), kTracks, "preview"},
      {kRecord, "; not \"mono.wav\"\n", "at least one track"},
      {kRecord, R"((backing "mono.wav") (drum "gone.wav"))", "cannot read songs/tune/gone.wav"},
      {kRecord, R"((backing "mono.wav") (drum "notes.mid"))",
       "notes.mid is no WAVE or Ogg Vorbis file"},
      {kRecord, R"((backing "mono.wav") (drum "stems/bytes.wav"))",
       "bytes.wav has samples of 8 bits"},
      {kRecord, R"((backing "mono.wav") (drum "stems/timeless.wav"))",
       "timeless.wav states a sample rate of 0 Hz"},
      {kRecord, R"((backing "mono.wav") (drum "stems/half.wav"))", "half.wav is cut short"},
      {kRecord, R"((backing "mono.wav") (drum "stems/half.ogg"))", "half.ogg is cut short"},
      {kRecord, R"((backing "mono.wav") (drum "stems/surround.wav"))",
       "surround.wav has 6 channels"},
      {kRecord, R"((drum "mono.wav") (bass "stems/fast.wav"))", "fast.wav is at 16000 Hz"},
  };
  mSource.Write("stems/bytes.wav", WaveFileBytes({.bits = 8}));
  mSource.Write("stems/timeless.wav", WaveFileBytes({.sampleRate = 0}));
  mSource.Write("stems/surround.wav", WaveFileBytes({.channels = 6}));
  mSource.Write("stems/fast.wav", WaveFileBytes({.sampleRate = 16000}));
  const std::string whole = mSource.Read("mono.wav");
  mSource.Write("stems/half.wav", whole.substr(0, whole.size() / 2));
  const std::string mogg = MoggFile(MakeTones({300}, 12, 0.1f, 8000));
  const std::string ogg = mogg.substr(mogg.find("OggS"));
  mSource.Write("stems/half.ogg", ogg.substr(0, ogg.size() / 2));
  for (const auto& [text, tracks, message] : kMistakes) {
    mSource.WriteSong(text, tracks);
    EXPECT_THAT(mSource.MakePack(Pack()), HasSubstr(message));
    EXPECT_TRUE(PackFiles() == before) << message;
  }

  mSource.WriteSong(kFullRecord, kTracks);
  const std::pair<ChartShape, const char*> kBadCharts[] = {
      {{.end = "[finish]"}, "lacks the text [end]"},
      {{.parts = "DRUMS BASS GUITAR"}, "no notes on a track PART VOCALS"},
      {{.endTick = 9130}, "The text [end] cuts PART DRUMS short"},
      {{.hasPhrases = false}, "PART VOCALS has no phrases"},
  };
  for (const auto& [shape, message] : kBadCharts) {
    mSource.WriteChart(shape);
    EXPECT_THAT(mSource.MakePack(Pack()), HasSubstr(message));
    EXPECT_TRUE(PackFiles() == before) << message;
  }
}

TEST_F(PackMistakesTest, ASongNeedsAPlaceAndANameOfItsOwn) {
  mSource.WriteSong(kRecord, kTracks);
  ASSERT_THAT(mSource.MakePack(Pack()), HasSubstr("converted"));
  EXPECT_THAT(mSource.MakePack(mPacks.PathOf("twin")), HasSubstr("The pack mine has a song tune"));
  EXPECT_EQ(mPacks.Read("twin/songs/tune/songs.dta"), "");

  for (const char* place :
       {"tune.song", "songs/tune.song", "songs/other/tune.song", "songs/tune.score"}) {
    const TempFolder source;
    source.Write(place, mSource.Read("tune.song"));
    EXPECT_THAT(RunMkdisc(source, Pack()), HasSubstr("Move this to songs/tune/tune.s"));
  }
}

TEST_F(PackMistakesTest, ALargeCoverIsShrunkToOneSquareTexture) {
  mSource.Write("cover.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="2048" height="1024">
                                <rect width="9" height="9"/></svg>)");
  mSource.WriteSong(MakeString("%s) (cover \"cover.svg\"", kRecord), kTracks);
  ASSERT_THAT(mSource.MakePack(Pack()), HasSubstr("converted"));
  const String folder = mPacks.PathOf("mine/songs/tune/gen");
  EXPECT_THAT(platform::ListFolder(folder),
              testing::UnorderedElementsAre("tune_nomip_keep.bmp_wii", "tune_weights.bin"));
  EXPECT_THAT(mPacks.Read("mine/songs/tune/gen/tune_nomip_keep.bmp_wii"),
              testing::SizeIs(32 + 512 * 512 * 4));
}

TEST_F(PackMistakesTest, SoundThatEndsEarlyIsRemarkedOn) {
  mSource.Write("mono.wav", WaveFileBytes({.seconds = 3}));
  mSource.WriteSong(MakeString("%s (preview 3000 9000)", kRecord), kTracks);
  EXPECT_THAT(mSource.MakePack(Pack()),
              AllOf(HasSubstr("The tracks end after 3.0 seconds, and the chart after 10.0"),
                    HasSubstr("The preview is not within the song"), HasSubstr("converted")));
}

}  // namespace
