#include "game/menus/charselect/CharProvider.h"

#include <algorithm>

#include "engine/obj/MessageTable.h"
#include "engine/os/user/PlatformMgr.h"
#include "engine/system/Locale.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameMode.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

using CharEntry = CharProvider::CharEntry;

/// How long it takes to notice that a row has gone.
constexpr float kReactionMs = 300;

bool IsTour() { return ModeHas("is_tour"); }

bool CharEntryNameCmp(const CharEntry& a, const CharEntry& b) {
  return CompareNoCase(a.name, b.name) < 0;
}

const Profile* SavedProfileOf(const DuviUser* user) {
  const Profile* profile = TheProfileMgr->GetProfile(user);
  return profile && profile->HasValidSaveData() ? profile : nullptr;
}

/// The profile's characters in the band on tour whom nobody here is playing.
std::vector<TourCharLocal*> AvailableMembers(const Profile& profile) {
  const TourDuvi* band = IsTour() ? TourBand() : nullptr;
  if (!band) return {};
  const DuviUserMgr::Users users = TheDuviUserMgr->GetLocalDuviUsers();
  std::vector<TourCharLocal*> members;
  for (const DuviMember& member : band->GetRoster()) {
    TourCharLocal* character = profile.GetCharFromGuid(member.guid);
    if (character && ProfileMgr::IsCharAvailable(character, users)) members.push_back(character);
  }
  return members;
}

const char* ColumnOf(CharEntry::Kind kind) {
  if (kind == CharEntry::kHeading) return "heading";
  return kind == CharEntry::kTourChar || kind == CharEntry::kPrefab ? "character" : "option";
}

}  // namespace

bool CharProvider::CharEntry::operator==(const CharEntry& other) const {
  return kind == other.kind &&
         (kind == kRandomPrefab || (character == other.character && name == other.name));
}

DataNode CharProvider::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharProvider> kMessages{
      {"set_slot", [](CharProvider& self, int slot) { self.mSlot = slot; }},
      {"reload", &CharProvider::Reload},
      {"clear_random_prefab", &CharProvider::ClearRandomPrefab},
      {"is_create_new", &CharProvider::IsCreateNew},
      {"is_char", &CharProvider::IsChar},
      {"get_char", &CharProvider::GetCharData},
      {"find_pos_from_char", &CharProvider::FindPosFromChar},
      {"save_relative_pos", &CharProvider::SaveRelativePos},
      {"get_relative_pos", &CharProvider::GetRelativePos},
      {"has_just_moved", &CharProvider::HasJustMoved},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

String CharProvider::Text(int, int data, Symbol slot) const {
  return Holds(data) && slot == ColumnOf(KindAt(data)) ? mEntries[data].name : String();
}

void CharProvider::ClearRandomPrefab() {
  mRandomPrefab = nullptr;
  mLastIndex = 0;
}

CharData* CharProvider::GetCharData(int pos) {
  const bool moved = std::exchange(mLastIndex, pos) != pos;
  if (!IsChar(pos)) return nullptr;
  if (moved && KindAt(pos) == CharEntry::kRandomPrefab) {
    mRandomPrefab = PrefabChar::GetRandomSelectablePrefab();
    mEntries[pos].character = ShareChar(mRandomPrefab);
  }
  return mEntries[pos].character.get();
}

// Positions

int CharProvider::FindNthPos(int n) const {
  int found = 0;
  for (int pos = 0; pos < NumData(); ++pos) {
    if (!IsActive(pos)) continue;
    found = pos;
    if (n-- == 0) break;
  }
  return found;
}

int CharProvider::DefaultPos() const { return FindNthPos(IsTour() ? 1 : 0); }

int CharProvider::FindPosFromChar(const CharData* character) const {
  const auto found = std::ranges::find_if(mEntries, [character](const CharEntry& entry) {
    return character && entry.character.get() == character &&
           entry.kind != CharEntry::kRandomPrefab;
  });
  return found == mEntries.end() ? DefaultPos() : found - mEntries.begin();
}

void CharProvider::SaveRelativePos(int pos) {
  mSavedPositions.clear();
  if (!Holds(pos)) return;
  mSavedPositions.push_back(mEntries[pos]);
  for (const int step : {1, -1}) {
    int neighbour = pos + step;
    while (Holds(neighbour) && !IsActive(neighbour)) neighbour += step;
    if (Holds(neighbour)) mSavedPositions.push_back(mEntries[neighbour]);
  }
}

int CharProvider::GetRelativePos() {
  for (const CharEntry& saved : mSavedPositions) {
    const auto found = std::ranges::find(mEntries, saved);
    if (found == mEntries.end()) {
      mSinceMove.Restart();
      continue;
    }
    const int pos = static_cast<int>(found - mEntries.begin());
    // The list has moved, and not the player.
    if (&saved == &mSavedPositions.front()) mLastIndex = pos;
    return pos;
  }
  return DefaultPos();
}

bool CharProvider::HasJustMoved() const {
  return mSinceMove.Running() && mSinceMove.Ms() < kReactionMs;
}

// Building the list

void CharProvider::GenerateCharEntryList() {
  const DuviUser* user = TheDuviUserMgr->GetUserFromSlot(mSlot);
  if (!user) return;
  mEntries.clear();
  if (IsTour()) {
    mEntries.push_back({Localize("char_provider_create_new"), nullptr, CharEntry::kCreateNew});
  }
  if (!user->CanSaveData()) {
    AddOthersChars(*user);
  } else if (const Profile* profile = SavedProfileOf(user)) {
    AddProfileChars(*profile, "char_provider_my_members", "char_provider_my_chars");
  }
  if (!IsTour()) AddPrefabs();
}

void CharProvider::AddOthersChars(const DuviUser& user) {
  std::vector<const Profile*> listed;  // Users share profiles.
  for (const DuviUser* other : TheDuviUserMgr->GetLocalDuviUsers()) {
    const Profile* profile = other == &user ? nullptr : SavedProfileOf(other);
    if (!profile || std::ranges::count(listed, profile) > 0) continue;
    listed.push_back(profile);
    if (profile->GetAvailableCharList().empty()) continue;
    mEntries.push_back({MakeString(Localize("char_provider_profile_possessive"),
                                   ThePlatformMgr->GetName(other->GetPadNum()))});
    AddProfileChars(*profile, "char_provider_profile_members", "char_provider_profile_chars");
  }
}

void CharProvider::AddProfileChars(const Profile& profile, Symbol membersHeading,
                                   Symbol charsHeading) {
  const TourChars members = AvailableMembers(profile);
  TourChars others = profile.GetAvailableCharList();
  for (TourCharLocal* member : members) std::erase(others, member);
  AddToCharList(Localize(membersHeading), members);
  AddToCharList(Localize(charsHeading), std::move(others));
}

// Players on other machines have them too, and two of one kind on a stage would look like a fault.
void CharProvider::AddPrefabs() {
  const DuviUserMgr::Users users = TheDuviUserMgr->GetDuviUsers();
  if (!mRandomPrefab || !ProfileMgr::IsCharAvailable(mRandomPrefab, users)) {
    mRandomPrefab = PrefabChar::GetRandomSelectablePrefab();
  }
  mEntries.push_back({Localize("char_provider_prefabs")});
  mEntries.push_back({Localize("char_provider_prefab_random"), ShareChar(mRandomPrefab),
                      CharEntry::kRandomPrefab});

  std::vector<CharEntry> prefabs;
  for (int i = 0; i < PrefabChar::Num(); ++i) {
    PrefabChar* prefab = PrefabChar::Get(i);
    if (PrefabChar::IsValid(prefab, {.users = users, .selectableOnly = true})) {
      prefabs.push_back({prefab->CharName(), ShareChar(prefab), CharEntry::kPrefab});
    }
  }
  std::ranges::stable_sort(prefabs, CharEntryNameCmp);
  AddToCharList(prefabs);
}

void CharProvider::AddToCharList(const String& heading, TourChars characters) {
  if (characters.empty()) return;
  std::ranges::stable_sort(characters, CharNameCmp);
  mEntries.push_back({heading});
  for (TourCharLocal* character : characters) {
    mEntries.push_back({character->CharName(), ShareChar(character), CharEntry::kTourChar});
  }
}

void CharProvider::AddToCharList(const std::vector<CharEntry>& entries) {
  mEntries.insert(mEntries.end(), entries.begin(), entries.end());
}
