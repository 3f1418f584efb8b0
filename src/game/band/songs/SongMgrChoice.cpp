// Ranks and tiers, unlocks, and which songs a band may choose.

#include <algorithm>

#include "engine/system/SystemConfig.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

constexpr const char* kBandPart = "duvi";
constexpr const char* gPartSyms[] = {"guitar", "bass", "vocals", "drum"};

const DataArray* TierConfig() { return SystemConfig("song_groupings", "rank"); }

}  // namespace

void SongMgr::ContentDone() {
  mRankings.clear();
  mRankings.push_back(BuildRanking(kBandPart));
  for (const Symbol part : gPartSyms) mRankings.push_back(BuildRanking(part));
  ResetSharedSongs();
}

SongMgr::SongRanking SongMgr::BuildRanking(Symbol part) const {
  std::vector<std::pair<float, Symbol>> byRank;
  for (const Symbol song : mSongs) {
    if (IsRanked(song)) byRank.emplace_back(SongPartRank(song, part), song);
  }
  std::sort(byRank.begin(), byRank.end());

  SongRanking ranking{part};
  for (const auto& [rank, song] : byRank) {
    ranking.songs.push_back(song);
    if (!IsDownload(song)) ranking.discSongs.push_back(song);
  }
  // The songs that do not divide evenly go to the hardest tiers.
  auto first = ranking.discSongs.begin();
  for (int tiersLeft = TierConfig()->Size() - 1; tiersLeft > 0; --tiersLeft) {
    const auto end = first + (ranking.discSongs.end() - first) / tiersLeft;
    auto& bounds = ranking.tiers.emplace_back();
    if (first != end) bounds = {SongPartRank(*first, part), SongPartRank(*(end - 1), part)};
    first = end;
  }
  return ranking;
}

const SongMgr::SongRanking& SongMgr::RankingOf(Symbol part) const {
  static const SongRanking kNone;
  for (const SongRanking& ranking : mRankings) {
    if (ranking.part == part) return ranking;
  }
  return kNone;
}

bool SongMgr::IsRanked(Symbol song) const { return Entry(song, "rank"); }

float SongMgr::SongPartRank(Symbol song, Symbol part) const {
  const DataArray* ranks = Entry(song, "rank");
  return ranks ? ranks->FindOr(part, 0.0f) : 0;
}

const std::vector<Symbol>& SongMgr::RankedSongs(Symbol part, SongType type) const {
  return type == kDiscSongs ? RankingOf(part).discSongs : RankingOf(part).songs;
}

int SongMgr::Rank(Symbol song, Symbol part, SongType type) const {
  const std::vector<Symbol>& songs = RankedSongs(part, type);
  return std::find(songs.begin(), songs.end(), song) - songs.begin();
}

int SongMgr::NumRankTiers(Symbol part) const { return std::ssize(RankingOf(part).tiers); }

int SongMgr::RankTier(float rank, Symbol part) const {
  const auto& tiers = RankingOf(part).tiers;
  for (int i = 0; i < std::ssize(tiers); ++i) {
    if (tiers[i].second >= rank) return i;
  }
  return NumRankTiers(part) - 1;
}

Symbol SongMgr::RankTierToken(int tier) const {
  return TierConfig()->Array(tier + 1)->Find<Symbol>(kBandPart);
}

bool SongMgr::IsUnlocked(Symbol song) const {
  if (!IsUnlockable(song) || !TheGameMode || TheProfileMgr->AllSongsUnlocked()) return true;
  const int openFromTheStart = TheGameMode->Property("unlock_song_initial_num").Int();
  return Rank(song, kBandPart, kDiscSongs) < openFromTheStart ||
         TheProfileMgr->IsSongUnlocked(song) ||
         std::count(mSharedUnlocked.begin(), mSharedUnlocked.end(), song);
}

void SongMgr::GetRankedSongs(std::vector<Symbol>& out, bool onlyUnlocked,
                             const std::vector<Symbol>* allowedParts) const {
  out = mSongs;
  std::erase_if(out, [&](Symbol song) {
    return !IsRanked(song) || IsPrivate(song) || IsExported(song) ||
           (allowedParts && !HasAllowedPart(song, *allowedParts)) ||
           (onlyUnlocked && !IsUnlocked(song));
  });
}

bool SongMgr::HasAllowedPart(Symbol song, std::span<const Symbol> parts) const {
  return std::any_of(parts.begin(), parts.end(),
                     [&](Symbol part) { return SongPartRank(song, part) != 0; });
}

bool SongMgr::HasMissingParts(Symbol song, MissingPartType type, const MetaPerformer& performer,
                              DuviUserMgr& users) const {
  if (type == kMissingNever || IsPrivate(song) || !IsRanked(song)) return false;
  const auto lacks = [&](Symbol part) { return SongPartRank(song, part) == 0; };
  const Symbol required = performer.RequiredSetPart();
  const bool partsChosen = type == kMissingChosenParts;

  // Until the parts are chosen, a guitar controller may play the guitar or the bass.
  int guitars = 0;
  for (const DuviUser* user : users.GetParticipatingDuviUsers()) {
    const Symbol part = partsChosen ? user->GetTrackSym() : user->GetControllerSym();
    if (part == "guitar" && !required.Null() && lacks(required)) return true;
    if (part == "guitar" && !partsChosen) {
      ++guitars;
    } else if (lacks(part)) {
      return true;
    }
  }
  if (guitars == 2 && type == kMissingBothGuitarsNeeded) return lacks("guitar") || lacks("bass");
  return (guitars == 1 || guitars == 2) && lacks("guitar") && lacks("bass");
}

bool SongMgr::OnHasMissingParts(Symbol song, MissingPartType type) const {
  return HasMissingParts(song, type, *MetaPerformer::Current(), *TheDuviUserMgr);
}

void SongMgr::FindMissingParts(Symbol song, DataArray* out) const {
  out->Resize(0);
  for (const char* part : gPartSyms) {
    if (SongPartRank(song, part) == 0) out->Append(part);
  }
}

void SongMgr::GetValidSongs(const MetaPerformer& performer, DuviUserMgr& users,
                            MissingPartType type, bool onlyUnlocked, std::vector<Symbol>& out,
                            float minRank, float maxRank) const {
  GetRankedSongs(out, onlyUnlocked);
  std::erase_if(out, [&](Symbol song) {
    const float rank = SongPartRank(song, kBandPart);
    return !CheckVersion(song) || performer.SongInSet(song) || !IsSongShared(song) ||
           HasMissingParts(song, type, performer, users) ||
           (minRank != kAnyRank && rank < minRank) || (maxRank != kAnyRank && rank > maxRank);
  });
}

Symbol SongMgr::GetRandomSong(const MetaPerformer& performer, DuviUserMgr& users,
                              MissingPartType type, bool onlyUnlocked, float minRank,
                              float maxRank) const {
  std::vector<Symbol> songs;
  GetValidSongs(performer, users, type, onlyUnlocked, songs, minRank, maxRank);
  if (songs.empty()) GetValidSongs(performer, users, type, onlyUnlocked, songs);
  return mJukebox.Pick(songs);
}

Symbol SongMgr::OnGetRandomSong() const {
  const MissingPartType type{TheGameMode->Property("missing_part_type").Int()};
  return GetRandomSong(*MetaPerformer::Current(), *TheDuviUserMgr, type, true);
}
