#include "mkdisc/song/SongFiles.h"

#include <algorithm>

#include "engine/math/SongTime.h"
#include "engine/os/file/Path.h"
#include "engine/synth/stream/Stream.h"
#include "engine/system/Locale.h"
#include "engine/system/TextStream.h"
#include "engine/system/data/DataFile.h"
#include "game/band/songs/record/SongRecord.h"
#include "mkdisc/Converter.h"
#include "mkdisc/ScriptLock.h"
#include "mkdisc/audio/MoggWriter.h"
#include "mkdisc/song/SpeechReference.h"
#include "mkdisc/textures/TextureWriter.h"

namespace mkdisc {
namespace {

/// What a record says unless its source says otherwise.
constexpr char kRecordDefaults[] = R"(
    (format 2) (master TRUE) (anim_tempo 32) (song_scroll_speed 2300)
    (bank "sfx/song_bank.vesk"))";

/// Half a minute, in milliseconds, from thirty seconds on or from as late as a shorter song allows.
DataArrayPtr DefaultPreview(const std::vector<Stem>& stems) {
  constexpr int kStartMs = 30'000;
  constexpr int kLengthMs = 30'000;
  const int startMs = std::clamp(static_cast<int>(LengthMs(stems)) - kLengthMs, 0, kStartMs);
  return DataArray::Of({Symbol("preview"), startMs, startMs + kLengthMs});
}

/// Gives the record a preview unless it has one that can be heard.
void CompletePreview(Job& job, DataArray& record, const std::vector<Stem>& stems) {
  constexpr int kSize = 3;
  const DataArrayPtr usual = DefaultPreview(stems);
  DataArray* preview = record.FindArray("preview", false);
  if (!preview) return record.Append(usual);
  if (preview->Size() < kSize) return;  // Whoever admits the record names this.
  const float startMs = preview->Float(1);
  if (startMs < preview->Float(2) && startMs < LengthMs(stems)) return;
  job.Remark("The preview is not within the song, so another is chosen");
  for (int i = 1; i < kSize; ++i) preview->Node(i) = usual->Node(i);
}

/// The block that tells the game which channel is whose. It must list the parts that are played,
/// with channels or without, and no others: the game pairs its entries with the chart's tracks.
DataArrayPtr AudioBlock(const String& root, const std::vector<Stem>& stems,
                        std::span<const Symbol> parts) {
  const DataArrayPtr tracks = DataArray::New();
  for (const Symbol part : parts) tracks->Append(DataArray::Of({part, DataArray::New()}));
  const DataArrayPtr pans = DataArray::New();
  const DataArrayPtr cores = DataArray::New();
  for (const Stem& stem : stems) {
    const DataArray* part = tracks->FindArray(stem.instrument, false);
    const int count = std::ssize(stem.clip.channels);
    for (int i = 0; i < count; ++i) {
      if (part) part->Array(1)->Append(pans->Size());
      pans->Append(count == 1 ? 0.0f : i == 0 ? -1.0f : 1.0f);
      // Only the guitar goes through the effects.
      cores->Append(stem.instrument == "guitar" ? 1 : -1);
    }
  }
  const auto entry = [](Symbol key, const DataNode& value) { return DataArray::Of({key, value}); };
  // With no sounds of the song's own listed, fills are played on the game's kit.
  const DataArrayPtr fillSounds = entry("seqs", DataArray::New());
  return DataArray::Of({Symbol("song"), entry("name", root), entry("midi_file", root + ".mid"),
                        entry("tracks", tracks), entry("pans", pans),
                        entry("vols", DataArray::New(pans->Size())), entry("cores", cores),
                        entry("drum_solo", fillSounds)});
}

/// Sources are written in UTF-8, and the game's fonts are Latin-1.
void RecodeTexts(Job& job, DataArray& record) {
  for (const Symbol key : {"name", "artist", "album_name", "genre"}) {
    const DataArray* entry = record.FindArray(key, false);
    if (!entry || entry->Size() < 2 || entry->Node(1).LiteralText().empty()) continue;
    const String text = entry->Str(1);
    const String recoded = UTF8toASCII(text);
    if (std::ranges::count(recoded, '?') > std::ranges::count(text, '?')) {
      job.Remark(MakeString("The %s has letters that the game cannot show", key));
    }
    record.FindArray(key)->Node(1) = recoded;
  }
}

void WriteRecord(Job& job, const DataArray* source, const std::vector<Stem>& stems,
                 std::span<const Symbol> parts) {
  const auto lock = LockScripts();
  const String root = job.WithExtension("");
  const DataArrayPtr record = source->FindArray("record")->Clone();
  record->Node(0) = Symbol(FileGetName(root));
  RecodeTexts(job, *record);
  record->Append(AudioBlock(root, stems, parts));
  record->Append(
      DataArray::Of({Symbol("album_art"), source->FindArray("cover", false) != nullptr}));
  DataMergeTags(record, DataReadString(kRecordDefaults));
  CompletePreview(job, *record, stems);
  String fault;
  if (!AdmitSongRecord(DataNode(record), source, job.DiscFolder(), kLocationPack, &fault)) {
    return job.Fail(fault);
  }
  StringStream text;
  record->Print(text, kDataArray, false);
  const DataArrayPtr stored = DataReadString(text.Str(), DataOrigin::kOutside);
  if (!stored || stored->Array(0)->Node(0) != record->Node(0)) {
    return job.Fail(MakeString("A song cannot be called %s", record->Sym(0)));
  }
  job.Write(job.Beside("songs.dta"), text.Str());
}

std::vector<Symbol> PlayedParts(const std::vector<Stem>& stems) {
  std::vector<Symbol> parts;
  for (const Stem& stem : stems) {
    if (IsPlayed(stem.instrument)) parts.push_back(stem.instrument);
  }
  return parts;
}

}  // namespace

bool IsPlayed(Symbol instrument) {
  return instrument == "drum" || instrument == "bass" || instrument == "guitar" ||
         instrument == "vocals";
}

float LengthMs(const std::vector<Stem>& stems) {
  float longest = 0;
  for (const auto& [instrument, clip] : stems) {
    longest = std::max(longest, clip.Frames() * kMsPerSecond / clip.sampleRate);
  }
  return longest;
}

void WriteAudio(Job& job, std::vector<Stem> stems, float ms) {
  AudioClip all{stems[0].clip.sampleRate};
  for (Stem& stem : stems) {
    for (std::vector<float>& channel : stem.clip.channels)
      all.channels.push_back(std::move(channel));
  }
  if (all.channels.size() > Stream::kMaxChannels) {
    return job.Fail(MakeString("The tracks have %d channels together, and may have %d",
                               all.channels.size(), Stream::kMaxChannels));
  }
  const auto frames = static_cast<size_t>(ms / kMsPerSecond * all.sampleRate);
  all.channels[0].resize(std::max(frames, all.channels[0].size()));
  const auto bytes = EncodeMogg(all);
  if (!bytes) return job.Fail(MakeString("Sound at %d Hz cannot be encoded", all.sampleRate));
  job.Write(job.WithExtension(".mogg"), *bytes);
}

void WriteSong(Job& job, const DataArray* source, std::vector<Stem> stems,
               const ChartSummary& chart) {
  constexpr int kCoverSide = 512;
  constexpr Rgba kSleeve{0x23, 0x28, 0x50, 0xFF};  // As where a song has no cover.
  const String base = FileGetBase(job.Source());
  WriteRecord(job, source, stems, chart.parts.empty() ? PlayedParts(stems) : chart.parts);
  WriteAudio(job, std::move(stems), chart.endMs);
  if (const DataArray* cover = source->FindArray("cover", false)) {
    if (std::optional<Image> image = ReadPicture(job, job.Beside(cover->Str(1)))) {
      MakeSquare(*image, kCoverSide, kSleeve);
      job.Write(job.Beside(MakeString("gen/%s_nomip_keep.bmp_wii", base)),
                TextureBytes(std::move(*image), TextureFormat::kTrueColor));
    }
  }
  // Every moment of the vocals weighs the same.
  constexpr uint8_t kEvenWeights[] = {0};
  job.Write(job.Beside(MakeString("gen/%s_weights.bin", base)), kEvenWeights);
}

void WriteSpeech(Job& job, std::span<const Stem> recordings) {
  const AudioClip silence;
  const auto vocals = std::ranges::find(recordings, Symbol("vocals"), &Stem::instrument);
  job.Write(job.WithExtension(".pan"),
            SpeechReferenceBytes(vocals == recordings.end() ? silence : vocals->clip));
}

}  // namespace mkdisc
