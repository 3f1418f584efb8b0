#include "engine/math/BeatMap.h"

#include <algorithm>

#include "engine/math/Scalar.h"
#include "engine/math/SongPos.h"

namespace {

constexpr int kDefaultBeatsPerMeasure = 4;

constinit BeatMap gDefaultBeatMap;

}  // namespace

BeatMap* TheBeatMap = &gDefaultBeatMap;

void SetTheBeatMap(BeatMap* map) { TheBeatMap = map ? map : &gDefaultBeatMap; }

void ResetTheBeatMap() { SetTheBeatMap(nullptr); }

BeatMap::~BeatMap() {
  if (TheBeatMap == this) ResetTheBeatMap();
}

bool BeatMap::AddBeat(int tick, int level) {
  const Mark mark{static_cast<float>(tick), level > 0};
  if (tick < 0 || (!mBeats.empty() && mark.tick <= mBeats.back().tick)) return false;
  mBeats.push_back(mark);
  return true;
}

float BeatMap::Beat(float tick) const {
  if (NumBeats() < 2) return tick / kTicksPerBeat;
  const auto next =
      std::ranges::upper_bound(mBeats.begin() + 1, mBeats.end() - 1, tick, {}, &Mark::tick);
  const auto prev = next - 1;
  return static_cast<float>(prev - mBeats.begin()) +
         (tick - prev->tick) / (next->tick - prev->tick);
}

float BeatMap::BeatToTick(float beat) const {
  if (NumBeats() < 2) return beat * kTicksPerBeat;
  const int prev = std::clamp(TruncateToInt(beat), 0, NumBeats() - 2);
  return Interp(mBeats[prev].tick, mBeats[prev + 1].tick, beat - static_cast<float>(prev));
}

bool BeatMap::IsDownbeat(int beat) const {
  if (mBeats.empty()) return beat % kDefaultBeatsPerMeasure == 0;
  return beat >= 0 && beat < NumBeats() && mBeats[beat].downbeat;
}
