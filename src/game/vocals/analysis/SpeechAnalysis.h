#pragma once

#include <array>
#include <cstdint>

/// The shape of the spectrum of one frame of speech. Reference files hold these 34 bytes in order.
struct SpeechAnalysis {
  static constexpr int kNumBands = 32;
  /// The ratio of powers from one level to the next: about 0.35 dB.
  static constexpr float kLevelStep = 1.0847f;
  using Peaks = std::array<uint8_t, kNumBands>;

  bool operator==(const SpeechAnalysis&) const = default;

  uint8_t level = 0;   ///< The logarithm of the mean power.
  Peaks peaks{};       ///< In bands of 125 Hz, scaled so that the strongest is 255.
  uint8_t change = 0;  ///< How much neighbouring bins differ, as a percentage of the power.
};
