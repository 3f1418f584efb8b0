#include "engine/beatmatch/chart/GameGem.h"
#include "game/hud/track/TrackSceneTest.h"
#include "game/track/gems/NowBar.h"

namespace {

using testing::ElementsAre;
using testing::HasSubstr;
using testing::IsEmpty;

class NowBarTest : public TrackSceneTest {
 protected:
  NowBarTest() : TrackSceneTest("(track_graphics (slot_colors a b c d e))") {
    LoadScene(R"({foreach_int $i 0 5 (RndDir {sprintf "gem_smasher%d" $i} (type recorder))})");
  }

  static GameGem Note(uint8_t slots, bool sustained = false) {
    GameGem note;
    note.slots = slots;
    note.ignoreDuration = !sustained;
    return note;
  }

  TrackConfig mGuitar{0, "guitar"};
};

TEST_F(NowBarTest, EachKindOfHitHasItsEvent) {
  constexpr int kSpotlight = NowBar::kSpotlightHit;
  const struct {
    const char* instrument;
    int numTracks;
    bool tom;
    bool coda;
    int flags;
    const char* hit;
    const char* burn;
  } kCases[] = {
      {"guitar", 2, false, false, 0, "hit", "burn"},
      {"guitar", 3, false, false, 0, "hit_3p", "burn"},
      {"guitar", 1, false, false, NowBar::kPhraseEndHit, "hit", "burn"},
      {"guitar", 1, false, false, kSpotlight, "hit_bonus", "burn_bonus"},
      {"drum", 1, true, false, kSpotlight | NowBar::kPhraseEndHit, "combo", "burn_bonus"},
      {"bass", 1, false, true, kSpotlight, "coda_hit", "coda_burn"},
      {"drum", 1, false, false, 0, "hit_cymbal", "burn"},
      {"drum", 1, true, false, 0, "hit_drum", "burn"},
  };
  for (const auto& test : kCases) {
    TrackConfig config(0, test.instrument);
    config.SetNumTracks(test.numTracks);
    NowBar(&Scene(), config).Hit(0, Note(0b100, true), test.tom, test.coda, test.flags);
    EXPECT_THAT(Heard(), ElementsAre(MakeString("gem_smasher2:%s", test.hit),
                                     MakeString("gem_smasher2:%s", test.burn)));
  }
}

TEST_F(NowBarTest, TheSnareMakesADrumOfTheWholeChord) {
  const TrackConfig drums(0, "drum");
  NowBar(&Scene(), drums).Hit(0, Note(0b1010), false, false, 0);
  EXPECT_THAT(Heard(), ElementsAre("gem_smasher1:hit_drum", "gem_smasher3:hit_drum"));
}

TEST_F(NowBarTest, AMissShowsOnEveryHeldFret) {
  NowBar bar(&Scene(), mGuitar);
  bar.SetSmasherGlowing(4, true);
  bar.Miss(1);
  EXPECT_THAT(Heard(), ElementsAre("gem_smasher1:miss", "gem_smasher4:miss"));
  bar.Miss(7);
  EXPECT_THAT(Heard(), IsEmpty());
}

TEST_F(NowBarTest, AResetForgetsTheBurningGem) {
  NowBar bar(&Scene(), mGuitar);
  bar.Hit(9, Note(1, true), false, false, 0);
  EXPECT_EQ(bar.BurningGem(), 9);
  bar.Reset();
  EXPECT_EQ(bar.BurningGem(), NowBar::kNoGem);
  Heard();
  bar.StopBurning();
  EXPECT_THAT(Heard(), IsEmpty());
}

TEST_F(NowBarTest, AMissingSmasherIsReportedAndTheOthersWork) {
  delete &Get<RndDir>("gem_smasher0");
  NowBar(&Scene(), mGuitar).Hit(0, Note(0b11), false, false, 0);
  EXPECT_THAT(Heard(), ElementsAre("gem_smasher1:hit"));
  EXPECT_THAT(mWarnings.Take(), ElementsAre(HasSubstr("gem_smasher0")));
}

TEST_F(NowBarTest, OnlyALeftHandedDrummersPadsChangeColours) {
  const auto leftyColors = [](Symbol instrument) {
    TrackConfig config(0, instrument);
    config.SetLefty(true);
    String colors;
    for (int slot = 0; slot < kNumTrackSlots; ++slot) colors += config.GetSlotColor(slot);
    return colors;
  };
  EXPECT_EQ(leftyColors("guitar"), "abcde");
  EXPECT_EQ(leftyColors("drum"), "aedcb");
}

}  // namespace
