#pragma once

#include <span>
#include <vector>

#include "engine/beatmatch/chart/GameGem.h"
#include "engine/beatmatch/chart/TrackTable.h"

class SongData;

/// The gems of one track at one difficulty, in order of time. A GameGemDB owns it.
class GameGemList {
 public:
  /// A gem within `hopoThreshold` ticks of the one before may be a hammer-on.
  GameGemList(int track, int hopoThreshold) : mTrack(track), mHopoThreshold(hopoThreshold) {}

  int Track() const { return mTrack; }
  int NumGems() const { return static_cast<int>(mGems.size()); }
  bool Empty() const { return mGems.empty(); }
  const GameGem& GetGem(int index) const { return mGems[index]; }
  std::span<const GameGem> Gems() const { return mGems; }
  std::span<GameGem> Gems() { return mGems; }

  // The searches all give 0 for an empty list.

  /// A tie goes to the earlier gem.
  int ClosestMarkerIdx(float ms) const;
  /// Both give -1 past the last gem.
  int ClosestMarkerIdxAtOrAfter(float ms) const;
  int ClosestMarkerIdxAtOrAfterTick(int tick) const;
  /// The index of the first gem at or after `ms`, or the number of gems.
  int NumGemsBefore(float ms) const;

  float TimeAt(int index) const { return mGems[index].ms; }
  /// Four seconds on for the last gem.
  float TimeAtNext(int index) const;

  /// Refuses a gem that is earlier than the last.
  bool AddMultiGem(const MultiGemInfo& info);
  /// Whether this gem, if added next, would be a hammer-on without being marked as one.
  bool WillBeNoStrum(const MultiGemInfo& info) const;
  void Finalize() { mGems.shrink_to_fit(); }

  void RecalculateGemTimes(const TempoMap* tempoMap);
  /// Overwrites the gems after `afterTick` with `count` repeats of the source's ticks [srcStart,
  /// srcEnd), beginning at `dstStart`. Gems that are left over pile up on the last one written.
  void CopyGems(int srcStart, int srcEnd, int dstStart, int afterTick, int count,
                const GameGemList* source);

 private:
  int mTrack;
  int mHopoThreshold;
  std::vector<GameGem> mGems;
};

/// The gem lists of all tracks at one difficulty. The song data owns it.
class GameGemDB {
 public:
  GameGemDB(const SongData* songData, int hopoThreshold)
      : mSongData(songData), mHopoThreshold(hopoThreshold) {}

  void AddTrack(int track) { mLists.Add(track, mHopoThreshold); }
  void CopyTrack(int source) { mLists.Share(source); }
  bool AddMultiGem(const MultiGemInfo& info) { return mLists[info.track].AddMultiGem(info); }
  void Finalize();

  GameGemList* GetGemList(int track) const { return &mLists[track]; }

  void RecalculateGemTimes();
  void CopyGems(int srcStart, int srcEnd, int dstStart, int afterTick, int count, int dstTrack,
                int srcTrack);

 private:
  const SongData* mSongData;
  int mHopoThreshold;
  TrackTable<GameGemList> mLists;
};
