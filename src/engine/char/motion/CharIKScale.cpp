#include "engine/char/motion/CharIKScale.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

constexpr int32_t kRevision = 3;

}  // namespace

DataNode CharIKScale::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharIKScale> kMessages{
      {"capture_before", &CharIKScale::CaptureBefore},
      {"capture_after", &CharIKScale::CaptureAfter},
  };
  // The script type comes first, and so may replace these.
  const DataNode result = CharWeightable::Handle(msg, false);
  return result.IsUnhandled() ? kMessages.Dispatch<>(*this, msg, warn) : result;
}

bool CharIKScale::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharIKScale> kProperties{
      {"dest", &CharIKScale::mDest},
      {"scale", &CharIKScale::mScale},
      {"secondary_targets", &CharIKScale::mSecondaryTargets},
      {"auto_weight", &CharIKScale::mAutoWeight},
      {"bottom_height", &CharIKScale::mBottomHeight},
      {"top_height", &CharIKScale::mTopHeight},
  };
  return kProperties.Sync<CharWeightable>(*this, value, path, index, op);
}

void CharIKScale::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  CharWeightable::Copy(from, type);
  const auto* source = dynamic_cast<const CharIKScale*>(from);
  if (!source) return;
  mDest = source->mDest;
  mScale = source->mScale;
  mSecondaryTargets = source->mSecondaryTargets;
  mAutoWeight = source->mAutoWeight;
  mBottomHeight = source->mBottomHeight;
  mTopHeight = source->mTopHeight;
}

void CharIKScale::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  CharWeightable::Save(out);
  out << mDest << mScale << mSecondaryTargets << mAutoWeight << mBottomHeight << mTopHeight;
}

void CharIKScale::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  CharWeightable::Load(in);
  in >> mDest >> mScale;
  if (rev >= 2) in >> mSecondaryTargets;
  if (rev >= 3) in >> mAutoWeight >> mBottomHeight >> mTopHeight;
}

void CharIKScale::CaptureBefore() {
  if (mDest) mScale = mDest->LocalXfm().v.z;
}

// A bone that had no height gives no ratio, and is left as the clips have it.
void CharIKScale::CaptureAfter() {
  if (mDest) mScale = mScale == 0 ? 1 : mDest->LocalXfm().v.z / mScale;
}

void CharIKScale::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  change.push_back(mDest);
  change.insert(change.end(), mSecondaryTargets.begin(), mSecondaryTargets.end());
  changedBy.push_back(mDest);
}

void CharIKScale::Poll() {
  if (!mDest || !mDest->TransParent()) return;
  const Vector3 local = mDest->LocalXfm().v;
  const Transform parent = mDest->TransParent()->WorldXfm();
  const auto scaledBy = [&](float scale) { return Scaled(local, {1, 1, scale}) * parent; };

  const float weight = mAutoWeight ? WeightAtHeight(local.z) : Weight();
  const Vector3 position = scaledBy(Interp(1, mScale, weight));
  mDest->SetWorldXfm({mDest->WorldXfm().m, position});

  const Vector3 rest = scaledBy(mScale) - position;
  for (RndTransformable* target : mSecondaryTargets) {
    if (target) target->SetWorldPos(target->WorldXfm().v + rest);
  }
}

float CharIKScale::WeightAtHeight(float height) const {
  if (height < mBottomHeight) return 0;
  if (height >= mTopHeight) return 1;
  return (height - mBottomHeight) / (mTopHeight - mBottomHeight);
}
