#pragma once

// An optional rule, switched on by "phrases" in the "beatmatcher" configuration: a player who hits
// every gem of a few bars captures the bars that follow, which then count as played.

#include <vector>

#include "engine/beatmatch/matcher/BeatMatchSink.h"

class DataArray;
class GameGemInfoList;
class SongData;
class TrackWatcher;

struct BarInfo {
  bool HasUnplayedGems(const GameGemInfoList& states) const;

  int firstGem = 0;
  int endGem = 0;  ///< One past the last.
  float startMs = 0;
  float endMs = 0;
};

/// Divides a track into bars.
class BarFinder {
 public:
  /// A gem up to `roundTicks` ahead of a bar line belongs to the next bar.
  BarFinder(const SongData& songData, int track, int roundTicks);

  int NumBars() const { return static_cast<int>(mBars.size()); }
  const BarInfo& Bar(int index) const { return mBars[index]; }
  /// -1 past the last gem.
  int GetBarIndexWithGem(int gem) const;
  /// The bars from `first` to `last`, both included.
  PhraseInfo Span(int first, int last) const;

 private:
  std::vector<BarInfo> mBars;
};

/// Follows one player's results on one track, sets the phrases and awards the captures. The
/// BeatMatcher owns it.
class PhraseCatcher {
 public:
  /// `config` is (phrases (finder (bar <length>)) (capturer (bar <bars after the first>))).
  PhraseCatcher(const DataArray* config, int track, BarFinder bars, const GameGemInfoList& states,
                TrackWatcher& watcher, BeatMatchSink& sink);

  void Start() { ComputeNewPhrase(0); }
  void Jump() { mPhrase.startGem = -1; }
  void Hit(int gem);
  /// For a miss or a pass.
  void Fail(float ms, int gem);

 private:
  bool HasPhrase() const { return mPhrase.startGem != -1; }
  void ComputeNewPhrase(int gem);
  PhraseInfo PhraseAtOrAfter(int gem) const;
  int NextValidStart(int gem) const;
  PhraseInfo ComputeCapturedPhrase(int gem) const;

  int mTrack;
  BarFinder mBars;
  const GameGemInfoList& mStates;
  TrackWatcher& mWatcher;
  BeatMatchSink& mSink;
  int mPhraseBars;
  int mCaptureBars;
  PhraseInfo mPhrase;
};
