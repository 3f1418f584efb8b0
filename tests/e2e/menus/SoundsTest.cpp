// What is heard of the menus.

#include "e2e/menus/MenuTest.h"
#include "engine/synth/SynthWii.h"
#include "engine/synth/sequence/Sequence.h"
#include "game/band/profile/Profile.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "support/audio/Recording.h"

namespace {

class Sounds : public MenuTest {
 protected:
  /// The sounds within a second of a press, with a space after each.
  String HeardAfter(VirtualPad& pad, JoypadButton button) {
    constexpr const char* kSounds[] = {"button_down", "button_select", "button_back",
                                       "button_error"};
    std::map<String, int> most;
    RunSeconds(0.5f);  // The last press has then died away.
    pad.Tap(button);
    EXPECT_FALSE(RunUntil(
        [&] {
          for (const char* name : kSounds) {
            const auto* sound = TheSynth->Find<Sequence>(MakeString("%s.cue", name));
            most[name] = std::max(most[name], sound->Instances().size());
          }
          return false;
        },
        1));
    Settle();
    String heard;
    for (const auto& [name, count] : most) {
      for (int i = 0; i < count; ++i) heard += name.substr(name.find('_') + 1) + ' ';
    }
    return heard;
  }
};

TEST_F(Sounds, EachPressIsHeardOnce) {
  Start();
  Arrive(kTrackGuitar);
  Arrive(kTrackDrum);
  Arrive(kTrackBass);
  EXPECT_EQ(HeardAfter(Leader(), kPadGreen), "select ");
  EXPECT_EQ(HeardAfter(Leader(), kPadDown), "down ");
  Choose({"main_play"});
  EXPECT_EQ(HeardAfter(mPlayers[1].Pad(), kPadGreen), "select ");
  EXPECT_EQ(HeardAfter(mPlayers[2].Pad(), kPadRed), "error ");
  EXPECT_EQ(HeardAfter(mPlayers[1].Pad(), kPadRed), "back ");
  EXPECT_EQ(HeardAfter(Leader(), kPadRed), "back ");
  ASSERT_EQ(Screen(), "main_screen");
  EXPECT_EQ(HeardAfter(Leader(), kPadGreen), "select ");
  ASSERT_EQ(Screen(), "matchmaking_screen");

  Press(Leader(), {kPadGreen});
  BeAnybody();
  Press(Leader(), {kPadGreen});
  AcceptSetup();
  EXPECT_EQ(HeardAfter(Leader(), kPadStart), "select ");
  EXPECT_EQ(HeardAfter(Leader(), kPadRed), "back ");
}

TEST_F(Sounds, EachPressAmongTabsIsHeardOnce) {
  Start();
  Arrive(kTrackGuitar);
  Press(Leader(), {kPadGreen});
  Owner().AddNewDuvi(std::make_unique<TourDuviLocal>("The Testers"));
  TheTour->ChooseDuvi(Owner().GetDuvi(0));
  Script("{tour_profile_panel open {tour chosen_duvi} main_screen}");
  Settle();
  Press(Leader(), {kPadDown, kPadDown});
  EXPECT_EQ(HeardAfter(Leader(), kPadGreen), "select ");
  EXPECT_EQ(HeardAfter(Leader(), kPadRed), "back ");
  EXPECT_EQ(HeardAfter(Leader(), kPadDown), "down ");
  EXPECT_EQ(HeardAfter(Leader(), kPadGreen), "error ") << "The band has fought no battle";
}

TEST_F(Sounds, TheCreditsRunWithoutATick) {
  Start();
  Arrive(kTrackGuitar);
  Choose({"main_extras", "main_credits"});
  EXPECT_EQ(HeardAfter(Leader(), kPadUp), "");
}

TEST_F(Sounds, TheMenusMusicComesBackWhereTheSongListHasNoPreview) {
  static Recording sHeard;  // The mixer plays on until the game has gone.
  Start();
  Arrive(kTrackGuitar);
  GoToSongList();
  Press(Leader(), {kPadUp});
  ASSERT_EQ(Text("artist.lbl"), "");
  RunSeconds(3);
  sHeard.StartRecording(TheWiiSynth->GetMixer());
  RunSeconds(2);
  EXPECT_GT(sHeard.Peak(2000), 0.02f);
}

}  // namespace
