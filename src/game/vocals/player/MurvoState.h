#pragma once

#include <array>
#include <deque>
#include <optional>
#include <span>
#include <vector>

#include "game/vocals/analysis/VocalEvaluator.h"

/// The last moments of somebody's speech, and measures of how closely a singer follows them. A
/// vocal scorer owns one for the song's own singer, on which it calls the measures, and one for the
/// player.
///
/// Every measure runs from 0 to 1. A greater `similarity` forgives more difference in sound, and a
/// greater `timing` more difference in time.
class MurvoState {
 public:
  /// For each frame of the reference, the singer's frame that goes with it.
  using Path = std::vector<int>;

  /// One frame: an analysis of each voice that is heard in it. The more voices, the stricter.
  class PhoneCloud {
   public:
    explicit PhoneCloud(std::span<const SpeechAnalysis> records);

    bool IsVoiced() const { return mVoiced; }
    /// 0 for a frame that is not voiced.
    int GetCount() const { return mVoiced ? mCount : 0; }
    uint8_t Level(int voice) const { return mRecords[voice].level; }

    /// Over every pair of voices.
    float CalculateWeightedMatch(const PhoneCloud& other, float similarity) const;
    /// Of one voice of each; `fallback` when either is missing or silent.
    float CalculateSingleMatch(const PhoneCloud& other, float similarity, int mine, int theirs,
                               float fallback) const;
    /// Above a half when the voice is louder than it was `before`.
    float CalculateSingleTransition(const PhoneCloud& before, int voice) const;

    int GetSlopTime(float timing) const;
    float GetTransitionGamma(float timing) const { return 10 * Crowding() / timing; }
    float GetWarpingPenalty(float timing) const { return 1.2f * Crowding() / timing; }
    float GetTransitionTiming(float timing) const { return 60 * timing / Crowding(); }

   private:
    static float GetSimilarityBoost(float similarity) { return 2 * similarity; }
    float GetDistortionScale(float similarity) const;
    float Crowding() const;
    float SquaredScore(const SpeechAnalysis& theirs, int mine, float similarity) const;

    std::array<SpeechAnalysis, VocalEvaluator::kMaxAnalysesPerFrame> mRecords;
    int mCount = 0;
    bool mVoiced = false;
  };

  explicit MurvoState(int windowMs) : mWindowMs(windowMs) {}

  /// Adds a frame, unless it has one for that time, and returns how many it has dropped.
  int Update(int ms, std::span<const SpeechAnalysis> records);
  int GetCount() const { return static_cast<int>(mFrames.size()); }
  int GetLastTime() const { return mFrames.empty() ? 0 : mFrames.back().ms; }
  bool GetLastVoiced() const { return !mFrames.empty() && mFrames.back().cloud.IsVoiced(); }
  /// In any frame.
  bool HasVoice() const;
  /// The level of each voice of the newest frame; none when that is not voiced.
  std::vector<uint8_t> GetLastEnergyBytes() const;

  /// How well the singer's newest frames each match any of the newest here.
  float CalculateScore(const MurvoState& singer, float similarity, float timing) const;
  /// The same for the singer's last two frames and the change between them.
  float CalculatePairScore(const MurvoState& singer, float similarity, float timing) const;
  /// Improves the path by simulated annealing, and returns how little it stretches time.
  float SequentialMatch(const MurvoState& singer, Path& path, int iterations, float similarity,
                        float timing) const;
  /// How alike the frames are along the path.
  float CalculateSequenceScore(const MurvoState& singer, const Path& path, float similarity,
                               float timing) const;
  /// Whether both last began or stopped speaking together; nothing when there is no telling.
  std::optional<float> CalculateTransitionScore(const MurvoState& singer, float timing) const;

 private:
  class Alignment;

  struct Frame {
    int ms = 0;
    PhoneCloud cloud;
  };

  const PhoneCloud& Cloud(int frame) const { return mFrames[frame].cloud; }
  int Time(int frame) const { return mFrames[frame].ms; }
  bool BothHavePairs(const MurvoState& singer) const;
  /// Where the frames begin that count as being now.
  int SlopLimit(const MurvoState& singer, float timing) const;
  float PairScoreAt(int frame, const MurvoState& singer, float similarity, float timing) const;
  float Evenness(const MurvoState& singer, const Path& path, float timing) const;
  /// The last frame before the voicing became what it is, if that was at `sinceMs` or later.
  std::optional<int> LastTransition(int sinceMs) const;

  int mWindowMs;
  std::deque<Frame> mFrames;  ///< Oldest first; no two have the same time.
};
