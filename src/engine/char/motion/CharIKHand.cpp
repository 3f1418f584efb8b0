#include "engine/char/motion/CharIKHand.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

constexpr int32_t kRevision = 8;
constexpr int32_t kFootRevision = 2;

/// One of several targets pulls fully at this distance from its parent, and less beyond it.
constexpr float kFullPullDistance = 12;
constexpr float kMinPullDistanceSquared = 0.001f;
/// Below this squared sine, the elbow is straight or folded.
constexpr float kFlatElbow = 1e-10f;
/// Near the line of the upper arm the swing is ill defined, so it fades within this distance.
constexpr float kMinSwingRadius = 4;

constexpr Vtn::Quat kZeroQuat{0, 0, 0, 0};

float Pull(const RndTransformable& target) {
  const float distanceSquared = LengthSquared(target.LocalXfm().v);
  return kFullPullDistance * kFullPullDistance / std::max(kMinPullDistanceSquared, distanceSquared);
}

Vtn::Quat WorldRotation(RndTransformable& trans) {
  return Vtn::Quat::FromMatrix(Normalized(trans.WorldXfm().m));
}

Vector3 InFrameOf(RndTransformable& bone, const Vector3& worldPoint) {
  const Transform& frame = bone.WorldXfm();
  return (worldPoint - frame.v) * Transposed(frame.m);
}

/// A cosine that is not a number, from bones without length, folds the arm.
Vtn::Matrix3 ElbowBend(float cosine) {
  const float c = Limit(cosine, -1, 1);
  const float sineSquared = 1 - c * c;
  const float s = sineSquared < kFlatElbow ? 0 : std::sqrt(sineSquared);
  return {{c, -s, 0}, {s, c, 0}, kAxisZ};
}

/// About the x axis, from one point to the other. The sine stands in for the angle.
float SwingAngle(const Vector3& from, const Vector3& to) {
  const Vector2 a{from.y, from.z};
  const Vector2 b{to.y, to.z};
  constexpr float kFloor = kMinSwingRadius * kMinSwingRadius;
  return Cross(a, b) /
         std::sqrt(std::max(LengthSquared(a), kFloor) * std::max(LengthSquared(b), kFloor));
}

}  // namespace

DataNode CharIKHand::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharIKHand> kMessages{
      {"measure_lengths", &CharIKHand::MeasureLengths},
  };
  return kMessages.Dispatch<CharWeightable>(*this, msg, warn);
}

bool CharIKHand::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharIKHand> kProperties{
      {"hand", &CharIKHand::mHand, &CharIKHand::SetHand},
      {"finger", &CharIKHand::mFinger},
      {"targets", &CharIKHand::mTargets},
      {"orientation", &CharIKHand::mOrientation},
      {"stretch", &CharIKHand::mStretch},
      {"scalable", &CharIKHand::mScalable},
      {"move_elbow", &CharIKHand::mMoveElbow},
      {"elbow_swing", &CharIKHand::mElbowSwing},
      {"always_ik_elbow", &CharIKHand::mAlwaysIKElbow},
      {"constrain_wrist", &CharIKHand::mConstrainWrist},
      {"wrist_radians", &CharIKHand::mWristRadians},
  };
  return kProperties.Sync<CharWeightable>(*this, value, path, index, op);
}

void CharIKHand::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  CharWeightable::Copy(from, type);
  const auto* source = dynamic_cast<const CharIKHand*>(from);
  if (!source) return;
  SetHand(source->mHand);
  mFinger = source->mFinger;
  mTargets = source->mTargets;
  mOrientation = source->mOrientation;
  mStretch = source->mStretch;
  mScalable = source->mScalable;
  mMoveElbow = source->mMoveElbow;
  mElbowSwing = source->mElbowSwing;
  mAlwaysIKElbow = source->mAlwaysIKElbow;
  mConstrainWrist = source->mConstrainWrist;
  mWristRadians = source->mWristRadians;
}

void CharIKHand::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  CharWeightable::Save(out);
  out << mHand << mFinger << mTargets << mOrientation << mStretch << mScalable << mMoveElbow;
  out << mElbowSwing << mAlwaysIKElbow << mConstrainWrist << mWristRadians;
}

void CharIKHand::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  CharWeightable::Load(in);
  in >> mHand;
  mFinger = nullptr;
  if (rev >= 5) in >> mFinger;
  LoadTargets(in, rev);
  in >> mOrientation >> mStretch;
  mScalable = rev >= 2 && in.Get<bool>();
  mMoveElbow = rev < 4 || in.Get<bool>();
  mElbowSwing = rev >= 6 ? in.Get<float>() : 0;
  if (rev >= 7) in >> mAlwaysIKElbow;
  if (rev >= 8) in >> mConstrainWrist >> mWristRadians;
  SetHand(mHand);
}

void CharIKHand::LoadTargets(BinStream& in, int rev) {
  if (rev >= 3) return mTargets.Load(in);
  ObjPtr<RndTransformable> target(this);
  in >> target;
  mTargets.clear();
  if (target) mTargets.push_back(target);
}

void CharIKHand::SetHand(RndTransformable* hand) {
  mHand = hand;
  mLengthsStale = true;
}

void CharIKHand::UpdateHand() {
  if (std::exchange(mLengthsStale, false) || mScalable) MeasureLengths();
}

void CharIKHand::MeasureLengths() {
  const RndTransformable* elbow = mHand ? mHand->TransParent() : nullptr;
  if (!elbow || !elbow->TransParent()) return;
  const float forearm = Length(mHand->LocalXfm().v);
  const float upperArm = Length(elbow->LocalXfm().v);
  mLengthSum = forearm * forearm + upperArm * upperArm;
  mLengthFactor = 1 / (2 * forearm * upperArm);
}

void CharIKHand::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  const auto adjusts = [&](RndTransformable* bone) {
    change.push_back(bone);
    changedBy.push_back(bone);
  };
  adjusts(mHand);
  adjusts(mFinger);
  changedBy.insert(changedBy.end(), mTargets.begin(), mTargets.end());
  RndTransformable* elbow = mHand && mMoveElbow ? mHand->TransParent() : nullptr;
  if (!elbow) return;
  adjusts(elbow);
  if (elbow->TransParent()) adjusts(elbow->TransParent());
}

void CharIKHand::Poll() {
  if (!mHand || mTargets.empty()) return;
  UpdateHand();
  const Goal goal = mFinger ? BehindFinger(MixTargets()) : MixTargets();
  const float weight = Weight() * goal.presence;
  mWorldDest = Interp(mHand->WorldXfm().v, goal.position, weight);

  RndTransformable* elbow = mMoveElbow ? mHand->TransParent() : nullptr;
  RndTransformable* shoulder = elbow ? elbow->TransParent() : nullptr;
  const bool hasArm = shoulder != nullptr;
  if (weight != 0 || mAlwaysIKElbow) IKElbow(elbow, shoulder);
  if (weight != 0) PlaceHand(goal.rotation, weight, hasArm);
  if (weight > 0 && mConstrainWrist && hasArm && mFinger) ConstrainWrist(elbow, shoulder);
}

CharIKHand::Goal CharIKHand::MixTargets() const {
  if (RndTransformable* only = mTargets.front(); only && mTargets.size() == 1) {
    return {only->WorldXfm().v, mOrientation ? WorldRotation(*only) : Vtn::Quat{}};
  }

  float totalPull = 0;
  for (const RndTransformable* target : mTargets) totalPull += target ? Pull(*target) : 0;
  Goal goal{{}, kZeroQuat, std::min(totalPull, 1.0f)};
  for (RndTransformable* target : mTargets) {
    if (!target) continue;
    const float share = Pull(*target) / totalPull;
    goal.position += target->WorldXfm().v * share;
    if (mOrientation) {
      goal.rotation = goal.rotation + Aligned(WorldRotation(*target), goal.rotation) * share;
    }
  }
  goal.rotation = Normalized(goal.rotation);
  return goal;
}

CharIKHand::Goal CharIKHand::BehindFinger(const Goal& goal) const {
  const Transform handFromFinger = mHand->WorldXfm() * Inverse(mFinger->WorldXfm());
  const Transform hand = handFromFinger * Transform{MakeRotMatrix(goal.rotation), goal.position};
  return {hand.v, Vtn::Quat::FromMatrix(hand.m), goal.presence};
}

void CharIKHand::IKElbow(RndTransformable* elbow, RndTransformable* shoulder) {
  if (!elbow || !shoulder) return;
  const float reachSquared = DistanceSquared(shoulder->WorldXfm().v, mWorldDest);
  elbow->SetLocalRot(ElbowBend((reachSquared - mLengthSum) * mLengthFactor));

  const Vector3 dest = InFrameOf(*shoulder, mWorldDest);
  const auto hand = [&] { return InFrameOf(*shoulder, mHand->WorldXfm().v); };
  if (mElbowSwing > 0) {
    const float swing = std::clamp(SwingAngle(hand(), dest), -mElbowSwing, mElbowSwing);
    Vtn::Matrix3& bend = elbow->DirtyLocalXfm().m;
    RotateAboutX(bend, swing, bend);
  }
  shoulder->SetLocalRot(MakeRotMatrix(MakeRotQuat(hand(), dest)) * shoulder->LocalXfm().m);
}

void CharIKHand::PlaceHand(const Vtn::Quat& rotation, float weight, bool armSolved) {
  const bool moves = !armSolved || mStretch;
  if (!moves && !mOrientation) return;
  Transform xfm = mHand->WorldXfm();
  if (moves) xfm.v = mWorldDest;
  if (mOrientation) {
    xfm.m = MakeRotMatrix(weight < 1 ? Interp(Vtn::Quat::FromMatrix(xfm.m), rotation, weight)
                                     : rotation);
  }
  mHand->SetWorldXfm(xfm);
}

void CharIKHand::ConstrainWrist(RndTransformable* elbow, RndTransformable* shoulder) {
  const Vector3 fingerTip = mFinger->WorldXfm().v;
  Transform hand = mHand->WorldXfm();
  const float cosine = std::clamp(Dot(elbow->WorldXfm().m.x, hand.m.z), -1.0f, 1.0f);
  const float bend = std::acos(cosine) - kHalfPi;
  if (std::fabs(bend) <= mWristRadians) return;

  const float excess = bend > 0 ? bend - mWristRadians : bend + mWristRadians;
  hand.m.x = hand.m.x * MakeRotMatrix(Vtn::Quat::FromAxisAngle(hand.m.y, excess));
  hand.m.z = Cross(hand.m.x, hand.m.y);
  mHand->SetWorldXfm(hand);

  // The finger stays where it was, so the hand moves, and the arm after it.
  hand.v -= mFinger->WorldXfm().v - fingerTip;
  mHand->SetWorldXfm(hand);
  mWorldDest = hand.v;
  IKElbow(elbow, shoulder);
  mHand->SetWorldXfm(hand);
}

bool CharIKFoot::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharIKFoot> kProperties{
      {"toe", &CharIKFoot::mToe},
      {"other", &CharIKFoot::mOther},
  };
  return kProperties.Sync<CharIKHand>(*this, value, path, index, op);
}

void CharIKFoot::Copy(const Vtn::Object* from, CopyType type) {
  CharIKHand::Copy(from, type);
  const auto* source = dynamic_cast<const CharIKFoot*>(from);
  if (!source) return;
  mToe = source->mToe;
  mOther = source->mOther;
}

void CharIKFoot::Save(BinStream& out) {
  out << kFootRevision;
  CharIKHand::Save(out);
  out << mToe << mOther;
}

void CharIKFoot::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  CharIKHand::Load(in);
  in >> mToe;
  if (rev >= 2) in >> mOther;
}

void CharIKFoot::Poll() {
  if (mToe) CharIKHand::Poll();
}
