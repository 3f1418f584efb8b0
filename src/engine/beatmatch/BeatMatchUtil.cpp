#include "engine/beatmatch/BeatMatchUtil.h"

#include <algorithm>
#include <climits>

#include "engine/system/SystemConfig.h"

BeatmatchTrackType InstrumentToTrackType(Symbol instrument) {
  if (instrument == "drum") return kBeatmatchDrum;
  if (instrument == "guitar" || instrument == "rhythm" || instrument == "bass") {
    return kBeatmatchGuitar;
  }
  return instrument == "vocals" ? kBeatmatchVocals : kBeatmatchOther;
}

int ConsumeNumber(std::string_view& text) {
  int64_t number = 0;
  for (; !text.empty() && text[0] >= '0' && text[0] <= '9'; text.remove_prefix(1)) {
    number = std::min<int64_t>(number * 10 + (text[0] - '0'), INT_MAX);
  }
  return static_cast<int>(number);
}

bool IsNumberAnywhereInArray(const DataArray* array, int number) {
  return array && std::ranges::any_of(array->Nodes(), [number](const DataNode& node) {
           return node.Type() == kDataInt ? node.Int() == number
                                          : IsNumberAnywhereInArray(node.LiteralArray(), number);
         });
}

float VelocityBucketToDb(int bucket) {
  const DataArray* levels = FindSystemConfig("beatmatcher", "audio", "drum_velocity_to_db");
  return levels ? levels->Array(1)->Float(bucket) : 0;
}
