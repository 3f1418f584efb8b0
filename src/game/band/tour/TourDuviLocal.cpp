#include <algorithm>

#include "engine/beatmatch/matcher/TrackWatcherParent.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/SystemConfig.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/online/gateway/OrbhallGateway.h"

namespace {

constexpr int32_t kRevision = 2;
constexpr int64_t kMaxFans = 999'999'999;
constexpr int kMaxStarRating = 5;

int FansWon(int stars, Difficulty difficulty) {
  return stars * SystemConfig("tour", "fans_per_star")->Int(1 + difficulty);
}

}  // namespace

TourDuviLocal::TourDuviLocal(std::string_view name, Symbol hometown) {
  mFacts.name = name;
  mFacts.guid = VtGuid::Generate();
  mFacts.creationDate = GetDateAndTime();
  mFacts.hometown = hometown;
  SetUnchecked(true, kDirtyName);
}

DataNode TourDuviLocal::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TourDuviLocal> kMessages{
      {"is_chosen", &TourDuviLocal::mChosen},
  };
  return kMessages.Dispatch<TourDuvi>(*this, msg, warn);
}

void TourDuviLocal::Save(BinStream& out) {
  const Facts& f = mFacts;
  out << kRevision << f.name << f.guid << f.roster << f.fans << f.worldFame << f.starRating;
  out << f.difficultyRating << f.logoPatch << f.logoPos << f.motto << f.creationDate << f.hometown;
  out << mResults << mDirty << mChosen;
  for (const VtGuid& standIn : mStandIns) out << standIn;
}

void TourDuviLocal::Load(BinStream& in) {
  Facts& f = mFacts;
  const int revision = in.ReadInRange(1, kRevision);
  in >> f.name >> f.guid >> f.roster >> f.fans >> f.worldFame >> f.starRating;
  in >> f.difficultyRating >> f.logoPatch >> f.logoPos >> f.motto >> f.creationDate >> f.hometown;
  in >> mResults >> mDirty;
  if (revision < 2) return;
  in >> mChosen;
  for (VtGuid& standIn : mStandIns) in >> standIn;
}

void TourDuviLocal::MarkChanged() {
  SetDirty(true, kDirtySave | kDirtyUpload);
  MarkForSync();
  if (mOwner) TheProfileMgr->CacheDuviData(this);
}

void TourDuviLocal::SetChosen(bool chosen) {
  if (std::exchange(mChosen, chosen) != chosen) SetDirty(true, kDirtySave);
}

void TourDuviLocal::SetDuviName(std::string_view name) {
  if (name != DuviName()) TextChanged(kDirtyName);
  TourDuvi::SetDuviName(name);
}

void TourDuviLocal::SetMotto(std::string_view motto) {
  if (motto != GetMotto()) TextChanged(kDirtyMotto);
  Change(mFacts.motto, String(motto));
}

void TourDuviLocal::AddMember(const DuviMember& member) {
  if (IsMember(member.guid)) return;
  mFacts.roster.push_back(member);
  MarkChanged();
}

void TourDuviLocal::SetStandInGuid(TrackType part, const VtGuid& character) {
  if (part >= 0 && part < kTrackNone) Change(mStandIns[part], character);
}

String TourDuviLocal::OwnerName() const {
  return PlatformMgr::ConvertUsername(ThePlatformMgr->GetUsernameFull());
}

void TourDuviLocal::CompleteSong(int stars, int score, int, int, float, bool noSave) {
  TourDuvi::CompleteSong(stars, score, 0, 0, 0, noSave);
  if (noSave) return;
  if (CanUpdateScoreLeaderboards() && !gKickAutoplay) RecordResult(Song(), stars, score);
  if (IsInBattle() && IsLastSong() && mOwner) {
    mOwner->SetPendingBattleScore(CurEvent()->BattleId(), EventResult(), EventStars(), Guid());
  }
}

void TourDuviLocal::RecordResult(Symbol song, int stars, int score) {
  const Difficulty difficulty = TheGameConfig->GetAverageDifficulty();
  mFacts.fans = static_cast<int>(std::min(kMaxFans, int64_t{Fans()} + FansWon(stars, difficulty)));
  if (mResults.UpdateSong(song, stars, score, Fans())) UpdateLeaderboards();
  SubmitFans();

  const std::vector<SongStatus> bests = mResults.GetTopScores(-1);
  mFacts.worldFame = 0;
  for (const SongStatus& best : bests)
    mFacts.worldFame += std::clamp(best.stars, 0, kMaxStarRating);
  mFacts.starRating = std::max(1, mFacts.worldFame / std::max(1, static_cast<int>(bests.size())));
  mFacts.difficultyRating = static_cast<uint8_t>(difficulty);
  EnlistPlayers();
  MarkChanged();
}

void TourDuviLocal::UploadAgain() {
  SetDirty(true, kDirtyUpload);
  mResults.FlagAllForUpload();
}

void TourDuviLocal::SubmitFans() const {
  if (Orbhall) Orbhall->SubmitDuviFans(Fans(), Guid());
}

void TourDuviLocal::EnlistPlayers() {
  for (const DuviUser* user : TheDuviUserMgr->GetLocalParticipants()) {
    const TourCharLocal* own = user->GetCharLocal();
    if (own && RosterSize() < kMaxMembers) {
      AddMember({own->Guid(), own->CharName(), own->IsNameUnchecked()});
    }
  }
}
