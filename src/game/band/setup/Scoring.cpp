#include "game/band/setup/Scoring.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "engine/math/SongPos.h"
#include "engine/system/SystemConfig.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/users/DuviUser.h"

Scoring* TheScoring = nullptr;

namespace {

std::vector<Scoring::StreakList> ReadLadders(const DataArray* config) {
  std::vector<Scoring::StreakList> ladders;
  for (int i = 1; i < config->Size(); ++i) {
    const DataArrayPtr ladder = config->Array(i);
    ladders.push_back({.name = ladder->Sym(0), .items = {}});
    for (const DataNode& node : ladder->Nodes(1)) {
      const DataArrayPtr step = node.Array(ladder);
      ladders.back().items.push_back({step->Int(0), step->Float(1)});
    }
  }
  return ladders;
}

int NumInstrsInBitfield(int instruments) {
  return std::popcount(static_cast<uint16_t>(instruments));
}

bool MatchInstruments(int instruments, const DataArray* parts) {
  return parts->Size() == NumInstrsInBitfield(instruments) &&
         std::ranges::all_of(parts->Nodes(), [&](const DataNode& part) {
           return instruments & (1 << SymToTrackType(part.Sym(parts)));
         });
}

}  // namespace

Scoring::Scoring()
    : mConfig(SystemConfig("scoring")),
      mStreakMultLists(ReadLadders(mConfig->FindArray("streaks", "multipliers"))),
      mUnisonReward(mConfig->FindArray("unison_phrase")->Find<float>("reward")),
      mUnisonPenalty(mConfig->FindArray("unison_phrase")->Find<float>("penalty")) {
  for (const DataNode& node : mConfig->FindArray("points")->Nodes(1)) {
    const DataArrayPtr part = node.Array(mConfig);
    mPointsInfo[SymToTrackType(part->Sym(0))] = {part->Find<int>("head"), part->Find<int>("tail")};
  }
  TheScoring = this;
}

Scoring::~Scoring() { TheScoring = nullptr; }

int Scoring::GetTailPoints(TrackType type, int durationTicks) const {
  const float beats = static_cast<float>(durationTicks) / kTicksPerBeat;
  return static_cast<int>(std::lround(beats * static_cast<float>(mPointsInfo[type].tail)));
}

const Scoring::StreakList* Scoring::GetStreakMultList(Symbol type) const {
  static const Symbol kDefault("default");
  const auto list = std::ranges::find(mStreakMultLists, type, &StreakList::name);
  if (list != mStreakMultLists.end()) return &*list;
  return type == kDefault ? nullptr : GetStreakMultList(kDefault);
}

int Scoring::GetStreakMult(int streak, Symbol type) const {
  float multiplier = 0;
  for (const StreakItem& step : GetStreakMultList(type)->items) {
    if (step.minStreak > streak) break;
    multiplier = step.value;
  }
  return static_cast<int>(multiplier);
}

float Scoring::GetPartialStreakFraction(int streak, Symbol type) const {
  int previous = 0;
  for (const StreakItem& step : GetStreakMultList(type)->items) {
    if (streak < step.minStreak) {
      return static_cast<float>(streak - previous) / static_cast<float>(step.minStreak - previous);
    }
    previous = step.minStreak;
  }
  return 1;
}

int Scoring::GetNotesPerMultiplier(Symbol type) const {
  const StreakList* list = GetStreakMultList(type);
  return list && list->items.size() >= 2 ? list->items[1].minStreak : 0;
}

DataArray* Scoring::GetCrowdConfig(Difficulty difficulty, const DuviUser* user) const {
  const DataArray* parts = mConfig->FindArray("crowd")->FindArray(difficulty);
  DataArray* own = user ? parts->FindArray(user->GetTrackSym(), false) : nullptr;
  return own ? own : parts->FindArray("default");
}

float Scoring::GetSoloGemReward() const {
  return mConfig->FindArray("solo", "guitar")->Find<float>("reward");
}

float Scoring::GetSoloGemPenalty() const {
  return mConfig->FindArray("solo", "guitar")->Find<float>("penalty");
}

const DataArray* Scoring::GetMultiplierThresholds(int instruments) const {
  for (const DataNode& node : mConfig->FindArray("star_ratings", "duvi_thresholds")->Nodes(1)) {
    const DataArray* row = node.LiteralArray();
    if (MatchInstruments(instruments, row->Array(0))) return row;
  }
  return nullptr;
}

int Scoring::GetNumStars(int score, const StarBasis& basis) const {
  if (basis.basePoints <= 0) return 0;
  return std::max(1, static_cast<int>(GetNumStarsFloat(score, basis, true)));
}

float Scoring::GetNumStarsFloat(int score, const StarBasis& basis, bool useDifficulty) const {
  const DataArray* baseShares = GetMultiplierThresholds(basis.instruments);
  if (!baseShares || basis.basePoints <= 0) return 0;
  const DataArray* ratings = mConfig->FindArray("star_ratings");
  const DataArray* bonusShares = ratings->FindArray("bonus_thresholds");
  const DataArrayPtr difficulties = ratings->FindArray("difficulty_thresholds")->Array(1);
  const int difficulty = useDifficulty ? TheGameConfig->GetAverageDifficulty() : kNumDifficulties;

  const auto points = static_cast<float>(score);
  float next = 0;
  for (int stars = baseShares->Size() - 1; stars >= 1; --stars) {
    if (useDifficulty && difficulty < difficulties->Int(stars - 1)) continue;
    const float threshold = static_cast<float>(basis.basePoints) * baseShares->Float(stars) +
                            static_cast<float>(basis.bonusPoints) * bonusShares->Float(stars);
    if (points >= threshold) {
      return static_cast<float>(stars) +
             (next == 0 ? 0 : (points - threshold) / (next - threshold));
    }
    next = threshold;
  }
  return next > 0 ? points / next : 0;
}

int Scoring::GetScoreForStars(int stars, const StarBasis& basis) const {
  const DataArray* baseShares = GetMultiplierThresholds(basis.instruments);
  if (!baseShares) return 0;
  return static_cast<int>(static_cast<float>(basis.basePoints) * baseShares->Float(stars)) + 1;
}

Symbol Scoring::GetStarRating(int stars) const {
  if (stars == 0) return {};
  return mConfig->FindArray("star_ratings", "symbols")->Array(1)->Sym(stars - 1);
}

SoloAward Scoring::GetSoloAward(int percent, Symbol part) const {
  const DataArray* awards = mConfig->FindArray("solo", part, "awards");
  for (int i = awards->Size() - 1; i >= 1; --i) {
    const DataArrayPtr row = awards->Array(i);
    if (row->Int(0) <= percent) return {row->Int(1), row->Sym(2)};
  }
  return {};
}
