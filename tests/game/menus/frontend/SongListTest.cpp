#include "engine/os/stream/MemStream.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/frontend/FrontEndTest.h"
#include "game/menus/songselect/SongOfferProvider.h"
#include "game/menus/songselect/SongPreview.h"

namespace {

String Set() {
  String songs;
  for (Symbol song : MetaPerformer::Current()->Songs()) songs += MakeString("%s ", song);
  return songs;
}

class SongList : public FrontEndTest {
 protected:
  SongList() {
    Join("wii_guitar");
    SetSongs(R"(
      (tide (name "Tide") (artist "The Wolves") (album_name "Moon") (album_track_number 2))
      (ash (name "Ash") (artist "The Wolves") (album_name "Moon") (album_track_number 9))
      (wind (name "Wind") (artist "The Wolves"))
      (echo (name "Echo") (artist "The Wolves") (master FALSE))
      (nine (name "9 Lives") (artist "Cats") (album_name "Paws")
        (rank (duvi 9) (guitar 0) (bass 0) (drum 9) (vocals 9))))");
    List().InitData(nullptr);
    List().SetSort("by_artist");
  }

  static SongOfferProvider& List() { return *TheSongOfferProvider; }
  static int Row(Symbol token) { return List().DataIndex(token); }
  static String Rows() {
    String rows;
    for (int row = 0; row < List().NumData(); ++row)
      rows += MakeString("%s|", List().DataSymbol(row));
    return rows;
  }
};

TEST_F(SongList, GroupsSongsUnderHeadersAndAlbums) {
  EXPECT_EQ(Rows(),
            "random_song|make_a_setlist|Cats|nine|The Wolves|wind|Moon|tide|ash|The Wolves|echo|");
  EXPECT_EQ(List().Text(0, Row("The Wolves"), "song_count"), "3 songs");
  EXPECT_EQ(List().Text(0, Row("echo") - 1, "group"), "");
  EXPECT_EQ(List().Text(0, Row("echo") - 1, "famousby_group"), "The Wolves");
  List().SetSort("by_title");
  EXPECT_EQ(Rows(), "random_song|make_a_setlist|123|nine|A|ash|E|echo|T|tide|W|wind|");
  for (size_t i = 0; i < List().GetSorts().size(); ++i) {
    List().NextSort();
    EXPECT_GT(Row("wind"), 0) << List().CurrentSort().SortName().View();
  }
}

TEST_F(SongList, TitlesThatStartWithNoLetterShareAGroup) {
  SetSongs("(who (name \"\xBFQui\xE9n?\")) (zoo (name \"Zoo\")) (nine (name \"9 Lives\"))");
  List().InitData(nullptr);
  List().SetSort("by_title");
  EXPECT_EQ(Rows(), "random_song|make_a_setlist|123|nine|who|Z|zoo|");
}

TEST_F(SongList, GreysOutWhatTheBandCannotPlayOrHasChosen) {
  Script("{meta_performer set_songs (tide ash)}");
  for (const char* token : {"nine", "Cats", "tide", "Moon"}) {
    EXPECT_TRUE(List().IsDisabled(Row(token))) << token;
  }
  EXPECT_FALSE(List().IsDisabled(Row("The Wolves")));
  EXPECT_TRUE(List().IsActive(Row("nine")));
  EXPECT_EQ(List().PosToSelectablePos(Row("Moon")), Row("echo") - 1);
}

TEST_F(SongList, TwoGuitaristsNeedBothPartsUnlessTheyDuel) {
  Join("wii_guitar");
  SetSongs("(solo (rank (duvi 9) (guitar 9) (drum 9) (vocals 9) (bass 0)))");
  for (const auto& [mode, lacksAPart] : {std::pair("qp_coop", true), {"score_duel", false}}) {
    Script(MakeString("{gamemode set_mode %s}", mode));
    List().InitData(nullptr);
    EXPECT_EQ(List().IsDisabled(Row("solo")), lacksAPart) << mode;
  }
}

TEST_F(SongList, ShortcutsSkipGroupsOfTheSameLetter) {
  EXPECT_THAT(List().GetShortcuts(), testing::ElementsAre(Symbol("C"), Symbol("W")));
  EXPECT_EQ(List().GetNextHeader(0), Row("The Wolves"));
  EXPECT_EQ(List().GetNextHeader(Row("wind")), Row("Cats"));
  EXPECT_EQ(List().GetPreviousHeader(Row("echo")), Row("Cats"));
  EXPECT_EQ(List().GetPreviousHeader(0), Row("The Wolves"));
  Script("{meta_performer set_song nine}");
  EXPECT_EQ(List().GetPreviousHeader(Row("wind")), Row("wind"));
  EXPECT_THAT(List().GetActiveShortcuts(), testing::ElementsAre(Symbol("W")));

  Script("{song_offer_provider unload}");
  EXPECT_EQ(List().PosToShortcut(0), Symbol());
  EXPECT_EQ(Script("{song_offer_provider init_highlight}"), -1);
}

TEST_F(SongList, AHeaderBecomesTheSetOfItsPlayableSongs) {
  EXPECT_EQ(List().OnSelectHeader(Row("The Wolves")), 3);
  EXPECT_EQ(Set(), "wind tide ash ");
  EXPECT_EQ(List().OnSelectHeader(Row("Moon")), 2);
  EXPECT_EQ(List().OnSelectHeader(Row("Cats")), 0);
}

TEST_F(SongList, ASongIsFoundThoughItsGroupHasTheSameName) {
  SetSongs(R"((metal (name "Ore") (artist "Smiths") (genre metal)))");
  List().InitData(nullptr);
  List().SetSort("by_genre");
  const int heading = Row("metal") - 1;
  EXPECT_EQ(List().DataSymbol(heading), "metal");
  EXPECT_EQ(List().ShortcutToPos("metal"), heading);
}

TEST_F(SongList, AGroupThatIsTooLargeForASetDoesNotOfferToPlayAll) {
  String songs;
  for (int i = 0; i <= SongOfferProvider::kMaxSetSize; ++i) {
    songs += MakeString("(s%d (name \"Song\") (artist \"Many\"))", i);
  }
  SetSongs(songs);
  List().InitData(nullptr);
  const int heading = Row("Many");
  Script(MakeString("{song_offer_provider set_highlighted_ix %d}", heading));
  EXPECT_EQ(List().Text(0, heading, "song_count"), "101 songs");
  EXPECT_EQ(List().OnSelectHeader(heading), -1);
}

TEST_F(SongList, ASetListIsBuiltSlotBySlotAndPlayedInOrder) {
  List().SetSetlistMode(true);
  EXPECT_EQ(Set(), "any any any any ");
  Script("{foreach $song (ash echo tide) {meta_performer set_any_song $song}}");
  EXPECT_EQ(Script("{meta_performer revert_song_selection}"), "tide");
  List().InitData(nullptr);
  EXPECT_EQ(Row("play_setlist"), 1);
  EXPECT_EQ(SetlistProvider().Text(0, 2, "song"), "3. Choosing...");
  Script("{meta_performer finalize_setlist}");
  EXPECT_EQ(Set(), "ash echo ");

  const char* progress = R"({with meta_performer
    {sprint {$this completed_song} ">" {$this song} {$this is_last_song} {$this is_set_complete}}})";
  for (const char* expected : {">ash00", "ash>echo10", "echo>01"}) {
    EXPECT_EQ(Script(progress), expected);
    Script("{meta_performer advance_song 3}");
  }
}

TEST_F(SongList, ShowsTheScoreOfACompletedSong) {
  TheDuviUserMgr->GetDuviUser(0)->SetTrackType(kTrackGuitar);
  Script("{meta_performer set_song ash} {meta_performer complete_song 4 12345 0 0 0.0}");
  EXPECT_EQ(List().Text(0, Row("ash"), "score"), "12,345");
  EXPECT_EQ(List().Text(0, Row("tide"), "score"), "");
}

TEST_F(SongList, ShowsABassistWhoPlaysOnAGuitarTheBasssScores) {
  DuviUser& player = *TheDuviUserMgr->GetDuviUser(0);
  for (const auto& [part, score] : {std::pair{kTrackBass, 111}, {kTrackGuitar, 222}}) {
    player.SetTrackType(part);
    Script(MakeString("{meta_performer set_song ash} {meta_performer complete_song 4 %d 0 0 0.0}",
                      score));
  }
  EXPECT_EQ(List().Text(0, Row("ash"), "score"), "222");
  player.SetTrackType(kTrackBass);
  EXPECT_EQ(List().Text(0, Row("ash"), "score"), "111");
}

TEST_F(SongList, TheHighlightSurvivesASortButNotAMalformedPeer) {
  Script(MakeString("{song_offer_provider set_highlighted_ix %d}", Row("ash")));
  Script("{set $highlight {song_offer_provider get_remote_highlight}}");
  List().SetSort("by_title");
  for (const char* bad : {"(ash)", "(ash '' {fail} 0)", "7"}) {
    EXPECT_EQ(Script("{song_offer_provider set_remote_highlight $highlight}"), 1);
    EXPECT_EQ(Script("{song_offer_provider get_highlighted_ix}"), Row("ash"));
    EXPECT_EQ(Script(MakeString("{song_offer_provider set_remote_highlight %s}", bad)), 0);
    EXPECT_EQ(Script("{song_offer_provider get_highlighted_ix}"), -1);
  }
}

TEST_F(SongList, TakesOverTheLeaderboardsHighlightWhenAskedForIt) {
  Script("{song_offer_provider set is_leaderboards TRUE}");
  Script(MakeString("{song_offer_provider set_highlighted_ix %d}", Row("ash")));
  EXPECT_EQ(Script("{song_offer_provider get_highlighted_ix}"), Row("ash"));
  EXPECT_EQ(Script("{elem {song_offer_provider get_remote_highlight} 0}"), Symbol("ash"));
}

TEST_F(SongList, ADamagedSetFromAPeerChangesNothing) {
  Script("{meta_performer set_song ash}");
  const auto receive = [](int stars, int user) {
    MemStream stream;
    stream << std::vector<Symbol>{"tide", "nine"} << stars << user;
    stream.Seek(0);
    MetaPerformer::Current()->SyncLoad(stream, Synchronizable::kSyncAll);
    return Set();
  };
  EXPECT_EQ(receive(1'000'000, 0), "ash ");
  EXPECT_EQ(receive(0, 4), "ash ");
  EXPECT_EQ(receive(0, 3), "tide nine ");
  EXPECT_EQ(MetaPerformer::Current()->RequiredPart(), "bass");
}

TEST_F(SongList, ASongWithoutFilesNeitherPreviewsNorPreloads) {
  Script("{song_preview ash}");
  RunFrames(2);
  EXPECT_EQ(TheSongPreview->Song(), Symbol());
  Script(
      "{meta_performer set_song ash} {new PreloadPanel cache} {new DuviScreen next (panels "
      "cache)}");
  Goto("next");
  EXPECT_EQ(Script("{cache get preload_ok}"), 0);
  Script("{song_preview ash} {song_preview_fg -6} {meta reload_meta_music}");
}

using Preview = FrontEndTest;

TEST_F(Preview, FadesOneSongOutBeforeTheNextAndLoopsItsExcerpt) {
  ASSERT_GE(TheSongMgr->NumSongs(), 2);
  const auto reaches = [this](SongPreview::State state) {
    return RunUntil([=] { return TheSongPreview->GetState() == state; }, 3);
  };
  TheSongPreview->Start(TheSongMgr->Song(0));
  ASSERT_TRUE(reaches(SongPreview::kPlaying));
  Script(MakeString("{song_preview %s 5000 6000}", TheSongMgr->Song(1)));
  EXPECT_EQ(TheSongPreview->GetState(), SongPreview::kFadingOut);
  EXPECT_TRUE(reaches(SongPreview::kPlaying));
  EXPECT_TRUE(reaches(SongPreview::kFadingOut));
  EXPECT_TRUE(reaches(SongPreview::kPlaying));
}

}  // namespace
