#include "mkdisc/song/SpeechReference.h"

#include <algorithm>
#include <cmath>

#include "game/vocals/analysis/VocalEvaluator.h"
#include "game/vocals/analysis/VocalInterpreter.h"

namespace mkdisc {
namespace {

constexpr int kFramesPerSecond = 60;
constexpr int kSpeechRate = 8000;
/// That of the game's microphones. The interpreter takes a whole number of samples for each of its
/// own, so at another rate the same voice would have another spectrum.
constexpr int kSampleRate = 48000;

std::vector<int16_t> MonoSamples(const AudioClip& clip) {
  const size_t frames = clip.Frames();
  std::vector<float> mono(frames + 1);  // One more, for the interpolation.
  for (const std::vector<float>& channel : clip.channels) {
    for (size_t i = 0; i < channel.size(); ++i) mono[i] += channel[i] / clip.channels.size();
  }
  std::vector<int16_t> samples(frames * kSampleRate / clip.sampleRate);
  for (size_t i = 0; i < samples.size(); ++i) {
    const double at = static_cast<double>(i) * clip.sampleRate / kSampleRate;
    const auto before = static_cast<size_t>(at);
    const float value = std::lerp(mono[before], mono[before + 1], static_cast<float>(at - before));
    samples[i] = static_cast<int16_t>(INT16_MAX * std::clamp(value, -1.0f, 1.0f));
  }
  return samples;
}

void AppendFrame(std::vector<uint8_t>& file, const SpeechAnalysis& analysis) {
  if (analysis.level == 0) return file.push_back(0);
  constexpr uint8_t kLength = 2 + sizeof(SpeechAnalysis);
  file.push_back(kLength);
  file.push_back(analysis.level);
  file.insert(file.end(), analysis.peaks.begin(), analysis.peaks.end());
  file.push_back(analysis.change);
  file.push_back(kLength);
}

}  // namespace

std::vector<uint8_t> SpeechReferenceBytes(const AudioClip& vocals) {
  const std::vector<uint8_t> header{'P', 2, kFramesPerSecond, 0};
  std::vector<uint8_t> file = header;
  bool hasVoice = false;
  const std::vector<int16_t> samples = MonoSamples(vocals);
  VocalInterpreter interpreter(kSampleRate, kSpeechRate);
  constexpr size_t kStep = kSampleRate / kFramesPerSecond;
  for (size_t start = 0; start + kStep <= samples.size(); start += kStep) {
    SpeechAnalysis analysis;
    VocalEvaluator::EvaluateFrame(interpreter, std::span(samples).subspan(start, kStep), analysis);
    AppendFrame(file, analysis);
    hasVoice |= VocalEvaluator::IsVoiced(analysis);
  }
  return hasVoice ? file : header;
}

}  // namespace mkdisc
