#include "backend/battles/Battle.h"

#include <algorithm>

namespace Dideze {

Battle::Battle(QKDaziOpenBattleInfo listing, QKDaziBattleDetails details)
    : mListing(std::move(listing)),
      mDetails(std::move(details)),
      mClosingTime(Time::GetTime() + int64_t{mDetails.timeLeftInSeconds} * Time::kFrequency) {}

QKDaziBattleDetails Battle::Details() const {
  QKDaziBattleDetails details = mDetails;
  details.timeLeftInSeconds = SecondsLeft();
  return details;
}

uint32_t Battle::SecondsLeft() const {
  return static_cast<uint32_t>(std::max<int64_t>(mClosingTime - Time::GetTime(), 0) /
                               Time::kFrequency);
}

void Battle::Record(Entry entry) {
  if (const uint32_t rank = RankOf(entry.band)) {
    if (At(rank).score >= entry.score) return;
    mRanking.erase(mRanking.begin() + (rank - 1));
  }
  entry.recorded = Time::GetTime();
  const auto place = std::ranges::upper_bound(mRanking, entry.score, std::greater(), &Entry::score);
  mRanking.insert(place, std::move(entry));
}

uint32_t Battle::RankOf(const QKGuid& band) const {
  const auto found = std::ranges::find(mRanking, band, &Entry::band);
  return found == mRanking.end() ? 0 : static_cast<uint32_t>(found - mRanking.begin()) + 1;
}

QKDaziBattleRow Battle::RowAt(uint32_t rank) const {
  const Entry& entry = At(rank);
  return {entry.name, entry.score, entry.stars, rank, entry.band, ""};
}

const Battle::Entry* Battle::RivalOf(const QKGuid& band) const {
  if (mRanking.empty()) return nullptr;
  const uint32_t rank = RankOf(band);
  return &At(rank == 0 ? NumRanked() : std::max(rank - 1, 1u));
}

}  // namespace Dideze
