#pragma once

#include <array>
#include <span>
#include <vector>

#include "engine/beatmatch/chart/TrackTable.h"

enum BeatmatchPhraseType : int {
  kCommonPhrase,  ///< Earns energy.
  kSoloPhrase,
  kPlayer1Phrase,
  kPlayer2Phrase,
  kNumPhraseTypes,
  kNoPhrase = kNumPhraseTypes,
};

/// A marked stretch of a track. It includes both of its ends.
struct Phrase {
  float EndMs() const { return ms + durationMs; }
  int EndTick() const { return tick + durationTicks; }

  float ms = 0;
  int tick = 0;
  float durationMs = 0;
  int durationTicks = 0;
};

/// The phrases of one type on one track, in order of time.
class PhraseList {
 public:
  void AddPhrase(const Phrase& phrase) { mPhrases.push_back(phrase); }

  std::span<const Phrase> Phrases() const { return mPhrases; }
  int Size() const { return static_cast<int>(mPhrases.size()); }
  bool IsMsInPhrase(float ms) const;
  bool IsTickInPhrase(int tick) const;

 private:
  std::vector<Phrase> mPhrases;
};

/// A track's phrases, by type.
using PhraseListCollection = std::array<PhraseList, kNumPhraseTypes>;

/// The phrases of all tracks at one difficulty. The song data owns it.
class PhraseDB {
 public:
  void AddTrack() { mTracks.Add(); }
  void CopyTrack(int source) { mTracks.Share(source); }
  void AddPhrase(BeatmatchPhraseType type, int track, const Phrase& phrase) {
    mTracks[track][type].AddPhrase(phrase);
  }

  const PhraseList* GetPhraseList(int track, BeatmatchPhraseType type) const {
    return &mTracks[track][type];
  }

 private:
  TrackTable<PhraseListCollection> mTracks;
};
