#include "engine/char/hair/CharCollide.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/DebugShapes.h"
#include "engine/system/Debug.h"

namespace {

constexpr int32_t kRevision = 5;

constexpr Vtn::Color kAuthoredColor{1, 0, 0, 1};
constexpr Vtn::Color kWorldColor{1, 1, 1, 1};
constexpr int kSphereSteps = 8;

}  // namespace

DataNode CharCollide::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharCollide> kMessages{
      {"compute_radius", &CharCollide::ComputeRadius},
  };
  return kMessages.Dispatch<RndTransformable, Vtn::Object>(*this, msg, warn);
}

bool CharCollide::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharCollide> kProperties{
      {"shape", &CharCollide::mShape},
      {"radius", &CharCollide::mRadius, &CharCollide::SyncRadius},
      {"min_length", &CharCollide::mMinLength},
      {"max_length", &CharCollide::mMaxLength},
      {"flags", &CharCollide::mFlags},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op);
}

void CharCollide::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndTransformable::Copy(from, type);
  const auto* source = dynamic_cast<const CharCollide*>(from);
  if (!source) return;
  mShape = source->mShape;
  mRadius = source->mRadius;
  mMaxLength = source->mMaxLength;
  mMinLength = source->mMinLength;
  mWorldRadius = source->mWorldRadius;
  mFlags = source->mFlags;
}

// A transformable writes no record, so this one cannot be read back.
void CharCollide::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  out << mShape << mRadius << mMinLength << mMaxLength << mFlags << mWorldRadius;
}

void CharCollide::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  RndTransformable::Load(in);
  in >> mShape >> mRadius;
  if (rev >= 5) in >> mMinLength;
  if (rev >= 3) in >> mMaxLength;
  mFlags = rev >= 2 ? in.Get<int32_t>() : 0;
  mWorldRadius = rev >= 4 ? in.Get<float>() : mRadius;
}

void CharCollide::Highlight() {
  switch (mShape) {
    case kPlane:
      return Warn("%s is a plane, which cannot be shown", PathName(this));
    case kSphere:
    case kInsideSphere:
      UtilDrawSphere(WorldXfm().v, mRadius, kAuthoredColor, kSphereSteps);
      return UtilDrawSphere(WorldXfm().v, mWorldRadius, kWorldColor, kSphereSteps);
    case kCigar:
    case kInsideCigar:
      UtilDrawCigar(WorldXfm(), mRadius, mMinLength, mMaxLength, kAuthoredColor);
      return UtilDrawCigar(WorldXfm(), mWorldRadius, mMinLength, mMaxLength, kWorldColor);
  }
}

void CharCollide::ComputeRadius() { mWorldRadius = Length(WorldXfm().m.y * mRadius); }
