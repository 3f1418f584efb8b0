#include "game/menus/charselect/CharDataProvider.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/users/DuviUserMgr.h"

CharDataProvider* TheCharDataProvider = nullptr;

CharDataProvider::CharDataProvider() {
  TheCharDataProvider = this;
  SetName("char_data_provider", ObjectDir::sMainDir);
}

CharDataProvider::~CharDataProvider() { TheCharDataProvider = nullptr; }

DataNode CharDataProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharDataProvider> kMessages{
      {"init", &CharDataProvider::Init},
      {"delete_character", &CharDataProvider::DeleteCharacter},
      {"set_char_name", &CharDataProvider::SetCharacterName},
      {"get_char_name", &CharDataProvider::GetCharacterName},
      {"get_num_chars", &CharDataProvider::NumCharacters},
      {"get_tour_char", &CharDataProvider::GetTourChar},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

String CharDataProvider::Text(int, int data, Symbol slot) const {
  return slot == "name" ? GetCharacterName(data) : String();
}

void CharDataProvider::Init(int user) {
  mProfile = TheProfileMgr->GetProfile(TheDuviUserMgr->GetUser(user));
  GatherCharacters();
}

void CharDataProvider::GatherCharacters() {
  mCharacters.clear();
  if (mProfile) mCharacters = mProfile->GetAllChars();
  std::ranges::stable_sort(mCharacters, CharNameCmp, &std::shared_ptr<TourCharLocal>::get);
}

TourCharLocal* CharDataProvider::GetTourChar(int pos) const {
  return pos >= 0 && pos < NumCharacters() ? mCharacters[pos].get() : nullptr;
}

String CharDataProvider::GetCharacterName(int pos) const {
  const TourCharLocal* character = GetTourChar(pos);
  return character ? character->CharName() : String();
}

void CharDataProvider::SetCharacterName(int pos, std::string_view name) {
  TourCharLocal* character = GetTourChar(pos);
  if (!character) return;
  character->SetCharName(name);
  TheProfileMgr->ResyncCharName(character, true);
  GatherCharacters();
}

void CharDataProvider::DeleteCharacter(int pos) {
  const TourCharLocal* character = GetTourChar(pos);
  if (!character) return;
  TheProfileMgr->DeleteCharFromAllProfiles(character->Guid());
  GatherCharacters();
}
