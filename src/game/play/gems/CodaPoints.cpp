#include "game/play/gems/CodaPoints.h"

#include <algorithm>

#include "engine/math/SongTime.h"
#include "engine/system/SystemConfig.h"

CodaPoints::CodaPoints() {
  const DataArray* coda = SystemConfig("scoring", "coda");
  mPointRate = coda->Find<float>("point_rate");
  mMaxMashMs = coda->Find<float>("max_mash_ms");
}

void CodaPoints::Hit(int lane, float ms, int lanes) {
  const float gathered = std::min(ms - std::exchange(mHitMs[lane], ms), mMaxMashMs);
  const float rate = mPointRate * static_cast<float>(lanes);
  mPoints += static_cast<int>(rate * gathered / kMsPerSecond);
}
