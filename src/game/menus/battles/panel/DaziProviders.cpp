#include "game/menus/battles/panel/DaziProviders.h"

#include <algorithm>

#include "engine/system/MakeString.h"
#include "game/band/tour/DuviData.h"
#include "game/menus/battles/rules/DaziTexts.h"

namespace {

constexpr char kNotYet[] = "...";
/// A list visits every row when it takes a provider, so the service's count has a limit.
constexpr int kMaxRanked = 1'000'000;

}  // namespace

String DaziSetListProvider::Text(int, int data, Symbol slot) const {
  if (slot == "song_name") return mItems[data].title;
  if (slot == "duvi_name") return mItems[data].artist;
  return slot == "item_number" ? MakeString("%d", data + 1) : kBadData;
}

DaziRulesListProvider::DaziRulesListProvider(DaziRules rules, DuviData* band)
    : mRules(std::move(rules)) {
  mBand = band;
}

DaziRulesListProvider::~DaziRulesListProvider() = default;

int DaziRulesListProvider::NumData() const {
  return NumConditions() + static_cast<int>(mRules.modifiers.size());
}

String DaziRulesListProvider::Text(int, int data, Symbol slot) const {
  if (data < NumConditions()) {
    const DaziEntryCondition& condition = mRules.conditions[data];
    return slot == "icon" ? condition.Icon() : condition.RuleString();
  }
  const DaziPerformanceModifier& modifier = mRules.modifiers[data - NumConditions()];
  return slot == "icon" ? modifier.Icon() : modifier.Description();
}

bool DaziRulesListProvider::IsActive(int data) const {
  return data >= NumConditions() || !mBand || mRules.conditions[data].ConditionMet(mBand);
}

String DaziScoresProvider::Text(int, int data, Symbol slot) const {
  constexpr int kUnknown = DaziBattleResultsRow::kUnknown;
  const DaziBattleResultsRow row = Data(data);
  if (slot == "rank")
    return row.rank == kUnknown || row.rank == 0 ? kNotYet : MakeString("%d", row.rank);
  if (slot == "name") return row.bandName.empty() ? kNotYet : row.bandName;
  if (slot == "score") return row.score == kUnknown ? kNotYet : FormatScore(row.score, mMetric);
  if (slot == "star") return mMetric == kWinMetricStars ? "*" : "";
  return kBadData;
}

void DaziScoresProvider::SetTotalRanked(int count) { mNumRows = std::clamp(count, 0, kMaxRanked); }

void DaziScoresProvider::AddCachedData(const std::vector<DaziBattleResultsRow>& rows, int start) {
  if (rows.empty()) return;
  const int64_t first = start == kByRank ? int64_t{rows.front().rank} - 1 : start;
  if (first < 0 || first + std::ssize(rows) > kMaxRanked) return;
  const int count = static_cast<int>(rows.size());
  mNumRows = std::max(mNumRows, static_cast<int>(first) + count);

  for (int done = 0; done < count; done += kRowsPerPage) {
    Page& page = NewPage(PageOf(static_cast<int>(first)) + done);
    std::copy_n(rows.begin() + done, std::min(kRowsPerPage, count - done), page.rows.begin());
  }
}

DaziScoresProvider::Page& DaziScoresProvider::NewPage(int key) {
  std::erase_if(mPages, [key](const Page& page) { return page.key == key; });
  if (mPages.size() == kMaxPages) mPages.pop_back();
  Page& page = mPages.emplace_front();
  page.key = key;
  return page;
}

DaziScoresProvider::Pages::iterator DaziScoresProvider::FindPage(int key) const {
  if (key < 0 || key >= mNumRows) return mPages.end();
  const auto page = std::ranges::find(mPages, key, &Page::key);
  if (page == mPages.end() && mQuery) mQuery(key);
  return page;
}

DaziBattleResultsRow DaziScoresProvider::Data(int row) const {
  const int key = PageOf(row);
  const auto page = row < 0 ? mPages.end() : FindPage(key);
  if (page == mPages.end()) return {};
  mPages.splice(mPages.begin(), mPages, page);
  FindPage(key + kRowsPerPage);
  FindPage(key - kRowsPerPage);
  return page->rows[row - key];
}
