#pragma once

#include <span>
#include <vector>

#include "engine/beatmatch/chart/TickedInfo.h"

/// In ticks.
struct FillExtent {
  int start = 0;
  int end = 0;

  bool operator==(const FillExtent&) const = default;
};

/// The stretches of a track where the player improvises (drum fills and the coda), and the lanes
/// that each uses. The song data owns one for each track.
class FillInfo {
 public:
  /// Rounds both ends up to a sixty-fourth note. Refuses a fill that overlaps the last.
  bool AddFill(int startTick, int durationTicks);
  bool AddLanes(int tick, int lanes) { return mLanes.AddInfo(tick, lanes); }
  /// Removes the fills that end at or after `tick`.
  void WipeFills(int tick);

  std::span<const FillExtent> Fills() const { return mFills; }
  bool FillAt(int tick, bool includeEnd) const;
  bool FillAt(int tick, FillExtent& fill, bool includeEnd) const;
  /// The first fill that starts at or after `tick`.
  bool NextFillExtents(int tick, FillExtent& fill) const;
  /// The last fill that starts at or before `tick`.
  bool FillExtentAtOrBefore(int tick, FillExtent& fill) const;
  /// A mask of lanes.
  int LanesAt(int tick) const;

 protected:
  TickedInfoCollection<int>& Lanes() { return mLanes; }

 private:
  TickedInfoCollection<int> mLanes;
  std::vector<FillExtent> mFills;
};

using DrumFillInfo = FillInfo;

/// The lanes that a drum track's map notes switch on and off over time.
class DrumMap : public DrumFillInfo {
 public:
  DrumMap() { AddLanes(0, 0); }

  /// Both refuse a lane that is in that state already.
  bool LaneOn(int tick, int lane);
  bool LaneOff(int tick, int lane);

 private:
  bool UpdateLanes(int tick, int lanes);

  int mCurrentLanes = 0;
};
