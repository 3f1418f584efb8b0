#pragma once

#include <cmath>
#include <cstdint>
#include <numbers>
#include <span>
#include <vector>

namespace Dideze {

using Samples = std::vector<int16_t>;

inline constexpr int kPacketSamples = 160;
inline constexpr int kPacketMs = 20;
inline constexpr int kTones = 7;
/// What ToneIn says of a packet of zeros.
inline constexpr int kSilence = -1;

/// The tones are 400 Hz and its multiples, which all fit a packet a whole number of times.
inline double PhaseOfTone(int tone, size_t sample) {
  return 2 * std::numbers::pi * 400 * (tone + 1) * static_cast<double>(sample) / 8000;
}

inline Samples Tone(int tone, size_t length = kPacketSamples) {
  Samples samples(length);
  for (size_t i = 0; i < length; ++i) {
    samples[i] = static_cast<int16_t>(8000 * std::sin(PhaseOfTone(tone, i)));
  }
  return samples;
}

/// The strongest of the tones. GSM is lossy, but keeps this much.
inline int ToneIn(std::span<const int16_t> samples) {
  int strongest = kSilence;
  double most = 0;
  for (int tone = 0; tone < kTones; ++tone) {
    const double coefficient = 2 * std::cos(PhaseOfTone(tone, 1));
    double last = 0;
    double previous = 0;
    for (const int16_t sample : samples) {
      const double next = sample + coefficient * last - previous;
      previous = last;
      last = next;
    }
    const double power = last * last + previous * previous - coefficient * last * previous;
    if (power > most) {
      most = power;
      strongest = tone;
    }
  }
  return strongest;
}

}  // namespace Dideze
