#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "mkdisc/audio/AudioClip.h"

namespace mkdisc {

struct SampleOptions {
  /// Adaptive PCM takes under a third of the room, and adds a little noise.
  bool adaptive = false;
  /// In frames. Only adaptive data holds its loop itself; for the rest, the sample's record does.
  std::optional<int> loopStart;
};

/// The bytes of a converted sample file, which is a SampleData record. The channels are averaged.
std::vector<uint8_t> EncodeSample(const AudioClip& clip, const SampleOptions& options = {});

}  // namespace mkdisc
