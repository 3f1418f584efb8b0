#include "support/audio/AudioRig.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <numbers>
#include <sstream>

#include "engine/synth/SynthWii.h"
#include "mkdisc/audio/MoggWriter.h"
#include "mkdisc/audio/SampleWriter.h"
#include "platform/machine/Clock.h"

namespace {

constexpr double kTurn = 2 * std::numbers::pi;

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
  if (TheWiiSynth) StartRecording(TheWiiSynth->GetMixer());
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
