#include <benchmark/benchmark.h>

#include <cmath>
#include <random>

#include "bench/support/AllocationCounter.h"
#include "engine/os/System.h"
#include "engine/synth/Synth.h"
#include "engine/synth/stream/Stream.h"
#include "engine/synth/stream/VorbisDecoder.h"
#include "mkdisc/audio/MoggWriter.h"
#include "platform/audio/Effects.h"
#include "platform/audio/Mixer.h"
#include "platform/audio/Sound.h"
#include "platform/machine/Clock.h"

namespace {

using platform::Clock;

constexpr int kSongSeconds = 10;
constexpr int kSongRate = 44100;
constexpr int kSongChannels = 12;
constexpr int kFramesPerSecond = 60;

constexpr const char* kConfig = R"(
  (synth (use_null_synth 0) (mute 0) (stream_buf_size 3) (oggvorbis (throttle 0.5))
    (mic (gain 0) (volume 0) (fx 0) (dma 0) (compressor 0 0))
    (fx (chain 0) (core_0 (mode 0) (volume 0) (delay 0) (feedback 0))
                  (core_1 (mode 0) (volume 0) (delay 0) (feedback 0)))))";

/// Plucked notes with harmonics and a noisy attack, which cost about as much to decode as music.
std::vector<uint8_t> MakeSong() {
  constexpr int kNoteFrames = kSongRate / 4;
  std::minstd_rand random;
  std::uniform_real_distribution<float> noise(-1, 1);
  mkdisc::AudioClip clip{kSongRate};
  for (int channel = 0; channel < kSongChannels; ++channel) {
    std::vector<float>& samples = clip.channels.emplace_back(kSongSeconds * kSongRate);
    for (size_t i = 0; i < samples.size(); ++i) {
      const float seconds = static_cast<float>(i % kNoteFrames) / kSongRate;
      const float hz = 55 * std::exp2((3 * channel + i / kNoteFrames % 7) / 12.0f);
      const float saw = 2 * std::fmod(hz * seconds, 1.0f) - 1;
      samples[i] = 0.05f * (saw * std::exp(-6 * seconds) + noise(random) * std::exp(-40 * seconds));
    }
  }
  return *mkdisc::EncodeMogg(clip);
}

const std::vector<uint8_t>& Song() {
  static const std::vector<uint8_t> kSong = MakeSong();
  return kSong;
}

/// Processor time for each second of sound, so "10m" is one per cent of real time.
void ReportLoad(benchmark::State& state, double secondsEach) {
  state.counters["load"] = benchmark::Counter(
      secondsEach, benchmark::Counter::kIsIterationInvariantRate | benchmark::Counter::kInvert);
}

void BareVorbisDecode(benchmark::State& state) {
  constexpr std::string_view kOggMark = "OggS";
  const auto ogg = std::search(Song().begin(), Song().end(), kOggMark.begin(), kOggMark.end());
  const int bytes = static_cast<int>(Song().end() - ogg);
  for (auto _ : state) {
    VorbisDecoder decoder;
    std::copy_n(ogg, bytes, decoder.InputBuffer(bytes).begin());
    decoder.InputWritten(bytes);
    while (decoder.Decode() == VorbisDecoder::Result::kProgress) decoder.Take(decoder.Peek().count);
  }
  ReportLoad(state, kSongSeconds);
}
BENCHMARK(BareVorbisDecode)->Name("Audio/BareVorbisDecode")->Unit(benchmark::kMillisecond);

void StreamAndMix(benchmark::State& state) {
  Song();
  Clock::SetStepped(true);
  SystemInit({.configFile = "", .configText = kConfig, .useDevices = false});
  SynthInit();
  for (auto _ : state) {
    const std::unique_ptr<Stream> stream = TheSynth->NewBufStream(Song(), "mogg");
    while (!stream->IsReady()) TheSynth->Poll();
    stream->Play();
    for (int frame = 0; frame < kSongSeconds * kFramesPerSecond; ++frame) {
      Clock::Step(Clock::kNanosPerSecond / kFramesPerSecond);
      TheSynth->Poll();
    }
  }
  ReportLoad(state, kSongSeconds);
  SynthTerminate();
  SystemTerminate();
  Clock::SetStepped(false);
}
BENCHMARK(StreamAndMix)->Name("Audio/StreamAndMix")->Unit(benchmark::kMillisecond);

/// Every voice resampled and sent to an effect, half of them adaptive PCM, and all three buses
/// busy.
void Mix96Voices(benchmark::State& state) {
  std::vector<uint8_t> data(100'000);
  std::generate(data.begin(), data.end(), std::minstd_rand());
  const platform::Sound sounds[] = {{.data = platform::Sound::BigEndianPcm{data}, .loop = 0},
                                    {.data = platform::Sound::AdaptivePcm{data}, .loop = 0}};

  Clock::SetStepped(true);
  platform::Mixer mixer;
  mixer.SetEffect(0, MakeEffect(platform::ReverbSettings{}));
  mixer.SetEffect(1, MakeEffect(platform::DelaySettings{}));
  mixer.SetEffect(2, MakeEffect(platform::ChorusSettings{.swingMs = 2}));
  while (const std::optional<int> voice = mixer.AcquireVoice()) {
    platform::VoiceMix mix{.fader = -300, .pan = *voice};
    mix.sends[*voice % platform::kNumEffectBuses] = -30;
    mixer.Load(*voice, sounds[*voice % 2], nullptr);
    mixer.SetRate(*voice, kSongRate);
    mixer.SetMix(*voice, mix);
    mixer.SetRunning(*voice, true);
  }

  ReportLoad(state, 1.0 / kFramesPerSecond);
  const AllocationCounter allocations(state);
  for (auto _ : state) {
    Clock::Step(Clock::kNanosPerSecond / kFramesPerSecond);
    mixer.Poll();
  }
  Clock::SetStepped(false);
}
BENCHMARK(Mix96Voices)->Name("Audio/Mix96Voices")->Unit(benchmark::kMicrosecond);

}  // namespace
