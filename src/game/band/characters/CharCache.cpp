#include "game/band/characters/CharCache.h"

#include <algorithm>

#include "engine/char/composite/CompositeCharacter.h"
#include "engine/char/outfit/OutfitLoader.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/file/FileCache.h"
#include "engine/system/Debug.h"
#include "engine/system/data/DataContext.h"
#include "game/band/characters/CharData.h"
#include "game/band/users/DuviUser.h"

CharCache* TheCharCache = nullptr;

namespace {

constexpr int kFileCacheBytes = 5'000'000;
constexpr int kFramesBetweenSkins = 3;

/// What all characters share, kept so that none has to load it. In the folder "char".
constexpr const char* kResidentScenes[] = {
    "blinktrack.vesk",
    "colorpalettes.vesk",
    "male/outfits/static_naked_textures.vesk",
    "male/outfits/torso/naked/torso_skin_subdir.vesk",
    "female/outfits/static_skin_textures.vesk",
    "female/outfits/torso/naked/torso_skin_subdir.vesk",
};

std::string_view Singular(Symbol word) {
  std::string_view text = word.View();
  if (text.ends_with('s')) text.remove_suffix(1);
  return text;
}

/// A player's own character is known by its identity, whichever object describes it.
bool IsSameCharacter(const CharData* a, const CharData* b) {
  return a == b || (a && b && a->Guid() != VtGuid() && a->Guid() == b->Guid());
}

bool IsChangingOutfit(const CompositeCharacter& character) {
  return character.GetOutfitLoader() && character.GetOutfitLoader()->IsLoading();
}

}  // namespace

CharCache::CharEntry::CharEntry() = default;

CharCache::CharEntry::~CharEntry() { ForceDelete(); }

bool CharCache::CharEntry::Match(const CompositeCharacter* other) const {
  const DirLoader* loader = character.PendingLoader();
  return other && other == (loader ? loader->PeekDir() : character.Get());
}

void CharCache::CharEntry::ForceDelete() {
  if (character.IsLoaded()) delete character.Get();
  character.Reset();
}

void CharCache::CharEntry::Clear() {
  ForceDelete();
  type = kControllerNone;
  data.reset();
  worldName.clear();
  finalName.clear();
  track = {};
}

void CharCache::Init() {
  TheCharCache = new CharCache;
  TheCharCache->SetName("char_cache", ObjectDir::sMainDir);
}

void CharCache::Terminate() { delete std::exchange(TheCharCache, nullptr); }

CharCache::CharCache() : mFileCache(std::make_unique<FileCache>(kFileCacheBytes)) {
  for (std::unique_ptr<CharEntry>& entry : mEntries) entry = std::make_unique<CharEntry>();
  for (const char* scene : kResidentScenes) {
    mResidentScenes.emplace_back().LoadFile(FilePath("char", scene));
  }
}

CharCache::~CharCache() = default;

FilePath CharCache::BodyPath(Symbol gender, Symbol instrument) {
  if (gender != "male" && gender != "female") return {};
  return {FileRoot(), MakeString("char/%s/%s_%s.vesk", gender, gender, Singular(instrument))};
}

CharCache::CharEntry* CharCache::EntryOf(int slot) const {
  if (slot >= 0 && slot < kNumSlots) return mEntries[slot].get();
  Warn("The character cache has no slot %d", slot);
  return nullptr;
}

void CharCache::Request(int slot, ControllerType type, CharData* data, bool force) {
  CharEntry* entry = EntryOf(slot);
  if (!entry) return;
  const bool hasCharacter = entry->character.HasDir() || entry->character.PendingLoader();
  if (!force && hasCharacter && entry->type == type && IsSameCharacter(entry->data.get(), data)) {
    return;
  }

  // The entry may be all that holds the data.
  std::shared_ptr<CharData> wanted = ShareChar(data);
  entry->Clear();
  if (!data) return;
  entry->type = type;
  entry->data = std::move(wanted);
  const FilePath body = BodyPath(data->GetGender(), ControllerTypeToSym(type));
  if (body.Empty()) {
    Warn("The character \"%s\" has no body of the gender \"%s\"", data->DebugName(),
         data->GetGender());
  } else if (type != kControllerNone) {
    entry->character.LoadFile(body, true, false, kLoadStayBack);
  }
  UpdateCache();
}

void CharCache::UpdateCharData(DuviUser* user, CharData* data) {
  Request(user->UserNum(), user->GetControllerType(), data, true);
}

void CharCache::Free(int slot) {
  CharEntry* entry = EntryOf(slot);
  if (entry && std::ranges::count(mSavedPlayers, slot) == 0) entry->Clear();
}

void CharCache::SwapPlayers(int a, int b) {
  if (EntryOf(a) && EntryOf(b)) std::swap(mEntries[a], mEntries[b]);
}

CharData* CharCache::Requested(int slot) const {
  const CharEntry* entry = EntryOf(slot);
  return entry ? entry->data.get() : nullptr;
}

CompositeCharacter* CharCache::Loaded(int slot) {
  const CharEntry* entry = EntryOf(slot);
  if (!entry || !entry->character.IsLoaded()) return nullptr;
  CompositeCharacter* character = entry->character;
  if (character) character->ClearRam();
  return character;
}

std::vector<CompositeCharacter*> CharCache::LoadedCharacters() {
  std::vector<CompositeCharacter*> characters;
  for (int slot = 0; slot < kNumSlots; ++slot) {
    if (CompositeCharacter* character = Loaded(slot)) characters.push_back(character);
  }
  return characters;
}

bool CharCache::Loaded() { return LoadedCharacters().size() == kNumSlots; }

bool CharCache::IsLoading() const {
  return !std::ranges::all_of(mEntries, [](auto& entry) { return entry->character.IsLoaded(); });
}

bool CharCache::AreAllCharsLoaded() {
  return std::ranges::none_of(LoadedCharacters(), [](const CompositeCharacter* character) {
    return IsChangingOutfit(*character) || character->ClipsLoading();
  });
}

int CharCache::FindIndex(const CompositeCharacter* character) const {
  for (int slot = 0; slot < kNumSlots; ++slot) {
    if (mEntries[slot]->Match(character)) return slot;
  }
  Warn("%s is not in the character cache", PathName(character));
  return 0;
}

ControllerType CharCache::FindControllerType(const CompositeCharacter* character) const {
  return mEntries[FindIndex(character)]->type;
}

Symbol CharCache::FindControllerSym(const CompositeCharacter* character) const {
  return ControllerTypeToSym(FindControllerType(character));
}

bool CharCache::UsingCharacter(const CompositeCharacter* character) {
  return character && std::ranges::any_of(mEntries, [&](auto& entry) {
           return entry->placeholder == character || entry->Match(character);
         });
}

CompositeCharacter* CharCache::GetMatchingDude(const CompositeCharacter* character) {
  const std::vector<CompositeCharacter*> band = LoadedCharacters();
  if (std::ranges::count(band, character) == 0) return nullptr;
  const auto match = std::ranges::find_if(band, [&](const CompositeCharacter* other) {
    return other != character && other->Driver() && other->Type() == character->Type() &&
           other->Gender() == character->Gender();
  });
  return match == band.end() ? nullptr : *match;
}

void CharCache::LoadingDraw() {
  if (mCompressionDelay > 0) {
    --mCompressionDelay;
  } else if (!mTextures.empty()) {
    mTextures.pop_front();
  } else if (mCompressionCount > 0) {
    CompositeCharacter* character = Loaded(mCompressionCount - 1);
    if (character && IsChangingOutfit(*character)) return;
    if (character) character->CompressTextures(mTextures);
    --mCompressionCount;
    mCompressionDelay = kFramesBetweenSkins;
  }
}

/// {char_cache iterate $character {command} ...}
void CharCache::OnIterate(DataArray* msg) {
  DataNode& variable = msg->Var(2);
  const DataVarScope scope(variable);
  for (int slot = 0; slot < kNumSlots; ++slot) {
    CompositeCharacter* character = Loaded(slot);
    if (!character) continue;
    variable = character;
    for (const DataNode& command : msg->Nodes(3)) command.Evaluate();
  }
}

DataNode CharCache::Handle(DataArray* msg, bool warn) {
  using Self = CharCache;
  static const MessageTable<Self> kMessages{
      {"loaded",
       [](Self& self, std::optional<int> slot) {
         return slot ? self.Loaded(*slot) != nullptr : self.Loaded();
       }},
      {"request",
       [](Self& self, DuviUser* user, CharData* data) {
         if (user) self.Request(user->UserNum(), user->GetControllerType(), data, false);
       }},
      {"requested", &Self::Requested},
      {"free", &Self::Free},
      {"is_loading", &Self::IsLoading},
      {"iterate", &Self::OnIterate},
      {"find_index", &Self::FindIndex},
      {"find_controller_sym", &Self::FindControllerSym},
      {"find_track",
       [](Self& self, CompositeCharacter* of) { return self.GetTrack(self.FindIndex(of)); }},
      {"find_char_data",
       [](Self& self, CompositeCharacter* of) { return self.Requested(self.FindIndex(of)); }},
      {"get_matching_dude", &Self::GetMatchingDude},
      {"set_clip_mode",
       [](Self&, CompositeCharacter* character) {
         if (character) character->SetClipMode(CompositeCharacter::kClipsShell);
       }},

      {"change_characters", &Self::ChangeCharacters},
      {"light_characters", &Self::LightCharacters},
      {"reclaim_characters", &Self::ReclaimCharacters},
      {"world_configure_characters", &Self::WorldConfigure},
      {"meta_configure_done", &Self::MetaConfigureDone},
      {"set_loading_screen_mode", [](Self& self) { self.SortExecute("loading_screen_configure"); }},
      {"loading_screen_configure_done", &Self::AreAllCharsLoaded},
      {"clear_dircuts", &Self::ClearDircuts},
      {"compression_done",
       [](Self& self) { return self.mTextures.empty() && self.mCompressionCount == 0; }},

      {"cache_clear", [](Self& self) { self.mFileCache->Clear(); }},
      {"cache_update", &Self::UpdateCache},
      {"cache_enable", [](Self& self, bool enable) { self.mPreloadEnabled = enable; }},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}
