#include "engine/synth/stream/WaveFile.h"

#include <algorithm>
#include <bit>

#include "engine/os/stream/FileStream.h"

namespace {

constexpr uint16_t kSampleBytes = sizeof(int16_t);
constexpr uint16_t kSampleBits = 16;
constexpr uint16_t kExtensibleTag = 0xFFFE;

}  // namespace

WaveFile::WaveFile(BinStream& in) : mChunks(in) {
  if (mChunks.Header().id != "WAVE") return;
  ReadFormat();
  ReadCues();
  ReadLabels();

  const ChunkHeader* data = Locate("data").Current();
  if (data && mFormat.blockAlign != 0) {
    mNumSamples = data->size / mFormat.blockAlign;
  } else {
    mFormat = {};
  }
}

bool WaveFile::IsPcm16() const {
  return mFormat.tag == kPcmTag && mFormat.bitsPerSample == kSampleBits &&
         mFormat.blockAlign == mFormat.channels * kSampleBytes;
}

const IListChunk& WaveFile::Locate(std::string_view id) {
  mChunks.Reset();
  mChunks.Next(id);
  return mChunks;
}

void WaveFile::ReadFormat() {
  IDataChunk in(Locate("fmt "));
  in >> mFormat.tag >> mFormat.channels >> mFormat.sampleRate >> mFormat.bytesPerSecond >>
      mFormat.blockAlign >> mFormat.bitsPerSample;
  if (mFormat.tag != kExtensibleTag) return;
  // The real format opens an identifier that follows the extension's size, the number of bits in
  // use and the speakers.
  in.Skip(sizeof(uint16_t) + sizeof(uint16_t) + sizeof(uint32_t));
  in >> mFormat.tag;
}

void WaveFile::ReadCues() {
  constexpr int kCueBytes = 24;
  IDataChunk in(Locate("cue "));
  const uint32_t count = in.Get<uint32_t>();
  mMarkers.resize(std::min<uint32_t>(count, in.Remaining() / kCueBytes));
  for (WaveFileMarker& marker : mMarkers) {
    in >> marker.id >> marker.position;
    in.Skip(kCueBytes - sizeof marker.id - sizeof marker.position);
  }
  std::stable_sort(mMarkers.begin(), mMarkers.end(),
                   [](const auto& a, const auto& b) { return a.position < b.position; });
}

void WaveFile::ReadLabels() {
  IListChunk labels(&Locate("adtl"));
  while (labels.Next("labl")) {
    IDataChunk in(labels);
    const int32_t id = in.Get<int32_t>();
    String text(in.Remaining(), '\0');
    in.Read(text.data(), in.Remaining());
    for (WaveFileMarker& marker : mMarkers) {
      if (marker.id == id) marker.name = text.substr(0, text.find('\0'));
    }
  }
}

void WaveFileData::ReadSamples(std::span<int16_t> samples) {
  Read(samples.data(), static_cast<int>(samples.size_bytes()));
  if constexpr (std::endian::native == std::endian::big) {
    for (int16_t& sample : samples) sample = std::rotl<uint16_t>(sample, 8);
  }
}

bool WriteWav(std::string_view path, int sampleRate, std::span<const int16_t> samples) {
  constexpr uint32_t kFormatBytes = 16;
  constexpr uint32_t kHeaderBytesAfterSize = 36;
  constexpr uint16_t kChannels = 1;
  const auto dataBytes = static_cast<uint32_t>(samples.size_bytes());
  const auto rate = static_cast<uint32_t>(sampleRate);

  FileStream out(path, FileStream::kWrite, /*littleEndian=*/true);
  const auto writeIds = [&out](std::string_view ids) { out.Write(ids.data(), ids.size()); };
  writeIds("RIFF");
  out << kHeaderBytesAfterSize + dataBytes;
  writeIds("WAVEfmt ");
  out << kFormatBytes << WaveFile::kPcmTag << kChannels << rate << rate * kSampleBytes
      << kSampleBytes << kSampleBits;
  writeIds("data");
  out << dataBytes;
  for (const int16_t sample : samples) out << sample;
  out.Flush();
  return !out.Fail();
}
