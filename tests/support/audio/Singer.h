#pragma once

#include <cstdint>
#include <memory>
#include <span>

#include "engine/math/Rand.h"

namespace platform {
class VirtualMicrophone;
}

/// A synthetic voice: a note with harmonics, vibrato and breath. It starts silent.
class SyntheticVoice {
 public:
  struct Style {
    float amplitude = 0.25f;  ///< Of full scale.
    float vibratoSemitones = 0.0f;
    float vibratoHz = 5.5f;
    float breath = 0.03f;  ///< Noise, as a share of the amplitude.
  };

  /// A note number: 69 is 440 Hz. It is held until the next call.
  void Sing(float note, const Style& style);
  void Sing(float note) { Sing(note, {}); }
  /// Sound without a pitch.
  void Hiss(float amplitude = 0.25f) { Sing(0, {.amplitude = amplitude, .breath = 1}); }
  void Rest() { Hiss(0); }

  void Fill(std::span<int16_t> samples, int sampleRate);

 private:
  float mNote = 0;
  Style mStyle{.amplitude = 0};
  double mAngle = 0;
  double mSeconds = 0;
  Rand mRandom;
};

/// A voice at a microphone, which is plugged in for as long as this exists. The game finds it after
/// kSettleMs of polls; microphones are numbered in the order that they were plugged in.
class Singer : public SyntheticVoice {
 public:
  static constexpr double kSettleMs = 550;

  Singer();
  Singer(const Singer&) = delete;
  ~Singer();

 private:
  std::shared_ptr<platform::VirtualMicrophone> mMicrophone;
};
