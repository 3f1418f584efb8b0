#include "game/menus/shell/ContextChecker.h"

#include <algorithm>
#include <vector>

#include "engine/math/Rand.h"
#include "engine/system/data/DataFunc.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"

namespace {

constexpr int kDefaultWeight = 10;

struct WeightedTip {
  int runningTotal = 0;
  Symbol tip;
};

/// Its own, so that machines that agree on a seed show the same tips.
Rand& Generator() {
  static Rand sGenerator;
  return sGenerator;
}

bool Holds(const DataArray& condition, int& weight);

bool AllHold(const DataArray& conditions, int& weight) {
  return std::ranges::all_of(conditions.Nodes(1), [&](const DataNode& condition) {
    return Holds(*condition.Array(&conditions), weight);
  });
}

bool Holds(const DataArray& condition, int& weight) {
  const auto any = [&](auto test) { return std::ranges::any_of(condition.Nodes(1), test); };
  const auto lists = [&](std::string_view text) {
    return any([&](const DataNode& node) { return node.Str(&condition) == text; });
  };
  const Symbol keyword = condition.Sym(0);
  if (keyword == "and") return AllHold(condition, weight);
  if (keyword == "or") {
    return any([&](const DataNode& inner) { return Holds(*inner.Array(&condition), weight); });
  }
  if (keyword == "not") return !Holds(*condition.Array(1), weight);
  if (keyword == "mode_property") {
    return TheGameMode->Property(condition.Sym(1)) == condition.Evaluate(2);
  }
  if (keyword == "diff")
    return lists(DifficultyToSym(TheGameConfig->GetAverageDifficulty()).View());
  if (keyword == "instrument") {
    return any([](const DataNode& part) { return TheGameConfig->IsInstrumentUsed(part.Sym()); });
  }
  if (keyword == "song") return lists(MetaPerformer::Current()->Song().View());
  if (keyword == "artist") return lists(TheSongMgr->SongArtist(MetaPerformer::Current()->Song()));
  if (keyword == "venue") return lists(TheGameConfig->GetVenue().View());
  if (keyword == "city") {
    return TheTour && lists(TheTour->GetWorld().VenueTown(TheGameConfig->GetVenue()).View());
  }
  if (keyword == "unlocked") {
    const TourDuvi* band = TourBand();
    return band && any([band](const DataNode& item) { return band->HasItem(item.Sym()); });
  }
  if (keyword == "weight") {
    weight = condition.Int(1);
    return true;
  }
  return false;
}

}  // namespace

void ContextCheckerInit() {
  DataRegisterFuncs({
      {"random_context",
       [](DataArray* call) { return DataNode(RandomContextSensitiveItem(call->Array(1))); }},
      {"seed_random_context",
       [](DataArray* call) {
         SeedRandomContext(call->Int(1));
         return DataNode(1);
       }},
  });
  SeedRandomContext(RandomInt());
}

int CheckContext(const DataArray* item) {
  int weight = kDefaultWeight;
  return AllHold(*item, weight) ? weight : 0;
}

Symbol RandomContextSensitiveItem(const DataArray* list) {
  std::vector<WeightedTip> tips;
  int total = 0;
  for (const DataNode& node : list->Nodes()) {
    const DataArrayPtr item = node.Array(list);
    const int weight = CheckContext(item);
    if (weight > 0) tips.push_back({total += weight, item->Sym(0)});
  }
  if (tips.empty()) return {};
  return std::ranges::upper_bound(tips, Generator().Int(0, total), {}, &WeightedTip::runningTotal)
      ->tip;
}

void SeedRandomContext(int seed) { Generator().Seed(seed); }
