#include "e2e/menus/MenuTest.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"

namespace {

class Bands : public MenuTest {
 protected:
  /// With the proposed name and the second logo. Ends in the band's menu.
  void FoundByPad() {
    Choose({"main_band", "main_bands"});
    Press(Leader(), {kPadGreen, kPadGreen, kPadDown, kPadGreen});
    ASSERT_EQ(Screen(), "band_menu_screen");
  }
};

TEST_F(Bands, ABandIsNamedRenamedAndDeletedOnTheKeyboard) {
  Start(true);
  Choose({"main_band", "main_bands"});
  Key("Return");
  const String proposed = Text("text.lbl");
  EXPECT_TRUE(Contains(proposed, " "));
  Look("band_name");
  // These letters are also the guitar's confirm and cancel.
  Keys({"S", "A", "X", "Backspace", "D", "Return"});
  ASSERT_EQ(Screen(), "band_logo_screen");
  Key("Down");
  Look("band_logo");
  Key("Return");
  ASSERT_EQ(Owner().NumBands(), 1);
  EXPECT_EQ(Owner().GetDuvi(0)->DuviName(), "sad");
  EXPECT_EQ(Owner().GetDuvi(0)->GetLogoPatchDir(), "flame");
  Look("band_menu");

  Choose({"band_motto"});
  Keys({"G", "O", "Return"});
  EXPECT_EQ(Owner().GetDuvi(0)->GetMotto(), "go");
  Choose({"band_rename"});
  Keys({"Space", "Return"});
  EXPECT_EQ(Text("problem.lbl"), "A band needs a name.");
  Keys({"U", "P", "Return", "Escape"});
  EXPECT_EQ(Text("band.lbl"), "up");
  Look("bands");

  Keys({"Up", "Return", "U", "P", "Return"});
  EXPECT_EQ(Text("problem.lbl"), "You have a band of that name already.");
  Key("Escape");
  Key("Return");
  Choose({"band_delete"});
  Look("band_delete");
  Choose({"band_break_up"});
  EXPECT_EQ(Screen(), "band_select_screen");
  EXPECT_EQ(Owner().NumBands(), 0);
  Look("bands_none");
}

TEST_F(Bands, TheChosenBandWinsFansAndIsThereAfterARestart) {
  Start();
  Arrive(kTrackGuitar);
  FoundByPad();
  const String name = Text("band.lbl");
  Press(Leader(), {kPadRed, kPadRed, kPadRed});
  Choose({"main_play"});
  EXPECT_EQ(Text("rule.lbl"), "Playing as " + name + ": 0 fans");
  Press(Leader(), {kPadGreen, kPadGreen, kPadGreen});
  AcceptSetup();
  PlayUntil("results_screen");
  Settle();
  Look("band_results");
  const int score = Script("{results_panel get score}").Int();

  mPlayers.clear();
  Quit();
  Start();
  Arrive(kTrackGuitar);
  const TourDuviLocal* band = Tour::ChosenDuvi();
  ASSERT_NE(band, nullptr);
  EXPECT_EQ(band->DuviName(), name);
  EXPECT_EQ(band->GetLogoPatchDir(), "flame");
  EXPECT_EQ(band->HighScore("papersatellites"), score);
  EXPECT_GT(band->Fans(), 0);

  Choose({"main_band", "main_bands"});
  Press(Leader(), {kPadGreen});
  Choose({"band_profile"});
  Look("band_profile");
  Press(Leader(), {kPadRed});
  Choose({"band_rest"});
  EXPECT_EQ(Tour::ChosenDuvi(), nullptr);

  Press(Leader(), {kPadGreen});
  Choose({"band_choose"});
  Press(Leader(), {kPadGreen});
  Choose({"band_delete", "band_break_up"});
  mPlayers.clear();
  Quit();
  Start();
  EXPECT_EQ(Screen(), "title_screen") << "The save is sound without the band";
  EXPECT_EQ(Owner().NumBands(), 0);
}

TEST_F(Bands, TheProfileLetsAMemberGoAndNamesAStandIn) {
  Start();
  Arrive(kTrackGuitar);
  FoundByPad();
  TourDuviLocal& band = *Owner().GetDuvi(0);
  const auto ada = std::make_shared<TourCharLocal>(DataArray::Of({}));
  ada->SetCharName("Ada");
  Owner().AddNewChar(ada);
  band.AddMember({ada->Guid(), "Ada"});

  Choose({"band_profile"});
  Press(Leader(), {kPadGreen, kPadDown, kPadGreen});
  Look("band_lineup");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(band.RosterSize(), 0);

  Press(Leader(), {kPadDown, kPadGreen, kPadDown, kPadGreen, kPadDown});
  Look("band_stand_in_choices");
  Press(Leader(), {kPadGreen});
  EXPECT_EQ(band.StandIn(kTrackDrum), ada.get());
  Look("band_stand_ins");
  Press(Leader(), {kPadRed, kPadDown});
  EXPECT_EQ(Script("{tour_profile_panel current_tab}").Str(), "battles");
  Press(Leader(), {kPadRed});
  EXPECT_EQ(Screen(), "band_menu_screen");
}

}  // namespace
