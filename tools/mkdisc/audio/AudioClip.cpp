#include "mkdisc/audio/AudioClip.h"

#include <algorithm>

#include "engine/os/stream/BufStream.h"
#include "engine/synth/stream/VorbisDecoder.h"
#include "engine/synth/stream/WaveFile.h"
#include "engine/system/MakeString.h"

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

constexpr char kUnknown[] = "is no WAVE or Ogg Vorbis file";
constexpr char kCutShort[] = "is cut short";

/// The file says how long it is, unless the program that wrote it could not know.
bool IsCutShort(std::span<const uint8_t> file) {
  constexpr uint32_t kLeastUnknown = 0x7FFFF000;
  constexpr int kIdBytes = 4;
  BufStream in(file, /*littleEndian=*/true);
  in.Seek(kIdBytes);
  const auto size = in.Get<uint32_t>();
  return size < kLeastUnknown && size + kIdBytes > file.size();
}

String FaultOf(const WaveFile::Format& format) {
  const int bits = format.bitsPerSample;
  if (format.channels == 0) return kUnknown;
  if (format.tag == kFloatTag && bits == 32) return {};
  if (format.tag != WaveFile::kPcmTag) return "is compressed: plain samples (PCM) are needed";
  if (bits == 16 || bits == 24 || bits == 32) return {};
  return MakeString("has samples of %d bits: 16, 24 or 32 are needed", bits);
}

/// This and the next give what is wrong with the file, or nothing.
String DecodeWave(std::span<const uint8_t> file, AudioClip& clip) {
  BufStream in(file, /*littleEndian=*/true);
  WaveFile wave(in);
  const WaveFile::Format& format = wave.GetFormat();
  if (String fault = FaultOf(format); !fault.empty()) return fault;
  if (format.blockAlign != format.channels * format.bitsPerSample / 8) return kUnknown;
  if (IsCutShort(file)) return kCutShort;

  clip.sampleRate = static_cast<int>(std::min<uint32_t>(format.sampleRate, INT32_MAX));
  clip.channels.resize(format.channels, std::vector<float>(wave.NumSamples()));
  WaveFileData data(wave);
  for (int i = 0; i < wave.NumSamples(); ++i) {
    for (std::vector<float>& channel : clip.channels) channel[i] = ReadWaveSample(data, format);
  }
  return {};
}

String DecodeOgg(std::span<const uint8_t> file, AudioClip& clip) {
  VorbisDecoder decoder;
  const int size = static_cast<int>(file.size());
  std::copy(file.begin(), file.end(), decoder.InputBuffer(size).begin());
  decoder.InputWritten(size);

  VorbisDecoder::Result result;
  while ((result = decoder.Decode()) == VorbisDecoder::Result::kProgress) {
    const VorbisDecoder::Pending samples = decoder.Peek();
    if (samples.count == 0) continue;
    clip.channels.resize(decoder.Channels());
    for (int i = 0; std::vector<float> & channel : clip.channels) {
      const float* first = samples.channels[i++];
      channel.insert(channel.end(), first, first + samples.count);
    }
    decoder.Take(samples.count);
  }
  if (!decoder.HasFormat()) return kUnknown;
  if (result == VorbisDecoder::Result::kDamaged) return "is damaged";
  if (!decoder.SawEnd() || clip.channels.empty()) return kCutShort;
  clip.sampleRate = decoder.SampleRate();
  return {};
}

}  // namespace

size_t AudioClip::Frames() const {
  size_t frames = 0;
  for (const std::vector<float>& channel : channels) frames = std::max(frames, channel.size());
  return frames;
}

std::optional<AudioClip> DecodeAudio(std::span<const uint8_t> file, String* fault) {
  constexpr std::string_view kOggMark = "OggS";
  constexpr int kLowestRate = 1000;
  constexpr int kHighestRate = 200'000;
  const std::string_view bytes(reinterpret_cast<const char*>(file.data()), file.size());
  AudioClip clip;
  String why = bytes.starts_with(kOggMark) ? DecodeOgg(file, clip) : DecodeWave(file, clip);
  if (why.empty() && (clip.sampleRate < kLowestRate || clip.sampleRate > kHighestRate)) {
    why = MakeString("states a sample rate of %d Hz", clip.sampleRate);
  }
  if (why.empty()) return clip;
  if (fault) *fault = why;
  return std::nullopt;
}

}  // namespace mkdisc
