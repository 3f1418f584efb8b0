#include "engine/obj/TaskMgr.h"
#include "engine/os/input/Joypad.h"
#include "engine/synth/Synth.h"
#include "engine/synth/mic/Mic.h"
#include "engine/synth/stream/WaveFile.h"
#include "game/vocals/analysis/MurvoMic.h"
#include "game/vocals/analysis/VocalEvaluator.h"
#include "support/audio/AudioTest.h"
#include "support/audio/Singer.h"

namespace {

class MurvoMicTest : public AudioTest {
 protected:
  MurvoMicTest() {
    mAudio.Run(Singer::kSettleMs);
    JoypadAssociateUserAndPad(0, 0);
    TheSynth->AssignUSBMic(0, 0);
    TheSynth->GetMic(0)->Start();
  }

  void Listen(MurvoMic& mic, int frames) {
    for (int i = 0; i < frames; ++i) {
      StepMs(1000.0 / 60);
      TheSynth->Poll();
      TheTaskMgr->SetSeconds(mSeconds += 1.0f / 60, false);
      mic.Update();
    }
  }

  std::optional<Singer> mSinger{std::in_place};
  float mSeconds = 0;
};

TEST_F(MurvoMicTest, FollowsASingerUntilTheMicrophoneIsPulledOut) {
  MurvoMic mic(0);
  EXPECT_EQ(mic.Pitch(), -1);
  mSinger->Sing(57, {.amplitude = 0.8f});
  Listen(mic, 30);
  EXPECT_NEAR(mic.Pitch(), 57, 0.1);
  EXPECT_NEAR(mic.Loudness(), 1, 0.01);

  mSinger->Rest();
  Listen(mic, 4);
  const float before = mic.Loudness();
  Listen(mic, 1);
  EXPECT_EQ(mic.Pitch(), 0);
  EXPECT_NEAR(mic.Loudness(), 0.9f * before, 0.001);

  mic.setProcessMode(MurvoMic::kSpeechMode);
  mSinger->Hiss(0.05f);
  Listen(mic, 4);
  EXPECT_TRUE(VocalEvaluator::IsVoiced(mic.Speech()));
  mSinger.reset();
  Listen(mic, 1);
  EXPECT_EQ(mic.Loudness(), 0);
  EXPECT_EQ(mic.Speech(), SpeechAnalysis());
}

TEST_F(MurvoMicTest, ARecordingPlaysBackInTimeAndInTune) {
  Script("{set $do_record 1}");
  {
    MurvoMic recorder(0);
    for (const float note : {55, 62}) {
      mSinger->Sing(note);
      Listen(recorder, 30);
    }
  }
  mDisc.Write("take.wav", mUserFolder.Read(MurvoMic::kRecordingFile));
  Script(R"({set $playback_file "take.wav"})");
  MurvoMic player(MurvoMic::kNoSlot);
  EXPECT_EQ(player.GetDataSampleRate(), 48000);
  mSeconds = 0;
  for (const float note : {55, 62}) {
    Listen(player, 25);
    EXPECT_NEAR(player.Pitch(), note, 0.1);
  }
}

TEST_F(MurvoMicTest, AnUnusableFileGivesWayToTheMicrophone) {
  WriteWav("slow.wav", 4000, std::vector<int16_t>(100));
  MurvoMic mic(0);
  for (const char* name : {"missing.wav", "slow.wav"}) {
    EXPECT_EQ(mic.SetInputFile(name), 48000);
    EXPECT_EQ(mWarnings.Take(name), 1);
  }
}

}  // namespace
