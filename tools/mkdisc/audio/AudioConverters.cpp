#include "mkdisc/audio/AudioConverters.h"

#include "engine/os/file/Path.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "mkdisc/Converter.h"
#include "mkdisc/DiscBuilder.h"
#include "mkdisc/ScriptLock.h"
#include "mkdisc/audio/MoggWriter.h"
#include "mkdisc/audio/SampleWriter.h"
#include "mkdisc/audio/SoundRecipe.h"
#include "mkdisc/scene/SceneWriter.h"

namespace mkdisc {
namespace {

constexpr char kCodeFolder[] = "audio";
/// WAVE files in a folder of this name are parts of a song, and no samples.
constexpr char kStemFolder[] = "stems";

/// Where the game looks for the sample that scenes call `wave`.
String SamplePath(std::string_view wave) { return FileMakePath(FileRoot(), Synth::CacheWav(wave)); }

void WriteSample(Job& job, std::string_view path, const SampleOptions& options) {
  if (const std::optional<AudioClip> clip = ReadClip(job, path)) {
    job.Write(SamplePath(job.WithExtension(".wav")), EncodeSample(*clip, options));
  }
}

void ConvertWave(Job& job) {
  if (FileGetName(FileGetPath(job.Source())) == kStemFolder || job.IsPartOfSong()) return;
  WriteSample(job, job.Source(), {});
}

void ConvertSample(Job& job) {
  const DataArrayPtr recipe = job.ReadData(job.Source());
  SampleOptions options{.adaptive = recipe->FindOr("adaptive", false)};
  if (int frame = 0; recipe->FindData("loop_start", frame, false)) options.loopStart = frame;
  if (const DataArray* sound = recipe->FindArray("sound", false)) {
    const DataArrayPtr layers = sound->Clone(false);
    layers->Remove(0);
    return job.Write(SamplePath(job.WithExtension(".wav")),
                     EncodeSample(SynthesizeSound(layers), options));
  }
  WriteSample(job, job.Beside(recipe->Find<String>("file")), options);
}

void AppendTrack(Job& job, const String& path, AudioClip& song) {
  std::optional<AudioClip> track = ReadClip(job, path);
  if (!track) return;
  if (song.channels.empty()) song.sampleRate = track->sampleRate;
  if (track->sampleRate != song.sampleRate) {
    return job.Fail(MakeString("%s is at %i Hz, and the tracks before it at %i Hz", path,
                               track->sampleRate, song.sampleRate));
  }
  for (std::vector<float>& channel : track->channels) song.channels.push_back(std::move(channel));
}

void ConvertTracks(Job& job) {
  const DataArrayPtr recipe = job.ReadData(job.Source());
  const DataArray* files = recipe->FindArray("files");
  const float quality = recipe->FindOr("quality", kDefaultMoggQuality);
  AudioClip song;
  for (int i = 1; !job.Failed() && i < files->Size(); ++i) {
    AppendTrack(job, job.Beside(files->Str(i)), song);
  }
  if (song.channels.size() > Stream::kMaxChannels) {
    job.Fail(MakeString("a song has at most %i channels", Stream::kMaxChannels));
  }
  if (job.Failed()) return;

  if (const auto mogg = EncodeMogg(song, quality)) {
    job.Write(job.WithExtension(".mogg"), *mogg);
  } else {
    job.Fail(
        MakeString("cannot encode %i channels at %i Hz", song.channels.size(), song.sampleRate));
  }
}

/// A bank is a scene source that also makes the files of its synthesised samples.
void ConvertBank(Job& job) {
  const auto lock = LockScripts();
  SceneWriter writer;
  writer.AddLayoutFolder(job.Input(kLayoutFolder));
  writer.AddHook("SynthSample.sound", [&job](ComputedField& field) {
    const String wave = job.Beside(field.Get("file")->Str(0));
    job.Write(SamplePath(wave), EncodeSample(SynthesizeSound(field.Args())));
  });
  CompileScene(writer, job);
}

}  // namespace

std::optional<AudioClip> ReadClip(Job& job, std::string_view path) {
  const std::optional<String> file = job.Read(path);
  if (!file) return std::nullopt;
  String fault;
  std::optional<AudioClip> clip =
      DecodeAudio({reinterpret_cast<const uint8_t*>(file->data()), file->size()}, &fault);
  if (!clip) job.Fail(MakeString("%s %s", path, fault));
  return clip;
}

void AddAudioConverters(Toolset& toolset) {
  toolset.converters.push_back({".wav", ConvertWave, kCodeFolder});
  toolset.converters.push_back({".sample", ConvertSample, kCodeFolder});
  toolset.converters.push_back({".bank", ConvertBank});
  toolset.converters.push_back({".tracks", ConvertTracks, kCodeFolder});
}

}  // namespace mkdisc
