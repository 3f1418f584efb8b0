#include "mkdisc/song/SongConverters.h"

#include <algorithm>

#include "engine/os/file/Path.h"
#include "engine/system/Locale.h"
#include "engine/system/TextStream.h"
#include "engine/system/data/DataFile.h"
#include "mkdisc/Converter.h"
#include "mkdisc/audio/MoggWriter.h"
#include "mkdisc/song/ChartCheck.h"
#include "mkdisc/song/ChartWriter.h"
#include "mkdisc/song/Recording.h"
#include "mkdisc/song/SpeechReference.h"
#include "mkdisc/textures/TextureWriter.h"

namespace mkdisc {
namespace {

constexpr char kCodeFolder[] = "song";
constexpr char kSoundFont[] = "/usr/share/sounds/sf2/FluidR3_GM.sf2";

/// What a record says unless its source says otherwise.
constexpr char kRecordDefaults[] = R"(
    (format 2) (master TRUE) (anim_tempo 32) (song_scroll_speed 2300)
    (bank "sfx/song_bank.vesk"))";

bool IsPlayed(Symbol instrument) {
  return instrument == "drum" || instrument == "bass" || instrument == "guitar" ||
         instrument == "vocals";
}

/// Half a minute, in milliseconds, from thirty seconds on or from as late as a shorter song allows.
DataArrayPtr DefaultPreview(const std::vector<Stem>& stems) {
  constexpr int kStartMs = 30'000;
  constexpr int kLengthMs = 30'000;
  int songMs = 0;
  for (const auto& [instrument, clip] : stems) {
    songMs = std::max(songMs, static_cast<int>(clip.Frames() * 1000 / clip.sampleRate));
  }
  const int startMs = std::clamp(songMs - kLengthMs, 0, kStartMs);
  return DataArray::Of({Symbol("preview"), startMs, startMs + kLengthMs});
}

/// The block that tells the game which channel is whose.
DataArrayPtr AudioBlock(const String& root, const std::vector<Stem>& stems) {
  const DataArrayPtr tracks = DataArray::New();
  const DataArrayPtr pans = DataArray::New();
  const DataArrayPtr cores = DataArray::New();
  for (const Stem& stem : stems) {
    const DataArrayPtr channels = DataArray::New();
    const int count = std::ssize(stem.clip.channels);
    for (int i = 0; i < count; ++i) {
      channels->Append(pans->Size());
      pans->Append(count == 1 ? 0.0f : i == 0 ? -1.0f : 1.0f);
      // Only the guitar goes through the effects.
      cores->Append(stem.instrument == "guitar" ? 1 : -1);
    }
    if (IsPlayed(stem.instrument)) tracks->Append(DataArray::Of({stem.instrument, channels}));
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
void RecodeTexts(DataArray& record) {
  for (const Symbol key : {"name", "artist", "album_name"}) {
    DataArray* entry = record.FindArray(key, false);
    if (entry) entry->Node(1) = UTF8toASCII(entry->Str(1));
  }
}

void WriteRecord(Job& job, const DataArray* source, const std::vector<Stem>& stems) {
  const String root = job.WithExtension("");
  const DataArrayPtr record = source->FindArray("record")->Clone();
  record->Node(0) = Symbol(FileGetName(root));
  RecodeTexts(*record);
  record->Append(AudioBlock(root, stems));
  record->Append(
      DataArray::Of({Symbol("album_art"), source->FindArray("cover", false) != nullptr}));
  DataMergeTags(record, DataReadString(kRecordDefaults));
  if (!record->FindArray("preview", false)) record->Append(DefaultPreview(stems));
  StringStream text;
  record->Print(text, kDataArray, false);
  job.Write(job.Beside("songs.dta"), text.Str());
}

void WriteAudio(Job& job, std::vector<Stem> stems) {
  AudioClip all{stems[0].clip.sampleRate};
  for (Stem& stem : stems) {
    if (stem.clip.sampleRate != all.sampleRate) return job.Fail("The tracks differ in sample rate");
    for (std::vector<float>& channel : stem.clip.channels)
      all.channels.push_back(std::move(channel));
  }
  const auto bytes = EncodeMogg(all);
  if (!bytes) return job.Fail("The tracks cannot be encoded");
  job.Write(job.WithExtension(".mogg"), *bytes);
}

/// All of a song but its chart.
void WriteSong(Job& job, const DataArray* source, std::vector<Stem> stems) {
  const String base = FileGetBase(job.Source());
  WriteRecord(job, source, stems);
  WriteAudio(job, std::move(stems));
  if (const DataArray* cover = source->FindArray("cover", false)) {
    if (std::optional<Image> image = ReadPicture(job, job.Beside(cover->Str(1)))) {
      job.Write(job.Beside(MakeString("gen/%s_nomip_keep.bmp_wii", base)),
                TextureBytes(std::move(*image), TextureFormat::kTrueColor));
    }
  }
  // Every moment of the vocals weighs the same.
  constexpr uint8_t kEvenWeights[] = {0};
  job.Write(job.Beside(MakeString("gen/%s_weights.bin", base)), kEvenWeights);
}

/// What the player's speech is compared with. The game wants the file even where nobody speaks.
void WriteSpeech(Job& job, std::span<const Stem> recordings) {
  const auto vocals = std::ranges::find(recordings, Symbol("vocals"), &Stem::instrument);
  job.Write(job.WithExtension(".pan"),
            SpeechReferenceBytes(vocals == recordings.end() ? AudioClip{} : vocals->clip));
}

std::optional<std::vector<Stem>> Record(Job& job, const Score& score) {
  std::optional<std::vector<Stem>> stems = RecordScore(score, job.Input(kSoundFont));
  if (!stems) job.Fail(MakeString("Cannot read the sound font %s", kSoundFont));
  return stems;
}

void ConvertScore(Job& job) {
  const DataArrayPtr source = job.ReadData(job.Source());
  const Score score = ReadScore(source);
  if (score.sections.size() < 2) job.Fail("A score needs a count-in and a section");
  if (job.Failed()) return;
  const std::vector<uint8_t> chart = ChartBytes(score);
  CheckChart(job, chart, *source->FindArray("record"));
  if (job.Failed()) return;
  job.Write(job.WithExtension(".mid"), chart);
  WriteSpeech(job, {});  // An instrument plays the tune.
  if (auto stems = Record(job, score)) WriteSong(job, source, std::move(*stems));
}

void ConvertMusic(Job& job) {
  if (auto music = RecordMusic(job, job.ReadData(job.Source()))) {
    WriteAudio(job, {{"music", std::move(*music)}});
  }
}

/// The drum trainer keeps its own time and plays its own sounds, so its song is a moment's silence.
void ConvertBeats(Job& job) {
  constexpr int kSampleRate = 48000;
  const DataArrayPtr source = job.ReadData(job.Source());
  const Score score = ReadScore(source);
  if (score.sections.empty()) job.Fail("A score needs a section");
  if (job.Failed()) return;
  job.Write(job.WithExtension(".mid"), BeatLibraryBytes(score));
  WriteSpeech(job, {});
  const AudioClip silence{kSampleRate, {std::vector<float>(kSampleRate)}};
  WriteSong(job, source, {{"drum", silence}, {"bass", silence}});
}

void ConvertSong(Job& job) {
  const DataArrayPtr source = job.ReadData(job.Source());
  std::vector<Stem> stems;
  for (const DataNode& node : source->FindArray("tracks")->Nodes(1)) {
    const DataArrayPtr track = node.Array(source);
    const String file = job.Read(job.Beside(track->Str(1))).value_or("");
    std::optional<AudioClip> clip =
        DecodeAudio({reinterpret_cast<const uint8_t*>(file.data()), file.size()});
    if (!clip || clip->channels.size() > 2) {
      return job.Fail(MakeString("%s is no mono or stereo WAVE or Ogg file", track->Str(1)));
    }
    stems.push_back({track->Sym(0), std::move(*clip)});
  }
  if (stems.empty()) job.Fail("A song needs at least one track");
  const std::optional<String> chart = job.Read(job.Beside(source->Find<String>("chart")));
  if (job.Failed()) return;
  CheckChart(job, {reinterpret_cast<const uint8_t*>(chart->data()), chart->size()},
             *source->FindArray("record"));
  if (job.Failed()) return;
  job.Write(job.WithExtension(".mid"), *chart);
  WriteSpeech(job, stems);
  WriteSong(job, source, std::move(stems));
}

}  // namespace

std::optional<AudioClip> RecordMusic(Job& job, const DataArray* source) {
  const Score score = ReadScore(source);
  if (score.sections.empty()) job.Fail("A score needs a section");
  const auto stems = job.Failed() ? std::nullopt : Record(job, score);
  if (!stems) return std::nullopt;
  return MixLoop(*stems, score.Seconds(score.EndTick()));
}

void AddSongConverters(Toolset& toolset) {
  toolset.converters.push_back({".score", ConvertScore, kCodeFolder});
  toolset.converters.push_back({".music", ConvertMusic, kCodeFolder});
  toolset.converters.push_back({".beats", ConvertBeats, kCodeFolder});
  toolset.converters.push_back({".song", ConvertSong, kCodeFolder});
}

}  // namespace mkdisc
