// Talking to each other.

#include "e2e/menus/OnlinePlay.h"
#include "engine/os/input/JoypadMgr.h"
#include "engine/synth/SynthWii.h"
#include "game/band/setup/Controllers.h"
#include "platform/audio/Mixer.h"
#include "support/audio/Recording.h"
#include "support/audio/Singer.h"

namespace {

/// Ann listens to the others, unless somebody else is named.
class OnlineVoices : public OnlinePlay {
 protected:
  static constexpr float kNote = 57;
  static constexpr double kHz = 220;
  static constexpr float kSilent = 0.002f;
  static constexpr float kLoud = 0.02f;

  ~OnlineVoices() override { TheWiiSynth->GetMixer().SetPump({}); }

  void GatherAndListen(const std::vector<TrackType>& parts, Who listener = kAnn) {
    Gather(parts);
    Meet();
    // Only the players are to be heard.
    for (const char* sound : {"background", "foreground", "vocal_cue", "crowd"})
      Run(listener, MakeString("{profile_mgr set_%s_volume 0}", sound));
    On(listener, [this] { mHeard.StartRecording(TheWiiSynth->GetMixer()); });
  }

  /// A singer at a microphone who hums all the time.
  void Hum(Who who) {
    On(who, [this] {
      mPlayers.front().SetIdle(true);
      mPlayers.front().Voice().Sing(kNote);
    });
  }

  void HoldTalkButton(Who who, bool held) {
    On(who, [this, held] { Leader().Press(kPadL2, held); });
  }

  float HumHeard(Who listener = kAnn) {
    Step(3 * App::kFramesPerSecond / 2);
    return On(listener, [this] {
      const float level = mHeard.ToneLevel(kHz, 500);
      mHeard.Clear();
      return level;
    });
  }

  Recording mHeard;
};

TEST_F(OnlineVoices, WhoeverHoldsTheButtonInTheLobbyIsHeardUnlessMuted) {
  GatherAndListen({kTrackBass, kTrackGuitar, kTrackVocals});
  Hum(kCat);
  EXPECT_LT(HumHeard(), kSilent);
  HoldTalkButton(kCat, true);
  EXPECT_GT(HumHeard(), kLoud);
  On(kCat, [] { controllers::AssignUSBMics(); });
  EXPECT_GT(HumHeard(), kLoud) << "Whoever joins beside Cat does not cut her off";

  Press(kAnn, {kPadYellow, kPadGreen});
  EXPECT_GT(HumHeard(), kLoud) << "Only Bob is muted";
  Press(kAnn, {kPadDown, kPadGreen});
  Shoot(kAnn, "players");
  EXPECT_LT(HumHeard(), kSilent);
  Press(kAnn, {kPadGreen, kPadUp, kPadGreen, kPadRed});
  EXPECT_GT(HumHeard(), kLoud);

  Kill(kCat);
  Await("{== {session num_players} 2}", Alive());
  EXPECT_LT(HumHeard(), kSilent);
  // A guitarist, who has no microphone of his own.
  On(kBob, [] {
    static Singer sSpare;
    sSpare.Sing(kNote);
  });
  Step(App::kFramesPerSecond);
  HoldTalkButton(kBob, true);
  EXPECT_GT(HumHeard(), kLoud);
  HoldTalkButton(kBob, false);
  Step(App::kFramesPerSecond);
  EXPECT_LT(HumHeard(), kSilent);
  On(kBob, [] { TheSynth->AssignUSBMic(0, JoypadMgr::kNumUsers - 1); });
  HoldTalkButton(kBob, true);
  EXPECT_GT(HumHeard(), kLoud) << "A singer beside Bob has the only microphone";
}

TEST_F(OnlineVoices, WhoeverComesLaterHearsThoseWhoAlreadyTalk) {
  GatherAndListen({kTrackBass, kTrackGuitar, kTrackVocals});
  Run(kAnn, "{band go_home}");
  AwaitScreen("main_screen", {kAnn});
  Hum(kCat);
  HoldTalkButton(kCat, true);
  Choose(kAnn, {"online_join_band"});
  AwaitScreen("matchmaking_screen", {kAnn});
  EXPECT_GT(HumHeard(), kLoud);
}

// The host may take the stream in the very frame in which Ann's speech on it ends.
TEST_F(OnlineVoices, AHostWhoAnswersDoesNotHearTheLastWordsAgain) {
  GatherAndListen({kTrackVocals, kTrackGuitar}, kBob);
  Hum(kAnn);
  On(kBob, [] { static const Singer sSpare; });
  for (const int frames : {29, 30, 31}) {
    HoldTalkButton(kAnn, true);
    EXPECT_GT(HumHeard(kBob), kLoud);
    HoldTalkButton(kAnn, false);
    Step(frames);
    HoldTalkButton(kBob, true);
    EXPECT_LT(HumHeard(kBob), kSilent) << frames;
    HoldTalkButton(kBob, false);
    Step(App::kFramesPerSecond);
  }
}

TEST_F(OnlineVoices, ASingerCanTalkDuringASong) {
  GatherAndListen({kTrackDrum, kTrackVocals});
  StartSong();
  Hum(kBob);
  EXPECT_LT(HumHeard(), kSilent);
  HoldTalkButton(kBob, true);
  EXPECT_GT(HumHeard(), kLoud);
  ExpectTheSameResults();
  Hum(kBob);
  EXPECT_GT(HumHeard(), kLoud) << "The song's end does not cut the singer off";
}

}  // namespace
