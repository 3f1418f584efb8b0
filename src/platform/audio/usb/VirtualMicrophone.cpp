#include "platform/audio/usb/VirtualMicrophone.h"

#include <algorithm>

#include "platform/machine/Clock.h"

namespace platform {

bool VirtualMicrophone::StartCapture(int sampleRate) {
  mSampleRate = sampleRate;
  mStartNanos = Clock::Nanos();
  mSamplesTaken = 0;
  return true;
}

int VirtualMicrophone::TakeSamples(std::span<int16_t> samples) {
  const int64_t heard = (Clock::Nanos() - mStartNanos) * mSampleRate / Clock::kNanosPerSecond;
  const int count = static_cast<int>(std::min<int64_t>(heard - mSamplesTaken, samples.size()));
  mFeed(samples.first(count), mSampleRate);
  mSamplesTaken += count;
  return count;
}

}  // namespace platform
