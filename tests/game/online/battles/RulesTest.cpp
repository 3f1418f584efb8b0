#include "game/band/songs/SongMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/menus/battles/news/DaziNewsItem.h"
#include "game/menus/battles/panel/DaziProviders.h"
#include "game/menus/battles/rules/DaziTexts.h"
#include "game/online/battles/BattleTest.h"
#include "game/online/records/DaziRecords.h"

namespace {

using BattleRules = BattleTest;

DaziRules Rules(const String& conditions, const String& modifiers = "", const char* metric = "") {
  DaziBattleDetails details;
  details.Answer()->entryConditions = conditions;
  details.Answer()->performanceModifiers = modifiers;
  details.Answer()->winMetric = metric;
  return DaziRules::Of(details);
}

String Listed(const DaziRules& rules) {
  const DaziRulesListProvider rows(rules, nullptr);
  String text;
  for (int row = 0; row < rows.NumData(); ++row) {
    text += rows.Text(row, row, "icon") + " " + rows.Text(row, row, "rule") + ";";
  }
  return text;
}

TEST_F(BattleRules, AreReadFromTheirCodesAndAppliedToAnEvent) {
  EXPECT_EQ(Listed(Rules("|Idrums||Inone|Ikazoo|Z1|F", "W1|X|Mexpert", "M")),
            "D Needs a drummer;! At least 0 fans;S The most stars win;! Expert only;");
  EXPECT_EQ(Listed(Rules("S" + String(253, '0') + "123|A")),
            "! At least 1 stars to your name;! One player only;");
  EXPECT_TRUE(Rules("", "", "Q").IsEmpty());

  TourChallengeEvent event(*TheSongMgr, "event");
  Rules("Ibass|Ivocals", "B|D|Mhard|Mfiendish", "L").Apply(&event);
  const TourEvent::Rules& rules = event.GetRules();
  EXPECT_TRUE(rules.noBackFromBrink && rules.noOverdrive && !rules.noCrowdMeter);
  EXPECT_EQ(rules.winMetric, kWinMetricStreak);
  EXPECT_EQ(rules.requiredPart, "bass");
  EXPECT_EQ(rules.minDifficulty, kDifficultyHard);
  EXPECT_EQ(Listed(Rules("", "Mfiendish")), "! bad condition;");
}

TEST_F(BattleRules, ConditionsGoByThePlayersAndTheirBand) {
  Seat({"wii_roguitar", "wii_rodrums"});
  for (const char* met : {"", "Iguitar|Idrum", "Ibass", "F0|S0"}) {
    EXPECT_EQ(Rules(met).FirstFailed(mBand), nullptr) << met;
  }
  for (const char* failed : {"A", "Ivocals", "Iguitar|Ibass", "F1", "S1"}) {
    const DaziRules rules = Rules(failed);
    EXPECT_EQ(rules.FirstFailed(mBand), &rules.conditions.back()) << failed;
  }
  EXPECT_NE(Rules("F0").FirstFailed(nullptr), nullptr);
  EXPECT_FALSE(DaziRulesListProvider(Rules("F1"), mBand).IsActive(0));
  EXPECT_TRUE(DaziRulesListProvider(Rules("F1"), nullptr).IsActive(0));
}

TEST_F(BattleRules, TheServicesCodesBecomeSentences) {
  const auto goal = [](const char* code, WinMetric metric) {
    return DaziMiniRankings(code).Description(metric);
  };
  const auto news = [](const char* code) {
    const DaziNewsItem item(code, "");
    return item.GetHeadline() + ": " + item.GetBody();
  };
  const std::pair<String, const char*> kCases[] = {
      {SecondsToTimeString(59), "0 minutes, 59 seconds"},
      {SecondsToTimeString(3600), "1 hour"},
      {SecondsToTimeString(90'061), "1 day, 1 hour"},
      {SecondsToTimeString(2 * 31'536'000 + 86'400), "2 years, 1 day"},
      {goal("c|12345|Them|3", kWinMetricScore), "Beat 12,345 by Them for 3rd place."},
      {goal("b|425", kWinMetricStars), "Beat 4.25 stars to move up."},
      {goal("a|7", kWinMetricStreak), "Beat a streak of 7 to pass your friends ."},
      {goal("b|1", static_cast<WinMetric>(3)), "bad condition"},
      {goal("", kWinMetricScore), "bad condition"},
      {news("a|Duel|12|2"),
       "Duel is over: Your band came 12th overall, and 2nd among your friends."},
      {news("b||Duel|1|3|125"),
       "1 friend has passed you in Duel: You are 3rd among your friends, with 2 minutes, 5 seconds "
       "to go."},
      {news("d|%s"), "New battle: %s: Be the first of your friends to play it."},
      {news("d|Duel|2"), "New battle: Duel: 2 of your friends have played it."},
      {news("z"), "invalid news item: invalid news item"},
      {CoverArtPath("storm"), "ui/tour_challenge/cover_art/storm_keep.png"},
      {CoverArtPath("../cover_art/storm"), ""},
      {CoverArtPath("unknown"), ""},
  };
  for (const auto& [text, expected] : kCases) EXPECT_EQ(text, expected);
}

TEST(BattleRanking, HoldsThePagesLastReadAndAsksForTheOthers) {
  const auto ranks = [](int first, int count) {
    std::vector<DaziBattleResultsRow> rows(count);
    for (DaziBattleResultsRow& row : rows) row.rank = first++;
    return rows;
  };
  DaziScoresProvider ranking;
  std::vector<int> asked;
  ranking.SetQueryCallback([&](int first) { asked.push_back(first); });
  ranking.AddCachedData(ranks(33, 20), DaziScoresProvider::kByRank);
  EXPECT_EQ(ranking.NumData(), 52);
  EXPECT_EQ(ranking.Data(51).rank, 52);
  EXPECT_EQ(ranking.Data(52).rank, -1);
  EXPECT_EQ(ranking.Data(64).rank, -1);
  EXPECT_TRUE(asked.empty());
  EXPECT_EQ(ranking.Data(32).rank, 33);
  EXPECT_EQ(asked, std::vector{16});

  // Fifteen pages more push out that of row 48, which was read before that of row 32.
  ranking.AddCachedData(ranks(161, 15 * 16), DaziScoresProvider::kByRank);
  asked.clear();
  EXPECT_EQ(ranking.Data(48).rank, -1);
  EXPECT_EQ(asked, std::vector{48});
  EXPECT_EQ(ranking.Data(32).rank, 33);

  for (const int wild : {INT32_MIN, 0, INT32_MAX - 1})
    ranking.AddCachedData(ranks(wild, 1), DaziScoresProvider::kByRank);
  EXPECT_EQ(ranking.NumData(), 400);
}

}  // namespace
