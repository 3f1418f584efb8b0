#include "game/meta/bands/TourDuvi.h"

#include "engine/os/BinStream.h"
#include "game/meta/profile/ProfileMgr.h"

namespace {
constexpr int32_t kRevision = 1;
}

TourDuviLocal::TourDuviLocal(std::string_view name) {
  mFacts.name = name;
  mFacts.guid = VtGuid::Generate();
  mFacts.creationDate = GetDateAndTime();
}

void TourDuviLocal::AddMember(const DuviMember& member) {
  if (IsMember(member.guid)) return;
  mFacts.roster.push_back(member);
  MarkChanged();
}

void TourDuviLocal::MarkChanged() {
  SetDirty(true, kDirtySave | kDirtyUpload);
  if (mOwner) TheProfileMgr->CacheDuviData(this);
}

void TourDuviLocal::Save(BinStream& out) {
  const Facts& f = mFacts;
  out << kRevision << f.name << f.guid << f.roster << f.fans << f.worldFame << f.starRating;
  out << f.difficultyRating << f.logoPatch << f.logoPos << f.motto << f.creationDate << f.hometown;
  out << mResults << mDirty;
}

void TourDuviLocal::Load(BinStream& in) {
  Facts& f = mFacts;
  in.ReadInRange(1, kRevision);
  in >> f.name >> f.guid >> f.roster >> f.fans >> f.worldFame >> f.starRating;
  in >> f.difficultyRating >> f.logoPatch >> f.logoPos >> f.motto >> f.creationDate >> f.hometown;
  in >> mResults >> mDirty;
}
