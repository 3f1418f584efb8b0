#include "game/vocals/analysis/VocalEvaluator.h"

#include <algorithm>
#include <cmath>

#include "engine/math/SongTime.h"
#include "engine/os/file/File.h"
#include "engine/os/stream/BufStream.h"
#include "engine/os/stream/FileStream.h"
#include "game/vocals/analysis/VocalInterpreter.h"

namespace {

using Peaks = SpeechAnalysis::Peaks;
constexpr int kNumBands = SpeechAnalysis::kNumBands;

constexpr uint8_t kFileTag = 'P';
constexpr uint8_t kFileVersion = 2;

uint8_t ToByte(float value) { return static_cast<uint8_t>(std::clamp(value, 0.0f, 255.0f)); }

float LogPeak(uint8_t peak) {
  static const auto kLogs = [] {
    std::array<float, 256> logs{};
    for (size_t i = 0; i < logs.size(); ++i) logs[i] = std::log(1.0f + i);
    return logs;
  }();
  return kLogs[peak];
}

/// The bands up to the last that is not zero.
int ActiveBands(const Peaks& peaks) {
  int count = kNumBands;
  while (count > 0 && peaks[count - 1] == 0) --count;
  return count;
}

/// The mean squared difference, with the active part of each spectrum stretched over all the bands.
float ComparePeakMagnitudes(const Peaks& a, int activeA, const Peaks& b, int activeB) {
  float sum = 0.0f;
  for (int i = 0; i < kNumBands; ++i) {
    const float difference =
        LogPeak(a[i * activeA / kNumBands]) - LogPeak(b[i * activeB / kNumBands]);
    sum += difference * difference;
  }
  return sum / kNumBands;
}

float ScorePeakMagnitudes(const Peaks& a, const Peaks& b, float tolerance) {
  const int activeA = ActiveBands(a);
  const int activeB = ActiveBands(b);
  if (activeA == 1 || activeB == 1) return 0.0f;
  return std::exp(-ComparePeakMagnitudes(a, activeA, b, activeB) / tolerance);
}

/// The frames a second, or 0 when the file is of another kind.
int ReadHeader(BinStream& in) {
  uint8_t tag = 0, version = 0, framesPerSecond = 0, reserved = 0;
  in >> tag >> version >> framesPerSecond >> reserved;
  return !in.Fail() && tag == kFileTag && version == kFileVersion ? framesPerSecond : 0;
}

bool WriteHeader(std::string_view path, uint8_t framesPerSecond) {
  FileStream out(path, FileStream::kWrite);
  out << kFileTag << kFileVersion << framesPerSecond << uint8_t{0};
  out.Flush();
  return !out.Fail();
}

/// Fails the stream when the record is damaged.
std::vector<SpeechAnalysis> CollectOneFrame(BinStream& in) {
  std::vector<SpeechAnalysis> analyses;
  const int start = in.Tell();
  const int length = in.Get<uint8_t>();
  if (length == 0) return analyses;

  while (!in.Fail() && in.Tell() < start + length - 1) {
    SpeechAnalysis& analysis = analyses.emplace_back();
    in >> analysis.level;
    if (analysis.level == 0) continue;
    in.Read(analysis.peaks.data(), kNumBands);
    in >> analysis.change;
  }
  in.Skip(1);
  if (in.Tell() != start + length || analyses.size() > VocalEvaluator::kMaxAnalysesPerFrame) {
    in.SetFailed("a frame's entries do not fit it");
  }
  return analyses;
}

}  // namespace

float VocalEvaluator::EvaluateFrame(VocalInterpreter& interpreter, std::span<const int16_t> samples,
                                    SpeechAnalysis& out) {
  interpreter.AnalyzeFrame(samples);
  const VocalInterpreter::Spectrum bins = interpreter.CalculateFrameFFT();
  const auto [change, power] = VocalInterpreter::CalculateSequentialError(bins);
  out.level = power > 0.0f ? ToByte(std::log(power) / std::log(SpeechAnalysis::kLevelStep)) : 0;
  out.peaks = VocalInterpreter::ConvertFFTToPeakMagnitude(bins);
  out.change = ToByte(100.0f * change);
  return power;
}

bool VocalEvaluator::IsVoiced(const SpeechAnalysis& analysis) {
  constexpr int kVoicedLevel = 40;  // The first with a power above 25.
  return analysis.level >= kVoicedLevel;
}

float VocalEvaluator::ScoreFrame(const SpeechAnalysis& a, const SpeechAnalysis& b,
                                 float tolerance) {
  const auto [lesser, greater] = std::minmax(a.change, b.change);
  const float changeScore = lesser == 0 ? 0.0f : static_cast<float>(lesser) / greater;
  return (4.0f * ScorePeakMagnitudes(a.peaks, b.peaks, tolerance) + changeScore) / 5.0f;
}

bool VocalEvaluator::UseReferenceFile(std::string_view path, uint8_t framesPerSecond) {
  ReleaseFile();
  return framesPerSecond == 0 ? ReadFile(path) : WriteHeader(path, framesPerSecond);
}

bool VocalEvaluator::ReadFile(std::string_view path) {
  const std::optional<std::vector<uint8_t>> bytes = FileReadAll(path);
  if (!bytes) return false;
  BufStream in(*bytes);
  const int framesPerSecond = ReadHeader(in);
  if (framesPerSecond == 0) return false;

  mFrameMs = kMsPerSecond / framesPerSecond;
  while (!in.Eof()) {
    std::vector<SpeechAnalysis> frame = CollectOneFrame(in);
    if (in.Fail()) break;
    mFrames.push_back(std::move(frame));
  }
  return true;
}

void VocalEvaluator::ReleaseFile() {
  mFrames.clear();
  mCursor = 0;
}

std::optional<std::span<const SpeechAnalysis>> VocalEvaluator::GetAnalyses(float ms) {
  if (!(ms >= 0.0f) || mFrames.empty()) return std::nullopt;
  Reposition(ms);
  if (mCursor < mFrames.size()) return mFrames[mCursor++];
  ReleaseFile();
  return std::nullopt;
}

void VocalEvaluator::Reposition(float ms) {
  if (std::abs(ms - CursorMs()) < mFrameMs) return;
  const double nearest = std::ceil(ms / mFrameMs - 0.5f);
  mCursor = static_cast<size_t>(std::min<double>(nearest, mFrames.size()));
}
