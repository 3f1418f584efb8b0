#include <set>

#include "engine/os/load/LoadMgr.h"
#include "game/band/songs/SongMgr.h"
#include "game/play/song/PhraseAnalyzer.h"
#include "support/EngineTest.h"
#include "support/fuzz/Fuzz.h"

using testing::ElementsAre;

namespace {

constexpr uint32_t kOther = 2;  ///< Another machine.

/// `first` hides the entries that follow it.
String Record(std::string_view name, std::string_view first = "", int rank = 100) {
  return MakeString(R"((%s %s (name "Title") (artist "Band") (format 2) (anim_tempo 32)
      (song_scroll_speed 2000) (bank "sfx/a.vesk") (rank (duvi %d) (guitar 1) (drum 1))
      (song (name "songs/%s/%s") (midi_file "songs/a.mid") (tracks ((drum 0) (guitar 1))))))",
                    name, first, rank, name, name);
}

class CatalogueTest : public EngineTest {
 protected:
  CatalogueTest()
      : EngineTest(R"((song_groupings (rank ((duvi low)) ((duvi middle)) ((duvi high))))
                      (missing_song_data (mended (name "Better"))))") {
    ContentMgr::Init();
    SongMgr::Init();
  }
  ~CatalogueTest() override {
    SongMgr::Terminate();
    ContentMgr::Terminate();
  }

  void Refresh(std::string_view disc, std::string_view pack = "") {
    mDisc.Write("songs/songs.dta", disc);
    mUserFolder.Write("packs/p/songs/deep/songs.dta", pack);
    TheContentMgr->RefreshNow();
  }
};

TEST_F(CatalogueTest, FindsSongsOnTheDiscAndInPacksAndTheFirstOfANameStays) {
  Refresh(Record("a") + Record("mended"), Record("a", "(name \"Impostor\")") + Record("b"));
  EXPECT_EQ(mWarnings.Take("A second song \"a\" is left out"), 1);
  EXPECT_EQ(TheSongMgr->NumSongs(), 3);
  EXPECT_EQ(TheSongMgr->SongName("a"), "Title");
  EXPECT_EQ(TheSongMgr->SongName("mended"), "Better");
  EXPECT_EQ(TheSongMgr->GetPanPath("a"), "songs/a/a.pan");
  EXPECT_EQ(TheSongMgr->SongPath("b"), mUserFolder.PathOf("packs/p/songs/b/b"));
  EXPECT_TRUE(TheSongMgr->IsOnDisc("a"));
  EXPECT_TRUE(TheSongMgr->IsDownload("b"));
  EXPECT_EQ(TheSongMgr->TrackNumOfInstrument("b", "guitar"), 1);
  EXPECT_EQ(TheSongMgr->SongAlbumTrack("unknown"), -1);
}

TEST_F(CatalogueTest, ARefreshCanRunOverSeveralFrames) {
  mDisc.Write("songs/songs.dta", Record("old", "(format 1)"));
  TheContentMgr->StartRefresh();
  EXPECT_TRUE(TheContentMgr->RefreshInProgress());
  TheLoadMgr->Poll();
  TheContentMgr->Poll();
  EXPECT_TRUE(TheContentMgr->RefreshDone());
  EXPECT_EQ(TheSongMgr->GetPanPath("old"), "songs/qk1/old/old.pan");
}

TEST_F(CatalogueTest, ABrokenOrHostileRecordIsReportedAndTheOthersStay) {
  const String kBad[] = {
      "(bad (name \"No more\"))",
      "7",
      "()",
      Record("bad", "(name (1 2))"),
      Record("bad", "(name {exit})"),
      Record("bad", "(rank (duvi easy))"),
      Record("bad", "(preview 5)"),
      Record("bad", "(bank \"../../secret\")"),
      Record("bad", "(alternate_path \"/etc/\")"),
      Record("bad", "(song (name \"/etc/passwd\") (midi_file \"a\") (tracks ()))"),
      Record("bad", "(song (name \"a\") (midi_file \"a\") (tracks (3)))"),
  };
  for (const String& bad : kBad) {
    Refresh("", Record("before") + bad + Record("after"));
    EXPECT_EQ(mWarnings.Take("A song is left out"), 1) << bad;
    EXPECT_THAT(TheSongMgr->RankedSongs("duvi", kAllSongs), ElementsAre("after", "before")) << bad;
  }
}

TEST_F(CatalogueTest, TheHardestTiersTakeTheSongsThatDoNotDivide) {
  String songs;
  for (int i = 1; i <= 11; ++i) songs += Record(MakeString("s%d", i), "", i);
  Refresh(songs, Record("extra", "", 2));
  std::vector<int> tiers;
  for (const float rank : {3, 4, 7, 8, 99}) tiers.push_back(TheSongMgr->RankTier(rank, "duvi"));
  EXPECT_THAT(tiers, ElementsAre(0, 1, 1, 2, 2));
  EXPECT_EQ(TheSongMgr->Rank("s3", "duvi", kDiscSongs), 2);
  EXPECT_EQ(TheSongMgr->Rank("s3", "duvi", kAllSongs), 3);

  Refresh(Record("only"));
  EXPECT_EQ(TheSongMgr->RankTierToken(TheSongMgr->RankTier(Symbol("only"), "duvi")), "high");
  EXPECT_EQ(Script("{song_mgr find_missing_parts only {set $parts ()}} {join $parts \" \"}"),
            "bass vocals");
}

TEST_F(CatalogueTest, ADownloadIsSharedOnlyIfEverybodyCanPlayIt) {
  Refresh(Record("disc"), Record("both") + Record("mine") + Record("future", "(version 11)"));
  TheSongMgr->ProcessRemoteSharedSongs(kOther, {"both", "future"});
  for (const auto& [song, shared] :
       {std::pair{"disc", true}, {"both", true}, {"mine", false}, {"future", false}}) {
    EXPECT_EQ(TheSongMgr->IsSongShared(song), shared) << song;
  }
}

TEST_F(CatalogueTest, SongsOfOneNameAreSharedOnlyIfTheirChartsAreTheSame) {
  mUserFolder.Write("packs/p/songs/a.mid", "one chart");
  Refresh("", Record("tune"));
  const std::vector<Symbol> own = TheSongMgr->SongsToSend();
  TheSongMgr->ProcessRemoteSharedSongs(kOther, own);
  EXPECT_TRUE(TheSongMgr->IsSongShared("tune"));
  mUserFolder.Write("packs/p/songs/a.mid", "another");
  TheSongMgr->ProcessRemoteSharedSongs(kOther, {"tune"});
  EXPECT_TRUE(TheSongMgr->IsSongShared("tune")) << "An older game tells only the name";
  TheSongMgr->ProcessRemoteSharedSongs(kOther, own);
  EXPECT_FALSE(TheSongMgr->IsSongShared("tune"));
}

TEST(Jukebox, NeverPicksWhatWasPlayedLast) {
  Jukebox jukebox;
  EXPECT_TRUE(jukebox.Pick({}).Null());
  const std::vector<Symbol> songs{"a", "b", "c"};
  jukebox.Play("a");
  jukebox.Play("b");
  std::set<Symbol> picked;
  for (int i = 0; i < 50; ++i) picked.insert(jukebox.Pick(songs));
  EXPECT_THAT(picked, ElementsAre("a", "c"));
}

TEST(PhraseAnalyzer, GroupsByNearnessToTheFirstAndKeepsSingersApart) {
  PhraseAnalyzer analyzer(480);
  analyzer.AddInfo(2, 1480, 3000, false);
  analyzer.AddInfo(0, 1000, 3000, false);
  analyzer.AddInfo(3, 1100, 3000, true);
  analyzer.AddInfo(1, 1479, 3000, false);
  analyzer.Analyze();
  EXPECT_THAT(analyzer.GetPhrases(), ElementsAre(8, 3, 4));
  std::vector<int> ids;
  for (const RawPhrase& phrase : analyzer.GetRawPhrases()) ids.push_back(phrase.id);
  EXPECT_THAT(ids, ElementsAre(1, 0, 1, 2));
}

using CatalogueFuzz = CatalogueTest;

TEST_F(CatalogueFuzz, Pack) {
  const String seed = Record("a", R"((genre rock) (year_released 2026) (preview 1 2) (album_art 1)
      (album_name "A") (album_track_number 1) (tuning_offset_cents 5) (vocal_gender male))");
  Fuzz({seed}, [&](std::string_view pack) {
    SongMgr::Terminate();
    SongMgr::Init();
    Refresh("", pack);
    for (int i = 0; i < TheSongMgr->NumSongs(); ++i) {
      const Symbol song = TheSongMgr->Song(i);
      float startMs = 0, endMs = 0;
      TheSongMgr->SongPreviewTimes(song, startMs, endMs);
      TheSongMgr->ByLine(song);
      TheSongMgr->Decade(song);
      TheSongMgr->GetAlbumArtPath(song);
      TheSongMgr->SongPath(song);
      TheSongMgr->TrackNumOfInstrument(song, "guitar");
      TheSongMgr->RankTier(song, "duvi");
    }
    mWarnings.Take();
    return TheSongMgr->HasSong("a");
  });
}

}  // namespace
