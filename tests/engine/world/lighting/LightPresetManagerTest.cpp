#include <set>

#include "engine/world/lighting/LightPreset.h"
#include "engine/world/lighting/LightPresetManager.h"
#include "engine/world/lighting/SpotlightDrawer.h"
#include "support/world/WorldTest.h"

namespace {

using testing::ElementsAre;

constexpr char kTypes[] = R"(
  (WorldDir (types (club (lighting_red {note red}) (lighting_verse {note verse}))))
  (LightPreset (types (flash (on_set_frame {$world set_lighting after () FALSE})))))";

/// A beat is half a second.
class LightPresetManagerTest : public WorldTest {
 protected:
  LightPresetManagerTest() : WorldTest({.objects = kTypes}) {}

  void LoadPresets(std::string_view presets, std::string_view venue = "") {
    LoadVenue(R"((SpotlightDrawer "haze"))" + String(presets), venue).Enter();
    PollAt(0);
  }
  /// The name of the preset that plays after the script.
  String After(std::string_view script = "0") {
    Run(script);
    const Vtn::Object* preset = Run("{$this current_lighting}").GetObj();
    return preset ? preset->Name() : "";
  }
  String PlayingAt(float seconds) {
    PollAt(seconds);
    return After();
  }
  float HazeAt(float seconds) {
    PollAt(seconds);
    return Get<SpotlightDrawer>("haze").GetLevels().smokeIntensity;
  }
};

TEST_F(LightPresetManagerTest, PicksAtRandomAmongTheBestThatSuitTheExcitement) {
  LoadPresets(R"(
    (LightPreset "a" (category verse) (adjectives red) (max_excitement 2))
    (LightPreset "b" (category verse) (adjectives red) (max_excitement 2))
    (LightPreset "dark" (category verse) (adjectives red dark))
    (LightPreset "blue" (category verse) (adjectives blue))
    (LightPreset "loud" (category chorus) (adjectives red bright))
    (LightPreset "elsewhere" (category verse) (adjectives red) (platform_only 2)))");
  EXPECT_EQ(CalculateScore(Get<LightPreset>("loud"), {"verse", "chorus"}, {"red", "dark"}), 4);

  std::set<String> picked;
  for (int i = 0; i < 30; ++i)
    picked.insert(After("{$this set_lighting (verse chorus) (red) FALSE}"));
  EXPECT_THAT(picked, ElementsAre("a", "b"));
  EXPECT_EQ(After("{$this set_excitement 3}"), "dark");
  EXPECT_EQ(After("{$this set_lighting verse (BLUE) FALSE}"), "blue");
  EXPECT_EQ(After("{$this set_lighting solo () FALSE}"), "blue");
}

TEST_F(LightPresetManagerTest, CyclesInTheOrderOfTheCategoriesAndTellsTheVenue) {
  LoadPresets(R"((LightPreset "a" (category chorus) (min_excitement 4))
                 (LightPreset "b" (category verse)) (LightPreset "c" (category verse)))",
              "(type club)");
  EXPECT_EQ(After("{$this cycle_lighting (verse chorus) () FALSE}"), "b");
  for (const char* name : {"c", "a", "b"}) EXPECT_EQ(After("{$this next_lighting}"), name);
  Run("{$this cycle_lighting verse (red dark)} {$this cycle_lighting ()}");
  EXPECT_THAT(Notes(), ElementsAre("verse", "red"));

  Run("{$this set_lighting chorus ()} {$this set_excitement 4} {$this cycle_lighting verse ()}");
  mVenue->SyncObjects();
  EXPECT_NE(After("{$this next_lighting}"), "a");
}

TEST_F(LightPresetManagerTest, ADelayedPresetHasFadedInFourBeatsAfterTheRequest) {
  // The old preset runs in seconds, and climbs by 1 in each; the new one runs in beats.
  LoadPresets(R"(
    (LightPreset "old" (category old) (drawers "haze")
      (keyframes (0 300 (drawers (1 0))) (0 0 (drawers (1 10)))))
    (LightPreset "new" (category new) (rate 1) (fade_in 960) (drawers "haze")
      (keyframes (0 0 (drawers (1 20))))))");
  Run("{$this set_lighting old () FALSE}");
  EXPECT_NEAR(HazeAt(2), 2, 1e-4);
  Run("{$this set_lighting new ()}");
  EXPECT_EQ(PlayingAt(2.9f), "old");
  EXPECT_NEAR(HazeAt(3), 3, 1e-4);
  EXPECT_NEAR(HazeAt(3.5f), (3.5f + 20) / 2, 1e-4);
  EXPECT_NEAR(HazeAt(4), 20, 1e-4);

  HazeAt(5);
  Run("{haze set smoke_intensity 7}");
  EXPECT_EQ(HazeAt(6), 7) << "a preset at rest leaves its targets alone";
}

TEST_F(LightPresetManagerTest, AClockSetBackDuringAFadeShowsNoMoreThanTheOldPreset) {
  LoadPresets(R"(
    (LightPreset "old" (category old) (drawers "haze") (keyframes (0 0 (drawers (1 2)))))
    (LightPreset "new" (category new) (fade_in 30) (drawers "haze")
      (keyframes (0 0 (drawers (1 20))))))");
  Run("{$this set_lighting old () FALSE}");
  PollAt(10);
  Run("{$this set_lighting new () FALSE}");
  EXPECT_NEAR(HazeAt(0), 2, 1e-4);
}

TEST_F(LightPresetManagerTest, APresetStartsAfreshWhenTheClockIsSetBack) {
  LoadPresets(R"((LightPreset "climb" (category climb) (drawers "haze")
                   (keyframes (0 300 (drawers (1 0))) (0 0 (drawers (1 10))))))");
  PollAt(50);
  Run("{$this set_lighting climb () FALSE}");
  EXPECT_NEAR(HazeAt(53), 3, 1e-4);
  EXPECT_NEAR(HazeAt(10), 0, 1e-4);
  EXPECT_NEAR(HazeAt(12), 2, 1e-4);
}

TEST_F(LightPresetManagerTest, APresetMayStartTheNextFromItsOwnFrame) {
  LoadPresets(R"(
    (LightPreset "first" (type flash) (category first) (drawers "haze")
      (keyframes (0 0 (drawers (1 2)))))
    (LightPreset "after" (category after) (drawers "haze") (keyframes (0 0 (drawers (1 20))))))");
  Run("{$this set_lighting first () FALSE}");
  EXPECT_NEAR(HazeAt(0), 2, 1e-4);
  EXPECT_NEAR(HazeAt(1), 20, 1e-4);
}

TEST_F(LightPresetManagerTest, ForcingIgnoringAndClearingHoldTheLighting) {
  LoadPresets("{foreach $name (a b c) (LightPreset $name (category $name))}");
  EXPECT_EQ(After("{$this force_preset c} {$this set_lighting a () FALSE}"), "c");
  EXPECT_EQ(After("{$this force_preset haze}"), "a");
  EXPECT_EQ(After("{$this ignore_lighting_events 1} {$this set_lighting b () FALSE}"), "a");
  EXPECT_FALSE(Run("{$this toggle_lighting_events}").Bool());

  Run("{$this set_lighting b ()} {$this clear_lighting}");
  EXPECT_EQ(PlayingAt(2), "a");
  Run("{$this set_lighting b ()} {$this set_lighting c ()}");
  EXPECT_EQ(PlayingAt(4), "c");
  mVenue->Enter();
  EXPECT_EQ(After(), "");
}

TEST_F(LightPresetManagerTest, ADeletedPresetLeavesEveryList) {
  LoadPresets("{foreach $name (a b c) (LightPreset $name (category $name) (fade_in 30))}");
  Run("{$this set_lighting a () FALSE} {$this force_preset b} {$this set_lighting a ()}");
  Run("{delete a} {delete b}");
  EXPECT_EQ(PlayingAt(3), "");
  EXPECT_EQ(After("{$this next_lighting} {$this set_lighting (a b c) () FALSE}"), "c");
}

}  // namespace
