#include "engine/synth/SynthWii.h"
#include "game/play/SmallSongTest.h"
#include "support/audio/AudioRig.h"

namespace {

/// A song whose drums and guitar are a tone each. What is measured is the game's whole output.
class MixTest : public SmallSongTest {
 protected:
  static constexpr float kDrumsHz = 440;
  static constexpr float kGuitarHz = 1000;

  void BeginAudibly(const std::vector<BotBand::Part>& parts, int endBeat, Symbol mode = "qp_coop") {
    Write(endBeat);
    mUserFolder.Write(SongFiles("small") + ".mogg",
                      MoggFile(MakeTones({kDrumsHz, 200, kGuitarHz, 200}, Ms(endBeat) / 1000 + 2)));
    Form(parts, mode);
    sHeard.Clear();
    sHeard.StartRecording(TheWiiSynth->GetMixer());
    ASSERT_TRUE(Band().Start("small"));
  }

  /// The level of a tone over the last half beat.
  float LevelAt(float beat, float hz) {
    RunToBeat(beat);
    return sHeard.ToneLevel(hz, 250);
  }

  inline static Recording sHeard;  ///< The mixer plays on until the game has gone.
};

TEST_F(MixTest, TheDrumsAreBackAsSoonAsAFillIsOverWhoeverHasPlayedItsLastGem) {
  Phrase(mDrums, 4);
  Phrase(mDrums, 8);
  Run(mDrums, 12, 20);
  mDrums.Fill(Tick(20), Tick(4));
  BeginAudibly({{kTrackDrum}}, 36);
  const float level = LevelAt(19, kDrumsHz);
  EXPECT_GT(level, 0.05f);
  EXPECT_LT(LevelAt(23.5f, kDrumsHz), level / 10);
  for (const float beat : {24.9f, 25.4f, 25.9f}) {
    EXPECT_NEAR(LevelAt(beat, kDrumsHz), level, level / 5) << beat;
  }
}

TEST_F(MixTest, TheDrumsAreTheDrummersOwnInTheFreeEndingWhetherOrNotEnergyIsDeployed) {
  Phrase(mDrums, 4);
  Phrase(mDrums, 8);
  mEvents.Text(Tick(20), "[coda]");
  mDrums.Fill(Tick(20), Tick(6)).Gem(Tick(28), {1});
  BeginAudibly({{kTrackDrum}}, 34);
  const float level = LevelAt(19, kDrumsHz);
  ASSERT_TRUE(PlayerOf(0).DeployDuviEnergyIfPossible());
  EXPECT_LT(LevelAt(24, kDrumsHz), level / 10);
  EXPECT_NEAR(LevelAt(27.9f, kDrumsHz), level, level / 5);
}

TEST_F(MixTest, ARivalsEffectsSwitchLeavesOnesOwnSoundAlone) {
  Run(mGuitar, 4, 30);
  BeginAudibly({{kTrackGuitar}, {kTrackGuitar}}, 36, "score_duel");
  Script("{set $force_guitar_fx 1}");
  Band()[1].SetIdle(true);
  const float level = LevelAt(8.9f, kGuitarHz);
  const auto turnSwitch = [](int userNum) {
    PlayerOf(userNum).Handle(Message("step_guitar_fx", -1), true);
  };
  turnSwitch(1);
  EXPECT_NEAR(LevelAt(13.9f, kGuitarHz), level, level / 10);
  turnSwitch(0);
  EXPECT_GT(std::abs(LevelAt(18.9f, kGuitarHz) / level - 1), 0.1f);
}

}  // namespace
