#include "engine/beatmatch/chart/FillInfo.h"

#include "engine/beatmatch/BeatMatchUtil.h"
#include "engine/math/Scalar.h"
#include "engine/math/SongPos.h"

namespace {

int RoundUpToSixtyFourth(int tick) {
  constexpr int kStep = kTicksPerBeat / 16;
  return RoundUp(tick, kStep);
}

}  // namespace

bool FillInfo::AddFill(int startTick, int durationTicks) {
  const int start = RoundUpToSixtyFourth(startTick);
  if (!mFills.empty() && mFills.back().end > start) return false;
  mFills.push_back({start, RoundUpToSixtyFourth(startTick + durationTicks)});
  return true;
}

void FillInfo::WipeFills(int tick) {
  while (!mFills.empty() && mFills.back().end >= tick) mFills.pop_back();
}

bool FillInfo::FillAt(int tick, bool includeEnd) const {
  FillExtent fill;
  return FillAt(tick, fill, includeEnd);
}

bool FillInfo::FillAt(int tick, FillExtent& fill, bool includeEnd) const {
  const auto found = includeEnd ? std::ranges::lower_bound(mFills, tick, {}, &FillExtent::end)
                                : std::ranges::upper_bound(mFills, tick, {}, &FillExtent::end);
  if (found == mFills.end() || found->start > tick) return false;
  fill = *found;
  return true;
}

bool FillInfo::NextFillExtents(int tick, FillExtent& fill) const {
  const auto found = std::ranges::lower_bound(mFills, tick, {}, &FillExtent::start);
  if (found == mFills.end()) return false;
  fill = *found;
  return true;
}

bool FillInfo::FillExtentAtOrBefore(int tick, FillExtent& fill) const {
  const auto after = std::ranges::upper_bound(mFills, tick, {}, &FillExtent::start);
  if (after == mFills.begin()) return false;
  fill = *(after - 1);
  return true;
}

int FillInfo::LanesAt(int tick) const {
  const TickedInfo<int>* lanes = mLanes.InfoAt(tick);
  return lanes ? lanes->value : 0;
}

bool DrumMap::LaneOn(int tick, int lane) {
  return UpdateLanes(tick, mCurrentLanes | SlotBit(lane));
}

bool DrumMap::LaneOff(int tick, int lane) {
  return UpdateLanes(tick, mCurrentLanes & ~SlotBit(lane));
}

bool DrumMap::UpdateLanes(int tick, int lanes) {
  if (lanes == mCurrentLanes) return false;
  mCurrentLanes = lanes;
  if (TickedInfo<int>& last = Lanes().Infos().back(); last.tick == tick) {
    last.value = lanes;
  } else {
    AddLanes(tick, lanes);
  }
  return true;
}
