#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/ObjDirPtr.h"

class CharData;
class CompositeCharacter;
class DuviUser;
class FileCache;
class Profile;
class RndTex;

/// Owns the four characters that are loaded, one for each user number ("slot" here), and lends them
/// to the scenes that show them. Scripts know it as "char_cache".
///
/// Round a song, scripts send "change_characters" and "light_characters" with the venue, and then
/// "world_configure_characters"; afterwards "reclaim_characters", and "meta_configure_done" in each
/// frame until it answers TRUE.
class CharCache : public Vtn::Object {
 public:
  OBJ_CLASS_NAME("CharCache")

  static constexpr int kNumSlots = 4;

  static void Init();
  static void Terminate();

  CharCache();
  ~CharCache() override;

  DataNode Handle(DataArray* msg, bool warn) override;

  /// Deletes the slot's character and starts to load another, unless it is the same one and the
  /// request is not forced. Null data leaves the slot empty.
  void Request(int slot, ControllerType type, CharData* data, bool force);
  void UpdateCharData(DuviUser* user, CharData* data);
  /// Spares the slots in SavedPlayers.
  void Free(int slot);
  std::vector<int>& SavedPlayers() { return mSavedPlayers; }
  void SwapPlayers(int a, int b);

  CharData* Requested(int slot) const;
  /// Null while it loads, and when it could not be loaded. Outside edit mode this fixes the
  /// character's shape; see CompositeCharacter::ClearRam.
  CompositeCharacter* Loaded(int slot);
  /// Whether all four have loaded.
  bool Loaded();
  /// Whether a request has still to succeed or fail.
  bool IsLoading() const;
  /// Whether those that have loaded also have the outfits and clips they asked for since.
  bool AreAllCharsLoaded();

  /// The slot of a character, even one that is still loading. A stranger is reported, and gives 0.
  int FindIndex(const CompositeCharacter* character) const;
  ControllerType FindControllerType(const CompositeCharacter* character) const;
  Symbol FindControllerSym(const CompositeCharacter* character) const;
  /// Whether it is one of the four, or a placeholder that one of them is about to replace.
  bool UsingCharacter(const CompositeCharacter* character);

  // Lending. A scene marks each place with a character that has no file.

  /// The placeholder to replace, and the name to take in the end; with null, the same.
  void SetWorldNames(int slot, const char* worldName, const char* finalName);
  void SetTrack(int slot, Symbol track);
  Symbol GetTrack(int slot) const;
  /// Moves the characters into the scene, under their placeholders' names.
  void ChangeCharacters(ObjectDir* world);
  /// Gives them the placeholders' places, lighting and referrers, and deletes all placeholders.
  void LightCharacters(ObjectDir* dir);
  /// A scene that goes while it holds a character takes the character with it.
  void ReclaimCharacter(int slot);

  /// Does a step, and returns whether the characters have the song's clips.
  bool LoadSongClips();
  void ClearDircuts();

  /// Reads ahead the files of the characters that the players are likely to pick next.
  void UpdateCache();
  /// The description that the creator would start from if the player changed the gender.
  void SetCreatorAlternative(DataArray* description) { mCreatorAlternative = description; }
  /// Once in each frame that is drawn: renders the skins, a little at a time.
  void LoadingDraw();

 private:
  /// From the venue back to the menus, in order.
  enum ConfigState : int {
    kInVenue,
    kLoadingSongScene,
    kLoadingSongClips,
    kSongReady,
    kReclaimed,
    kPreMetaLoading,
    kPreMetaPause,
    kMetaLoading,
    kMetaPause,
    kInMenus,
  };

  struct CharEntry {
    CharEntry();
    ~CharEntry();

    bool Match(const CompositeCharacter* other) const;
    /// Whoever else holds the character loses it too.
    void ForceDelete();
    /// Also forgets what was asked for.
    void Clear();

    ControllerType type = kControllerNone;
    std::shared_ptr<CharData> data;
    ObjDirPtr<CompositeCharacter> character;
    String worldName;
    String finalName;
    Symbol track;
    ObjPtr<CompositeCharacter> placeholder;  ///< Between ChangeCharacters and LightCharacters.
    // Where the player stood in the profile's list of characters, and which way they went.
    int lastIndex = -1;
    int direction = 1;
  };

  /// Empty for a gender that has no body.
  static FilePath BodyPath(Symbol gender, Symbol instrument);

  /// Null, and reported, for a number that is no slot.
  CharEntry* EntryOf(int slot) const;
  std::vector<CompositeCharacter*> LoadedCharacters();
  /// Those of one type and gender come together, and so load the same files one after another.
  std::vector<CompositeCharacter*> SortedCharacters();
  void SortExecute(Symbol message);

  void WorldConfigure();
  void StartSongScene();
  void StartSongClips();
  void FinishSongClips();
  void ReclaimCharacters();
  bool MetaConfigureDone();
  void MetaConfigure();
  void PauseWhenLoaded(ConfigState pause);
  CompositeCharacter* GetMatchingDude(const CompositeCharacter* character);
  void OnIterate(DataArray* msg);

  void CacheNeighbours(DuviUser& user, const Profile& profile);
  /// Returns false when the screen has no use for the rest of the list.
  bool CacheChar(DuviUser& user, const Profile& profile, int index, int priority);
  void CacheCreatorChoices(int slot, Symbol instrument);
  void CacheNextPrefab(int slot, Symbol instrument, int priority);
  void CachePrefab(DataArray* description, Symbol instrument, int priority);
  void CacheOutfit(std::string_view folder, Symbol outfit, bool hasResource, int priority);
  void CacheBodyAndClips(Symbol gender, Symbol instrument, int priority);
  void CacheDefaults(int priority);

  std::vector<ObjDirPtr<ObjectDir>> mResidentScenes;
  ObjDirPtr<ObjectDir> mSongScene;
  std::array<std::unique_ptr<CharEntry>, kNumSlots> mEntries;
  std::vector<int> mSavedPlayers;
  std::unique_ptr<FileCache> mFileCache;
  DataArrayPtr mCreatorAlternative;
  bool mPreloadEnabled = true;

  ConfigState mState = kInMenus;
  int mPauseFrames = 0;

  int mCompressionCount = 0;  ///< The slots below this have still to render their skins.
  int mCompressionDelay = 0;  ///< In frames.
  ObjPtrList<RndTex> mTextures;
};

extern CharCache* TheCharCache;
