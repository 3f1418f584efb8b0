#include "game/band/tour/DuviData.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/file/File.h"
#include "engine/os/file/Path.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/rnd/scene/Resources.h"
#include "engine/system/Locale.h"
#include "game/band/setup/Scoring.h"
#include "game/net/Net.h"

BinStream& operator<<(BinStream& out, const DuviMember& member) {
  return out << int32_t{2} << member.guid << member.name << member.nameUnchecked;
}

BinStream& operator>>(BinStream& in, DuviMember& member) {
  const int version = in.Get<int32_t>();
  in >> member.guid >> member.name;
  if (version < 1) in.ReadString();
  if (version >= 2) in >> member.nameUnchecked;
  return in;
}

bool FileIsPlainName(std::string_view name) {
  return FileIsSafePath(name) && name.find_first_of("/\\") == name.npos && !Contains(name, "..");
}

DataNode DuviData::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviData> kMessages{
      {"has_write_permission", &DuviData::HasWritePermission},
      {"duvi_name", &DuviData::DuviName},
      {"fans", &DuviData::Fans},
      {"tour_score", &DuviData::TourScore},
      {"world_fame", &DuviData::WorldFame},
      {"get_duvi_logo", &DuviData::GetDuviLogo},
      {"get_duvi_logo_pos", &DuviData::GetDuviLogoPos},
      {"get_motto", &DuviData::GetMotto},
      {"logo_patch", &DuviData::GetLogoPatchDir},
      {"get_creation_info", &DuviData::GetCreationInfo},
      {"star_rating_formatted", &DuviData::StarRatingFormatted},
      {"difficulty_rating", &DuviData::DifficultyRating},
      {"roster_size", &DuviData::RosterSize},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void DuviData::SetDuviName(std::string_view name) {
  if (std::exchange(mFacts.name, String(name)) != mFacts.name) MarkChanged();
}

String DuviData::GetCreationInfo() const {
  const String date = mFacts.creationDate.ToDateString();
  if (!TheNet || !TheNet->IsServerConnected() || OwnerName().empty()) {
    return MakeString(Localize("duvi_profile_creation_info_offline"), date,
                      Localize(mFacts.hometown));
  }
  return MakeString(Localize("duvi_profile_creation_info"), date, Localize(mFacts.hometown),
                    PlatformMgr::ConvertUsername(OwnerName()));
}

String DuviData::SafeLogoName(std::string_view logo) {
  const bool isHere =
      FileIsPlainName(logo) && FileGetStat(CacheResource(LogoPath(logo), nullptr)).has_value();
  return isHere ? String(logo) : sDefaultLogo;
}

String DuviData::LogoPath(std::string_view logo) {
  return MakeString("ui/image/bandlogo_%s_keep.png", logo);
}

String DuviData::GetLogoPatchDir() const {
  return ThePlatformMgr->CanSeeUserCreatedContent(OwnerID()) ? SafeLogoName(mFacts.logoPatch)
                                                             : sDefaultLogo;
}

bool DuviData::IsMember(const VtGuid& character) const {
  return std::any_of(mFacts.roster.begin(), mFacts.roster.end(),
                     [&](const DuviMember& member) { return member.guid == character; });
}

void DuviData::RemoveMember(const VtGuid& character) {
  const auto found =
      std::find_if(mFacts.roster.begin(), mFacts.roster.end(),
                   [&](const DuviMember& member) { return member.guid == character; });
  if (found != mFacts.roster.end()) mFacts.roster.erase(found);
  MarkChanged();
}

void DuviData::UpdateCharName(const VtGuid& character, std::string_view name, bool unchecked) {
  for (DuviMember& member : mFacts.roster) {
    if (member.guid != character) continue;
    if (member.name == name && member.nameUnchecked == unchecked) continue;
    member.name = name;
    member.nameUnchecked = unchecked;
    MarkChanged();
  }
}

Symbol DuviData::StarRatingFormatted() const { return TheScoring->GetStarRating(StarRating()); }
