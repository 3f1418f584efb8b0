#pragma once

#include <cstdint>
#include <span>
#include <variant>

#include "platform/audio/Adpcm.h"

namespace platform {

class PcmRing;

/// Describes the mono data that a voice plays, and the way through it. Owns nothing.
struct Sound {
  static constexpr int kNoLoop = -1;
  static constexpr int kWholeData = INT32_MAX;

  struct BigEndianPcm {
    std::span<const uint8_t> bytes;
  };
  struct AdaptivePcm {
    std::span<const uint8_t> packets;
    adpcm::Coefficients coefficients{};
    adpcm::History startHistory;
    adpcm::History loopHistory;
  };

  /// The same sound with every position inside the data. One that starts at or after its end is
  /// empty, and a loop that starts there is no loop.
  Sound Clamped() const;

  std::variant<BigEndianPcm, AdaptivePcm, const PcmRing*> data;
  int start = 0;         ///< In frames, as are the others.
  int end = kWholeData;  ///< One past the last frame.
  int loop = kNoLoop;    ///< Where to go on from the end.
};

/// Decodes a sound from its start, around its loop; after the end it gives silence.
class SoundReader {
 public:
  SoundReader() = default;
  /// The sound must have been clamped.
  explicit SoundReader(const Sound& sound);

  /// Gives samples on the 16-bit scale.
  void Read(std::span<float> samples);

 private:
  void Decode(const Sound::BigEndianPcm& pcm, std::span<float> samples) const;
  void Decode(const Sound::AdaptivePcm& pcm, std::span<float> samples);
  void Decode(const PcmRing* ring, std::span<float> samples) const;
  void Loop();

  Sound mSound{.end = 0};
  int mFrame = 0;
  adpcm::History mHistory;
};

}  // namespace platform
