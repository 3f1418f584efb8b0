#pragma once

#include "engine/rnd/scene/RndTransformable.h"

/// A volume that hair must stay outside or inside. Lives in a character's scene, parented to a
/// bone.
class CharCollide : public RndTransformable {
 public:
  OBJ_CLASS_NAME("CharCollide")

  /// A cigar is a stretch of the x axis, swept by the radius. Any other number has no effect.
  enum Shape : int {
    kPlane = 0,  ///< Not supported.
    kSphere = 1,
    kInsideSphere = 2,
    kCigar = 3,
    kInsideCigar = 4,
  };

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void Highlight() override;

  Shape GetShape() const { return mShape; }
  /// In the world, as of the last ComputeRadius or SyncRadius.
  float Radius() const { return mWorldRadius; }
  /// A cigar's ends, as multiples of the world x axis.
  float MinLength() const { return mMinLength; }
  float MaxLength() const { return mMaxLength; }
  /// A strand collides with the shapes that have one of its hook-up flags.
  int Flags() const { return mFlags; }

  /// Scales the authored radius as the y axis is scaled now.
  void ComputeRadius();
  /// Takes the authored radius as it is.
  void SyncRadius() { mWorldRadius = mRadius; }

 private:
  Shape mShape = kSphere;
  float mRadius = 0;
  float mMaxLength = 0;
  float mMinLength = 0;
  float mWorldRadius = 0;
  int mFlags = 0;
};
