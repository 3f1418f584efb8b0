#pragma once

#include <cstdint>
#include <initializer_list>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mkdisc/audio/AudioClip.h"

/// The audio system on the stepped clock, with a recording of all that it plays. Make it once the
/// foundation runs with Config() in its configuration; AudioTest does both.
class AudioRig {
 public:
  /// The game's own section "synth", as text. Entries in `overrides` hide those of the same key.
  static std::string Config(std::string_view overrides = "");

  AudioRig();
  AudioRig(const AudioRig&) = delete;
  ~AudioRig();

  /// Steps the clock, and polls the audio system after each step.
  static void Run(double ms, int pollsPerSecond = 60);

  /// The output since the last Clear, at 48 kHz, from -1 to 1.
  const std::vector<float>& Left() const { return mLeft; }
  const std::vector<float>& Right() const { return mRight; }
  void Clear();

  /// The amplitude of one frequency over the last `ms` of output, both sides together: a tone
  /// measures the same wherever it is panned.
  float ToneLevel(double hz, double ms = 100) const;
  /// The largest sample in the last `ms` of output.
  float Peak(double ms = 100) const;

 private:
  std::vector<float> mLeft;
  std::vector<float> mRight;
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
