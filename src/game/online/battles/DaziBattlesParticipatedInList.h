#pragma once

#include <vector>

#include "engine/system/String.h"

struct DaziBattlesParticipatedInRow {
  int battleID = 0;
  String name;
  int rank = 0;  ///< From 1; 0 for a band that has not been ranked.
  bool flag = false;
  String coverArt;
  int numRanked = 0;
};

/// The battles that a band has played, as the online service has listed them.
class DaziBattlesParticipatedInList {
 public:
  const std::vector<DaziBattlesParticipatedInRow>& GetRowList() const { return mRows; }
  /// Whether a reply has filled it.
  bool IsUpdated() const { return mUpdated; }
  void SetRows(std::vector<DaziBattlesParticipatedInRow> rows) {
    mRows = std::move(rows);
    mUpdated = true;
  }
  void Clear() {
    mRows.clear();
    mUpdated = false;
  }

 private:
  std::vector<DaziBattlesParticipatedInRow> mRows;
  bool mUpdated = false;
};
