#include "engine/char/skeleton/Waypoint.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"

namespace {

float Heading(const Vtn::Matrix3& m) { return std::atan2(-m.y.x, m.y.y); }

void LimitDistance(Vector3& position, const Vector3& center, float limit) {
  const Vector3 away{position.x - center.x, position.y - center.y, 0};
  const float distance = Length(away);
  if (distance > limit) position -= Normalized(away) * (distance - limit);
}

void LimitHeading(Vtn::Matrix3& rotation, float heading, float limit) {
  const float turn = WrapAngle(Heading(rotation) - heading);
  if (std::abs(turn) > limit) RotateAboutZ(rotation, std::copysign(limit, turn) - turn, rotation);
}

}  // namespace

DataNode Waypoint::Handle(DataArray* msg, bool warn) {
  return MessageTable<Waypoint>::DispatchToBases<RndTransformable, Vtn::Object>(*this, msg, warn);
}

bool Waypoint::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Waypoint> kProperties{
      {"radius", &Waypoint::mRadius},
      {"ang_radius", &Waypoint::mAngRadius},
      {"angle_margin", &Waypoint::mAngleMargin},
      {"distance_margin", &Waypoint::mDistanceMargin},
  };
  return kProperties.Sync<RndTransformable>(*this, value, path, index, op);
}

void Waypoint::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  const auto* source = dynamic_cast<const Waypoint*>(from);
  if (!source) return;
  mRadius = source->mRadius;
  mAngRadius = source->mAngRadius;
  mAngleMargin = source->mAngleMargin;
  mDistanceMargin = source->mDistanceMargin;
}

void Waypoint::Load(BinStream& in) {
  in.SkipRevision();
  Vtn::Object::Load(in);
  RndTransformable::Load(in);
  in >> mRadius >> mAngRadius >> mAngleMargin >> mDistanceMargin;
}

void Waypoint::Constrain(Transform& xfm) {
  const Transform& here = WorldXfm();
  if (mDistanceMargin > 0) LimitDistance(xfm.v, here.v, mRadius + mDistanceMargin);
  if (mAngleMargin > 0) LimitHeading(xfm.m, Heading(here.m), mAngRadius + mAngleMargin);
}
