#include "game/menus/bandprofile/LineupProvider.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Locale.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/menus/shell/MetaUtl.h"

DataNode LineupProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<LineupProvider> kMessages{
      {"init_from_duvi", &LineupProvider::InitFromDuvi},
      {"is_duvi_member", &LineupProvider::IsDuviMember},
      {"is_absent", &LineupProvider::IsAbsent},
      {"get_char_name", &LineupProvider::GetCharName},
      {"num_data", &LineupProvider::NumData},
      // There are no players' cards here.
      {"show_gamercard", [](LineupProvider&) {}},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void LineupProvider::InitData(RndDir* dir) {
  mGuestMat = dir ? dir->Find<RndMat>("black_bar.mat", false) : nullptr;
}

String LineupProvider::Text(int, int data, Symbol slot) const {
  const LineupMember& row = mRows[data];
  if (slot == "user_name") return row.userName;
  if (slot == "char_name") return row.charName;
  if (slot == "icon") return GetFontCharFromControllerType(row.controller);
  return slot == "status" && !row.isDuviMember ? Localize("duvi_profile_sub") : "";
}

RndMat* LineupProvider::Mat(int, int data, Symbol) const {
  return mRows[data].isDuviMember ? nullptr : mGuestMat.Get();
}

void LineupProvider::InitFromDuvi(const DuviData* band, bool showNotPresent) {
  mRows.clear();
  if (!band) return;
  if (TheTour && band == TheTour->GetDuvi()) AddPlayers();
  for (const DuviMember& member : band->GetRoster()) {
    if (LineupMember* present = HasCharInLineup(member.guid)) {
      present->isDuviMember = true;
      continue;
    }
    mRows.push_back({.userName = showNotPresent ? Localize("tour_profile_user_not_present") : "",
                     .charName = member.name,
                     .charGuid = member.guid,
                     .nameUnchecked = member.nameUnchecked,
                     .isDuviMember = true});
  }
}

void LineupProvider::AddPlayers() {
  for (const DuviUser* user : TheDuviUserMgr->GetParticipatingDuviUsers()) {
    if (!user->HasChar()) continue;
    const TourCharLocal* own = user->GetCharLocal();
    mRows.push_back({.userName = user->UserName(),
                     .charName = user->CharacterName(),
                     .charGuid = user->GetChar()->Guid(),
                     .nameUnchecked = own && own->IsNameUnchecked(),
                     .isPresent = true,
                     .controller = user->GetControllerType()});
  }
}

LineupMember* LineupProvider::HasCharInLineup(const VtGuid& character) {
  const auto found = std::ranges::find(mRows, character, &LineupMember::charGuid);
  return found == mRows.end() ? nullptr : &*found;
}

const LineupMember* LineupProvider::GetLineupMember(int row) const {
  return row >= 0 && row < NumData() ? &mRows[row] : nullptr;
}

LineupMember LineupProvider::RowOrEmpty(int row) const {
  const LineupMember* member = GetLineupMember(row);
  return member ? *member : LineupMember();
}
