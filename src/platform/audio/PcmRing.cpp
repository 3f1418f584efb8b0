#include "platform/audio/PcmRing.h"

#include <algorithm>

namespace platform {
namespace {

constexpr auto kRelaxed = std::memory_order_relaxed;

/// Calls visit(ring index, running index) for count samples, in unbroken runs.
template <class Visitor>
void Walk(const PcmRing& ring, int frame, size_t count, Visitor visit) {
  size_t at = ring.Wrap(frame);
  for (size_t done = 0; done < count; at = 0) {
    const size_t run = std::min(count - done, ring.Frames() - at);
#pragma GCC unroll 4
    for (size_t i = 0; i < run; ++i) visit(at + i, done + i);
    done += run;
  }
}

}  // namespace

void PcmRing::Write(int frame, std::span<const int16_t> samples) {
  Walk(*this, frame, samples.size(), [ring = mSamples.data(), samples](size_t at, size_t i) {
    ring[at].store(samples[i], kRelaxed);
  });
}

void PcmRing::Read(int frame, std::span<int16_t> samples) const {
  Walk(*this, frame, samples.size(), [ring = mSamples.data(), samples](size_t at, size_t i) {
    samples[i] = ring[at].load(kRelaxed);
  });
}

void PcmRing::Read(int frame, std::span<float> samples) const {
  Walk(*this, frame, samples.size(), [ring = mSamples.data(), samples](size_t at, size_t i) {
    samples[i] = ring[at].load(kRelaxed);
  });
}

void PcmRing::CopyFrom(const PcmRing& source, int frame, int count) {
  Walk(*this, frame, count,
       [to = mSamples.data(), from = source.mSamples.data()](size_t at, size_t) {
         to[at].store(from[at].load(kRelaxed), kRelaxed);
       });
}

void PcmRing::Clear() {
  for (std::atomic<int16_t>& sample : mSamples) sample.store(0, kRelaxed);
}

int PcmRing::Wrap(int64_t frame) const {
  const int remainder = static_cast<int>(frame % Frames());
  return remainder < 0 ? remainder + Frames() : remainder;
}

}  // namespace platform
