#pragma once

#include <vector>

#include "game/online/protocols/QKDaziRecords.h"
#include "middleware/base/Time.h"

namespace Dideze {

/// One battle and its ranking, in which each band has its best result. Owned by the BattlesService.
class Battle {
 public:
  struct Entry {
    QKGuid band;
    String name;
    String logo;
    uint32_t owner = 0;  ///< 0 for a band of the configuration's.
    uint32_t score = 0;
    uint32_t stars = 0;
    Time recorded;  ///< Now, unless it is given.

    static constexpr std::tuple kFields{&Entry::band,    &Entry::name,  &Entry::logo,
                                        &Entry::owner,   &Entry::score, &Entry::stars,
                                        &Entry::recorded};
  };

  /// Milliseconds since 1970, which is what all times of battles are. It passes as Time does.
  static Time Now();

  /// It opens at `opening`, for `details.timeLeftInSeconds`.
  Battle(QKDaziOpenBattleInfo listing, QKDaziBattleDetails details, Time opening = Now());

  const QKDaziOpenBattleInfo& Listing() const { return mListing; }
  QKDaziBattleDetails Details() const;
  Time ClosingTime() const {
    return mOpeningTime + int64_t{mDetails.timeLeftInSeconds} * Time::kFrequency;
  }
  uint32_t SecondsLeft() const;
  bool IsOpen() const { return SecondsLeft() > 0; }

  /// Keeps it, and gives it as kept, if it is the band's best; or else gives null. Of equal
  /// results, the earlier ranks higher.
  const Entry* Record(Entry entry);
  /// The best first.
  const std::vector<Entry>& Ranking() const { return mRanking; }
  uint32_t NumRanked() const { return static_cast<uint32_t>(mRanking.size()); }
  /// From 1; 0 for a band that has not played.
  uint32_t RankOf(const QKGuid& band) const;
  const Entry& At(uint32_t rank) const { return mRanking[rank - 1]; }
  QKDaziBattleRow RowAt(uint32_t rank) const;
  /// The result to beat: the next above the band's, or its own while it leads. Null while nobody
  /// has played.
  const Entry* RivalOf(const QKGuid& band) const;

 private:
  QKDaziOpenBattleInfo mListing;
  QKDaziBattleDetails mDetails;
  Time mOpeningTime;
  std::vector<Entry> mRanking;
};

}  // namespace Dideze
