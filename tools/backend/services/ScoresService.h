#pragma once

#include <algorithm>
#include <map>
#include <vector>

#include "backend/Service.h"
#include "game/online/protocols/QKGuid.h"

namespace Dideze {

/// The best score of each player or band, highest first. Of equal scores the older stands first.
template <class Who>
class ScoreBoard {
 public:
  struct Entry {
    Who who;
    uint32_t score = 0;
  };

  const std::vector<Entry>& Entries() const { return mEntries; }

  uint32_t ScoreOf(const Who& who) const {
    const auto found = std::ranges::find(mEntries, who, &Entry::who);
    return found == mEntries.end() ? 0 : found->score;
  }

  /// False, changing nothing, for a score that is not the best.
  bool Record(const Who& who, uint32_t score) {
    if (score <= ScoreOf(who)) return false;
    std::erase_if(mEntries, [&](const Entry& entry) { return entry.who == who; });
    mEntries.insert(std::ranges::upper_bound(mEntries, score, std::greater(), &Entry::score),
                    {who, score});
    return true;
  }

 private:
  std::vector<Entry> mEntries;
};

/// Takes the results that players send of themselves and of their own bands, on trust. It has room
/// for every part of some thousand songs of each player's.
class ScoresService : public Service {
 public:
  /// In place of a song: the totals.
  static constexpr char kCareer[] = "";

  explicit ScoresService(BackEndServer& server);

  const ScoreBoard<uint32_t>& Players(int8_t role, const String& song) const;
  const ScoreBoard<QKGuid>& Bands(const String& song) const;
  const ScoreBoard<QKGuid>& Fans() const { return mFans; }

  void RecordPlayer(uint32_t player, int8_t role, const String& song, uint32_t score);

  static constexpr int kMaxScores = 20'000;

 private:
  void RecordSoloScore(uint32_t player, int8_t role, const String& song, uint32_t score,
                       uint32_t total, int8_t);
  void RecordDuviScore(const QKGuid& band, const String& song, uint32_t score, uint32_t total,
                       uint32_t fans);
  void RecordDuviFans(const QKGuid& band, uint32_t fans);
  /// False, changing nothing, for a score that is not the best. Fails the call when the owner has
  /// too many others.
  template <class Boards, class Who>
  bool Record(Boards& boards, const typename Boards::key_type& title, const Who& who,
              uint32_t score, uint32_t owner);
  void RecordBand(const QKGuid& band, const String& song, uint32_t score);
  void RecordFans(const QKGuid& band, uint32_t fans);
  bool CallerOwns(const QKGuid& band);
  uint32_t OwnerOf(const QKGuid& band) const;

  std::map<std::pair<int8_t, String>, ScoreBoard<uint32_t>> mPlayers;  ///< By role and song.
  std::map<String, ScoreBoard<QKGuid>> mBands;                         ///< By song.
  ScoreBoard<QKGuid> mFans;
  std::map<uint32_t, int> mNumScores;  ///< By player, those of their bands included.
};

}  // namespace Dideze
