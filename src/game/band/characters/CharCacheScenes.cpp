// Lending the characters to scenes, and readying them for a song and for the menus.

#include <algorithm>

#include "engine/char/clips/CharDriver.h"
#include "engine/char/composite/CompositeCharacter.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/os/file/File.h"
#include "engine/world/venue/WorldCrowd.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/characters/CharCache.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/songs/SongMgr.h"

namespace {

/// Keeps the characters' scripts and the end of their loads out of each other's frames.
constexpr int kPauseFrames = 3;

void TakePlaceOf(CompositeCharacter& placeholder, CompositeCharacter& character) {
  character.SetEnv(placeholder.Env());
  character.SetLocalXfm(placeholder.LocalXfm());
  character.SetTransParent(placeholder.TransParent(), false);
  character.SetDrawOrder(placeholder.DrawOrder());
  // The scene's groups, shots and spotlights were loaded with the placeholder as their target.
  placeholder.ReplaceRefs(&character);
}

Character* FirstOfTheCrowd() {
  for (const WorldCrowd* crowd : ObjDirItr<WorldCrowd>(TheWorld, true)) {
    if (!crowd->Characters().empty()) return crowd->Characters().front().def.character;
  }
  return nullptr;
}

}  // namespace

void CharCache::SetWorldNames(int slot, const char* worldName, const char* finalName) {
  if (CharEntry* entry = EntryOf(slot)) {
    entry->worldName = worldName;
    entry->finalName = finalName ? finalName : worldName;
  }
}

void CharCache::SetTrack(int slot, Symbol track) {
  if (CharEntry* entry = EntryOf(slot)) entry->track = track;
}

Symbol CharCache::GetTrack(int slot) const {
  const CharEntry* entry = EntryOf(slot);
  return entry ? entry->track : Symbol();
}

void CharCache::ReclaimCharacter(int slot) {
  CompositeCharacter* character = Loaded(slot);
  if (character && character->Dir() != character) character->SetName(character->Name(), character);
}

void CharCache::ChangeCharacters(ObjectDir* world) {
  if (!world) return;
  for (int slot = 0; slot < kNumSlots; ++slot) {
    ReclaimCharacter(slot);
    mEntries[slot]->placeholder = nullptr;
  }
  for (int slot = 0; slot < kNumSlots; ++slot) {
    CharEntry& entry = *mEntries[slot];
    CompositeCharacter* character = Loaded(slot);
    auto* placeholder = world->Find<CompositeCharacter>(entry.worldName, false);
    if (!character || !placeholder || UsingCharacter(placeholder)) continue;
    entry.placeholder = placeholder;
    placeholder->SetName(MakeString("%s_old", entry.worldName), world);
    placeholder->SetProxyFile({}, true);
    character->SetName(entry.worldName, world);
  }
  for (CompositeCharacter* other : ObjDirItr<CompositeCharacter>(world, false)) {
    if (!UsingCharacter(other)) other->SetProxyFile({}, true);
  }
}

void CharCache::LightCharacters(ObjectDir* dir) {
  if (!dir) return;
  for (CompositeCharacter* other : ObjDirItr<CompositeCharacter>(dir, true)) {
    if (other != dir && !UsingCharacter(other)) delete other;
  }
  for (int slot = 0; slot < kNumSlots; ++slot) {
    CharEntry& entry = *mEntries[slot];
    const std::unique_ptr<CompositeCharacter> placeholder(entry.placeholder.Get());
    entry.placeholder = nullptr;
    CompositeCharacter* character = Loaded(slot);
    if (!character || !placeholder) continue;
    TakePlaceOf(*placeholder, *character);
    character->SetName(entry.finalName, character->Dir());
  }
  dir->SyncObjects();
}

std::vector<CompositeCharacter*> CharCache::SortedCharacters() {
  std::vector<CompositeCharacter*> characters = LoadedCharacters();
  std::ranges::stable_sort(characters, {}, [](const CompositeCharacter* character) {
    return std::pair(character->Type().View(), character->Gender().View());
  });
  return characters;
}

void CharCache::SortExecute(Symbol message) {
  for (CompositeCharacter* character : SortedCharacters()) character->HandleType(Message(message));
}

void CharCache::WorldConfigure() {
  if (mState != kInMenus) return;
  mState = kInVenue;
  mCompressionCount = kNumSlots;
  mCompressionDelay = 0;
  for (CompositeCharacter* character : SortedCharacters()) {
    character->HandleType(Message("world_configure", GetTrack(FindIndex(character))));
  }
  SortExecute("load_realtime_clips");
}

void CharCache::ClearDircuts() {
  mState = kInVenue;
  for (CompositeCharacter* character : LoadedCharacters()) character->ClearDircuts();
}

bool CharCache::LoadSongClips() {
  if (mState == kSongReady) return true;
  if (std::ranges::any_of(LoadedCharacters(), &CompositeCharacter::ClipsLoading)) return false;
  if (mState == kInVenue) {
    StartSongScene();
  } else if (mState == kLoadingSongScene && mSongScene.IsLoaded()) {
    StartSongClips();
  } else if (mState == kLoadingSongClips && AreAllCharsLoaded()) {
    FinishSongClips();
  }
  return mState >= kSongReady;
}

/// A song needs no scene of its own, and a pack seldom has one.
void CharCache::StartSongScene() {
  const Symbol song = MetaPerformer::Current()->Song();
  const FilePath path(FileRoot(), TheSongMgr->SongFilePath(song, ".vesk"));
  mSongScene.LoadFile(FileGetStat(path.Str()) ? path : FilePath(), true);
  mState = kLoadingSongScene;
}

/// A scene that did not load has been reported, and the song goes on without it.
void CharCache::StartSongClips() {
  mSongScene.Finish();
  SortExecute("load_song_clips");
  if (Character* fan = FirstOfTheCrowd()) fan->HandleType(Message("load_song_clips"));
  mState = kLoadingSongClips;
}

void CharCache::FinishSongClips() {
  for (const CompositeCharacter* character : LoadedCharacters()) {
    const CharDriver* driver = character->Driver();
    if (driver && driver->Clips()) driver->Clips()->RandomizeGroups();
  }
  mState = kSongReady;
}

void CharCache::ReclaimCharacters() {
  for (int slot = 0; slot < kNumSlots; ++slot) ReclaimCharacter(slot);
  mState = kReclaimed;
}

bool CharCache::MetaConfigureDone() {
  switch (mState) {
    case kReclaimed:
      mSongScene.Reset();
      for (CompositeCharacter* character : LoadedCharacters()) {
        character->HandleType(Message("pre_meta_configure"));
      }
      mState = kPreMetaLoading;
      break;
    case kPreMetaLoading:
      PauseWhenLoaded(kPreMetaPause);
      break;
    case kPreMetaPause:
      if (--mPauseFrames == 0) MetaConfigure();
      break;
    case kMetaLoading:
      PauseWhenLoaded(kMetaPause);
      break;
    case kMetaPause:
      if (--mPauseFrames == 0) mState = kInMenus;
      break;
    default:
      return true;
  }
  return mState == kInMenus;
}

void CharCache::PauseWhenLoaded(ConfigState pause) {
  if (!AreAllCharsLoaded()) return;
  mState = pause;
  mPauseFrames = kPauseFrames;
}

void CharCache::MetaConfigure() {
  mState = kMetaLoading;
  for (CompositeCharacter* character : SortedCharacters()) {
    character->UncompressTextures();
    character->HandleType(Message("meta_configure"));
  }
}
