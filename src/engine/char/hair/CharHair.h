#pragma once

#include <span>

#include "engine/char/skeleton/CharPollable.h"
#include "engine/math/Transform.h"
#include "engine/obj/ObjPtr.h"
#include "engine/rnd/scene/RndHighlightable.h"

class Character;
class CharCollide;
class RndTransformable;

/// Swings hair, tails and loose cloth: chains of bones, with a simulated point at the tip of each.
/// A poll is one step, however long the frame took. Lives in a character's scene.
class CharHair : public RndHighlightable, public CharPollable {
 public:
  OBJ_CLASS_NAME("CharHair")

  struct Point {
    static constexpr float kNoLink = -1;

    explicit Point(Vtn::Object* owner) : bone(owner), collides(owner) {}

    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
    void Save(BinStream& out) const;
    void Load(BinStream& in, int rev);

    Vector3 position;  ///< In the world.
    Vector3 velocity;  ///< Per step.
    Vector3 lastSpring;
    Vector3 twistAxis;              ///< The bone's z axis after the last step.
    ObjPtr<RndTransformable> bone;  ///< Its y axis runs from the point before to this one.
    float length = 0;
    ObjPtrList<CharCollide> collides;  ///< The shapes within its reach.
    float radius = 0;
    float outerRadius = 0;       ///< From this near a shape, the bone turns to lie flat on it.
    float sideLength = kNoLink;  ///< In cloth, the distance to its fellow in the next strand.
  };

  class Strand {
   public:
    explicit Strand(Vtn::Object* owner) : mRoot(owner), mPoints(owner) {}

    bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op);
    void Save(BinStream& out) const;
    void Load(BinStream& in, int rev);

    RndTransformable* Root() const { return mRoot; }
    /// The strand at rest, in the frame of its root's parent.
    const Vtn::Matrix3& RootMat() const { return mRootMat; }
    ObjVector<Point>& Points() { return mPoints; }
    const ObjVector<Point>& Points() const { return mPoints; }

    /// Makes a point for the root and for each first child below it, as they stand now.
    void SetRoot(RndTransformable* root);
    /// Tilts the strand at rest about its root's x axis.
    void SetAngle(float degrees);
    /// Gives each point those of the shapes that it can reach.
    void Hookup(std::span<CharCollide* const> shapes);
    /// Puts the points, at rest, where the bones' local transforms have them.
    void ResetPoints();

   private:
    ObjPtr<RndTransformable> mRoot;
    float mAngle = 0;
    ObjVector<Point> mPoints;
    Vtn::Matrix3 mBaseMat;  ///< The root's local rotation when it was set.
    Vtn::Matrix3 mRootMat;
    int mHookupFlags = 0;
    bool mShowSpheres = false;
    bool mShowCollide = false;
    bool mShowPose = false;
  };

  DataNode Handle(DataArray* msg, bool warn) override;
  bool SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) override;
  void Copy(const Vtn::Object* from, CopyType type) override;
  void Save(BinStream& out) override;
  void Load(BinStream& in) override;
  void SetName(std::string_view name, ObjectDir* dir) override;
  void Highlight() override {}

  void Enter() override;
  void Poll() override;
  void PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) override;

  const ObjVector<Strand>& Strands() const { return mStrands; }

  /// Finds the directory's collision shapes. Until then the hair collides with nothing.
  void Hookup();
  /// Links each strand to the next, and the last to the first, at their present distances.
  void SetCloth(bool on);
  /// Has the next poll begin with DoReset.
  void RequestReset(int steps) { mResetSteps = steps; }

  /// One step. The frame rate only scales gravity.
  void Simulate(float fps);
  /// Poses the bones from the points, which stay where they are.
  void SimulateZeroTime();
  /// Puts the points back on the skeleton and lets them settle. Friction is 0 from then on.
  void DoReset(int steps);

 private:
  Strand& NextStrand(size_t index) { return mStrands[(index + 1) % mStrands.size()]; }
  void StepStrand(Strand& strand, Strand& next, float fall);
  void PullSideLink(Point& point, Point& fellow) const;
  /// Moves the point clear of its shapes, and turns `twistAxis` toward those that are near.
  void Collide(Point& point, Vector3& twistAxis) const;
  void UpdateVelocity(Point& point, const Vector3& rest, const Vector3& lastPosition) const;
  void OnValidate() const;

  float mStiffness = 0.04f;  ///< The pull toward the rest pose.
  float mTorsion = 0.1f;     ///< How fast a bone's twist follows that of the bone before.
  float mInertia = 0.7f;     ///< The share of a step's motion that carries into the next.
  float mGravity = 1;
  float mWeight = 0.5f;  ///< How hard a point tugs at the one before.
  float mFriction = 0.3f;
  float mMinSlack = 0;  ///< How far cloth may shrink, and stretch, freely.
  float mMaxSlack = 0;
  ObjVector<Strand> mStrands{this};
  int mResetSteps = 0;
  bool mSimulate = true;
  bool mUsePostProcRate = true;
};

/// Has every hair of the character reset at its next poll, as it must after a jump.
void CharUtlResetHair(Character* character);
