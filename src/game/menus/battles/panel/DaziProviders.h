#pragma once

// The rows of a battle's lists. The battle's panel owns the providers, and what they refer to.

#include <array>
#include <functional>
#include <list>

#include "engine/obj/ObjPtr.h"
#include "engine/ui/list/ListProvider.h"
#include "game/menus/battles/rules/DaziRules.h"
#include "game/online/records/DaziLists.h"

/// A provider whose rows have no pictures.
class DaziTextProvider : public ListProviderObject {
 public:
  RndMat* Mat(int, int, Symbol) const override { return nullptr; }
};

struct DaziSetListItem {
  String title;
  Symbol song;
  String artist;
  bool available = false;
};

class DaziSetListProvider : public DaziTextProvider {
 public:
  explicit DaziSetListProvider(std::vector<DaziSetListItem> items) : mItems(std::move(items)) {}

  int NumData() const override { return static_cast<int>(mItems.size()); }
  String Text(int showing, int data, Symbol slot) const override;

 private:
  std::vector<DaziSetListItem> mItems;
};

/// The conditions, of which those that the band fails are inactive, and then the modifiers.
class DaziRulesListProvider : public DaziTextProvider {
 public:
  /// `band` may be null.
  DaziRulesListProvider(DaziRules rules, DuviData* band);
  ~DaziRulesListProvider() override;

  int NumData() const override;
  String Text(int showing, int data, Symbol slot) const override;
  bool IsActive(int data) const override;

 private:
  int NumConditions() const { return static_cast<int>(mRules.conditions.size()); }

  DaziRules mRules;
  ObjPtr<DuviData> mBand{this};
};

/// A ranking, of which only the pages that were read last are held. Reading a row asks for its page
/// if that is missing, and otherwise for the pages on either side.
class DaziScoresProvider : public DaziTextProvider {
 public:
  static constexpr int kRowsPerPage = 16;
  static constexpr size_t kMaxPages = 16;
  /// For AddCachedData: the rows stand where their ranks say.
  static constexpr int kByRank = -1;

  /// Takes the first row of a missing page.
  using QueryCallback = std::function<void(int)>;

  /// The first row of the page that has `row`.
  static int PageOf(int row) { return row - row % kRowsPerPage; }

  int NumData() const override { return mNumRows; }
  String Text(int showing, int data, Symbol slot) const override;

  void SetMetric(WinMetric metric) { mMetric = metric; }
  void SetQueryCallback(QueryCallback query) { mQuery = std::move(query); }
  void SetTotalRanked(int count);
  /// The rows are in the order of their ranks, from the start of a page.
  void AddCachedData(const std::vector<DaziBattleResultsRow>& rows, int start);

  /// A default row while its page is missing.
  DaziBattleResultsRow Data(int row) const;
  VtGuid DuviGuid(int row) const { return Data(row).band; }

 private:
  struct Page {
    int key = 0;
    std::array<DaziBattleResultsRow, kRowsPerPage> rows;
  };
  using Pages = std::list<Page>;

  /// Asks for a page of the ranking that is not held.
  Pages::iterator FindPage(int key) const;
  Page& NewPage(int key);

  WinMetric mMetric = kWinMetricScore;
  QueryCallback mQuery;
  int mNumRows = 0;
  mutable Pages mPages;  ///< The most recently used first.
};
