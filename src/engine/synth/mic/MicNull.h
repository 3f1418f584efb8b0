#pragma once

#include <array>
#include <optional>

#include "engine/synth/mic/Mic.h"

/// The null synthesiser's microphone, which is always there and hears white noise.
class MicNull : public Mic {
 public:
  static constexpr int kSampleRate = 16000;

  void Start() override {}
  void Stop() override {}
  bool IsRunning() const override { return true; }
  Type GetType() const override { return kUSBMic; }
  /// As much as the time since the last call would have brought.
  std::span<const int16_t> GetBuf() override;
  int GetSampleRate() const override { return kSampleRate; }
  void SetGain(float) override {}
  float GetGain() const override { return 0.0f; }

 private:
  std::array<int16_t, 10000> mNoise{};
  std::optional<double> mLastReadMs;
};
