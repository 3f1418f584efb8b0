#include "engine/beatmatch/SongTest.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/beatmatch/matcher/Playback.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/VirtualPad.h"
#include "engine/system/SystemConfig.h"

namespace {

/// Plays with a pad, and notes the results in mResults.
class MatchTest : public SongTest, BeatMatchSink {
 protected:
  explicit MatchTest(std::string_view overrides = "(recording TRUE)") : SongTest(overrides) {}

  void Start(Track track) {
    const Symbol controller = track == kDrums ? "drums" : "guitar";
    mPad.SetAxis(kAxisRX, -1);
    mPlayers.AddConfig(0, track == kDrums ? "drum" : "guitar", 3, 0, true);
    mMatcher.emplace(0, 0, controller, &*mSong, mRecord, SystemConfig("beatmatcher"), &*mMaster);
    mMatcher->RegisterSink(*this);
    mController = NewController(0, SystemConfig("beatmatcher", "controller", controller),
                                &*mMatcher, false, false);
    ASSERT_TRUE(Load(mChart.File()));
    mMatcher->SetCodaStartTick(BeatMatcher::kNoCoda);
    mMatcher->SetTrack(track);
    for (int i = 0; i < 600 && !mMatcher->IsReady(); ++i) AudioRig::Run(17);
    mMaster->GetAudio()->Play();
  }

  /// Runs up to this time, and then presses and releases the buttons together.
  void At(float ms, std::initializer_list<JoypadButton> buttons = {}) {
    while (mMatcher->GetNow() < ms) {
      const float now = std::min(mMatcher->GetNow() + 10, ms);
      AudioRig::Run(now - mMatcher->GetNow());
      mMaster->Poll(now);
      mMatcher->Poll(now);
    }
    for (const JoypadButton button : buttons) mPad.Press(button);
    for (const JoypadButton button : buttons) mPad.Release(button);
    JoypadPoll();
  }

  void Hit(int, float, int gem, bool hopo, bool) override { Note(hopo ? "hopo" : "hit", gem); }
  void Miss(int, int, float, int gem) override { Note("miss", gem); }
  void Pass(int, float, int gem, bool) override { Note("pass", gem); }
  void ReleaseGem(int, float, int gem, float) override { Note("release", gem); }
  void FillComplete(int hits, int) override { Note("fill", hits); }
  void Note(const char* what, int number) { mResults += MakeString("%s%d ", what, number); }

  VirtualPad mPad{"wii_roguitar"};
  std::optional<BeatMatcher> mMatcher;
  std::unique_ptr<BeatMatchController> mController;
  String mResults;
};

TEST_F(MatchTest, AGuitarPlaysChordsAndHammerOnsAndItsLogReplaysTheSame) {
  mGuitar.Gem(480, {0, 1}).Gem(600, {2}).Gem(960, {3}, 400).Gem(1440, {4});
  Start(kGuitar);
  At(500, {kPadGreen, kPadRed, kPadDown});
  At(625, {kPadYellow});
  At(1000, {kPadDown});
  At(1030, {kPadBlue});
  At(1500, {kPadGreen, kPadUp});
  At(2000);
  const String played = std::exchange(mResults, "");
  EXPECT_EQ(played, "hit0 hopo1 hit2 release2 miss3 pass3 ");

  const String log =
      mUserFolder.Read("beatmatch-00000.rec") + mUserFolder.Read("beatmatch-00001.rec");
  mDisc.Write("take.rec", log);
  ASSERT_TRUE(TheBeatMatchPlayback->LoadFile("take.rec"));
  mMaster->Reset();
  mMatcher->Jump(0);
  At(2000);
  EXPECT_EQ(mResults, played);
}

TEST_F(MatchTest, TheWindowIsClosedAtBothEnds) {
  for (const int beat : {1, 2, 3, 4}) mDrums.Gem(480 * beat, {1});
  Start(kDrums);
  for (const float ms : {400.0f, 1100.0f, 1399.5f, 2100.5f}) At(ms, {kPadRed});
  EXPECT_EQ(mResults, "hit0 hit1 miss2 pass2 pass3 miss3 ");
}

TEST_F(MatchTest, DrumsAreMatchedByPadAndACrashEndsAFill) {
  mDrums.Gem(480, {0, 1}).Fill(960, 480);
  Start(kDrums);
  At(500, {kPadRed});
  At(500, {kPadOrange});
  At(1200, {kPadYellow});
  At(1500, {kPadGreen});
  EXPECT_EQ(mResults, "hit1 hit0 fill2 ");
}

TEST_F(MatchTest, AMissSilencesOnlyThatPartUntilTheNextHit) {
  mGuitar.Gem(1440, {0});
  Start(kGuitar);
  At(500, {kPadDown});
  const float level = mAudio.ToneLevel(440);
  EXPECT_GT(level, 0.05f);
  At(1000);
  EXPECT_LT(mAudio.ToneLevel(440), level / 100);
  EXPECT_GT(mAudio.ToneLevel(1000), level / 2);
  At(1500, {kPadGreen, kPadDown});
  At(1800);
  EXPECT_NEAR(mAudio.ToneLevel(440), level, level / 10);
}

TEST_F(MatchTest, ASwingOnATrackWithoutGemsIsDropped) {
  Start(kGuitar);
  At(500, {kPadGreen, kPadDown});
  EXPECT_EQ(mResults, "");
}

TEST_F(MatchTest, APassedDrumSilencesOnlyItsOwnChannel) {
  mRecord->FindArray("tracks")->Node(1) = Data("(guitar ()) (drum (0 1 2))");
  mDrums.Gem(480, {0, 1});
  Start(kDrums);
  At(500, {kPadOrange});
  At(1000);
  EXPECT_GT(mAudio.ToneLevel(440), 0.05f);
  EXPECT_LT(mAudio.ToneLevel(1000), 0.001f);
}

struct CaptureTest : MatchTest {
  CaptureTest() : MatchTest("(phrases (finder (bar 1)) (capturer (bar 0)))") {}
};

TEST_F(CaptureTest, PlayingABarCapturesTheNext) {
  for (const int bar : {0, 1, 2}) mDrums.Gem(1920 * bar + 480, {1});
  Start(kDrums);
  mMatcher->Start();
  At(500, {kPadRed});
  At(5000);
  EXPECT_EQ(mResults, "hit0 pass2 ");
}

}  // namespace
