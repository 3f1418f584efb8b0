#pragma once

#include "engine/rnd/scene/RndTransformable.h"

/// A place and heading for a character, and how far it may stray from them. Lives in a scene, or
/// belongs to the character.
class Waypoint : public RndTransformable {
 public:
  OBJ_CLASS_NAME("Waypoint")

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Load(BinStream& in) override;

  float Radius() const { return mRadius; }
  void SetRadius(float radius) { mRadius = radius; }
  void SetAngRadius(float radians) { mAngRadius = radians; }

  /// How far beyond the two radii Constrain lets a character go. With 0 it sets no limit.
  void SetAngleMargin(float radians) { mAngleMargin = radians; }
  void SetDistanceMargin(float distance) { mDistanceMargin = distance; }

  /// Moves a transform over the floor, and turns it about z, until it is within the limits.
  void Constrain(Transform& xfm);

 private:
  float mRadius = 12;
  float mAngRadius = 0;
  float mAngleMargin = 0;
  float mDistanceMargin = 0;
};
