#include "engine/os/user/PlatformMgr.h"
#include "engine/synth/Fader.h"
#include "engine/synth/stream/MetaMusic.h"
#include "support/audio/AudioTest.h"

namespace {

class MetaMusicTest : public AudioTest, public testing::WithParamInterface<bool> {
 protected:
  MetaMusicTest() : AudioTest(MakeString("(metamusic (play_from_memory %i))", GetParam())) {}

  void Run(int ms) {
    for (int done = 0; done < ms; done += 20) {
      mAudio.Run(20, 50);
      mMusic.Poll();
    }
  }

  void Start(const char* name) {
    mMusic.Load(name, true);
    Run(20);
    EXPECT_TRUE(mMusic.Loaded());
    mMusic.Start();
  }

  MetaMusic mMusic;
};

TEST_P(MetaMusicTest, FadesInLoopsAndFadesOut) {
  mDisc.Write("theme.mogg", MoggFile(MakeTones({500, 900}, 1)));
  Fader duck;
  mMusic.AddFader(&duck);
  ThePlatformMgr->SetHomeMenuActive(true);
  Start("theme");
  Run(2000);
  EXPECT_EQ(mAudio.Peak(2000), 0);
  ThePlatformMgr->SetHomeMenuActive(false);
  Run(500);
  EXPECT_LT(mAudio.Peak(), 0.01);
  Run(5000);
  EXPECT_NEAR(mAudio.ToneLevel(500), 0.25, 0.02);

  mMusic.Stop();
  Run(500);
  mMusic.Start();
  duck.SetVal(-20);
  Run(1200);
  EXPECT_NEAR(mAudio.ToneLevel(900), 0.025, 0.002);

  mMusic.Mute();
  Run(1200);
  EXPECT_EQ(mAudio.Peak(), 0);
  EXPECT_TRUE(mMusic.IsPlaying());
  mMusic.Stop();
  Run(1100);
  EXPECT_FALSE(mMusic.IsPlaying());
}

TEST_P(MetaMusicTest, MissingMusicIsTheCrowdOrElseSilence) {
  Start("theme");
  EXPECT_FALSE(mMusic.IsPlaying());

  mDisc.Write("world/arena/streams/crowd_arena_peak.mogg", MoggFile(MakeTones({700}, 1)));
  Start("theme");
  Run(2000);
  EXPECT_NEAR(mAudio.ToneLevel(700), GetParam() ? 0.25 : 0, 0.02);
}

INSTANTIATE_TEST_SUITE_P(Sources, MetaMusicTest, testing::Bool(),
                         [](const auto& info) { return info.param ? "Memory" : "Disc"; });

}  // namespace
