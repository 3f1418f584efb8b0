#include "game/vocals/player/MurvoState.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Rand.h"

namespace {

/// How far back a change of voicing is looked for.
constexpr int kTransitionWindowMs = 250;
constexpr float kSingleMatchBoost = 1.5f;

bool SequenceMutateOracle(float delta, float temperature) {
  return delta < 0 || (temperature > 0 && std::exp(-delta / temperature) > RandomFloat());
}

}  // namespace

// A frame

MurvoState::PhoneCloud::PhoneCloud(std::span<const SpeechAnalysis> records) {
  records = records.first(std::min(records.size(), mRecords.size()));
  std::ranges::copy(records, mRecords.begin());
  mCount = static_cast<int>(records.size());
  mVoiced = std::ranges::count_if(records, VocalEvaluator::IsVoiced) >= std::max(mCount / 2, 1);
}

float MurvoState::PhoneCloud::Crowding() const {
  return std::sqrt(static_cast<float>(std::max(mCount, 1)));
}

int MurvoState::PhoneCloud::GetSlopTime(float timing) const {
  return static_cast<int>((mCount > 1 ? 40 : 60) * timing);
}

float MurvoState::PhoneCloud::GetDistortionScale(float similarity) const {
  return 1.6f * similarity / std::sqrt(Crowding());
}

float MurvoState::PhoneCloud::SquaredScore(const SpeechAnalysis& theirs, int mine,
                                           float similarity) const {
  const float score =
      VocalEvaluator::ScoreFrame(theirs, mRecords[mine], GetDistortionScale(similarity));
  return score * score;
}

float MurvoState::PhoneCloud::CalculateWeightedMatch(const PhoneCloud& other,
                                                     float similarity) const {
  if (!mVoiced || !other.mVoiced) return 0;
  float sum = 0;
  for (int mine = 0; mine < mCount; ++mine) {
    for (int theirs = 0; theirs < other.mCount; ++theirs) {
      sum += SquaredScore(other.mRecords[theirs], mine, similarity);
    }
  }
  const float mean = sum / static_cast<float>(mCount * other.mCount);
  return std::min(mean * GetSimilarityBoost(similarity), 1.0f);
}

float MurvoState::PhoneCloud::CalculateSingleMatch(const PhoneCloud& other, float similarity,
                                                   int mine, int theirs, float fallback) const {
  if (mine >= mCount || theirs >= other.mCount || !VocalEvaluator::IsVoiced(mRecords[mine]) ||
      !VocalEvaluator::IsVoiced(other.mRecords[theirs])) {
    return fallback;
  }
  const float score = SquaredScore(other.mRecords[theirs], mine, similarity);
  return std::min(score * kSingleMatchBoost * GetSimilarityBoost(similarity), 1.0f);
}

float MurvoState::PhoneCloud::CalculateSingleTransition(const PhoneCloud& before, int voice) const {
  const float level = mRecords[voice].level;
  const float sum = level + before.mRecords[voice < before.mCount ? voice : 0].level;
  return sum == 0 ? 0.5f : level / sum;
}

// The history

int MurvoState::Update(int ms, std::span<const SpeechAnalysis> records) {
  int dropped = 0;
  for (; !mFrames.empty() && (Time(0) < ms - mWindowMs || Time(0) > ms); ++dropped) {
    mFrames.pop_front();
  }
  if (mFrames.empty() || GetLastTime() < ms) mFrames.push_back({ms, PhoneCloud(records)});
  return dropped;
}

std::vector<uint8_t> MurvoState::GetLastEnergyBytes() const {
  if (mFrames.empty()) return {};
  const PhoneCloud& cloud = mFrames.back().cloud;
  std::vector<uint8_t> levels(cloud.GetCount());
  for (int voice = 0; voice < cloud.GetCount(); ++voice) levels[voice] = cloud.Level(voice);
  return levels;
}

bool MurvoState::BothHavePairs(const MurvoState& singer) const {
  return GetCount() >= 2 && singer.GetCount() >= 2;
}

bool MurvoState::HasVoice() const {
  return std::ranges::any_of(mFrames, [](const Frame& frame) { return frame.cloud.IsVoiced(); });
}

// The newest frames

int MurvoState::SlopLimit(const MurvoState& singer, float timing) const {
  return std::min(GetLastTime(), singer.GetLastTime()) - mFrames.back().cloud.GetSlopTime(timing);
}

float MurvoState::CalculateScore(const MurvoState& singer, float similarity, float timing) const {
  if (mFrames.empty() || singer.mFrames.empty()) return 1;
  const int limit = SlopLimit(singer, timing);
  float sum = 0;
  int count = 0;
  for (const Frame& sung : singer.mFrames) {
    if (sung.ms < limit || !sung.cloud.IsVoiced()) continue;
    float best = 0;
    for (int frame = GetCount() - 1; frame >= 0 && Time(frame) >= limit; --frame) {
      best = std::max(best, Cloud(frame).CalculateWeightedMatch(sung.cloud, similarity));
    }
    sum += best;
    ++count;
  }
  return count > 0 ? sum / static_cast<float>(count) : 0;
}

float MurvoState::CalculatePairScore(const MurvoState& singer, float similarity,
                                     float timing) const {
  if (!BothHavePairs(singer)) return CalculateScore(singer, similarity, timing);
  const int limit = std::min(SlopLimit(singer, timing), singer.Time(singer.GetCount() - 2));
  float best = 0;
  for (int frame = GetCount() - 2; frame >= 0 && Time(frame) >= limit; --frame) {
    best = std::max(best, PairScoreAt(frame, singer, similarity, timing));
  }
  return best;
}

/// The more the reference's level changes, the more it counts that the singer's changes alike.
float MurvoState::PairScoreAt(int frame, const MurvoState& singer, float similarity,
                              float timing) const {
  const PhoneCloud& first = Cloud(frame);
  const PhoneCloud& second = Cloud(frame + 1);
  const PhoneCloud& sungFirst = singer.Cloud(singer.GetCount() - 2);
  const PhoneCloud& sungSecond = singer.mFrames.back().cloud;

  float best = 0;
  for (int theirs = 0; theirs < sungSecond.GetCount(); ++theirs) {
    const float sungChange = sungSecond.CalculateSingleTransition(sungFirst, theirs);
    for (int mine = 0; mine < second.GetCount(); ++mine) {
      const float match =
          std::sqrt(first.CalculateSingleMatch(sungFirst, similarity, mine, theirs, 1) *
                    second.CalculateSingleMatch(sungSecond, similarity, mine, theirs, 0));
      const float change = second.CalculateSingleTransition(first, mine);
      const float agreement =
          std::pow(1 - std::abs(change - sungChange), second.GetTransitionGamma(timing));
      const float weight = 2 * std::abs(change - 0.5f);
      best = std::max(best, std::pow(match * std::pow(agreement, weight), 1 / (1 + weight)));
    }
  }
  return best;
}

// The whole window

/// A path between two histories, and what its steps cost.
class MurvoState::Alignment {
 public:
  const MurvoState& reference;
  const MurvoState& singer;
  const Path& path;
  float similarity;
  float timing;

  bool BothSilent(int frame, int sung) const {
    return !reference.Cloud(frame).IsVoiced() && !singer.Cloud(sung).IsVoiced();
  }

  float Match(int frame, int sung) const {
    return reference.Cloud(frame).CalculateWeightedMatch(singer.Cloud(sung), similarity);
  }

  /// From 0 to 1: the difference in sound, and a penalty for going against the neighbours' order.
  float SequenceEnergy(int frame, int sung) const {
    const int steps = std::min<int>(reference.GetCount(), path.size());
    int disorder = 0;
    if (frame > 0) disorder += std::max(path[frame - 1] - sung, 0);
    if (frame + 1 < steps) disorder += std::max(sung - path[frame + 1], 0);
    const float penalty = reference.Cloud(frame).GetWarpingPenalty(timing) *
                          static_cast<float>(disorder) / static_cast<float>(reference.GetCount());
    return std::min((BothSilent(frame, sung) ? 0 : 1 - Match(frame, sung)) + penalty, 1.0f);
  }

  int LongJump(int frame) const {
    const int forward = RandomInt(0, singer.GetCount() - path[frame]);
    return path[frame] + forward - RandomInt(0, path[frame] + 1);
  }

  /// Nothing when the neighbours are out of order.
  std::optional<int> StepBetweenNeighbours(int frame) const {
    const int low = frame == 0 ? 0 : path[frame - 1];
    const int high = frame == reference.GetCount() - 1 ? singer.GetCount() : path[frame + 1] + 1;
    return low < high ? std::optional(RandomInt(low, high)) : std::nullopt;
  }
};

float MurvoState::SequentialMatch(const MurvoState& singer, Path& path, int iterations,
                                  float similarity, float timing) const {
  if (!BothHavePairs(singer)) return 0;
  const int count = GetCount();
  const int lastSung = singer.GetCount() - 1;
  while (std::ssize(path) < count) {
    path.push_back(path.empty() ? 0 : std::min(path.back() + singer.GetCount() / count, lastSung));
  }

  const Alignment alignment{*this, singer, path, similarity, timing};
  std::vector<float> energies(count);
  float temperature = 0;
  for (int frame = 0; frame < count; ++frame) {
    path[frame] = std::min(path[frame], lastSung);
    energies[frame] = alignment.SequenceEnergy(frame, path[frame]);
    temperature += energies[frame] / static_cast<float>(count);
  }

  for (int i = 0; i < iterations; ++i) {
    const int frame = RandomInt(0, count);
    const std::optional<int> candidate =
        i % 2 ? alignment.LongJump(frame) : alignment.StepBetweenNeighbours(frame);
    if (!candidate) continue;
    const float energy = alignment.SequenceEnergy(frame, *candidate);
    if (SequenceMutateOracle(energy - energies[frame], temperature)) {
      energies[frame] = energy;
      path[frame] = *candidate;
    }
    temperature *= 1 - 1 / static_cast<float>(iterations);
  }
  return Evenness(singer, path, timing);
}

float MurvoState::Evenness(const MurvoState& singer, const Path& path, float timing) const {
  float sum = 0;
  for (int frame = 0; frame + 1 < GetCount(); ++frame) {
    const auto step = static_cast<float>(Time(frame + 1) - Time(frame));
    const auto sungStep =
        static_cast<float>(singer.Time(path[frame + 1]) - singer.Time(path[frame]));
    sum += step / (Cloud(frame).GetWarpingPenalty(timing) * std::abs(sungStep - step) + step);
  }
  return sum / static_cast<float>(GetCount() - 1);
}

float MurvoState::CalculateSequenceScore(const MurvoState& singer, const Path& path,
                                         float similarity, float timing) const {
  const Alignment alignment{*this, singer, path, similarity, timing};
  float sum = 0;
  float count = 0;
  for (int frame = 0; frame < std::min<int>(GetCount(), path.size()); ++frame) {
    const int sung = path[frame];
    if (sung >= singer.GetCount()) continue;
    if (alignment.BothSilent(frame, sung)) {
      count += 1 / static_cast<float>(path.size());
      continue;
    }
    const float fit = 1 - alignment.SequenceEnergy(frame, sung);
    const bool goesOn = frame + 1 < GetCount() && sung + 1 < singer.GetCount();
    sum += goesOn ? std::sqrt(fit * alignment.Match(frame + 1, sung + 1)) : fit;
    count += 1;
  }
  return count == 0 ? 1 : std::sqrt(sum / count);
}

// Beginnings and endings

std::optional<int> MurvoState::LastTransition(int sinceMs) const {
  const auto differs = [&](int frame) { return Cloud(frame).IsVoiced() != GetLastVoiced(); };
  for (int frame = GetCount() - 2; frame >= 1 && Time(frame) >= sinceMs; --frame) {
    if (differs(frame) && differs(frame - 1)) return frame;
  }
  return std::nullopt;
}

std::optional<float> MurvoState::CalculateTransitionScore(const MurvoState& singer,
                                                          float timing) const {
  if (!BothHavePairs(singer)) return std::nullopt;
  if (GetLastVoiced() != singer.GetLastVoiced()) return 0;
  const int since = std::min(GetLastTime(), singer.GetLastTime()) - kTransitionWindowMs;
  const std::optional<int> mine = LastTransition(since);
  const std::optional<int> theirs = singer.LastTransition(since);
  if (!mine || !theirs) return std::nullopt;
  const auto lag = static_cast<float>(std::abs(Time(*mine) - singer.Time(*theirs)));
  return std::exp(-lag / Cloud(*mine).GetTransitionTiming(timing));
}
