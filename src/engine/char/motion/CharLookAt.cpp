#include "engine/char/motion/CharLookAt.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/scene/RndTransformable.h"

namespace {

constexpr int32_t kRevision = 3;
constexpr float kUnbounded = 1e30f;

/// A ratio that is not a number counts as 1.
float ClampRatio(float ratio, float min) { return ratio < 1 ? std::max(ratio, min) : 1; }

/// The angle between two directions as seen from above.
float LevelDegrees(const Vector3& a, const Vector3& b) {
  const Vector2 levelA{a.x, a.y};
  const Vector2 levelB{b.x, b.y};
  const float cosine = Dot(levelA, levelB) / (Length(levelA) * Length(levelB));
  return std::acos(ClampRatio(cosine, -1)) * kDegreesPerRadian;
}

}  // namespace

DataNode CharLookAt::Handle(DataArray* msg, bool warn) {
  return MessageTable<CharLookAt>::DispatchToBases<RndPollable, Vtn::Object>(*this, msg, warn);
}

bool CharLookAt::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharLookAt> kProperties{
      {"source", &CharLookAt::mSource},
      {"pivot", &CharLookAt::mPivot},
      {"dest", &CharLookAt::mDest},
      {"half_time", &CharLookAt::mHalfTime},
      {"min_yaw", &CharLookAt::mMinYaw, &CharLookAt::SetMinYaw},
      {"max_yaw", &CharLookAt::mMaxYaw, &CharLookAt::SetMaxYaw},
      {"min_pitch", &CharLookAt::mMinPitch, &CharLookAt::SetMinPitch},
      {"max_pitch", &CharLookAt::mMaxPitch, &CharLookAt::SetMaxPitch},
      {"min_weight_yaw", &CharLookAt::mMinWeightYaw},
      {"max_weight_yaw", &CharLookAt::mMaxWeightYaw},
      {"weight_yaw_speed", &CharLookAt::mWeightYawSpeed},
      {"allow_roll", &CharLookAt::mAllowRoll},
      {"show_range", &CharLookAt::mShowRange},
  };
  return kProperties.Sync<CharWeightable>(*this, value, path, index, op);
}

void CharLookAt::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  CharWeightable::Copy(from, type);
  const auto* source = dynamic_cast<const CharLookAt*>(from);
  if (!source) return;
  mSource = source->mSource;
  mPivot = source->mPivot;
  mDest = source->mDest;
  mHalfTime = source->mHalfTime;
  mAllowRoll = source->mAllowRoll;
  mMinYaw = source->mMinYaw;
  mMaxYaw = source->mMaxYaw;
  mMinPitch = source->mMinPitch;
  mMaxPitch = source->mMaxPitch;
  mMinWeightYaw = source->mMinWeightYaw;
  mMaxWeightYaw = source->mMaxWeightYaw;
  mWeightYawSpeed = source->mWeightYawSpeed;
  SyncLimits();
}

void CharLookAt::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  CharWeightable::Save(out);
  out << mSource << mPivot << mDest << mHalfTime << mMinYaw << mMaxYaw << mMinPitch << mMaxPitch;
  out << mMinWeightYaw << mMaxWeightYaw << mWeightYawSpeed << mAllowRoll;
}

void CharLookAt::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  CharWeightable::Load(in);
  in >> mSource >> mPivot >> mDest >> mHalfTime >> mMinYaw >> mMaxYaw >> mMinPitch >> mMaxPitch;
  if (rev >= 2) in >> mMinWeightYaw >> mMaxWeightYaw >> mWeightYawSpeed;
  mAllowRoll = rev < 3 || in.Get<bool>();
  SyncLimits();
}

void CharLookAt::SetLimit(float& limit, float degrees) {
  limit = degrees;
  SyncLimits();
}

void CharLookAt::SyncLimits() {
  float widest = 0;
  for (float* limit : {&mMinYaw, &mMaxYaw, &mMinPitch, &mMaxPitch}) {
    *limit = std::clamp(*limit, -kMaxAng, kMaxAng);
    widest = std::max(widest, std::fabs(*limit));
  }
  const float forward = std::cos(widest * kRadiansPerDegree);
  const auto aside = [=](float degrees) { return forward * std::tan(degrees * kRadiansPerDegree); };
  mLimits.min = {aside(mMinPitch), forward, aside(mMinYaw)};
  mLimits.max = {aside(mMaxPitch), kUnbounded, aside(mMaxYaw)};
}

void CharLookAt::Enter() {
  mLastDirection.reset();
  RndPollable::Enter();
}

void CharLookAt::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  changedBy.insert(changedBy.end(), {Source(), Dest()});
  change.push_back(mPivot);
}

void CharLookAt::Poll() {
  const float seconds = TheTaskMgr->DeltaSeconds();
  if (!mDest || !mPivot || !(seconds >= 0)) return;

  const Vector3 toDest = mDest->WorldXfm().v - Source()->WorldXfm().v;
  float weight = Weight();
  if (mMinWeightYaw >= 0) {
    UpdateYawWeight(toDest, seconds);
    weight *= mYawWeight;
  }
  if (weight == 0) return;

  // Without a parent the limits hold in the world.
  Vector3 direction = WantedDirection(toDest);
  if (RndTransformable* parent = mPivot->TransParent()) {
    direction = direction * Transposed(parent->WorldXfm().m);
  }
  mLimits.Clamp(direction);
  direction = Normalized(direction);
  if (mLastDirection && mHalfTime != 0) {
    direction = Interp(*mLastDirection, direction, seconds / (seconds + mHalfTime));
  }
  mLastDirection = direction;
  TurnPivot(direction, weight);
}

void CharLookAt::UpdateYawWeight(const Vector3& toDest, float seconds) {
  const float yaw = LevelDegrees(Source()->WorldXfm().m.y, toDest);
  const float wanted = ClampRatio((mMaxWeightYaw - yaw) / (mMaxWeightYaw - mMinWeightYaw), 0);
  const bool withinSpeed = (wanted - mYawWeight) / seconds <= mWeightYawSpeed;
  mYawWeight = withinSpeed ? wanted : mYawWeight + mWeightYawSpeed * seconds;
}

Vector3 CharLookAt::WantedDirection(const Vector3& toDest) {
  RndTransformable* source = Source();
  if (source == mPivot) return Normalized(toDest);

  // Turning the pivot moves the source, so try the turn and then correct it from there. The trial
  // is forgotten when the pivot next becomes dirty.
  Transform trial = mPivot->WorldXfm();
  trial.m = trial.m * MakeRotMatrix(MakeRotQuat(source->WorldXfm().m.y, toDest));
  mPivot->SetWorldXfm(trial);
  const Transform& moved = source->WorldXfm();
  return trial.m.y * MakeRotMatrix(MakeRotQuat(moved.m.y, mDest->WorldXfm().v - moved.v));
}

void CharLookAt::TurnPivot(const Vector3& direction, float weight) {
  Vtn::Matrix3& rotation = mPivot->DirtyLocalXfm().m;
  if (mAllowRoll) {
    const Vtn::Quat turn = Interp(Vtn::Quat{}, MakeRotQuat(rotation.y, direction), weight);
    rotation = rotation * MakeRotMatrix(turn);
  } else {
    rotation = MakeRotMatrix(Interp(rotation.y, direction, weight), -kAxisX);
  }
}
