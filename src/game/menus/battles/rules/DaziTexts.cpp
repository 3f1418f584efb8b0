#include "game/menus/battles/rules/DaziTexts.h"

#include "engine/os/file/File.h"
#include "engine/rnd/scene/Resources.h"
#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"
#include "game/band/tour/DuviData.h"
#include "game/hud/meters/BattleUnits.h"

namespace {

struct TimeUnit {
  int seconds;
  const char* singular;
  const char* plural;

  const char* Name(int count) const { return Localize(count == 1 ? singular : plural); }
};

constexpr TimeUnit kTimeUnits[] = {
    {1, "dazi_second", "dazi_seconds"},
    {60, "dazi_minute", "dazi_minutes"},
    {60 * 60, "dazi_hour", "dazi_hours"},
    {24 * 60 * 60, "dazi_day", "dazi_days"},
    {365 * 24 * 60 * 60, "dazi_year", "dazi_years"},
};

using TokenByMetric = const char* const[3];

constexpr TokenByMetric kFriendGoal{"dazi_mini_rank_vs_friend_score",
                                    "dazi_mini_rank_vs_friend_streak",
                                    "dazi_mini_rank_vs_friend_mult"};
constexpr TokenByMetric kOverallGoal{
    "dazi_mini_rank_overall_score", "dazi_mini_rank_overall_streak", "dazi_mini_rank_overall_mult"};
constexpr TokenByMetric kTop100Goal{"dazi_mini_rank_top100_score", "dazi_mini_rank_top100_streak",
                                    "dazi_mini_rank_top100_mult"};

}  // namespace

String FormatScore(int value, WinMetric metric) {
  switch (metric) {
    case kWinMetricScore:
    case kWinMetricStreak:
      return LocalizeSeparatedInt(value);
    case kWinMetricStars:
      return MakeString("%.2f", static_cast<float>(value) / kBattleUnitsPerStar);
  }
  return kBadData;
}

String SecondsToTimeString(int seconds) {
  size_t largest = 1;
  while (largest + 1 < std::size(kTimeUnits) && seconds >= kTimeUnits[largest + 1].seconds)
    ++largest;
  const TimeUnit& large = kTimeUnits[largest];
  const TimeUnit& small = kTimeUnits[largest - 1];

  const int numLarge = seconds / large.seconds;
  const int numSmall = seconds % large.seconds / small.seconds;
  if (numSmall == 0)
    return MakeString(Localize("dazi_time_value2"), numLarge, large.Name(numLarge));
  return MakeString(Localize("dazi_time_value"), numLarge, large.Name(numLarge), numSmall,
                    small.Name(numSmall));
}

String CoverArtPath(std::string_view name) {
  const String path = MakeString("ui/tour_challenge/cover_art/%s_keep.png", name);
  return FileIsPlainName(name) && FileGetStat(CacheResource(path, nullptr)) ? path : String();
}

String DaziMiniRankings::Description(WinMetric metric) const {
  const auto goal = [&](TokenByMetric& tokens, const auto&... more) -> String {
    if (metric < kWinMetricScore || metric > kWinMetricStars) return kBadCondition;
    return MakeString(Localize(tokens[metric]), FormatScore(mText.Number(1), metric), more...);
  };
  switch (mText.Kind()) {
    case 'a':
      return goal(kFriendGoal, mText.Field(2));
    case 'b':
      return goal(kOverallGoal);
    case 'c':
      return goal(kTop100Goal, mText.Field(2), LocalizeOrdinal(mText.Number(3)));
    case 'd':
      return Localize("dazi_mini_rank_champ");
    case 'e':
      return Localize("dazi_mini_rank_no_rank");
    default:
      return kBadCondition;
  }
}
