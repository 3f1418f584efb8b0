#include "game/vocals/player/VocalScorer.h"

#include <algorithm>
#include <cmath>

#include "engine/system/SystemConfig.h"
#include "engine/system/data/DataConvert.h"
#include "game/vocals/player/VocalRules.h"

namespace {

/// From a sound until its analysis.
constexpr float kAnalysisLagMs = 70;
constexpr int kSearchIterations = 75;
/// The path is searched with this much more leeway in time, and judged with this much less.
constexpr float kPathLeeway = 1.5f;

float Weight(Symbol key) { return SystemConfig("scoring", "vocals")->Find<float>(key); }

}  // namespace

VocalScorer::VocalScorer(Difficulty difficulty)
    : mTiming(VocalConfigAt("nonpitch_timing_scale", difficulty)),
      mSimilarity(VocalConfigAt("nonpitch_similar_scale", difficulty)),
      mMatchWeight(Weight("nonpitch_match_weight")),
      mWarpWeight(Weight("nonpitch_warp_weight")),
      mTransitionWeight(Weight("nonpitch_transit_weight")) {}

float VocalScorer::ScoreFrame(float songMs, const SpeechAnalysis& sung) {
  const float ms = songMs - kAnalysisLagMs;
  const auto reference = mEvaluator.GetAnalyses(ms);
  mHasReference = reference.has_value();
  mSinger.Update(static_cast<int>(ms), {&sung, 1});
  if (!reference) return mSinger.HasVoice() ? 1 : 0;
  mReference.Update(static_cast<int>(ms), *reference);
  return WeighMeasures();
}

/// The first two measures also weigh themselves, so that the better of them counts for more.
float VocalScorer::WeighMeasures() {
  const float pair = mReference.CalculatePairScore(mSinger, mSimilarity, mTiming);
  const float evenness = mReference.SequentialMatch(mSinger, mPath, kSearchIterations, mSimilarity,
                                                    mTiming * kPathLeeway);
  const float sequence = evenness * mReference.CalculateSequenceScore(mSinger, mPath, mSimilarity,
                                                                      mTiming / kPathLeeway);
  float sum = mMatchWeight * pair * pair + mWarpWeight * sequence;
  float weights = mMatchWeight * pair + mWarpWeight * std::sqrt(sequence);
  if (const auto transition = mReference.CalculateTransitionScore(mSinger, mTiming)) {
    sum += mTransitionWeight * *transition;
    weights += *transition > 0 ? mTransitionWeight : mTransitionWeight / 2;
  }
  return weights == 0 ? 0 : std::clamp(sum / weights, 0.0f, 1.0f);
}
