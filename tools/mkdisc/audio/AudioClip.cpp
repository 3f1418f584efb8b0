#include "mkdisc/audio/AudioClip.h"

#include <algorithm>

#include "engine/os/stream/BufStream.h"
#include "engine/synth/stream/VorbisDecoder.h"
#include "engine/synth/stream/WaveFile.h"

namespace mkdisc {
namespace {

constexpr uint16_t kFloatTag = 3;

float ReadWaveSample(BinStream& in, const WaveFile::Format& format) {
  if (format.tag == kFloatTag) return in.Get<float>();
  uint32_t bits = 0;
  for (int read = 0; read < format.bitsPerSample; read += 8) {
    bits = bits >> 8 | uint32_t{in.Get<uint8_t>()} << 24;
  }
  return static_cast<int32_t>(bits) * 0x1p-31f;
}

bool IsReadable(const WaveFile::Format& format) {
  const int bits = format.bitsPerSample;
  const bool integers = format.tag == WaveFile::kPcmTag && (bits == 16 || bits == 24 || bits == 32);
  const bool floats = format.tag == kFloatTag && bits == 32;
  return (integers || floats) && format.blockAlign == format.channels * bits / 8;
}

std::optional<AudioClip> DecodeWave(std::span<const uint8_t> file) {
  BufStream in(file, /*littleEndian=*/true);
  WaveFile wave(in);
  const WaveFile::Format& format = wave.GetFormat();
  if (!IsReadable(format)) return std::nullopt;

  AudioClip clip{static_cast<int>(format.sampleRate)};
  clip.channels.resize(format.channels, std::vector<float>(wave.NumSamples()));
  WaveFileData data(wave);
  for (int i = 0; i < wave.NumSamples(); ++i) {
    for (std::vector<float>& channel : clip.channels) channel[i] = ReadWaveSample(data, format);
  }
  return clip;
}

std::optional<AudioClip> DecodeOgg(std::span<const uint8_t> file) {
  VorbisDecoder decoder;
  const int size = static_cast<int>(file.size());
  std::copy(file.begin(), file.end(), decoder.InputBuffer(size).begin());
  decoder.InputWritten(size);

  AudioClip clip;
  while (decoder.Decode() == VorbisDecoder::Result::kProgress) {
    const VorbisDecoder::Pending samples = decoder.Peek();
    if (samples.count == 0) continue;
    clip.channels.resize(decoder.Channels());
    for (int i = 0; std::vector<float> & channel : clip.channels) {
      const float* first = samples.channels[i++];
      channel.insert(channel.end(), first, first + samples.count);
    }
    decoder.Take(samples.count);
  }
  if (!decoder.SawEnd() || clip.channels.empty()) return std::nullopt;
  clip.sampleRate = decoder.SampleRate();
  return clip;
}

}  // namespace

size_t AudioClip::Frames() const {
  size_t frames = 0;
  for (const std::vector<float>& channel : channels) frames = std::max(frames, channel.size());
  return frames;
}

std::optional<AudioClip> DecodeAudio(std::span<const uint8_t> file) {
  constexpr std::string_view kOggMark = "OggS";
  const std::string_view bytes(reinterpret_cast<const char*>(file.data()), file.size());
  return bytes.starts_with(kOggMark) ? DecodeOgg(file) : DecodeWave(file);
}

}  // namespace mkdisc
