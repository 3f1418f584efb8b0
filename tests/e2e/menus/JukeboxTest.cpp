#include "e2e/menus/MenuTest.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/Profile.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/play/player/Player.h"

namespace {

class Jukebox : public MenuTest {
 protected:
  static const Player& Listener() { return *TheDuviUserMgr->GetDuviUser(0)->GetPlayer(); }
};

class EachListener : public Jukebox, public testing::WithParamInterface<TrackType> {};

TEST_P(EachListener, ASetPlaysByItselfAndLeavesNoScoreAndNoAutoplay) {
  Start();
  Arrive(GetParam()).SetIdle(true);
  Choose({"main_extras", "main_jukebox"});
  Press(Leader(), {kPadGreen, kPadUp, kPadUp, kPadGreen});
  Press(Leader(), {kPadDown, kPadGreen, kPadGreen, kPadUp, kPadGreen});
  ASSERT_EQ(Screen(), "jukebox_screen");
  EXPECT_TRUE(Listener().IsAutoplay());
  const String first = Song();

  Press(Leader(), {kPadGreen});
  PlayUntil("jukebox_screen");
  EXPECT_NE(Song(), first);
  RunSeconds(20);
  Look("jukebox");
  PlayUntil("song_select_screen");
  EXPECT_FALSE(Script("{save_screen is_reason_to_autosave}").Bool());

  Press(Leader(), {kPadRed, kPadRed, kPadRed});
  GoToSongList();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  EXPECT_FALSE(Listener().IsAutoplay());
}

TEST_F(Jukebox, SomebodyElseGoesOnWhenTheListenerLeavesAtOnce) {
  Start();
  Arrive(kTrackGuitar).SetIdle(true);
  Arrive(kTrackDrum).SetIdle(true);
  Choose({"main_extras"});
  Press(Leader(), {kPadDown});
  Tap(Leader(), kPadGreen);
  mPlayers.pop_front();
  Settle();
  EXPECT_EQ(Script("{duvi_ui current_event}").Sym(), "no_session");
  Look("no_session");
  Press(Leader(), {kPadGreen, kPadGreen, kPadGreen});
  ASSERT_EQ(Screen(), "song_select_screen");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(Screen(), "jukebox_screen");
}

TEST_F(Jukebox, TheListenerSitsInOnAPartThatTheSongHas) {
  Start();
  Arrive(kTrackGuitar).SetIdle(true);
  Choose({"main_extras", "main_jukebox"});
  DataArray* ranks = TheSongMgr->Data("papersatellites")->FindArray("rank");
  for (const char* part : {"guitar", "bass"}) ranks->FindArray(part)->Node(1) = 0;
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Text("title.lbl"), "Paper Satellites");
  Press(Leader(), {kPadGreen});
  ASSERT_EQ(Screen(), "jukebox_screen");
  EXPECT_EQ(TheDuviUserMgr->GetDuviUser(0)->GetTrackType(), kTrackDrum);
  RunSeconds(10);
  EXPECT_TRUE(Listener().IsAutoplay());

  for (const char* part : {"guitar", "bass", "drum", "vocals"}) {
    const DataNode players = Script(MakeString(
        "{do ($n 0) {char_cache iterate $m {if {== {$m get part} %s} {++ $n}}} $n}", part));
    EXPECT_EQ(players.Int(), 1) << part;
  }
}

TEST_F(Jukebox, TheMembersOfABandOfOnesOwnPlayTheirParts) {
  Start();
  Arrive(kTrackGuitar).SetIdle(true);
  auto band = std::make_unique<TourDuviLocal>("Trio");
  for (const char* name : {"Ada", "Bea", "Cleo"}) {
    const auto member = std::make_shared<TourCharLocal>(PrefabChar::Get(0)->GetCharData());
    member->SetCharName(name);
    Owner().AddNewChar(member);
    band->AddMember({member->Guid(), name});
  }
  Owner().AddNewDuvi(std::move(band));

  Choose({"main_extras", "main_jukebox"});
  Press(Leader(), {kPadDown, kPadGreen, kPadGreen});
  ASSERT_EQ(Screen(), "jukebox_screen");
  RunSeconds(20);  // Notes for an instrument that a member does not hold would bring warnings.
}

INSTANTIATE_TEST_SUITE_P(Jukebox, EachListener,
                         testing::Values(kTrackGuitar, kTrackDrum, kTrackVocals));

}  // namespace
