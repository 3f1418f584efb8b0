#pragma once

#include <atomic>
#include <cstdint>
#include <span>
#include <vector>

namespace platform {

/// Mono 16-bit samples that the main thread rewrites while a looping voice plays them. Shared by
/// the writer and the voices. Each sample is atomic, so a writer that falls behind the voice costs
/// a glitch and nothing worse. Every operation wraps at the end.
class PcmRing {
 public:
  /// Starts silent.
  explicit PcmRing(int frames) : mSamples(frames) {}

  int Frames() const { return static_cast<int>(mSamples.size()); }

  void Write(int frame, std::span<const int16_t> samples);
  void Read(int frame, std::span<int16_t> samples) const;
  void Read(int frame, std::span<float> samples) const;
  /// Takes over a stretch of another ring of the same size.
  void CopyFrom(const PcmRing& source, int frame, int count);
  void Clear();

  /// Brings any frame number, negative ones too, into the ring.
  int Wrap(int64_t frame) const;

 private:
  std::vector<std::atomic<int16_t>> mSamples;
};

}  // namespace platform
