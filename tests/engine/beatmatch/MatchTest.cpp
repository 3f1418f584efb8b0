#include "engine/beatmatch/SongTest.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/beatmatch/matcher/MercurySwitchFilter.h"
#include "engine/beatmatch/matcher/Playback.h"
#include "engine/os/input/Joypad.h"
#include "engine/os/input/VirtualPad.h"
#include "engine/system/SystemConfig.h"

namespace {

/// Plays with a pad, and notes the results in mResults.
class MatchTest : public SongTest, BeatMatchSink {
 protected:
  explicit MatchTest(std::string_view overrides = "(recording TRUE)") : SongTest(overrides) {}

  void Start(Track track, Symbol controller = {}) {
    if (controller.Null()) controller = track == kDrums ? "drums" : "guitar";
    mPad.SetAxis(kAxisRX, -1);
    if (mPlayers.NumConfigs() == 0) {
      mPlayers.AddConfig(0, track == kDrums ? "drum" : "guitar", 3, 0, true);
    }
    mMatcher.emplace(0, 0, controller, &*mSong, mRecord, SystemConfig("beatmatcher"), &*mMaster);
    mMatcher->RegisterSink(*this);
    mController = NewController(0, SystemConfig("beatmatcher", "controller", controller),
                                &*mMatcher, false, mLefty);
    mController->SetDrumLayout(track == kDrums);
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

  /// Goes back to the start, and hands the input to the log of what has been played.
  void Replay() {
    mResults.clear();
    mDisc.Write("take.rec",
                mUserFolder.Read("beatmatch-00000.rec") + mUserFolder.Read("beatmatch-00001.rec"));
    ASSERT_TRUE(TheBeatMatchPlayback->LoadFile("take.rec"));
    mMaster->Reset();
    mMatcher->Jump(0);
  }

  void Swing(int, int, float, bool down, bool) override { mStrokes += down ? 'v' : '^'; }
  void MercurySwitch(bool on, float) override { mTilted = on; }
  void FilteredWhammyBar(float bend) override { mBend = bend; }
  void FillSwing(int, int, int, int, bool inLane, bool) override { mFillSwings.push_back(inLane); }
  void Hit(int, float, int gem, bool hopo, bool) override { Note(hopo ? "hopo" : "hit", gem); }
  void Miss(int, int, float, int gem) override { Note("miss", gem); }
  void Pass(int, float, int gem, bool) override { Note("pass", gem); }
  void ReleaseGem(int, float, int gem, float) override { Note("release", gem); }
  void FillComplete(int hits, int) override { Note("fill", hits); }
  void Note(const char* what, int number) { mResults += MakeString("%s%d ", what, number); }

  VirtualPad mPad{"wii_roguitar"};
  std::optional<BeatMatcher> mMatcher;
  std::unique_ptr<BeatMatchController> mController;
  bool mLefty = false;
  String mResults;
  String mStrokes;
  std::vector<bool> mFillSwings;
  bool mTilted = false;
  float mBend = 0;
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
  const String played = mResults;
  EXPECT_EQ(played, "hit0 hopo1 hit2 release2 miss3 pass3 ");

  Replay();
  At(2000);
  EXPECT_EQ(mResults, played);

  Replay();
  TheBeatMatchPlayback->Jump(3000);
  At(2000);
  EXPECT_EQ(mResults, "pass0 pass1 pass2 pass3 ");
}

TEST_F(MatchTest, AFretThatIsLiftedAfterTheStrumLeavesTheOneBelow) {
  mGuitar.Gem(480, {1});
  Start(kGuitar);
  for (const JoypadButton fret : {kPadGreen, kPadRed, kPadBlue}) mPad.Press(fret);
  At(500, {kPadDown});
  EXPECT_EQ(mResults, "");
  mPad.Release(kPadBlue);
  At(520);
  EXPECT_EQ(mResults, "hit0 ");
}

TEST_F(MatchTest, AGemAtTheVeryStartCanBeStrummed) {
  mGuitar.Gem(0, {0});
  Start(kGuitar);
  At(20, {kPadGreen, kPadUp});
  EXPECT_EQ(mResults, "hit0 ");
}

TEST_F(MatchTest, PracticeLeavesOutAGemAtTheEndOfItsRange) {
  mGuitar.Gem(480, {0}).Gem(960, {0});
  Start(kGuitar);
  mSong->EnableGems(kGuitar, 500, 1000);
  At(1500);
  EXPECT_EQ(mResults, "pass0 ");
}

TEST_F(MatchTest, DrumsAreMatchedByPadAndACrashEndsAFill) {
  mDrums.Gem(480, {0, 1}).Fill(960, 480);
  Start(kDrums);
  At(500, {kPadRed});
  At(500, {kPadOrange});
  At(1200, {kPadYellow});
  At(1500, {kPadGreen});
  EXPECT_EQ(mResults, "hit1 hit0 fill2 ");

  Replay();
  At(1600);
  EXPECT_EQ(mResults, "hit1 hit0 fill2 ");
}

TEST_F(MatchTest, ACrashSoonAfterAFillIsHitOnceEvenWhereFillsHitTheirGems) {
  mDrums.Fill(960, 480).Gem(1530, {4});
  Start(kDrums);
  mSong->SetFakeHitGemsInFill(true);
  At(1580, {kPadGreen});
  EXPECT_EQ(mResults, "hit0 fill1 ");
}

/// Plays red gems, on drums if the parameter is true and else on guitar.
class InstrumentTest : public MatchTest, public testing::WithParamInterface<bool> {
 protected:
  void StartWithGems(std::initializer_list<int> beats) {
    for (const int beat : beats) (GetParam() ? mDrums : mGuitar).Gem(480 * beat, {1});
    Start(GetParam() ? kDrums : kGuitar);
  }

  void StrikeAt(float ms) { GetParam() ? At(ms, {kPadRed}) : At(ms, {kPadRed, kPadDown}); }
  float OwnLevel() const { return mAudio.ToneLevel(GetParam() ? 1000 : 440); }
  float OtherLevel() const { return mAudio.ToneLevel(GetParam() ? 440 : 1000); }
};

TEST_P(InstrumentTest, TheWindowIsClosedAtBothEnds) {
  StartWithGems({1, 2, 3, 4});
  for (const float ms : {400.0f, 1100.0f, 1399.5f, 2100.5f}) StrikeAt(ms);
  EXPECT_EQ(mResults, "hit0 hit1 miss2 pass2 pass3 miss3 ");
}

TEST_P(InstrumentTest, TheSyncOffsetMovesTheWholeWindow) {
  StartWithGems({1, 2, 3, 4});
  mMatcher->SetSyncOffset(-60);
  for (const float ms : {460.0f, 1160.0f, 1459.5f, 2160.5f}) StrikeAt(ms);
  EXPECT_EQ(mResults, "hit0 hit1 miss2 pass2 pass3 miss3 ");
}

TEST_P(InstrumentTest, AMissSilencesOnlyThatPartUntilTheNextHit) {
  StartWithGems({3});
  StrikeAt(500);
  const float level = OwnLevel();
  EXPECT_GT(level, 0.05f);
  At(1000);
  EXPECT_LT(OwnLevel(), level / 100);
  EXPECT_GT(OtherLevel(), level / 2);
  StrikeAt(1500);
  At(1800);
  EXPECT_NEAR(OwnLevel(), level, level / 10);
}

INSTANTIATE_TEST_SUITE_P(GuitarAndDrums, InstrumentTest, testing::Bool());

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

TEST_F(MatchTest, AnUnknownSubmixLeavesThePartSilencedAsAWhole) {
  mDrums.Text(0, "[mix 3 drums9]").Gem(480, {0});
  Start(kDrums);
  At(1000);
  EXPECT_EQ(mWarnings.Take("There is no submix \"drums9\""), 1);
  EXPECT_LT(mAudio.ToneLevel(1000), 0.001f);
}

TEST_F(MatchTest, ANamedSubmixChoosesWhatALaneSilencesUnlessItDoesNotFit) {
  mRecord->FindArray("tracks")->Node(1) = Data("(guitar ()) (drum (0 1 2))");
  mDrums.Text(0, "[mix 3 drums0]").Text(10, "[mix 3 drums1]").Text(20, "[mix 3 drums0 9]");
  mDrums.Text(30, "[mix 3 drums0 x]").Gem(480, {2});
  Start(kDrums);
  At(1000);
  EXPECT_EQ(mWarnings.Take("does not fit"), 3);
  EXPECT_LT(mAudio.ToneLevel(440) + mAudio.ToneLevel(1000), 0.001f);
  EXPECT_GT(mAudio.ToneLevel(1700), 0.05f);
}

TEST_F(MatchTest, RivalsTakeTurnsAndEachHasACopyOfThePartToSilence) {
  constexpr int kFirstPlayersTurn = 105;
  mGuitar.Note(480, kFirstPlayersTurn + 1, 240).Gem(480, {0});
  mGuitar.Note(960, kFirstPlayersTurn, 240).Gem(960, {0});
  NewSong(2);
  for (const int slot : {0, 1}) mPlayers.AddConfig(0, "guitar", 3, slot, true);
  mMaster->GetAudio()->SetHeadToHead(true);
  Start(kGuitar);
  const int rivalsTrack = mPlayers.GetConfig(1).track;
  mMaster->GetAudio()->ChangeTrack(1, rivalsTrack, rivalsTrack);
  At(900);
  const float oneCopy = mAudio.ToneLevel(440);
  EXPECT_GT(oneCopy, 0.05f);
  At(1000, {kPadGreen, kPadDown});
  At(1400);
  EXPECT_EQ(mResults, "hit1 ");
  EXPECT_GT(mAudio.ToneLevel(440), 1.4f * oneCopy);
}

TEST_F(MatchTest, TheCodaTakesAnyFretAndThenWantsItsLastGem) {
  mGuitar.Fill(960, 960).Gem(1440, {0}).Gem(2400, {1});
  Start(kGuitar);
  mMatcher->SetCodaStartTick(960);
  At(1100, {kPadBlue, kPadDown});
  At(1300, {kPadDown});
  At(2200, {kPadRed, kPadDown});
  At(2500, {kPadRed, kPadDown});
  EXPECT_THAT(mFillSwings, testing::ElementsAre(true, false));
  EXPECT_EQ(mResults, "miss1 hit1 ");
}

TEST_F(MatchTest, ACodasLastGemIsHitEvenWhereACrashWouldEndAFill) {
  mDrums.Fill(960, 960).Gem(1980, {4});
  Start(kDrums);
  mMatcher->SetCodaStartTick(960);
  At(2065, {kPadGreen});
  EXPECT_EQ(mResults, "hit0 ");
}

TEST_F(MatchTest, ADrummerMayBeginTheCodaEarlyThoughFillsAreOff) {
  mDrums.Fill(960, 960).Gem(2400, {1});
  Start(kDrums);
  mMatcher->SetCodaStartTick(960);
  mMatcher->SetFillsEnabled(false);
  At(930, {kPadYellow});
  EXPECT_EQ(mResults, "");
  EXPECT_EQ(mFillSwings.size(), 1);
}

TEST_F(MatchTest, KicksArePlayedForADrummerWhoIsInButNotAnewForTheNextController) {
  mDrums.Gem(480, {0}).Gem(960, {0}).Gem(1440, {0});
  Start(kDrums);
  gKickAutoplay = true;
  mMatcher->Enable(false);
  At(800);
  mMatcher->Enable(true);
  mMatcher->SetControllerType("joypad");
  At(1100);
  EXPECT_EQ(mResults, "hit1 ");
  mMatcher->Poll(1700);
  EXPECT_EQ(mResults, "hit1 hit2 ") << "However long the frame";
}

TEST_F(MatchTest, AJoypadHasFiftyMillisecondsToCompleteAChord) {
  mGuitar.Gem(480, {0, 2}).Gem(960, {0, 2}).Gem(1440, {1});
  Start(kGuitar, "joypad");
  At(500, {kPadGreen});
  At(550, {kPadYellow});
  At(1000, {kPadGreen});
  At(1060);
  EXPECT_EQ(mResults, "hit0 miss1 ");
  At(1450, {kPadBlue});
  At(1500, {kPadRed});
  EXPECT_EQ(mResults, "hit0 miss1 pass1 miss2 hit2 ");
}

TEST_F(MatchTest, ALeftHandedKitIsMirroredButForTheKick) {
  mDrums.Gem(480, {0}).Gem(960, {4}).Gem(1440, {2});
  mLefty = true;
  Start(kDrums);
  At(500, {kPadOrange});
  At(1000, {kPadRed});
  At(1500, {kPadBlue});
  EXPECT_EQ(mResults, "hit0 hit1 hit2 ");
}

TEST_F(MatchTest, ALeftHandedGuitarKeepsItsFretsAndSwapsItsStrokes) {
  mGuitar.Gem(480, {0}).Gem(960, {4});
  mLefty = true;
  Start(kGuitar);
  At(500, {kPadGreen, kPadUp});
  At(1000, {kPadOrange, kPadDown});
  EXPECT_EQ(mResults, "hit0 hit1 ");
  EXPECT_EQ(mStrokes, "v^");
}

TEST_F(MatchTest, ACymbalSoundsApartFromTheDrumOfItsColour) {
  struct Case {
    std::vector<JoypadButton> held;
    int slot;
    DrumSample sample;
  };
  const Case kCases[] = {
      {{kPadCymbal, kPadYellow, kPadUp}, 2, kSampleHat},
      {{kPadCymbal, kPadBlue, kPadDown}, 3, kSampleRide},
      {{kPadCymbal, kPadGreen}, 4, kSampleCrash},
      {{kPadShift, kPadYellow}, 2, kSampleTom1},
      {{kPadShift, kPadBlue}, 3, kSampleTom2},
      // The hi-hat together with the green drum.
      {{kPadCymbal, kPadYellow, kPadUp, kPadShift, kPadGreen}, 2, kSampleHat},
      {{kPadCymbal, kPadYellow, kPadUp, kPadShift, kPadGreen}, 4, kSampleTom3},
  };
  Start(kDrums);
  for (const auto& [held, slot, sample] : kCases) {
    JoypadReading reading{.type = "wii_roguitar"};
    mPad.Set(reading);
    for (const JoypadButton button : held) reading.pressures[button] = 1;
    mPad.Set(reading);
    JoypadPoll();
    EXPECT_EQ(mController->GetVirtualSlot(slot), sample);
  }
}

TEST_F(MatchTest, TheWhammyBarBendsASustainOnceItHasBeenAtRest) {
  constexpr double kSemitoneDown = 415.3;
  mGuitar.Gem(480, {0}, 1920);
  Start(kGuitar);
  const auto holdBarUntil = [this](float position, float ms) {
    mPad.SetAxis(kAxisRX, position);
    JoypadPoll();
    At(ms);
  };
  mPad.Press(kPadGreen);
  holdBarUntil(1, 500);
  At(500, {kPadDown});
  At(800);
  EXPECT_EQ(mBend, 0);
  holdBarUntil(-1, 850);
  holdBarUntil(1, 1100);
  EXPECT_EQ(mBend, -1);
  EXPECT_GT(mAudio.ToneLevel(kSemitoneDown), 2 * mAudio.ToneLevel(440));
  At(2800);
  EXPECT_EQ(mBend, 0);
  EXPECT_GT(mAudio.ToneLevel(440), 2 * mAudio.ToneLevel(kSemitoneDown));
}

TEST_F(MatchTest, ATiltCountsOnlyWhenItLastsButTheButtonAtOnce) {
  Start(kGuitar);
  const auto tiltedAfter = [this](JoypadButton button, bool held, float ms) {
    mPad.Press(button, held);
    JoypadPoll();
    At(mMatcher->GetNow() + ms);
    return mTilted;
  };
  EXPECT_FALSE(tiltedAfter(kPadTilt, true, 30));
  EXPECT_TRUE(tiltedAfter(kPadTilt, true, 100));
  EXPECT_TRUE(tiltedAfter(kPadTilt, false, 30));
  EXPECT_FALSE(tiltedAfter(kPadTilt, false, 100));
  EXPECT_TRUE(tiltedAfter(kPadSelect, true, 0));
  EXPECT_FALSE(tiltedAfter(kPadSelect, false, 0));
}

TEST_F(MatchTest, TheOtherTiltFilterStaysOnForItsWindowAfterEnoughFramesInARow) {
  const auto filter =
      NewMercurySwitchFilter(Data("any_sign_filter (window 0.3) (num_frames 2) (threshold 0.5)"));
  String states;
  float ms = 0;
  for (const float tilt : {1, 0, 1, 1, 0, 0, 0})
    states += filter->Poll(ms += 125, tilt) ? 'x' : '.';
  EXPECT_EQ(states, "...xxx.");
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
