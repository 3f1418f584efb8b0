#include "engine/math/TempoMap.h"

#include <algorithm>

namespace {

constinit MultiTempoTempoMap gDefaultTempoMap;

}  // namespace

TempoMap* TheTempoMap = &gDefaultTempoMap;

void SetTheTempoMap(TempoMap* map) { TheTempoMap = map ? map : &gDefaultTempoMap; }

void ResetTheTempoMap() { SetTheTempoMap(nullptr); }

TempoMap::~TempoMap() {
  if (TheTempoMap == this) ResetTheTempoMap();
}

float MultiTempoTempoMap::TickToTime(float tick) const {
  return static_cast<float>(PointInForce(&Point::tick, tick).TimeAt(tick));
}

float MultiTempoTempoMap::TimeToTick(float ms) const {
  return static_cast<float>(PointInForce(&Point::ms, ms).TickAt(ms));
}

float MultiTempoTempoMap::GetTempo(int tick) const {
  return static_cast<float>(PointInForce(&Point::tick, tick).msPerBeat);
}

bool MultiTempoTempoMap::AddTempoInfoPoint(int tick, int microsecondsPerBeat) {
  const double earliest = mPoints.empty() ? 0 : mPoints.back().tick;
  if (tick < earliest || microsecondsPerBeat <= 0) return false;
  const double ms = PointInForce(&Point::tick, tick).TimeAt(tick);
  WipeTempoInfoPoints(tick - 1);
  mPoints.push_back({static_cast<double>(tick), ms, microsecondsPerBeat / 1000.0});
  return true;
}

void MultiTempoTempoMap::WipeTempoInfoPoints(int afterTick) {
  while (!mPoints.empty() && mPoints.back().tick > afterTick) mPoints.pop_back();
}

MultiTempoTempoMap::Point MultiTempoTempoMap::PointInForce(double Point::*measure,
                                                           double value) const {
  // The count-in has the tempo that the song starts with.
  const auto next = std::ranges::upper_bound(mPoints, std::max(value, 0.0), {}, measure);
  return next == mPoints.begin() ? Point{} : *(next - 1);
}
