#include "engine/synth/stream/OggMap.h"

#include <algorithm>

#include "engine/os/BinStream.h"

void OggMap::Read(BinStream& in, int oggBytes) {
  in.SkipRevision();
  mGranularity = in.ReadInRange(1, INT32_MAX);
  const int count = in.ReadCount(2 * sizeof(int32_t));
  if (count == 0) return in.SetFailed("the seek map is empty");

  mEntries.resize(count);
  for (Entry& entry : mEntries) entry = {in.ReadInRange(0, oggBytes), in.ReadInRange(0, INT32_MAX)};
}

OggMap::Entry OggMap::GetSeekPos(int sample) const {
  return mEntries[std::clamp(sample / mGranularity, 0, static_cast<int>(mEntries.size()) - 1)];
}
