#pragma once

#include <array>
#include <vector>

class Performer;

/// Keeps the two sides of a contest within reach of each other: neither may lead by more than a
/// limit, and of the bonuses that both earn in turn only the difference counts. The game owns it.
class TugOfWar {
 public:
  using Sides = std::array<Performer*, 2>;

  int MaxDelta() const { return mMaxDelta; }
  void SetMaxDelta(int points) { mMaxDelta = points; }
  void Reset() { mRows.clear(); }
  /// Records the bonus that a side earned as its `row`th; Settle credits it.
  void SetBonus(int side, int row, int points);
  /// Credits the bonuses that changed, then holds the leader to the limit.
  void Settle(const Sides& sides);

 private:
  struct BonusRow {
    std::array<int, 2> bonus{};
    int applied = 0;  ///< Positive when credited to side 0, negative for side 1.
    bool dirty = false;
  };

  void SettleRow(BonusRow& row, const Sides& sides) const;
  void EnforceMaxDelta(const Sides& sides) const;

  std::vector<BonusRow> mRows;
  int mMaxDelta = 0;
};
