#pragma once

#include <array>

#include "engine/obj/ObjDirPtr.h"
#include "engine/world/venue/WorldDir.h"

class CharClip;
class CharClipSet;
class CompositeCharacter;

/// A loading screen's scene, in which the band stands still. While it is entered, each character
/// holds the pose that is stored in the scene for it, on the skeleton of one shared clip set. Its
/// panel owns it. It also has an editor's tools for making those poses.
class LoadingPanelDir : public WorldDir {
 public:
  OBJ_CLASS_NAME("LoadingPanelDir")

  LoadingPanelDir();
  ~LoadingPanelDir() override;

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream&) override {}
  void PreLoad(BinStream& in) override;
  void PostLoad(BinStream& in) override;
  void Enter() override;
  void Exit() override;

  void SetPoses();
  /// Gives the characters their own clip sets back.
  void RestoreClips();

  // For the editor

  /// Takes the band's four poses from the clip set's file.
  void ImportClip();
  /// Shows the pose of "edit_char" as the scene's bone meshes, in the character's place.
  void SyncEditChar();
  /// Makes the way that those meshes stand the character's pose, and ends the editing.
  void SavePose();
  void SetBonesFromClip(CharClip* clip);
  /// Null when no character is being edited, or it has no pose.
  CharClip* GetEditClip() const;

 private:
  /// The band's four parts, and then the two sides of a duel.
  static constexpr int kNumBandSlots = 4;
  static constexpr int kNumSlots = kNumBandSlots + 2;
  static constexpr int kNoSlot = -1;

  String CharName(int slot) const;
  CompositeCharacter* FindChar(int slot);
  int EditSlot() const;
  void LoadClipSet();
  void Pose(CompositeCharacter& character, CharClip* pose);
  /// Moves the clip into this scene, as the slot's pose.
  void AdoptPose(int slot, CharClip& clip);
  void CopyBonesToClipSet();
  template <class T>
  void ShowAll();

  FilePath mClipFilePath;
  ObjPtr<CharClipSet> mClipSet;
  ObjDirPtr<ObjectDir> mLoadedClips;  ///< Keeps what was last loaded from that file.
  ObjPtr<CompositeCharacter> mEditChar;
  ObjVector<ObjPtr<CharClip>> mPoses;  ///< By slot.
  std::array<ObjDirPtr<CharClipSet>, kNumSlots> mSavedClips;
  String mH2hCharType = "guitar";
  int mRevision = 0;  ///< Between PreLoad and PostLoad.
};
