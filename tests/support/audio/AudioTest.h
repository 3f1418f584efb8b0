#pragma once

#include "support/EngineTest.h"
#include "support/audio/AudioRig.h"

/// The foundation and the audio system, configured as in the game.
class AudioTest : public EngineTest {
 protected:
  /// `overrides` are entries of the section "synth"; `config` is any other sections.
  explicit AudioTest(std::string_view overrides = "", std::string_view config = "")
      : EngineTest(AudioRig::Config(overrides).append(config)) {}

  AudioRig mAudio;
};
