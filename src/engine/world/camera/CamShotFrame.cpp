#include "engine/world/camera/CamShotFrame.h"

#include <algorithm>

#include "engine/obj/MathProperties.h"
#include "engine/obj/ObjectDir.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/scene/RndTransformable.h"
#include "engine/world/camera/CamShot.h"

RndTransformable* ShotTarget::Resolve() const {
  auto* dir = part.Null() ? nullptr : dynamic_cast<ObjectDir*>(entity.Target());
  return dir ? dir->Find<RndTransformable>(part.View(), false) : entity.Get();
}

void ShotTarget::SetPart(RndTransformable* object) {
  part = object ? Symbol(object->Name()) : Symbol();
}

bool ShotTarget::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<ShotTarget> kProperties{
      {"entity", &ShotTarget::entity, [](ShotTarget& self) { self.part = {}; }},
      {"subpart", &ShotTarget::GetPart, &ShotTarget::SetPart},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool ShotTarget::Load(BinStream& in) {
  if (in.Get<int32_t>() > CamShot::kRevision) return true;
  const bool found = entity.Load(in, false);
  in >> part;
  return found || !entity.RefOwner()->Dir();
}

CamShotFrame::CamShotFrame(Vtn::Object* owner)
    : mTargets(owner), mFocalTarget(owner), mParent(owner) {}

CamShot& CamShotFrame::Shot() const { return *dynamic_cast<CamShot*>(mTargets.Owner()); }

template <auto kMember>
bool CamShotFrame::SyncKeepingView(DataNode& value, DataArray* path, int index, PropOp op) {
  if (IsReadOp(op)) return PropSync(this->*kMember, value, path, index, op);
  UpdateTarget();
  Shot().SetFrame(mStartFrame, 1);
  const bool synced = PropSync(this->*kMember, value, path, index, op);
  Shot().SetPos(*this);
  UpdateTarget();
  return synced;
}

bool CamShotFrame::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  using Self = CamShotFrame;
  static const PropertyTable<Self> kProperties{
      {"duration", &Self::mDuration},
      {"blend", &Self::mBlend},
      {"blend_ease", &Self::mBlendEase},
      {"world_offset", [](Self& self) -> Vector3& { return self.mPlacement.v; }},
      {"screen_offset", &Self::mScreenOffset},
      {"targets", &Self::SyncKeepingView<&Self::mTargets>},
      {"parent", &Self::SyncKeepingView<&Self::mParent>},
      {"focal_target", &Self::mFocalTarget},
      {"use_parent_rotation", &Self::mUseParentRotation},
      {"field_of_view", [](Self& self) { return self.mFov * kDegreesPerRadian; },
       [](Self& self, float degrees) { self.mFov = degrees * kRadiansPerDegree; }},
      {"blur_depth", [](Self& self) -> float& { return self.mFocus.blurDepth; }},
      {"max_blur", [](Self& self) -> float& { return self.mFocus.maxBlur; }},
      {"min_blur", [](Self& self) -> float& { return self.mFocus.minBlur; }},
      {"focus_blur_multiplier", [](Self& self) -> float& { return self.mFocus.multiplier; }},
      {"shake_noisefreq", [](Self& self) -> float& { return self.mShake.frequency; }},
      {"shake_noiseamp", [](Self& self) -> float& { return self.mShake.amplitude; }},
      {"shake_maxangle", [](Self& self) -> Vector2& { return self.mShake.maxAngles; }},
      {"zoom_fov", [](Self& self) { return self.mZoomFov * kDegreesPerRadian; },
       [](Self& self, float degrees) { self.mZoomFov = degrees * kRadiansPerDegree; }},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool CamShotFrame::Load(BinStream& in, int rev) {
  in >> mDuration >> mBlend >> mBlendEase >> mFov >> mPlacement >> mScreenOffset;
  LoadFocus(in, rev);

  bool found = true;
  mTargets.resize(in.ReadCount(sizeof(int32_t)));
  for (ShotTarget& target : mTargets) found &= target.Load(in);
  if (rev >= 27) found &= mFocalTarget.Load(in);
  found &= mParent.Load(in);
  in >> mUseParentRotation;

  if (rev >= 18) in >> mShake.amplitude >> mShake.frequency >> mShake.maxAngles;
  if (rev >= 22) in >> mZoomFov;
  return found;
}

void CamShotFrame::LoadFocus(BinStream& in, int rev) {
  in >> mFocus.blurDepth;
  if (rev < 23) {
    mFocus.blurDepth = 1 - mFocus.blurDepth;
    in.Skip(sizeof(float));
  }
  mFocus.maxBlur = rev >= 24 ? in.Get<float>() : 1;
  mFocus.minBlur = rev >= 29 ? in.Get<float>() : 0;
  mFocus.multiplier = rev >= 21 ? in.Get<float>() : 0;
  if (rev < 23) in.Skip(sizeof(float));
}

std::optional<Vector3> CamShotFrame::GetCurrentTargetPosition() const {
  Vector3 sum;
  int count = 0;
  for (const ShotTarget& target : mTargets) {
    if (RndTransformable* object = target.Resolve()) {
      sum += object->WorldXfm().v;
      ++count;
    }
  }
  if (count == 0) return std::nullopt;
  return sum / static_cast<float>(count);
}

bool CamShotFrame::SameTargets(const CamShotFrame& other) const {
  return mTargets.size() == other.mTargets.size() &&
         std::ranges::all_of(mTargets, [&](const ShotTarget& target) {
           return std::ranges::count(other.mTargets, target) > 0;
         });
}

void CamShotFrame::UpdateTarget() {
  mAimPoint = GetCurrentTargetPosition().value_or(Vector3{});
  if (RndTransformable* parent = mParent.Resolve()) mParentXfm = parent->WorldXfm();
}
