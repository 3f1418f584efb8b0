#pragma once

#include "engine/synth/Synth.h"
#include "engine/synth/sequence/Sequence.h"
#include "support/audio/AudioTest.h"
#include "support/scene/SceneFixture.h"

/// A bank whose sound effects "a", "b" and "c" are tones of 400 ms.
class BankTest : public AudioTest {
 protected:
  static constexpr double kA = 400, kB = 700, kC = 1100;
  static constexpr float kFull = 0.25f;

  void LoadBank(std::string_view objects = "") {
    for (const auto& [name, hz] : {std::pair{"a", kA}, {"b", kB}, {"c", kC}}) {
      mDisc.Write(MakeString("gen/%s.wav_wii", name), SampleFile(MakeTones({hz}, 0.4, kFull)));
    }
    mBank = mScenes.Load(String(R"((SynthDir "bank")
      {foreach ($sfx $wave) ((a "a.wav") (b "b.wav") (c "c.wav"))
        (SynthSample $wave (file $wave)) (Sfx $sfx (sfxmaps ($wave)))})")
                             .append(objects));
    ASSERT_TRUE(mBank);
  }

  template <class T = Sequence>
  static T& Get(std::string_view name) {
    return *TheSynth->Find<T>(name);
  }

  /// Runs on, and tells which of the three are sounding then.
  String HeardAfter(double ms) {
    mAudio.Run(ms);
    String heard;
    for (const auto& [name, hz] : {std::pair{'a', kA}, {'b', kB}, {'c', kC}}) {
      if (mAudio.ToneLevel(hz, 50) > 0.02f) heard += name;
    }
    return heard;
  }

  SceneFixture mScenes;
  std::unique_ptr<ObjectDir> mBank;
};
