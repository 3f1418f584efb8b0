#include "mkdisc/song/SongConverters.h"

#include "engine/math/SongTime.h"
#include "engine/os/file/Path.h"
#include "mkdisc/Converter.h"
#include "mkdisc/song/ChartWriter.h"
#include "mkdisc/song/SongFiles.h"
#include "mkdisc/song/SongSource.h"
#include "platform/machine/Storage.h"

namespace mkdisc {
namespace {

constexpr char kCodeFolder[] = "song";
constexpr char kSoundFont[] = "/usr/share/sounds/sf2/FluidR3_GM.sf2";

std::optional<std::vector<Stem>> Record(Job& job, const Score& score) {
  std::optional<std::vector<Stem>> stems = RecordScore(score, job.Input(kSoundFont));
  if (!stems) job.Fail(MakeString("Cannot read the sound font %s", kSoundFont));
  return stems;
}

/// The game's own sources come with its configuration.
bool IsGamesOwn(const Job& job) {
  return platform::StatusOf(FileMakePath(job.DataFolder(), "config")).has_value();
}

void ConvertScore(Job& job) {
  const DataArrayPtr source = job.ReadData(job.Source());
  if (!IsGamesOwn(job)) {
    CheckName(job);
    CheckRank(job, source->FindArray("record"));
  }
  const Score score = ReadScore(source);
  if (score.sections.size() < 2) job.Fail("A score needs a count-in and a section");
  if (job.Failed()) return;
  const std::vector<uint8_t> chart = ChartBytes(score);
  const auto summary = CheckChart(job, chart, *source->FindArray("record"));
  if (!summary) return;
  job.Write(job.WithExtension(".mid"), chart);
  WriteSpeech(job, {});  // An instrument plays the tune.
  if (auto stems = Record(job, score)) WriteSong(job, source, std::move(*stems), *summary);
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
  WriteSong(job, source, {{"drum", silence}, {"bass", silence}}, {});
}

/// The song goes on in silence, as it may be meant to.
void RemarkOnEarlyEnd(Job& job, const std::vector<Stem>& stems, const ChartSummary& chart) {
  constexpr float kUsualRestMs = 5000;
  const float audioMs = LengthMs(stems);
  if (audioMs >= chart.lastNoteMs && audioMs + kUsualRestMs >= chart.endMs) return;
  job.Remark(MakeString("The tracks end after %.1f seconds, and the chart after %.1f",
                        audioMs / kMsPerSecond, chart.endMs / kMsPerSecond));
}

void ConvertSong(Job& job) {
  const DataArrayPtr source = job.ReadData(job.Source());
  DataArray& record = *source->FindArray("record");
  DropOwnKeys(record);
  CheckName(job);
  CheckRank(job, &record);
  const String chart = job.Read(job.Beside(source->Find<String>("chart"))).value_or("");
  if (job.Failed()) return;
  const auto summary =
      CheckChart(job, {reinterpret_cast<const uint8_t*>(chart.data()), chart.size()}, record);
  if (!summary) return;
  std::vector<Stem> stems = ReadStems(job, source);
  if (job.Failed()) return;
  RemarkOnEarlyEnd(job, stems, *summary);
  job.Write(job.WithExtension(".mid"), chart);
  WriteSpeech(job, stems);
  WriteSong(job, source, std::move(stems), *summary);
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
  LoadChartRules();
  toolset.converters.push_back({".score", ConvertScore, kCodeFolder, /*keepsFormer=*/true});
  toolset.converters.push_back({".music", ConvertMusic, kCodeFolder});
  toolset.converters.push_back({".beats", ConvertBeats, kCodeFolder});
  toolset.converters.push_back({".song", ConvertSong, kCodeFolder, /*keepsFormer=*/true});
}

}  // namespace mkdisc
