// How a hair moves.

#include <cmath>
#include <utility>

#include "engine/char/hair/CharCollide.h"
#include "engine/char/hair/CharHair.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/system/Debug.h"

namespace {

using Point = CharHair::Point;

constexpr float kReferenceFps = 60;
/// Long steps, so that few of them let the hair fall into place.
constexpr float kSettlingFps = 15;
constexpr float kGravity = -9.8f;
constexpr float kCentimetersPerInch = 2.54f;

/// A root without a parent hangs from the world.
Transform ParentXfm(const RndTransformable& root) {
  return root.TransParent() ? root.TransParent()->WorldXfm() : Transform{};
}

/// From the sphere's centre, or from the nearest place on the cigar's axis.
Vector3 OffsetFromCore(const Vector3& position, CharCollide& shape) {
  const Transform& xfm = shape.WorldXfm();
  const Vector3 offset = position - xfm.v;
  const bool isCigar =
      shape.GetShape() == CharCollide::kCigar || shape.GetShape() == CharCollide::kInsideCigar;
  if (!isCigar || xfm.m.x == Vector3{}) return offset;
  const float along = Dot(offset, xfm.m.x) / LengthSquared(xfm.m.x);
  const float end =
      along > shape.MaxLength() ? shape.MaxLength() : std::max(along, shape.MinLength());
  return offset - xfm.m.x * end;
}

void KeepOutside(Point& point, CharCollide& shape, Vector3& twistAxis) {
  const Vector3 offset = OffsetFromCore(point.position, shape);
  const float contact = point.radius + shape.Radius();
  const float near = point.outerRadius + shape.Radius();
  const float range = std::max(contact, near);
  if (!(LengthSquared(offset) < range * range)) return;

  const float distance = Length(offset);
  // From the very centre any way out will do.
  const Vector3 inward = distance == 0 ? -kAxisZ : -offset / distance;
  if (distance < contact) {
    point.position += inward * (distance - contact);
    if (near > contact) twistAxis = inward;
  } else if (near > contact) {
    twistAxis = Interp(twistAxis, inward, (near - distance) / (near - contact));
  }
}

void KeepInside(Point& point, CharCollide& shape, Vector3& twistAxis) {
  const Vector3 offset = OffsetFromCore(point.position, shape);
  const float contact = shape.Radius() - point.radius;
  const float near = shape.Radius() - point.outerRadius;
  const float range = std::min(contact, near);
  if (!(LengthSquared(offset) > range * range)) return;

  const float distance = Length(offset);
  const Vector3 outward = offset / distance;
  if (distance > contact) {
    point.position += outward * (contact - distance);
    if (near < contact) twistAxis = outward;
  } else if (near < contact) {
    twistAxis = Interp(twistAxis, outward, (distance - near) / (contact - near));
  }
}

}  // namespace

void CharHair::Enter() {
  RequestReset(1);
  RndPollable::Enter();
}

void CharHair::Poll() {
  if (mResetSteps > 0) DoReset(mResetSteps);
  if (TheTaskMgr->DeltaSeconds() == 0) {
    SimulateZeroTime();
  } else {
    Simulate(RndPostProc::StepsPerSecond(mUsePostProcRate));
  }
}

void CharHair::Simulate(float fps) {
  if (!mSimulate) return;
  const float fall =
      (kReferenceFps / fps) * ((kGravity * (mGravity * (1 / fps))) / kCentimetersPerInch);
  for (size_t i = 0; i < mStrands.size(); ++i) {
    if (mStrands[i].Root()) StepStrand(mStrands[i], NextStrand(i), fall);
  }
}

void CharHair::StepStrand(Strand& strand, Strand& next, float fall) {
  ObjVector<Point>& points = strand.Points();
  const float tug = 0.5f * -mWeight;
  Transform frame{strand.RootMat() * ParentXfm(*strand.Root()).m, strand.Root()->WorldXfm().v};
  for (size_t j = 0; j < points.size(); ++j) {
    Point& point = points[j];
    const Vector3 lastPosition = point.position;
    point.position += point.velocity;
    point.position.z += fall;
    if (point.sideLength >= 0 && j < next.Points().size()) PullSideLink(point, next.Points()[j]);

    // A point that sits on its joint has no direction of its own, and takes that of the rest pose.
    const Vector3 rest = frame.v + frame.m.y * point.length;
    if (point.position == frame.v) point.position = rest;
    const Vector3 span = point.position - frame.v;
    const float spanLength = Length(span);
    const float correction = spanLength == 0 ? 0 : point.length / spanLength - 1;
    if (j > 0) points[j - 1].velocity += span * (tug * correction);
    point.position += span * correction;

    Vector3 twistAxis = Interp(point.twistAxis, frame.m.z, mTorsion);
    Collide(point, twistAxis);
    frame.m = MakeRotMatrix(span, twistAxis);
    point.twistAxis = frame.m.z;
    if (point.bone) point.bone->SetWorldXfm(frame);

    UpdateVelocity(point, rest, lastPosition);
    frame.v = point.position;
  }
}

void CharHair::PullSideLink(Point& point, Point& fellow) const {
  const Vector3 link = point.position - fellow.position;
  const float shortest = point.sideLength - mMinSlack;
  const float longest = point.sideLength + mMaxSlack;
  const float actual = LengthSquared(link);
  const bool tooShort = actual < shortest * shortest;
  if (!tooShort && !(actual > longest * longest)) return;

  // Half of the way to the wanted length, by an estimate that needs no square root.
  const float wanted = tooShort ? shortest * shortest : longest * longest;
  const Vector3 pull = link * (wanted / (wanted + actual) - 0.5f);
  point.position += pull;
  fellow.velocity -= pull;
}

void CharHair::Collide(Point& point, Vector3& twistAxis) const {
  for (CharCollide* shape : point.collides) {
    if (!shape) continue;
    switch (shape->GetShape()) {
      case CharCollide::kPlane:
        Warn("%s plane is unsupported", PathName(this));
        break;
      case CharCollide::kSphere:
      case CharCollide::kCigar:
        KeepOutside(point, *shape, twistAxis);
        break;
      case CharCollide::kInsideSphere:
      case CharCollide::kInsideCigar:
        KeepInside(point, *shape, twistAxis);
        break;
    }
  }
}

void CharHair::UpdateVelocity(Point& point, const Vector3& rest,
                              const Vector3& lastPosition) const {
  const Vector3 spring = rest - point.position;
  point.velocity = spring * mStiffness + (point.lastSpring - spring) * -mFriction;
  point.velocity += (point.position - lastPosition) * mInertia;
  point.lastSpring = spring;
}

void CharHair::SimulateZeroTime() {
  if (!mSimulate) return;
  for (const Strand& strand : mStrands) {
    if (!strand.Root()) continue;
    Vector3 joint = strand.Root()->WorldXfm().v;
    for (const Point& point : strand.Points()) {
      if (point.bone) {
        point.bone->SetWorldXfm({MakeRotMatrix(point.position - joint, point.twistAxis), joint});
      }
      joint = point.position;
    }
  }
}

void CharHair::DoReset(int steps) {
  for (Strand& strand : mStrands) strand.ResetPoints();
  const bool simulate = std::exchange(mSimulate, true);
  const float inertia = std::exchange(mInertia, 0.0f);
  mFriction = 0;
  for (int step = 0; step < steps; ++step) Simulate(kSettlingFps);
  mInertia = inertia;
  mSimulate = simulate;
  mResetSteps = 0;
}

void CharHair::Strand::ResetPoints() {
  if (!mRoot) return;
  Transform xfm = ParentXfm(*mRoot);
  Point* previous = nullptr;
  for (Point& point : mPoints) {
    // Where a bone is missing, the chain goes straight on.
    const Transform straightOn{.m = {}, .v = {0, previous ? previous->length : 0, 0}};
    xfm = (point.bone ? point.bone->LocalXfm() : straightOn) * xfm;
    if (previous) previous->position = xfm.v;
    point.position = xfm.v + xfm.m.y * point.length;
    point.twistAxis = xfm.m.z;
    point.velocity = point.lastSpring = {};
    previous = &point;
  }
}
