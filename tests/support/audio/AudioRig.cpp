#include "support/audio/AudioRig.h"

#include <algorithm>
#include <cmath>
#include <complex>
#include <fstream>
#include <numbers>
#include <sstream>

#include "engine/synth/SynthWii.h"
#include "mkdisc/audio/MoggWriter.h"
#include "mkdisc/audio/SampleWriter.h"
#include "platform/audio/Mixer.h"
#include "platform/machine/Clock.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

std::span<const float> Last(const std::vector<float>& samples, double ms) {
  return std::span(samples).last(
      std::min<size_t>(samples.size(), ms * platform::kOutputRate / 1000));
}

/// One bin of a Fourier transform, under a Hann window.
double Amplitude(std::span<const float> samples, double hz) {
  if (samples.empty()) return 0.0;
  std::complex<double> sum;
  for (size_t i = 0; i < samples.size(); ++i) {
    const double window = 1.0 - std::cos(kTurn * i / samples.size());
    sum += samples[i] * window * std::polar(1.0, kTurn * hz * i / platform::kOutputRate);
  }
  return 2 * std::abs(sum) / samples.size();
}

std::string AsText(const std::vector<uint8_t>& bytes) { return {bytes.begin(), bytes.end()}; }

}  // namespace

std::string AudioRig::Config(std::string_view overrides) {
  std::ostringstream text;
  text << "(synth " << overrides << '\n'
       << std::ifstream(DUVI_DATA_DIR "/config/synth.dta").rdbuf() << ")\n";
  return text.str();
}

AudioRig::AudioRig() {
  SynthInit();
  if (!TheWiiSynth) return;
  TheWiiSynth->GetMixer().SetPump({.listener = [this](const platform::StereoBlock& block) {
    mLeft.insert(mLeft.end(), block.left.begin(), block.left.end());
    mRight.insert(mRight.end(), block.right.begin(), block.right.end());
  }});
}

AudioRig::~AudioRig() { SynthTerminate(); }

void AudioRig::Run(double ms, int pollsPerSecond) {
  using platform::Clock;
  const int64_t frame = Clock::kNanosPerSecond / pollsPerSecond + 1;
  for (int64_t left = std::llround(ms * Clock::kNanosPerMilli); left > 0; left -= frame) {
    Clock::Step(std::min(left, frame));
    TheSynth->Poll();
  }
}

void AudioRig::Clear() {
  mLeft.clear();
  mRight.clear();
}

float AudioRig::ToneLevel(double hz, double ms) const {
  return std::hypot(Amplitude(Last(mLeft, ms), hz), Amplitude(Last(mRight, ms), hz));
}

float AudioRig::Peak(double ms) const {
  float peak = 0.0f;
  for (const std::vector<float>* side : {&mLeft, &mRight}) {
    for (const float sample : Last(*side, ms)) peak = std::max(peak, std::abs(sample));
  }
  return peak;
}

mkdisc::AudioClip MakeTones(std::span<const double> frequencies, double seconds, float amplitude,
                            int sampleRate) {
  mkdisc::AudioClip clip{sampleRate};
  for (const double hz : frequencies) {
    std::vector<float>& channel = clip.channels.emplace_back(std::lround(seconds * sampleRate));
    for (size_t i = 0; i < channel.size(); ++i) {
      channel[i] = amplitude * std::sin(kTurn * hz * i / sampleRate);
    }
  }
  return clip;
}

std::string MoggFile(const mkdisc::AudioClip& clip) { return AsText(*mkdisc::EncodeMogg(clip)); }

std::string SampleFile(const mkdisc::AudioClip& clip) { return AsText(mkdisc::EncodeSample(clip)); }
