#include "game/play/session/TugOfWar.h"

#include <algorithm>
#include <cstdlib>

#include "game/play/scoring/Performer.h"

void TugOfWar::SetBonus(int side, int row, int points) {
  if (row >= std::ssize(mRows)) mRows.resize(row + 1);
  mRows[row].bonus[side] = points;
  mRows[row].dirty = true;
}

void TugOfWar::Settle(const Sides& sides) {
  for (BonusRow& row : mRows) {
    if (std::exchange(row.dirty, false)) SettleRow(row, sides);
  }
  EnforceMaxDelta(sides);
}

void TugOfWar::SettleRow(BonusRow& row, const Sides& sides) const {
  Performer* credited = sides[row.applied < 0];
  credited->ForceScore(credited->GetScore() - std::abs(row.applied));

  const int difference = row.bonus[0] - row.bonus[1];
  const int side = difference < 0;
  Performer* winner = sides[side];
  int credit = std::abs(difference);
  if (!winner->IsNet()) {
    const int room = sides[1 - side]->GetScore() + mMaxDelta - winner->GetScore();
    credit = std::clamp(room, 0, credit);
  }
  row.applied = side == 0 ? credit : -credit;
  winner->ForceScore(winner->GetScore() + credit);
}

void TugOfWar::EnforceMaxDelta(const Sides& sides) const {
  const int limit = std::min(sides[0]->GetScore(), sides[1]->GetScore()) + mMaxDelta;
  for (Performer* side : sides) {
    if (!side->IsNet() && side->GetScore() > limit) side->ForceScore(limit);
  }
}
