// Reading ahead the files of the characters that the players may pick next.

#include <algorithm>

#include "engine/char/outfit/OutfitLoader.h"
#include "engine/os/file/FileCache.h"
#include "engine/system/SystemConfig.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "game/band/characters/CharCache.h"
#include "game/band/characters/PrefabChar.h"
#include "game/band/characters/TourCharLocal.h"
#include "game/band/profile/Profile.h"
#include "game/band/profile/ProfileMgr.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/users/DuviUserMgr.h"

namespace {

constexpr int kCurrentPriority = 1;
constexpr int kNextPriority = 0;
constexpr int kLowestPriority = -3;
/// The row above a profile's first character, where a screen offers a choice of its own.
constexpr int kBeforeFirst = -1;

bool IsOneOf(std::string_view name, std::initializer_list<std::string_view> names) {
  return std::ranges::count(names, name) > 0;
}

bool HandsOutPrefabs(std::string_view screen) {
  return IsOneOf(screen, {"main_multimode_screen", "main_bandcoop_screen", "matchmaking_screen",
                          "main_h2h_split_screen", "main_h2h_pro_screen", "main_worldtour_screen",
                          "tour_duvi_sel_screen", "first_duvi_create_screen"});
}

String CurrentScreenName() {
  return TheUI && TheUI->CurrentScreen() ? TheUI->CurrentScreen()->Name() : String();
}

}  // namespace

void CharCache::UpdateCache() {
  if (!mPreloadEnabled) return;
  mFileCache->StartSet(0);
  for (DuviUser* user : TheDuviUserMgr->GetLocalDuviUsers()) {
    if (user->ConnectedControllerType() == kControllerNone) continue;
    const Profile* profile = TheProfileMgr->GetProfile(user);
    if (profile && profile->HasValidSaveData()) CacheNeighbours(*user, *profile);
  }
  CacheDefaults(kLowestPriority);
  mFileCache->EndSet();
}

/// The character behind, the current one, and those ahead as the player is going.
void CharCache::CacheNeighbours(DuviUser& user, const Profile& profile) {
  CharEntry& entry = *mEntries[user.UserNum()];
  const auto& characters = profile.GetAllChars();
  const auto current = std::find(characters.begin(), characters.end(), entry.data);
  const int index = current == characters.end() ? 0 : current - characters.begin();
  if (index != entry.lastIndex) entry.direction = index < entry.lastIndex ? -1 : 1;
  entry.lastIndex = index;

  if (!CacheChar(user, profile, index - entry.direction, kNextPriority)) return;
  for (int ahead = 0; kCurrentPriority - ahead >= kLowestPriority; ++ahead) {
    CacheChar(user, profile, index + ahead * entry.direction, kCurrentPriority - ahead);
  }
}

bool CharCache::CacheChar(DuviUser& user, const Profile& profile, int index, int priority) {
  const Symbol instrument = ControllerTypeToSym(user.ConnectedControllerType());
  const String screen = CurrentScreenName();
  const bool choosesGender = screen == "charcreator_gender_screen";
  if (index != kBeforeFirst && !choosesGender) {
    if (index >= 0 && index < profile.NumChars()) {
      CachePrefab(profile.GetAllChars()[index]->GetCharData(), instrument, priority);
    }
  } else if (choosesGender) {
    CacheCreatorChoices(user.UserNum(), instrument);
    return false;
  } else if (screen == "main_solomode_screen") {
    for (const Symbol gender : {"male", "female"}) {
      CachePrefab(FindSystemConfig("characters", "creator", gender, instrument), instrument,
                  priority);
    }
  } else if (HandsOutPrefabs(screen)) {
    CacheNextPrefab(user.UserNum(), instrument, priority);
  }
  return true;
}

void CharCache::CacheCreatorChoices(int slot, Symbol instrument) {
  if (!Loaded(slot) && Requested(slot)) {
    CachePrefab(Requested(slot)->GetCharData(), instrument, kCurrentPriority);
  }
  CachePrefab(mCreatorAlternative, instrument, kNextPriority);
}

/// The one that the slot will be given; the draw is left for then.
void CharCache::CacheNextPrefab(int slot, Symbol instrument, int priority) {
  if (!TheGameConfig) return;
  const DuviUserMgr::Users users = TheDuviUserMgr->GetLocalDuviUsers();
  TheGameConfig->DisableAvailablePlayer(slot);
  const PrefabChar* prefab = PrefabChar::Available(slot, {.users = users}, true);
  TheGameConfig->DisableAvailablePlayer(-1);
  if (prefab) CachePrefab(prefab->GetCharData(), instrument, priority);
}

void CharCache::CachePrefab(DataArray* description, Symbol instrument, int priority) {
  const DataArray* outfits = description ? description->FindArray("outfit", false) : nullptr;
  if (!outfits) return;
  const Symbol gender = CharDesc(description).GetGender();
  for (const DataNode& node : outfits->Nodes(1)) {
    const DataArray* entry = node.LiteralArray();
    if (!entry || entry->Size() < 2) continue;
    const std::string_view category = entry->Node(0).LiteralText();
    const Symbol outfit = entry->Node(1).LiteralText();
    const bool isGuitar = IsOneOf(category, {"guitar", "bass"});
    if (!isGuitar && !IsOneOf(category, {"drum", "mic"})) {
      CacheOutfit(MakeString("char/%s/outfits/%s", gender, category), outfit,
                  IsOneOf(category, {"feet", "torso", "legs"}), priority);
    } else if (isGuitar ? instrument == "guitar" : category == "mic" && instrument == "vocals") {
      CacheOutfit(MakeString("char/instruments/%s", category), outfit,
                  isGuitar && !Contains(outfit.View(), "resource"), priority);
    }
  }
  CacheBodyAndClips(gender, instrument, priority);
}

/// The variants of an outfit, named <base>_<variant>, may share a scene of resources.
void CharCache::CacheOutfit(std::string_view folder, Symbol outfit, bool hasResource,
                            int priority) {
  const String file = MakeString("%s/%s.vesk", folder, outfit);
  if (outfit == OutfitLoader::kNoneName || !FileIsSafePath(file)) return;
  mFileCache->Add({FileRoot(), file}, priority);
  const size_t baseLength = outfit.View().find('_');
  if (!hasResource || baseLength == String::npos) return;
  const std::string_view base = outfit.View().substr(0, baseLength);
  mFileCache->Add({folder, MakeString("%s/%s_resource.vesk", base, base)}, priority);
}

void CharCache::CacheBodyAndClips(Symbol gender, Symbol instrument, int priority) {
  const FilePath body = BodyPath(gender, instrument);
  if (!body.Empty()) mFileCache->Add(body, priority);
}

void CharCache::CacheDefaults(int priority) {
  for (const Symbol gender : {"female", "male"}) {
    for (const Symbol instrument : {"drum", "guitar", "vocal"}) {
      CacheBodyAndClips(gender, instrument, priority);
    }
  }
}
