// Building, storing and hooking up a hair's strands and their points.

#include <algorithm>

#include "engine/char/hair/CharCollide.h"
#include "engine/char/hair/CharHair.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"

namespace {

/// The last bone has no child to measure it by.
constexpr float kLoneBoneLength = 5;

RndTransformable* FirstChild(const RndTransformable* bone) {
  return bone->TransChildren().empty() ? nullptr : bone->TransChildren().front();
}

/// To the shape's centre, or to a nearer end of a cigar.
float DistanceToShape(const Vector3& from, CharCollide& shape) {
  const Transform& xfm = shape.WorldXfm();
  const float toCenter = Distance(from, xfm.v);
  if (shape.GetShape() != CharCollide::kCigar) return toCenter;
  return std::min({toCenter, Distance(from, xfm.v + xfm.m.x * shape.MinLength()),
                   Distance(from, xfm.v + xfm.m.x * shape.MaxLength())});
}

float LoadSideLength(BinStream& in, int rev) {
  if (rev == 6 || rev == 7) in.Skip(2 * sizeof(int32_t));
  if (rev < 8) return CharHair::Point::kNoLink;
  const bool linked = rev > 8 || in.Get<bool>();
  const auto length = in.Get<float>();
  return linked ? length : CharHair::Point::kNoLink;
}

}  // namespace

bool CharHair::Point::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Point> kProperties{
      {"bone", &Point::bone},
      {"length", &Point::length},
      {"collides", &Point::collides},
      {"radius", &Point::radius},
      {"outer_radius", &Point::outerRadius},
      {"side_length", &Point::sideLength},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharHair::Point::Save(BinStream& out) const {
  out << position << bone << length << radius << outerRadius << sideLength;
}

void CharHair::Point::Load(BinStream& in, int rev) {
  in >> position >> bone >> length;
  if (rev <= 3) in.Skip(sizeof(int32_t));
  if (rev <= 2) in.ReadString(BinStream::kMaxPathLength);
  in >> radius;
  outerRadius = rev >= 2 ? in.Get<float>() : 0;
  if (rev >= 6 && rev <= 8) {
    const auto padding = in.Get<float>();
    radius += padding;
    outerRadius += padding;
  }
  if (rev == 6) in.ReadString(BinStream::kMaxPathLength);
  sideLength = LoadSideLength(in, rev);
  collides.clear();
  velocity = lastSpring = twistAxis = {};
}

bool CharHair::Strand::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Strand> kProperties{
      {"root", &Strand::mRoot, &Strand::SetRoot},
      {"angle", &Strand::mAngle, &Strand::SetAngle},
      {"points", &Strand::mPoints},
      {"hookup_flags", &Strand::mHookupFlags},
      {"show_spheres", &Strand::mShowSpheres},
      {"show_collide", &Strand::mShowCollide},
      {"show_pose", &Strand::mShowPose},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharHair::Strand::Save(BinStream& out) const {
  out << mRoot << mAngle << static_cast<int32_t>(mPoints.size());
  for (const Point& point : mPoints) point.Save(out);
  out << mBaseMat << mRootMat << mHookupFlags;
}

void CharHair::Strand::Load(BinStream& in, int rev) {
  in >> mRoot >> mAngle;
  mPoints.resize(in.ReadCount());
  for (Point& point : mPoints) point.Load(in, rev);
  in >> mBaseMat >> mRootMat;
  mHookupFlags = rev >= 3 ? in.Get<int32_t>() : 0;
}

void CharHair::Strand::SetRoot(RndTransformable* root) {
  mRoot = root;
  if (!root) return mPoints.clear();
  mBaseMat = root->LocalXfm().m;
  SetAngle(mAngle);

  size_t count = 0;
  for (RndTransformable* bone = root; bone; bone = FirstChild(bone)) ++count;
  mPoints.resize(count);

  RndTransformable* bone = root;
  float length = kLoneBoneLength;
  for (Point& point : mPoints) {
    RndTransformable* next = FirstChild(bone);
    if (next) length = next->LocalXfm().v.y;
    point.bone = bone;
    point.length = length;
    point.position = next ? next->WorldXfm().v : Vector3{0, length, 0} * bone->WorldXfm();
    bone = next;
  }
}

void CharHair::Strand::SetAngle(float degrees) {
  mAngle = degrees;
  RotateAboutX({}, degrees * kRadiansPerDegree, mRootMat);
  mRootMat = mRootMat * mBaseMat;
}

void CharHair::Strand::Hookup(std::span<CharCollide* const> shapes) {
  if (!mRoot) return;
  for (Point& point : mPoints) point.collides.clear();
  for (CharCollide* shape : shapes) {
    if (!(shape->Flags() & mHookupFlags)) continue;
    const float distance = DistanceToShape(mRoot->WorldXfm().v, *shape);
    float reach = 0;
    for (Point& point : mPoints) {
      reach += point.length;
      if (reach + std::max(point.radius, point.outerRadius) + shape->Radius() > distance) {
        point.collides.push_back(shape);
      }
    }
  }
}
