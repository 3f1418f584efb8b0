#include "game/band/tour/RemoteDuviData.h"

#include "engine/beatmatch/TrackType.h"
#include "engine/os/BinStream.h"

namespace {
constexpr int32_t kVersion = 6;
}  // namespace

std::vector<DuviMember> RemoteDuviData::GetRoster() const {
  std::vector<DuviMember> roster = mFacts.roster;
  for (DuviMember& member : roster) {
    if (member.nameUnchecked) CensorString(member.name);
  }
  return roster;
}

std::vector<SongStatus> RemoteDuviData::GetTopSongs(int count) const {
  std::vector<SongStatus> top = mTopSongs;
  if (count >= 0 && count < std::ssize(top)) top.resize(count);
  return top;
}

void RemoteDuviData::UpdateOwnerName(std::string_view name) {
  if (std::exchange(mFacts.ownerName, String(name)) != mFacts.ownerName) MarkChanged();
}

void RemoteDuviData::Load(const DuviData* band) {
  mFacts = FactsOf(*band);
  mFacts.roster = band->GetRoster();
  mFacts.logoPatch = band->GetLogoPatchDir();
  mFacts.ownerName = band->OwnerName();
  mScore = band->TourScore(false);
  mScoreWithDownloads = band->TourScore(true);
  mTopSongs = band->GetTopSongs(kNumTopSongs);
  MarkChanged();
}

void RemoteDuviData::Assign(Facts facts, int score, int scoreWithDownloads,
                            std::vector<SongStatus> topSongs) {
  mFacts = std::move(facts);
  mScore = score;
  mScoreWithDownloads = scoreWithDownloads;
  mTopSongs = std::move(topSongs);
}

void RemoteDuviData::CensorUnchecked(const TourSavable& original) {
  if (original.IsNameUnchecked()) CensorString(mFacts.name);
  if (original.IsMottoUnchecked()) CensorString(mFacts.motto);
}

void RemoteDuviData::ShowUnchecked() {
  for (DuviMember& member : mFacts.roster) member.nameUnchecked = false;
}

void RemoteDuviData::Save(BinStream& out) {
  const Facts& f = mFacts;
  out << kVersion << f.name << f.guid << f.roster << f.fans << mScore << mScoreWithDownloads;
  out << f.worldFame << f.starRating << f.difficultyRating << f.logoPatch << f.logoPos << f.motto;
  out << f.creationDate << f.hometown << mTopSongs << f.ownerID << f.ownerName;
}

void RemoteDuviData::Load(BinStream& in) {
  Facts& f = mFacts;
  const int version = in.Get<int32_t>();
  in >> f.name >> f.guid >> f.roster >> f.fans >> mScore;
  if (version >= 3) in >> mScoreWithDownloads;
  in >> f.worldFame;
  if (version >= 4) in >> f.starRating >> f.difficultyRating;
  if (version >= 6) in >> f.logoPatch >> f.logoPos;
  in >> f.motto >> f.creationDate >> f.hometown >> mTopSongs;
  if (version >= 5) in >> f.ownerID >> f.ownerName;
}
