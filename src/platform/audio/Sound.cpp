#include "platform/audio/Sound.h"

#include <algorithm>

#include "platform/audio/PcmRing.h"

namespace platform {
namespace {

int64_t CountFrames(const Sound::BigEndianPcm& pcm) { return pcm.bytes.size() / sizeof(int16_t); }
int64_t CountFrames(const PcmRing* ring) { return ring->Frames(); }
int64_t CountFrames(const Sound::AdaptivePcm& pcm) {
  return adpcm::NibbleToFrame(2 * pcm.packets.size());
}

}  // namespace

Sound Sound::Clamped() const {
  const int64_t frames = std::visit([](const auto& kind) { return CountFrames(kind); }, data);
  Sound sound = *this;
  sound.end = static_cast<int>(std::clamp<int64_t>(end, 0, frames));
  sound.start = std::clamp(start, 0, sound.end);
  if (loop < 0 || loop >= sound.end) sound.loop = kNoLoop;
  return sound;
}

SoundReader::SoundReader(const Sound& sound) : mSound(sound), mFrame(sound.start) {
  if (const auto* pcm = std::get_if<Sound::AdaptivePcm>(&sound.data)) mHistory = pcm->startHistory;
}

void SoundReader::Read(std::span<float> samples) {
  while (!samples.empty()) {
    if (mFrame == mSound.end) {
      if (mSound.loop == Sound::kNoLoop) break;
      Loop();
    }
    const size_t count = std::min<size_t>(samples.size(), mSound.end - mFrame);
    std::visit([&](const auto& kind) { Decode(kind, samples.first(count)); }, mSound.data);
    mFrame += static_cast<int>(count);
    samples = samples.subspan(count);
  }
  std::fill(samples.begin(), samples.end(), 0.0f);
}

void SoundReader::Loop() {
  mFrame = mSound.loop;
  if (const auto* pcm = std::get_if<Sound::AdaptivePcm>(&mSound.data)) mHistory = pcm->loopHistory;
}

void SoundReader::Decode(const Sound::BigEndianPcm& pcm, std::span<float> samples) const {
  const uint8_t* bytes = pcm.bytes.data() + mFrame * sizeof(int16_t);
  for (float& sample : samples) {
    sample = static_cast<int16_t>(bytes[0] << 8 | bytes[1]);
    bytes += sizeof(int16_t);
  }
}

void SoundReader::Decode(const Sound::AdaptivePcm& pcm, std::span<float> samples) {
  size_t nibble = adpcm::FrameToNibble(mFrame);
  adpcm::History history = mHistory;
  for (float& sample : samples) {
    if (nibble % adpcm::kPacketNibbles == 0) nibble += adpcm::kHeaderNibbles;
    const uint8_t header = pcm.packets[nibble / adpcm::kPacketNibbles * adpcm::kPacketBytes];
    const int residual = static_cast<int8_t>(pcm.packets[nibble / 2] << (nibble % 2 * 4)) >> 4;
    sample = adpcm::Decode(pcm.coefficients, header, residual, history);
    ++nibble;
  }
  mHistory = history;
}

void SoundReader::Decode(const PcmRing* ring, std::span<float> samples) const {
  ring->Read(mFrame, samples);
}

}  // namespace platform
