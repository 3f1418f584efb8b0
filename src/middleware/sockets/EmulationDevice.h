#pragma once

#include <atomic>
#include <cstdint>

namespace Dideze {

/// How bad a link the transport pretends to have in one direction. The root transport owns one for
/// each direction; any thread may change it. Neutral values are the only way to stop emulating.
class EmulationDevice {
 public:
  static constexpr uint32_t kUnlimitedBandwidth = 0xFFFFFFFF;

  void Enable() { mEnabled = true; }
  bool IsEnabled() const { return mEnabled; }

  /// 0 counts as unlimited.
  void SetBandwidth(uint32_t bitsPerSecond) { mBandwidth = bitsPerSecond; }
  uint32_t GetBandwidth() const { return mBandwidth; }
  void SetLatency(uint32_t ms) { mLatency = ms; }
  uint32_t GetLatency() const { return mLatency; }
  void SetJitter(uint32_t ms) { mJitter = ms; }
  uint32_t GetJitter() const { return mJitter; }
  void SetPacketDropProbability(float probability) { mDropProbability = probability; }
  float GetPacketDropProbability() const { return mDropProbability; }

 private:
  std::atomic<bool> mEnabled = false;
  std::atomic<uint32_t> mBandwidth = kUnlimitedBandwidth;
  std::atomic<uint32_t> mLatency = 0;
  std::atomic<uint32_t> mJitter = 0;
  std::atomic<float> mDropProbability = 0;
};

class OutputEmulationDevice : public EmulationDevice {};
class InputEmulationDevice : public EmulationDevice {};

}  // namespace Dideze
