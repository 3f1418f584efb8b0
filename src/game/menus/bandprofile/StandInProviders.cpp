#include "game/menus/bandprofile/StandInProviders.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/Locale.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/shell/MetaUtl.h"

namespace {

constexpr TrackType kPartsOnStage[] = {kTrackGuitar, kTrackDrum, kTrackVocals, kTrackBass};

/// Whether the players leave the part open, and the character free to take it.
bool CanTakePart(const VtGuid& character, TrackType track) {
  const ControllerType controller = TrackTypeToControllerType(track);
  int openPlaces = controller == kControllerGuitar ? 2 : 1;
  for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
    if (user->HasChar() && user->GetChar()->Guid() == character) return false;
    if (user->GetControllerType() == controller) --openPlaces;
  }
  return openPlaces > 0;
}

}  // namespace

DataNode StandInProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<StandInProvider> kMessages{
      {"track_type", &StandInProvider::GetTrackType},
      {"init_from_duvi", &StandInProvider::InitFromDuvi},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

String StandInProvider::Text(int, int data, Symbol slot) const {
  if (slot == "char_name") return mRows[data].text;
  return slot == "icon" ? GetFontCharFromTrackType(mRows[data].track) : "";
}

Symbol StandInProvider::State(int, int data, Symbol componentState) const {
  return mRows[data].active ? componentState : "disabled";
}

void StandInProvider::InitFromDuvi(const TourDuviLocal* band) {
  mRows.clear();
  if (!band) return;
  for (const TrackType track : kPartsOnStage) mRows.push_back(MakeRow(*band, track));
}

StandInProvider::StandIn StandInProvider::MakeRow(const TourDuviLocal& band, TrackType track) {
  if (band.StandInGuid(track).IsNull()) return {track, Localize("duvi_profile_choose_standin")};
  const TourCharLocal* character = band.StandIn(track);
  if (!character) return {track, Localize("tour_standin_unavailable")};
  return {track, character->CharName(), CanTakePart(character->Guid(), track)};
}

TrackType StandInProvider::GetTrackType(int row) const {
  return row >= 0 && row < NumData() ? mRows[row].track : kTrackNone;
}

DataNode StandInCharProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<StandInCharProvider> kMessages{
      {"init_from_duvi", &StandInCharProvider::InitFromDuvi},
      {"set_stand_in", &StandInCharProvider::SetStandIn},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

String StandInCharProvider::Text(int, int data, Symbol slot) const {
  const Entry& row = mRows[data];
  if (row.header) return slot == "heading" ? row.text : "";
  if (row.guid.IsNull()) return slot == "option" ? Localize("tour_standin_none") : "";
  return slot == "character" ? row.text : "";
}

int StandInCharProvider::InitFromDuvi(const TourDuviLocal* band, TrackType track) {
  mRows.assign(1, {});
  if (!band) return 0;
  for (const Profile* profile : TheProfileMgr->GetUniqueProfiles(false)) {
    AddCharacters(*profile, *band, track);
  }
  const VtGuid chosen = band->StandInGuid(track);
  auto row = std::ranges::find(mRows, chosen, &Entry::guid);
  if (row == mRows.end()) {
    row = mRows.insert(mRows.begin() + 1, {false, chosen, Localize("tour_standin_unavailable")});
  }
  return static_cast<int>(row - mRows.begin());
}

void StandInCharProvider::AddCharacters(const Profile& profile, const TourDuviLocal& band,
                                        TrackType track) {
  std::vector<Entry> free;
  for (const auto& character : profile.GetAllChars()) {
    const bool taken = std::ranges::any_of(kPartsOnStage, [&](TrackType other) {
      return other != track && band.StandInGuid(other) == character->Guid();
    });
    if (!taken) free.push_back({false, character->Guid(), character->CharName()});
  }
  if (free.empty()) return;
  std::ranges::stable_sort(
      free, [](const Entry& a, const Entry& b) { return CompareNoCase(a.text, b.text) < 0; });
  mRows.push_back({true, {}, ThePlatformMgr->GetName(profile.GetPadNum())});
  mRows.insert(mRows.end(), free.begin(), free.end());
}

void StandInCharProvider::SetStandIn(TourDuviLocal* band, TrackType track, int row) const {
  if (band && row >= 0 && row < NumData() && IsActive(row)) {
    band->SetStandInGuid(track, mRows[row].guid);
  }
}
