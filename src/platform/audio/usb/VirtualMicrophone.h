#pragma once

#include <functional>

#include "platform/audio/usb/UsbMicrophone.h"

namespace platform {

/// A microphone that hears what a function feeds it, at the pace of the clock. Give it to
/// UsbHost::Plug, and Unplug it before whatever the function uses is gone.
class VirtualMicrophone : public UsbMicrophone {
 public:
  /// Fills in the next samples.
  using Feed = std::function<void(std::span<int16_t> samples, int sampleRate)>;

  explicit VirtualMicrophone(Feed feed) : mFeed(std::move(feed)) {}

 private:
  bool StartCapture(int sampleRate) override;
  void StopCapture() override {}
  int TakeSamples(std::span<int16_t> samples) override;

  Feed mFeed;
  int mSampleRate = 0;
  int64_t mStartNanos = 0;
  int64_t mSamplesTaken = 0;
};

}  // namespace platform
