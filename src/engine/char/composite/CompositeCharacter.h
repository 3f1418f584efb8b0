#pragma once

#include <memory>
#include <optional>
#include <string_view>
#include <vector>

#include "engine/char/composite/CharState.h"
#include "engine/char/skeleton/Character.h"
#include "engine/obj/Task.h"

class CharClip;
class CharClipDriver;
class CharDesc;
class CharHair;
class ColorPalette;
class OutfitConfig;
class OutfitLoader;
class RndMesh;
class RndTex;
class RndTexRenderer;

/// A band member. Its own scene holds the skeleton, the drivers and the palettes; its outfit loader
/// merges the rest in. It is coloured, tattooed and shaped as a CharDesc says, and keeps playing
/// those clips of a group that suit its state. The game's character cache owns it; one without a
/// file marks a place in a venue.
class CompositeCharacter : public Character {
 public:
  OBJ_CLASS_NAME("CompositeCharacter")

  /// Which clips the clip sets' loaders fetch beyond those that are always there.
  enum ClipMode : int {
    kClipsNone = 0,
    kClipsShell = 1,
    kClipsRealtime = 3,  ///< This and the next two include the clips that run in real time.
    kClipsSong = 4,
    kClipsFinale = 5,
  };

  /// Where in its clip a new group begins: `offset` after the event, or after the first frame.
  struct ClipStart {
    float offset;
    TaskUnits units;
    Symbol event;
  };

  static constexpr int kMaxDircuts = 22;

  /// Registers this class and OutfitLoader, and clears $char.edit_mode and
  /// $char.warn_missing_clips.
  static void Init();

  CompositeCharacter();
  ~CompositeCharacter() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void PreLoad(BinStream& in) override;
  /// Waits for the outfits that its scene has asked for, so a character that has loaded is dressed.
  void PostLoad(BinStream& in) override;
  void SyncObjects() override;
  void Enter() override;
  void Poll() override;
  void Exit() override;
  void Mats(std::vector<RndMat*>& mats) override;

  /// While it is frozen, Poll does nothing.
  void SetFrozen(bool frozen) { mFrozen = frozen; }

  // Looks

  /// "OutfitLoader.outfit", or null.
  OutfitLoader* GetOutfitLoader() const { return mOutfitLoader; }
  Symbol Gender() const { return mGender; }
  /// The colour options of the category's outfit, or null.
  OutfitConfig* FindOutfitConfig(Symbol category);
  void SetOutfitColor(Symbol category, int option, int colorIndex);
  /// With `renderSkin` the skin's rendered textures follow, and not only its materials.
  void SetSkinColor(int index, bool renderSkin = true);
  void SetEyeColor(int index);
  void SetEyebrowColor(int index);
  void SetTattooPrefab(Symbol tattoo);
  /// Makes the feet show socks or skin, whichever the legs do.
  void FixSocks();
  /// The name of the category's first real outfit, or the empty symbol.
  Symbol ValidInstrument(Symbol category);

  /// Applies a description now, and once more when the outfits that it selects are in.
  void LoadPrefabArray(DataArray* description);
  /// How it looks now, as script data.
  DataArrayPtr MakeConfig();

  // The body's shape. Both measures run from 0 to 1, and take effect at the next Deform.

  void SetHeight(float height);
  void SetWeight(float weight);
  void Deform();
  /// The share of one of the five reference bodies.
  float DeformFrame(int point) const;

  // Memory

  /// Renders the skin's textures, and appends them.
  void CompressTextures(ObjPtrList<RndTex>& textures);
  /// Makes them render targets again.
  void UncompressTextures();
  /// Frees what only building the body needs, after which its shape is fixed. In edit mode this
  /// and Finalize do nothing.
  void ClearRam();
  /// Fixes the colours too.
  void Finalize();

  // The state, in CharStateBits. Only SetAttitude may start a clip.

  uint32_t StateFlags() const { return mState; }
  uint32_t GetTempo() const { return mState & kCharTempoMask; }
  void SetTempo(uint32_t tempo) { mState = StateWith(kCharTempoMask, tempo); }
  uint32_t GetAttitude() const { return mState & kCharAttitudeMask; }
  void SetAttitude(uint32_t attitude);
  void SetGuitarFlags(uint32_t flags) { mState = StateWith(kCharInstrumentMask, flags); }
  /// 0 is the left side and 1 the right. What these two set stays until the next Enter.
  void SetH2hLocation(int location);
  void SetH2h(bool headToHead);

  // Clips. `playFlags` are CharPlayFlags; the result is the clip that has started, or null.

  /// Starts a clip only when forced or when the one that plays no longer suits.
  CharClipDriver* SetState(std::string_view group, uint32_t flags, int playFlags, bool force);
  CharClipDriver* ChangeGroup(std::string_view group, bool force, int playFlags,
                              const ClipStart& start = {});
  CharClipDriver* PlayMainClip(int playFlags);
  void PlayFaceClip(bool now);
  /// Has `character`, if any, leave its clip of the same name for last.
  static void MakeMRU(CompositeCharacter* character, const CharClip* clip);
  bool HasAddDriver() const;
  /// Whether there is a limit to how far it strays from the place of "sync_waypoint".
  void SetAbsRegulate(bool on);

  // The clip sets' loaders, "clips.outfit"

  void SetClipMode(ClipMode mode) { mClipMode = mode; }
  void LoadClips(bool async);
  /// Selects the clips for the mode, the attitude and the tempo.
  void SyncClipLoader(OutfitLoader* loader);
  bool ClipsLoading() const;

  /// Dircuts are further groups to load, for the director's cuts. False when there is no room.
  bool AddDircut(std::string_view group);
  void ClearDircuts();
  /// The file for the loader's category "dircut<n>", or "none".
  String DircutFile(std::string_view name);

 protected:
  void AddedObject(Vtn::Object* object) override;
  void RemovingObject(Vtn::Object* object) override;

 private:
  static constexpr char kNoPrefab[] = "<None>";

  /// Null when the driver, its clip set or the set's loader is missing.
  static OutfitLoader* ClipLoaderOf(const CharDriver* driver);

  uint32_t StateWith(uint32_t mask, uint32_t bits) const { return (mState & ~mask) | bits; }

  void LoadClipMode(BinStream& in);
  void LoadAppearance(BinStream& in);
  void LoadState(BinStream& in);
  void LoadShape(BinStream& in);

  void CollectSkin();
  void SyncMakeup();
  void RenderSkin(RndTexRenderer& renderer);
  void HookUpHair();
  void ResetHair();

  void KeepVertical();
  void KeepClipsPlaying();
  void PlaceHiHat();
  void FindPartner();
  void ForgetGroups();
  void ClearGroup();
  void SyncWaypoint();
  void ChangeFaceGroup(std::string_view group);
  void OnChangeGroup(DataArray* msg);

  void WriteConfig();
  DataArrayPtr MakeOutfitConfig();
  DataArrayPtr ListPrefabs() const;
  void OnLoadPrefab();

  uint32_t mState = kCharBanger | kCharMedium;
  String mMainGroup;
  String mGroupOverride;  ///< Unless empty, it plays whichever group is asked for.
  String mFaceGroup;
  /// A clip that does not loop has played, so even its own group may begin again.
  bool mRestartPending = false;
  bool mFrozen = false;
  bool mForceVertical = true;
  bool mForcePoll = false;  ///< Polls its parts while it is hidden.
  ClipMode mClipMode = kClipsNone;
  std::vector<String> mDircuts;  ///< Sorted.
  /// Another on stage who has the same clips, and should not play them at the same time.
  ObjPtr<CompositeCharacter> mPartner{this};
  std::unique_ptr<Waypoint> mWaypoint;

  ObjPtr<CharDriver> mFaceDriver{this};
  ObjPtr<CharDriver> mAddDriver{this};
  /// The main or the additive one.
  ObjPtr<CharDriver> mActiveDriver{this};
  ObjPtr<OutfitLoader> mOutfitLoader{this};

  // As of the last SyncObjects.
  ObjPtrList<RndMat> mSkinMats{this};
  ObjPtrList<RndTexRenderer> mSkinRenderers{this};
  ObjPtrList<CharHair> mHairs{this};

  Symbol mGender{"male"};
  int mSkinColorIndex = 0;
  int mEyeColorIndex = 0;
  int mEyebrowColorIndex = 0;
  ObjPtr<ColorPalette> mSkinColorPalette{this};
  ObjPtr<ColorPalette> mSkinTattooPalette{this};  ///< The ink that goes with each skin colour.
  ObjPtr<ColorPalette> mEyeColorPalette{this};
  ObjPtr<RndTex> mSkinShader{this};
  Symbol mTattooPrefab{"torso_tattoo_none"};
  Symbol mPrefabName{kNoPrefab};
  std::unique_ptr<CharDesc> mPendingDesc;  ///< For the next SyncObjects to apply.

  /// Whether anything has been added since the last ClearRam, which goes through every object.
  bool mHasRamToClear = true;
  float mHeight = 0.5f;
  float mWeight = 0.5f;
  bool mShapeChanged = true;
  ObjPtrList<RndMesh> mDeformedMeshes{this};

  int mRevision = 0;  ///< Between PreLoad and PostLoad.
};
