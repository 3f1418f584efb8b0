#include "engine/synth/mic/MicNull.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "platform/machine/Clock.h"

std::span<const int16_t> MicNull::GetBuf() {
  constexpr int kAmplitude = 32000;
  const double now = platform::Clock::Millis();
  const double elapsedMs = now - std::exchange(mLastReadMs, now).value_or(now);
  const double count = std::min<double>(elapsedMs * kSampleRate / 1000, mNoise.size());

  const std::span samples = std::span(mNoise).first(static_cast<size_t>(count));
  for (int16_t& sample : samples) sample = static_cast<int16_t>(RandomInt(-kAmplitude, kAmplitude));
  return samples;
}
