#include "engine/char/motion/CharEyes.h"

#include <algorithm>
#include <cmath>

#include "engine/char/clips/CharWeightSetter.h"
#include "engine/char/motion/CharLookAt.h"
#include "engine/char/motion/CharStage.h"
#include "engine/char/skeleton/CharFaceServo.h"
#include "engine/math/Rand.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjectDir.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndCam.h"

namespace {

constexpr int32_t kRevision = 8;

constexpr float kMaxEyeAng = 35 * kRadiansPerDegree;
/// The share of that angle by which a new look may lead the head.
constexpr float kMaxLead = 0.75f;
/// A new look is where the head would point after so many more polls.
constexpr float kLeadPolls = 45;
constexpr float kTrendSmoothing = 0.1f;

// The seconds that a look lasts.
constexpr float kMinLook = 1;
constexpr float kMaxLook = 3;

constexpr float kMinLookFeet = 20;
constexpr float kMaxLookFeet = 100;
constexpr float kInchesPerFoot = 12;

// A peak of the face's weight starts below the first and passes the second.
constexpr float kFaceLow = 0.3f;
constexpr float kFaceHigh = 0.8f;

constexpr float kLowerLidTravel = 0.75f;

RndCam* FilmingCam() {
  if (RndCam* cam = CharStage::sCurrent ? CharStage::sCurrent->StageCam() : nullptr) return cam;
  if (RndCam::Current()) return RndCam::Current();
  return TheRnd ? TheRnd->DefaultCam() : nullptr;
}

void PollEye(const CharEyes::EyeDesc& desc, float faceWeight) {
  if (!desc.eye || !desc.eye->Source()) return;
  desc.eye->Poll();
  const float rise = (1 - faceWeight) * desc.eye->Source()->LocalXfm().m.y.x;
  if (desc.upperLid) {
    Vtn::Matrix3& rotation = desc.upperLid->DirtyLocalXfm().m;
    RotateAboutZ(rotation, -rise, rotation);
  }
  if (desc.lowerLid) desc.lowerLid->DirtyLocalXfm().v.x += kLowerLidTravel * rise;
}

}  // namespace

bool CharEyes::EyeDesc::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<EyeDesc> kProperties{
      {"eye", &EyeDesc::eye},
      {"upper_lid", &EyeDesc::upperLid},
      {"lower_lid", &EyeDesc::lowerLid},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool CharEyes::Interest::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Interest> kProperties{
      {"trans", &Interest::trans},
      {"radius", &Interest::radius},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

DataNode CharEyes::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CharEyes> kMessages{
      {"add_interest", &CharEyes::AddInterest},
  };
  return kMessages.Dispatch<Vtn::Object>(*this, msg, warn);
}

bool CharEyes::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CharEyes> kProperties{
      {"eyes", &CharEyes::mEyes},
      {"interests", &CharEyes::mInterests},
      {"face_servo", &CharEyes::mFaceServo},
      {"camera_weight", &CharEyes::mCameraWeight},
  };
  return kProperties.Sync<CharWeightable>(*this, value, path, index, op);
}

void CharEyes::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  CharWeightable::Copy(from, type);
  const auto* source = dynamic_cast<const CharEyes*>(from);
  if (!source) return;
  mEyes = source->mEyes;
  mInterests = source->mInterests;
  mFaceServo = source->mFaceServo;
  mCameraWeight = source->mCameraWeight;
}

void CharEyes::Save(BinStream& out) {
  out << kRevision;
  Vtn::Object::Save(out);
  CharWeightable::Save(out);
  out << static_cast<int32_t>(mEyes.size());
  for (const EyeDesc& desc : mEyes) out << desc.eye << desc.upperLid << desc.lowerLid;
  out << static_cast<int32_t>(mInterests.size());
  for (const Interest& interest : mInterests) out << interest.trans << interest.radius;
  out << mFaceServo << mCameraWeight;
}

void CharEyes::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  if (rev >= 6) CharWeightable::Load(in);
  LoadEyes(in, rev);
  if (rev == 3 || rev == 4) ObjPtr<RndTransformable>(this).Load(in);
  mInterests.resize(rev >= 4 ? in.ReadCount() : 0);
  for (Interest& interest : mInterests) in >> interest.trans >> interest.radius;
  mFaceServo = nullptr;
  if (rev >= 5) in >> mFaceServo;
  if (rev >= 8) in >> mCameraWeight;
}

void CharEyes::LoadEyes(BinStream& in, int rev) {
  if (rev < 5) {
    ObjPtrList<CharLookAt> lookAts(this);
    in >> lookAts;
    mEyes.clear();
    for (CharLookAt* lookAt : lookAts) mEyes.emplace_back().eye = lookAt;
    return;
  }
  mEyes.resize(in.ReadCount());
  for (EyeDesc& desc : mEyes) {
    in >> desc.eye >> desc.upperLid;
    if (rev >= 7) in >> desc.lowerLid;
  }
}

void CharEyes::Replace(Vtn::Object* from, Vtn::Object* to) {
  CharWeightable::Replace(from, to);
  for (Interest& interest : mInterests) {
    if (interest.trans.Is(from)) interest.trans = dynamic_cast<RndTransformable*>(to);
  }
  for (EyeDesc& desc : mEyes) {
    if (desc.eye.Is(from)) desc.eye = dynamic_cast<CharLookAt*>(to);
  }
  std::erase_if(mInterests, [](const Interest& interest) { return !interest.trans; });
  std::erase_if(mEyes, [](const EyeDesc& desc) { return !desc.eye; });
}

void CharEyes::AddInterest(RndTransformable* trans, float radius) {
  Interest& interest = mInterests.emplace_back();
  interest.trans = trans;
  interest.radius = radius;
}

RndTransformable* CharEyes::Head() const {
  const CharLookAt* eye = mEyes.empty() ? nullptr : mEyes.front().eye.Get();
  return eye && eye->Source() ? eye->Source()->TransParent() : nullptr;
}

RndTransformable* CharEyes::Dest() const {
  return mEyes.empty() || !mEyes.front().eye ? nullptr : mEyes.front().eye->Dest();
}

void CharEyes::Enter() {
  mLookTime = 0;
  mTrend = 0;
  mLastCosine = 1;
  mLastFaceWeight = -1;
  mPeakArmed = false;
  mLastHeadForward = Head() ? Head()->WorldXfm().m.y : Vector3{};
  for (const EyeDesc& desc : mEyes) {
    if (desc.eye) desc.eye->Enter();
  }
}

void CharEyes::Exit() {
  mInterests.clear();
  for (const EyeDesc& desc : mEyes) {
    if (desc.eye) desc.eye->Exit();
  }
}

void CharEyes::PollDeps(std::list<Vtn::Object*>& changedBy, std::list<Vtn::Object*>& change) {
  for (const Interest& interest : mInterests) {
    if (interest.trans && interest.trans->Dir() == Dir()) changedBy.push_back(interest.trans);
  }
  if (mEyes.empty()) return;
  changedBy.push_back(Head());
  change.push_back(Dest());
}

void CharEyes::ListPollChildren(std::vector<RndPollable*>& children) const {
  for (const EyeDesc& desc : mEyes) children.push_back(desc.eye);
}

void CharEyes::Poll() {
  if (!Head()) return;
  const Transform head = Head()->WorldXfm();
  const float cameraWeight = mCameraWeight ? mCameraWeight->Weight() : 0;
  const float faceWeight = mFaceServo ? mFaceServo->ClipWeight() : 0;

  mLookTime += TheTaskMgr->DeltaSeconds();
  const bool peaked = DetectPeak(faceWeight);
  const bool caughtUp = TrackHead(head);
  const bool lookIsOver = mLookTime > kMaxLook || (mLookTime > kMinLook && (peaked || caughtUp));
  if (lookIsOver && cameraWeight == 0) NextLook(head);
  mLastHeadForward = head.m.y;

  MoveDest(cameraWeight);
  for (const EyeDesc& desc : mEyes) PollEye(desc, faceWeight);
}

bool CharEyes::DetectPeak(float faceWeight) {
  const float last = std::exchange(mLastFaceWeight, faceWeight);
  if (faceWeight < kFaceLow) {
    mPeakArmed = true;
    return false;
  }
  return last > kFaceHigh && faceWeight < last && std::exchange(mPeakArmed, false);
}

bool CharEyes::TrackHead(const Transform& head) {
  const float cosine = std::clamp(Dot(Normalized(mTarget - head.v), head.m.y), -1.0f, 1.0f);
  mTrend = Interp(mTrend, cosine - mLastCosine, kTrendSmoothing);
  mLastCosine = cosine;
  return cosine > std::cos(kMaxEyeAng) && mTrend > 0;
}

void CharEyes::NextLook(const Transform& head) {
  Vector3 lead = (head.m.y - mLastHeadForward) * kLeadPolls;
  const float maxLead = std::tan(kMaxLead * kMaxEyeAng);
  if (Length(lead) > maxLead) lead = Normalized(lead) * maxLead;
  Vector3 sight = (head.m.y + lead) * (kInchesPerFoot * RandomFloat(kMinLookFeet, kMaxLookFeet));

  // The floor, on which the character's origin stands, ends the line of sight.
  if (auto* character = dynamic_cast<RndTransformable*>(Dir())) {
    const float floor = character->WorldXfm().v.z - head.v.z;
    if (sight.z < floor && sight.z != 0) sight *= floor / sight.z;
  }

  RndTransformable* interest = FindInterest(head.v, Normalized(sight));
  mTarget = interest ? interest->WorldXfm().v : head.v + sight;
  mLookTime = 0;
  mTrend = 0;
}

RndTransformable* CharEyes::FindInterest(const Vector3& from, const Vector3& direction) const {
  for (const Interest& interest : mInterests) {
    if (!interest.trans) continue;
    const Vector3 offset = interest.trans->WorldXfm().v - from;
    const float ahead = Dot(offset, direction);
    if (ahead > 0 &&
        DistanceSquared(direction * ahead, offset) < interest.radius * interest.radius) {
      return interest.trans;
    }
  }
  return nullptr;
}

void CharEyes::MoveDest(float cameraWeight) {
  RndTransformable* dest = Dest();
  if (!dest) return;
  Transform xfm = dest->WorldXfm();
  if (cameraWeight > 0) {
    if (RndCam* cam = FilmingCam()) xfm.v = Interp(xfm.v, cam->WorldXfm().v, cameraWeight);
  } else {
    xfm.v = Interp(xfm.v, mTarget, Weight());
  }
  dest->SetWorldXfm(xfm);
}
