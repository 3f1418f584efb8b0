#include "mkdisc/audio/SampleWriter.h"

#include <algorithm>
#include <cmath>

#include "engine/os/stream/MemStream.h"
#include "engine/synth/voice/AdpcmHeader.h"
#include "engine/synth/voice/SampleData.h"
#include "platform/audio/Adpcm.h"

namespace mkdisc {
namespace {

namespace adpcm = platform::adpcm;

/// From no prediction, which suits noise, to a straight line, which suits the lowest notes.
constexpr adpcm::Coefficients kPredictors = {0,    0,     1024, 0,     1920, 0,     2048, -1024,
                                             3136, -1760, 3680, -1664, 3904, -1920, 4080, -2040};

std::vector<int16_t> ToMonoPcm(const AudioClip& clip) {
  std::vector<int16_t> samples(clip.Frames());
  for (size_t i = 0; i < samples.size(); ++i) {
    float sum = 0.0f;
    for (const std::vector<float>& channel : clip.channels)
      sum += i < channel.size() ? channel[i] : 0;
    const long sample = std::lround(sum / clip.channels.size() * 32768.0f);
    samples[i] = static_cast<int16_t>(std::clamp<long>(sample, INT16_MIN, INT16_MAX));
  }
  return samples;
}

struct Packet {
  std::array<uint8_t, adpcm::kPacketBytes> bytes{};
  /// What the decoder holds before each frame, and after the last.
  std::array<adpcm::History, adpcm::kPacketFrames + 1> histories{};
  double error = 0.0;
};

Packet EncodePacket(std::span<const int16_t> samples, adpcm::History history, int predictor,
                    int scale) {
  Packet packet;
  const uint8_t header = packet.bytes[0] = static_cast<uint8_t>(predictor << 4 | scale);
  for (size_t i = 0; i < samples.size(); ++i) {
    packet.histories[i] = history;
    adpcm::History trial = history;
    const double wanted = samples[i] - adpcm::Decode(kPredictors, header, 0, trial);
    const int residual = static_cast<int>(std::clamp(std::round(wanted / (1 << scale)), -8.0, 7.0));
    const double miss = samples[i] - adpcm::Decode(kPredictors, header, residual, history);
    packet.error += miss * miss;
    packet.bytes[1 + i / 2] |= (residual & 0xf) << (i % 2 == 0 ? 4 : 0);
  }
  packet.histories.back() = history;
  return packet;
}

Packet BestPacket(std::span<const int16_t> samples, adpcm::History history) {
  constexpr int kLargestScale = 12;
  Packet best{.error = INFINITY};
  for (int predictor = 0; predictor < adpcm::kNumPredictors; ++predictor) {
    for (int scale = 0; scale <= kLargestScale; ++scale) {
      const Packet packet = EncodePacket(samples, history, predictor, scale);
      if (packet.error < best.error) best = packet;
    }
  }
  return best;
}

std::vector<Packet> EncodePackets(std::span<const int16_t> samples) {
  std::vector<Packet> packets;
  adpcm::History history;
  while (!samples.empty()) {
    const size_t count = std::min<size_t>(samples.size(), adpcm::kPacketFrames);
    history = packets.emplace_back(BestPacket(samples.first(count), history)).histories.back();
    samples = samples.subspan(count);
  }
  return packets;
}

/// What the decoder must know to begin at a frame.
void WriteContext(BinStream& out, const std::vector<Packet>& packets, int frame) {
  const Packet& packet = packets[frame / adpcm::kPacketFrames];
  const adpcm::History& history = packet.histories[frame % adpcm::kPacketFrames];
  out << uint16_t{packet.bytes[0]} << history.last << history.beforeLast;
}

std::vector<uint8_t> EncodeAdaptive(std::span<const int16_t> samples, int sampleRate,
                                    std::optional<int> loopStart) {
  constexpr uint16_t kFormatWord = 0;
  constexpr uint16_t kGain = 0;
  const auto nibble = [](int frame) { return static_cast<uint32_t>(adpcm::FrameToNibble(frame)); };
  const int frames = static_cast<int>(samples.size());
  const int loop = std::clamp(loopStart.value_or(0), 0, frames - 1);
  const std::vector<Packet> packets = EncodePackets(samples);

  MemStream out;
  out << frames << nibble(frames - 1) + 1 << sampleRate;
  out << uint16_t{loopStart.has_value()} << kFormatWord << nibble(loop) << nibble(frames - 1)
      << nibble(0);
  for (const int16_t coefficient : kPredictors) out << coefficient;
  out << kGain;
  WriteContext(out, packets, 0);
  WriteContext(out, packets, loop);
  while (out.Size() < kAdpcmHeaderBytes) out << uint8_t{0};
  for (const Packet& packet : packets) out.Write(packet.bytes.data(), adpcm::kPacketBytes);
  return out.TakeBytes();
}

std::vector<uint8_t> EncodeBigEndian(std::span<const int16_t> samples) {
  MemStream out;
  for (const int16_t sample : samples) out << sample;
  return out.TakeBytes();
}

}  // namespace

std::vector<uint8_t> EncodeSample(const AudioClip& clip, const SampleOptions& options) {
  const std::vector<int16_t> samples = ToMonoPcm(clip);
  const bool adaptive = options.adaptive && !samples.empty();
  const std::vector<uint8_t> data =
      adaptive ? EncodeAdaptive(samples, clip.sampleRate, options.loopStart)
               : EncodeBigEndian(samples);

  MemStream out(/*littleEndian=*/true);
  out << SampleData::kRevision << (adaptive ? SampleData::kAdaptivePcm : SampleData::kBigEndianPcm);
  out << static_cast<int32_t>(samples.size()) << clip.sampleRate
      << static_cast<int32_t>(data.size());
  out << true;  // The data is present.
  out.Write(data.data(), static_cast<int>(data.size()));
  return out.TakeBytes();
}

}  // namespace mkdisc
