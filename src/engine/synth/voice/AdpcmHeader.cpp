#include "engine/synth/voice/AdpcmHeader.h"

#include <algorithm>

#include "engine/os/stream/BufStream.h"

namespace {

int ReadFrame(BinStream& in) {
  const int64_t frame = platform::adpcm::NibbleToFrame(in.Get<uint32_t>());
  return static_cast<int>(std::min<int64_t>(frame, INT32_MAX - 1));
}

platform::adpcm::History ReadHistory(BinStream& in) {
  // A copy of the packet's own header comes first.
  in.Skip(sizeof(uint16_t));
  return {in.Get<int16_t>(), in.Get<int16_t>()};
}

}  // namespace

platform::Sound ReadAdpcmSound(std::span<const uint8_t> data) {
  constexpr int kCountsAndRateBytes = 12;
  if (data.size() < kAdpcmHeaderBytes) return {};

  BufStream in(data.first(kAdpcmHeaderBytes));
  in.Skip(kCountsAndRateBytes);
  const bool looped = in.Get<uint16_t>() != 0;
  in.Skip(sizeof(uint16_t));  // Format
  const int loop = ReadFrame(in);
  const int last = ReadFrame(in);
  const int start = ReadFrame(in);

  platform::Sound::AdaptivePcm pcm{data.subspan(kAdpcmHeaderBytes)};
  for (int16_t& coefficient : pcm.coefficients) in >> coefficient;
  in.Skip(sizeof(uint16_t));  // Gain
  pcm.startHistory = ReadHistory(in);
  pcm.loopHistory = ReadHistory(in);
  return {pcm, start, last + 1, looped ? loop : platform::Sound::kNoLoop};
}
