#pragma once

#include <array>
#include <cstdint>

namespace platform {

constexpr int kOutputRate = 48000;
/// The mixer works a block at a time: 16/3 ms. Commands take effect between blocks.
constexpr int kBlockFrames = 256;
constexpr int kMaxVoices = 96;
constexpr int kNumEffectBuses = 3;

using MonoBlock = std::array<float, kBlockFrames>;

/// Full scale is -1 to 1.
struct StereoBlock {
  MonoBlock left{};
  MonoBlock right{};
};

/// Where a voice goes in the output. Levels are in tenths of a decibel.
struct VoiceMix {
  static constexpr int kOff = -960;
  static constexpr int kPanRight = 127;

  int fader = kOff;
  int pan = kPanRight / 2;  ///< 0 is hard left; the power is the same everywhere.
  std::array<int, kNumEffectBuses> sends{kOff, kOff, kOff};  ///< After the fader and the pan.

  bool operator==(const VoiceMix&) const = default;
};

}  // namespace platform
