#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>

#include "mkdisc/audio/AudioClip.h"
#include "support/audio/Recording.h"

/// The audio system on the stepped clock, with a recording of all that it plays. Make it once the
/// foundation runs with Config() in its configuration; AudioTest does both.
class AudioRig : public Recording {
 public:
  /// The game's own section "synth", as text. Entries in `overrides` hide those of the same key.
  static std::string Config(std::string_view overrides = "");

  AudioRig();
  AudioRig(const AudioRig&) = delete;
  ~AudioRig();

  /// Steps the clock, and polls the audio system after each step.
  static void Run(double ms, int pollsPerSecond = 60);
};

/// One channel for each frequency, all of the same amplitude.
mkdisc::AudioClip MakeTones(std::span<const double> frequencies, double seconds,
                            float amplitude = 0.25f, int sampleRate = 44100);
inline mkdisc::AudioClip MakeTones(std::initializer_list<double> frequencies, double seconds,
                                   float amplitude = 0.25f, int sampleRate = 44100) {
  return MakeTones(std::span(frequencies), seconds, amplitude, sampleRate);
}

// The contents of files, for TempFolder::Write.
std::string MoggFile(const mkdisc::AudioClip& clip);
std::string SampleFile(const mkdisc::AudioClip& clip);
