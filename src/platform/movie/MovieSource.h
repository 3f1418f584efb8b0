#pragma once

#include <cstdint>
#include <span>

namespace platform {

/// The bytes of a movie: an Ogg file with one Theora stream and any number of Vorbis streams. It
/// must outlive its decoders, each of which reads at its own pace.
class MovieSource {
 public:
  virtual ~MovieSource() = default;

  /// Returns how many bytes it read: 0 at the end, and after an error.
  virtual int ReadAt(int offset, std::span<uint8_t> bytes) = 0;
};

}  // namespace platform
