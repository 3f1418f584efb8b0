#include "backend/battles/Battle.h"

#include <algorithm>
#include <chrono>

namespace Dideze {

Time Battle::Now() {
  using std::chrono::milliseconds;
  const auto readCalendar = [] {
    const auto now = std::chrono::system_clock::now().time_since_epoch();
    return Time(std::chrono::duration_cast<milliseconds>(now).count());
  };
  static const int64_t kStart = readCalendar() - Time::GetTime();
  return Time::GetTime() + kStart;
}

Battle::Battle(QKDaziOpenBattleInfo listing, QKDaziBattleDetails details, Time opening)
    : mListing(std::move(listing)), mDetails(std::move(details)), mOpeningTime(opening) {}

QKDaziBattleDetails Battle::Details() const {
  QKDaziBattleDetails details = mDetails;
  details.timeLeftInSeconds = SecondsLeft();
  return details;
}

uint32_t Battle::SecondsLeft() const {
  return static_cast<uint32_t>(std::max<int64_t>(ClosingTime() - Now(), 0) / Time::kFrequency);
}

const Battle::Entry* Battle::Record(Entry entry) {
  if (const uint32_t rank = RankOf(entry.band)) {
    if (At(rank).score >= entry.score) return nullptr;
    mRanking.erase(mRanking.begin() + (rank - 1));
  }
  if (entry.recorded.IsZero()) entry.recorded = Now();
  const auto ranksHigher = [](const Entry& a, const Entry& b) {
    return a.score != b.score ? a.score > b.score : a.recorded < b.recorded;
  };
  const auto place = std::ranges::upper_bound(mRanking, entry, ranksHigher);
  return &*mRanking.insert(place, std::move(entry));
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
