#include "e2e/packs/PackSource.h"

#include <array>
#include <cmath>
#include <cstdio>
#include <memory>

#include "engine/os/stream/MemStream.h"
#include "engine/system/MakeString.h"
#include "support/audio/AudioRig.h"
#include "support/chart/ChartBuilder.h"

namespace {

constexpr int kBeatTicks = 480;
constexpr int kFirstBeat = 4;
constexpr int kEndBeat = 20;

void AddGems(ChartTrack& track, bool hasHard) {
  constexpr int kHard = 2;
  for (int beat = kFirstBeat; beat < kEndBeat; ++beat) {
    for (const int level : {0, 1, 2, 3}) {
      if (level != kHard || hasHard) track.Gem(beat * kBeatTicks, {beat % 3}, 60, level);
    }
  }
}

void AddLines(ChartTrack& track, bool hasPhrases) {
  constexpr int kPhraseNote = 105;
  const char* const syllables[] = {"Über", "ça", "va-", "mañana"};
  for (int beat = kFirstBeat; beat < kEndBeat; ++beat) {
    track.Sing(beat * kBeatTicks, 60, 300, syllables[beat % 4]);
    if (hasPhrases && beat % 4 == 0)
      track.Note(beat * kBeatTicks, kPhraseNote, 4 * kBeatTicks - 60);
  }
}

}  // namespace

PackSource::PackSource(std::string_view name) : mName(name) {
  Write("mono.wav", WaveFileBytes({}));
  WriteChart({});
}

void PackSource::WriteChart(const ChartShape& shape) const {
  ChartBuilder chart;
  for (const char* part : {"DRUMS", "BASS", "GUITAR"}) {
    if (shape.parts.find(part) == std::string_view::npos) continue;
    AddGems(chart.AddTrack(MakeString("PART %s", part)), shape.hasHard);
  }
  if (shape.parts.find("VOCALS") != std::string_view::npos) {
    AddLines(chart.AddTrack("PART VOCALS"), shape.hasPhrases);
  }
  chart.AddTrack("EVENTS")
      .Text(960, "[section año_nuevo]")
      .Text(960, "[section intro]")
      .Text(shape.endTick, shape.end);
  ChartTrack& beats = chart.AddTrack("BEAT");
  for (int beat = 0; beat < kEndBeat; ++beat) beats.Note(beat * kBeatTicks, beat % 4 ? 13 : 12);
  Write("notes.mid", chart.File());
}

void PackSource::Write(std::string_view name, std::string_view bytes) const {
  mFolder.Write(MakeString("songs/%s/%s", mName, name), bytes);
}

std::string PackSource::Read(std::string_view name) const {
  return mFolder.Read(MakeString("songs/%s/%s", mName, name));
}

void PackSource::WriteSong(std::string_view record, std::string_view tracks) const {
  Write(mName + ".song",
        MakeString("(record %s)\n(chart \"notes.mid\")\n(tracks %s)\n", record, tracks));
}

std::string RunMkdisc(const TempFolder& source, std::string_view packFolder) {
  const String command = MakeString("'%s' '%s' '%s' 2>&1", DUVI_MKDISC, source.Path(), packFolder);
  const std::unique_ptr<FILE, int (*)(FILE*)> output(popen(command.c_str(), "r"), pclose);
  std::string said;
  std::array<char, 256> part;
  while (output && std::fgets(part.data(), part.size(), output.get())) said += part.data();
  return said;
}

std::string WaveFileBytes(const WaveShape& shape) {
  constexpr int kLargestPlainFormat = 16;
  constexpr int kExtensibleFormat = 40;
  constexpr uint16_t kPcm = 1;
  constexpr uint16_t kExtensible = 0xFFFE;
  const int formatBytes = shape.isExtensible ? kExtensibleFormat : kLargestPlainFormat;
  const int frameBytes = shape.channels * shape.bits / 8;
  // A rate of 0 is one of the mistakes.
  const int rate = shape.sampleRate > 0 ? shape.sampleRate : 8000;
  const int frames = static_cast<int>(shape.seconds * rate);

  MemStream out(/*littleEndian=*/true);
  const auto writeId = [&out](std::string_view id) { out.Write(id.data(), std::ssize(id)); };
  writeId("RIFF");
  out << 4 + 8 + formatBytes + 8 + frames * frameBytes;
  writeId("WAVEfmt ");
  out << formatBytes << (shape.isExtensible ? kExtensible : kPcm)
      << static_cast<uint16_t>(shape.channels) << shape.sampleRate << shape.sampleRate * frameBytes
      << static_cast<uint16_t>(frameBytes) << static_cast<uint16_t>(shape.bits);
  if (shape.isExtensible) {
    out << uint16_t{22} << static_cast<uint16_t>(shape.bits) << uint32_t{0} << kPcm;
    writeId(std::string_view("\0\0\0\0\x10\0\x80\0\0\xAA\0\x38\x9B\x71", 14));
  }
  writeId("data");
  out << frames * frameBytes;
  for (int frame = 0; frame < frames; ++frame) {
    const auto sample = static_cast<int32_t>(0x8000000 * std::sin(frame * 0.3));
    for (int channel = 0; channel < shape.channels; ++channel) {
      for (int bit = 32 - shape.bits; bit < 32; bit += 8)
        out << static_cast<uint8_t>(sample >> bit);
    }
  }
  const auto bytes = out.TakeBytes();
  return {bytes.begin(), bytes.end()};
}
