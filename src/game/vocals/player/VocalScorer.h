#pragma once

#include "engine/beatmatch/TrackType.h"
#include "game/vocals/player/MurvoState.h"

/// Scores the spoken notes of a song, by comparing the player's speech with that of the song's own
/// singer. A vocal player owns it.
class VocalScorer {
 public:
  explicit VocalScorer(Difficulty difficulty);

  /// Opens the song's reference file. Without one, any speech scores 1, and so do its short pauses.
  void Initialize(std::string_view referencePath) { mEvaluator.UseReferenceFile(referencePath); }
  /// From 0 to 1.
  float ScoreFrame(float songMs, const SpeechAnalysis& sung);

  bool IsLastRefVoiced() const { return mReference.GetLastVoiced(); }
  /// Whether the player was silent where the song's singer is.
  bool IsLastCorrectUnvoiced() const {
    return mHasReference && !mSinger.GetLastVoiced() && !IsLastRefVoiced();
  }

 private:
  static constexpr int kHistoryMs = 375;

  float WeighMeasures();

  float mTiming;
  float mSimilarity;
  float mMatchWeight;
  float mWarpWeight;
  float mTransitionWeight;

  MurvoState mSinger{kHistoryMs};
  MurvoState mReference{kHistoryMs};
  MurvoState::Path mPath;  ///< Each frame's search starts from the last one's result.
  VocalEvaluator mEvaluator;
  bool mHasReference = false;  ///< For the last frame.
};
