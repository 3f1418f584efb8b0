#include "engine/char/motion/CharIKRod.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

constexpr int32_t kRevision = 2;

}  // namespace

DataNode CharIKRod::Handle(DataArray* msg, bool warn) {
  return MessageTable<CharIKRod>::DispatchToBases<Vtn::Object>(*this, msg, warn);
}

bool CharIKRod::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharIKRod> kProperties{
      {"left_end", &CharIKRod::mLeftEnd, &CharIKRod::SyncBones},
      {"right_end", &CharIKRod::mRightEnd, &CharIKRod::SyncBones},
      {"dest_pos", &CharIKRod::mDestPos, &CharIKRod::SyncBones},
      {"side_axis", &CharIKRod::mSideAxis, &CharIKRod::SyncBones},
      {"vertical", &CharIKRod::mVertical, &CharIKRod::SyncBones},
      {"dest", &CharIKRod::mDest, &CharIKRod::SyncBones},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharIKRod::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharIKRod*>(from);
  if (!source) return;
  mLeftEnd = source->mLeftEnd;
  mRightEnd = source->mRightEnd;
  mDestPos = source->mDestPos;
  mSideAxis = source->mSideAxis;
  mVertical = source->mVertical;
  mDest = source->mDest;
  mOffset = source->mOffset;
}

void CharIKRod::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  out << mLeftEnd << mRightEnd << mDestPos << mSideAxis << mVertical << mDest << mOffset;
}

void CharIKRod::Load(BinStream& in) {
  in.Skip(sizeof kRevision);
  Vtn::Object::Load(in);
  in >> mLeftEnd >> mRightEnd >> mDestPos >> mSideAxis >> mVertical >> mDest >> mOffset;
}

void CharIKRod::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  change.push_back(mDest);
  changedBy.insert(changedBy.end(), {mLeftEnd.Get(), mRightEnd.Get(), mSideAxis.Get()});
}

void CharIKRod::Poll() {
  if (Transform rod; ComputeRod(rod)) mDest->SetWorldXfm(mOffset * rod);
}

void CharIKRod::SyncBones() {
  if (Transform rod; ComputeRod(rod)) mOffset = mDest->WorldXfm() * Inverse(rod);
}

bool CharIKRod::ComputeRod(Transform& rod) const {
  if (!mDest || !mLeftEnd || !mRightEnd) return false;
  const Transform& left = mLeftEnd->WorldXfm();
  const Transform& right = mRightEnd->WorldXfm();
  const Vector3 side = mSideAxis ? mSideAxis->WorldXfm().m.z : left.v - right.v;
  rod.v = Interp(left.v, right.v, mDestPos);
  rod.m.x = mVertical ? -kAxisZ : Normalized(Interp(left.m.x, right.m.x, mDestPos));
  rod.m.y = Normalized(Cross(side, rod.m.x));
  rod.m.z = Cross(rod.m.x, rod.m.y);
  return true;
}
