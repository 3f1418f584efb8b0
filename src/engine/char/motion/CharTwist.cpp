#include "engine/char/motion/CharTwist.h"

#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndTransformable.h"
#include "engine/system/Debug.h"

namespace {

constexpr int32_t kNeckRevision = 1;
constexpr int32_t kForeRevision = 2;

constexpr float kNeckShare = 0.5f;
constexpr float kForearmShare = 0.333333f;
/// For records from before the forearm was measured.
constexpr float kOldLengthScale = 0.5f;

/// The turn about x that is left once the x axis has been swung back, plus `offset`. Half a turn is
/// always -pi.
float MeasureTwist(const Vtn::Matrix3& rotation, float offset = 0) {
  Vtn::Quat unswing;
  MakeRotQuatUnitX(rotation.x, unswing);
  const Vector3 y = rotation.y * unswing;
  const float angle = std::fmod(std::atan2(y.z, y.y) + offset + kPi, kTwoPi);
  return angle >= 0 ? angle - kPi : angle + kPi;
}

Vtn::Matrix3 TwistMatrix(float radians) {
  Vtn::Matrix3 twist;
  RotateAboutX(twist, radians, twist);
  return twist;
}

}  // namespace

DataNode CharNeckTwist::Handle(DataArray* msg, bool warn) {
  return MessageTable<CharNeckTwist>::DispatchToBases<Vtn::Object>(*this, msg, warn);
}

bool CharNeckTwist::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharNeckTwist> kProperties{
      {"head", &CharNeckTwist::mHead},
      {"twist", &CharNeckTwist::mTwist},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharNeckTwist::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharNeckTwist*>(from);
  if (!source) return;
  mHead = source->mHead;
  mTwist = source->mTwist;
}

void CharNeckTwist::Save(BinStream& out) {
  out << kNeckRevision;
  Vtn::Object::Save(out);
  out << mHead << mTwist;
}

void CharNeckTwist::Load(BinStream& in) {
  in.Skip(sizeof kNeckRevision);
  Vtn::Object::Load(in);
  in >> mHead >> mTwist;
}

void CharNeckTwist::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  changedBy.push_back(mHead);
  change.push_back(mTwist);
}

void CharNeckTwist::Poll() {
  if (!mHead || !mTwist || !mTwist->TransParent()) return;
  Vtn::Matrix3 head = mHead->LocalXfm().m;
  for (auto* bone = mHead->TransParent(); bone != mTwist->TransParent();
       bone = bone->TransParent()) {
    if (!bone) return;  // The head is not on this neck.
    head = head * bone->LocalXfm().m;
  }
  mTwist->SetLocalRot(TwistMatrix(kNeckShare * MeasureTwist(head)));
}

DataNode CharForeTwist::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharForeTwist> kMessages{
      {"measure_length_scale", &CharForeTwist::MeasureLengthScale},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool CharForeTwist::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharForeTwist> kProperties{
      {"hand", &CharForeTwist::mHand},
      {"twist2", &CharForeTwist::mTwist2},
      {"offset", &CharForeTwist::mOffset},
      {"length_scale", &CharForeTwist::mLengthScale},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void CharForeTwist::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* source = dynamic_cast<const CharForeTwist*>(from);
  if (!source) return;
  mHand = source->mHand;
  mTwist2 = source->mTwist2;
  mOffset = source->mOffset;
  mLengthScale = source->mLengthScale;
}

void CharForeTwist::Save(BinStream& out) {
  out << kForeRevision;
  Vtn::Object::Save(out);
  out << mOffset << mHand << mTwist2 << mLengthScale;
}

void CharForeTwist::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  in >> mOffset >> mHand >> mTwist2;
  mLengthScale = rev >= 2 ? in.Get<float>() : kOldLengthScale;
}

void CharForeTwist::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  changedBy.push_back(mHand);
  change.push_back(mTwist2);
  if (mTwist2) change.push_back(mTwist2->TransParent());
}

void CharForeTwist::Poll() {
  if (!mHand || !mTwist2 || !mHand->TransParent() || !mTwist2->TransParent()) return;
  const float handTwist = MeasureTwist(mHand->LocalXfm().m, mOffset * kRadiansPerDegree);
  const Vtn::Matrix3 twist = TwistMatrix(kForearmShare * handTwist);
  mTwist2->SetLocalRot(twist);
  mTwist2->TransParent()->SetLocalRot(twist * mHand->TransParent()->LocalXfm().m);
  if (mLengthScale > 0) mTwist2->DirtyLocalXfm().v.x = mLengthScale * mHand->LocalXfm().v.x;
}

void CharForeTwist::MeasureLengthScale() {
  if (!mHand || !mTwist2 || mHand->LocalXfm().v.x == 0) {
    return Warn("%s has no forearm to measure", PathName(this));
  }
  mLengthScale = mTwist2->LocalXfm().v.x / mHand->LocalXfm().v.x;
}
