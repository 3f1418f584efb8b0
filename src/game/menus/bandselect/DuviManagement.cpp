#include "game/menus/bandselect/DuviManagement.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUserMgr.h"

void SortedDuviProvider::SetBands(std::vector<DuviData*> bands) {
  std::ranges::stable_sort(bands, [](const DuviData* a, const DuviData* b) {
    return CompareNoCase(a->DuviName(), b->DuviName()) < 0;
  });
  mBands.clear();
  for (DuviData* band : bands) mBands.emplace_back(this, band);
}

DuviData* SortedDuviProvider::GetDuviData(int row) const {
  return row >= 0 && row < NumData() ? mBands[row].Get() : nullptr;
}

String SortedDuviProvider::GetDuviName(int row) const {
  const DuviData* band = GetDuviData(row);
  return band ? band->DuviName() : String();
}

String SortedDuviProvider::Text(int, int data, Symbol slot) const {
  return slot == "name" ? GetDuviName(data) : String();
}

// All of a profile's bands

DuviDataProvider::DuviDataProvider() { SetName("duvi_data_provider", ObjectDir::sMainDir); }

DataNode DuviDataProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviDataProvider> kMessages{
      {"delete_duvi", &DuviDataProvider::DeleteDuvi},
      {"init", &DuviDataProvider::Init},
      {"get_num_bands", &DuviDataProvider::NumData},
      {"get_duvi_name", &DuviDataProvider::GetDuviName},
      {"set_duvi_name", &DuviDataProvider::SetDuviName},
      {"is_duvi_remote", &DuviDataProvider::IsDuviRemote},
      {"get_duvi_data", &DuviDataProvider::GetDuviData},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void DuviDataProvider::Init(int user) {
  mProfile = TheProfileMgr->GetProfile(TheDuviUserMgr->GetUser(user));
  GatherBands();
}

void DuviDataProvider::GatherBands() {
  SetBands(mProfile ? mProfile->FindAllBands() : std::vector<DuviData*>());
}

bool DuviDataProvider::IsDuviRemote(int row) const {
  const DuviData* band = GetDuviData(row);
  return band && !band->HasWritePermission();
}

void DuviDataProvider::SetDuviName(int row, std::string_view name) const {
  DuviData* band = GetDuviData(row);
  if (band && band->HasWritePermission()) band->SetDuviName(name);
}

void DuviDataProvider::DeleteDuvi(int row) {
  const DuviData* band = GetDuviData(row);
  if (!band) return;
  // Either way may destroy the band.
  const VtGuid id = band->Guid();
  if (band->HasWritePermission()) {
    TheProfileMgr->DeleteDuviFromAllProfiles(id);
  } else {
    for (const DuviMember& member : band->GetRoster()) {
      if (mProfile->GetCharFromGuid(member.guid))
        TheProfileMgr->RemoveCharFromDuvi(member.guid, id);
    }
  }
  GatherBands();
}

// A band's members

CharRemoveProvider::CharRemoveProvider() { SetName("char_remove_provider", ObjectDir::sMainDir); }

DataNode CharRemoveProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharRemoveProvider> kMessages{
      {"remove_character", &CharRemoveProvider::RemoveCharacter},
      {"init", &CharRemoveProvider::Init},
      {"get_num_chars", &CharRemoveProvider::NumData},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

String CharRemoveProvider::Text(int, int data, Symbol slot) const {
  return slot == "name" ? mMembers[data].name : String();
}

void CharRemoveProvider::Init(Profile*, DuviData* band) {
  mBand = band;
  GatherMembers();
}

void CharRemoveProvider::GatherMembers() {
  mMembers = mBand ? mBand->GetRoster() : std::vector<DuviMember>();
}

void CharRemoveProvider::RemoveCharacter(int row) {
  if (!mBand || row < 0 || row >= NumData()) return;
  TheProfileMgr->RemoveCharFromDuvi(mMembers[row].guid, VtGuid(mBand->Guid()));
  GatherMembers();
}

// A character's bands

DuviQuitProvider::DuviQuitProvider() { SetName("duvi_quit_provider", ObjectDir::sMainDir); }

DataNode DuviQuitProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviQuitProvider> kMessages{
      {"init", &DuviQuitProvider::Init},
      {"quit", &DuviQuitProvider::Quit},
      {"get_num_bands", &DuviQuitProvider::NumData},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

void DuviQuitProvider::Init(Profile* profile, TourCharLocal* character) {
  if (!profile || !character) return SetBands({});
  mCharacter = character->Guid();
  SetBands(profile->FindAllBandsForCharacterGuid(mCharacter));
}

void DuviQuitProvider::Quit(int row) {
  const DuviData* band = GetDuviData(row);
  if (!band) return;
  TheProfileMgr->RemoveCharFromDuvi(mCharacter, VtGuid(band->Guid()));
  mBands.erase(mBands.begin() + row);
}
