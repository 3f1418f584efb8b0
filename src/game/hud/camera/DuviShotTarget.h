#pragma once

#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"

class Character;
class CompositeCharacter;
class DuviCamShot;
class RndEnviron;
class RndTransformable;

/// An object, usually a member of the band, that a shot places and prepares for as long as it runs.
/// The shot owns it. One without an object does nothing.
class DuviShotTarget {
 public:
  /// The owner is the shot.
  explicit DuviShotTarget(Vtn::Object* owner);

  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
  /// `rev` is that of the shot's record.
  void Load(BinStream& in, int rev);

  /// Takes another object, and Stores.
  void UpdateTarget(RndTransformable* object);
  /// Where the object is now becomes where the shot puts it.
  void Store();
  /// Null for any other kind of object.
  Character* GetCharacter() const;

  void Start();
  void SetFrame(float frame);
  /// Puts back the place and the lighting. A character keeps its shadows, detail and outfit.
  void End();

  void Place();
  /// Only a composite character can be frozen.
  void Freeze(bool freeze);

 private:
  DuviCamShot& Shot() const;
  void Teleport(const Transform& xfm);
  void Prepare(Character& character);
  void HideOutfits(CompositeCharacter& character) const;
  /// Gives the lighting that the object had.
  RndEnviron* SwapEnv(RndEnviron* env);

  ObjPtr<RndTransformable> mObject;
  Transform mTo;
  bool mTeleport = true;
  bool mTeleportHold = false;
  bool mReturn = true;

  String mAnim;            ///< The group of clips to play.
  float mFastForward = 0;  ///< Frames of the shot.
  Symbol mForwardEvent;
  bool mFreeze = false;
  float mFreezeDelay = 0;  ///< Frames of the shot.

  bool mSelfShadow = false;
  bool mSpotCutout = false;
  bool mFloorShadow = false;
  bool mLodOverride = false;
  uint32_t mOutfitHides = 0;  ///< A bit for each category of the outfit.
  ObjPtr<RndEnviron> mEnvOverride;

  // For the shot's script.
  String mTargetIK;
  ObjPtr<RndTransformable> mWorldIK;
  String mTargetProp;
  ObjPtr<RndTransformable> mWorldProp;

  // What the shot has changed.
  Transform mSavedXfm;
  ObjPtr<RndEnviron> mSavedEnv;
  bool mFrozen = false;
};
