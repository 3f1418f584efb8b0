#include "engine/char/motion/CharPosConstraint.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

constexpr int32_t kRevision = 2;

/// For records from before there was a box.
constexpr Box kAboveSource{{1, 1, 0}, {-1, -1, 1000}};

}  // namespace

DataNode CharPosConstraint::Handle(DataArray* msg, bool warn) {
  return MessageTable<CharPosConstraint>::DispatchToBases<Vtn::Object>(*this, msg, warn);
}

bool CharPosConstraint::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharPosConstraint> kProperties{
      {"source", &CharPosConstraint::mSource},
      {"targets", &CharPosConstraint::mTargets},
      {"box", &CharPosConstraint::mBox},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharPosConstraint::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharPosConstraint*>(from);
  if (!source) return;
  mSource = source->mSource;
  mTargets = source->mTargets;
  mBox = source->mBox;
}

void CharPosConstraint::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  out << mTargets << mSource << mBox;
}

void CharPosConstraint::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  in >> mTargets >> mSource;
  mBox = rev >= 2 ? in.Get<Box>() : kAboveSource;
}

void CharPosConstraint::PollDeps(std::list<Vtn::Object*>& changedBy,
                                 std::list<Vtn::Object*>& change) {
  changedBy.push_back(mSource);
  changedBy.insert(changedBy.end(), mTargets.begin(), mTargets.end());
  change.insert(change.end(), mTargets.begin(), mTargets.end());
}

void CharPosConstraint::Poll() {
  if (!mSource) return;
  const Vector3 center = mSource->WorldXfm().v;
  for (RndTransformable* target : mTargets) {
    if (!target) continue;
    Transform xfm = target->WorldXfm();
    for (int axis = 0; axis < 3; ++axis) {
      if (!(mBox.min[axis] <= mBox.max[axis])) continue;
      const float offset = xfm.v[axis] - center[axis];
      xfm.v[axis] = center[axis] + std::clamp(offset, mBox.min[axis], mBox.max[axis]);
    }
    target->SetWorldXfm(xfm);
  }
}
