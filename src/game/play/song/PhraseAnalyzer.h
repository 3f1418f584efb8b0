#pragma once

#include <cstdint>
#include <vector>

/// One track's energy phrase, as the chart gives it.
struct RawPhrase {
  int track = 0;
  int startTick = 0;
  int endTick = 0;
  bool individual = false;  ///< Never part of a unison.
  int id = -1;
};

/// Finds the unisons: energy phrases that start at nearly the same time on several tracks get one
/// ID between them. The song database owns one.
class PhraseAnalyzer {
 public:
  /// A phrase joins a group when it starts less than `toleranceTicks` after the group's first.
  explicit PhraseAnalyzer(int toleranceTicks) : mToleranceTicks(toleranceTicks) {}

  void AddInfo(int track, int startTick, int endTick, bool individual);
  /// Once, after all phrases have been added.
  void Analyze();

  /// For each ID, a bit for each track that takes part.
  const std::vector<int>& GetPhrases() const { return mPhrases; }
  /// In the order of their starts.
  const std::vector<RawPhrase>& GetRawPhrases() const { return mRawPhrases; }

 private:
  /// Makes a new ID for those of the raw phrases from `first` up to `last` that have none.
  void SetPhraseIDs(int first, int last, int tracks);

  int mToleranceTicks = 0;
  std::vector<int> mPhrases;
  std::vector<RawPhrase> mRawPhrases;
};
