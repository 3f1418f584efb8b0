#include <algorithm>

#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/venue/WorldCrowd.h"

namespace {

/// Notes in `changed` those that were not so already.
void SetShowing(const ObjPtrList<RndDrawable>& drawables, bool showing,
                ObjPtrList<RndDrawable>& changed) {
  for (RndDrawable* drawable : drawables) {
    if (!drawable || drawable->Showing() == showing) continue;
    drawable->SetShowing(showing);
    changed.push_back(drawable);
  }
}

/// An editor picks instances by holding on to their proxies. This unbinds those proxies.
std::vector<const Transform*> TakePickedInstances() {
  std::vector<const Transform*> picked;
  for (const auto& [proxy, number] : RndMultiMesh::sProxyPool) {
    if (!proxy->MultiMesh() || proxy->Refs().empty()) continue;
    picked.push_back(&*proxy->Instance());
    proxy->SetMultiMesh(nullptr);
  }
  return picked;
}

}  // namespace

void CamShot::DoHide() {
  if (std::exchange(mHidden, true)) return;
  SetShowing(mHideList, false, mHiddenByShot);
  SetShowing(mShowList, true, mShownByShot);
}

void CamShot::UnHide() {
  for (RndDrawable* drawable : mShownByShot) drawable->SetShowing(false);
  for (RndDrawable* drawable : mHiddenByShot) drawable->SetShowing(true);
  mShownByShot.clear();
  mHiddenByShot.clear();
  mHidden = false;
}

void CamShot::Set3DCrowd() {
  m3DCrowd.clear();
  if (mCrowd) mCrowd->Set3DCharList({});
}

void CamShot::AddPickedCrowdMembers(bool replace) {
  const std::vector<const Transform*> picked = TakePickedInstances();
  if (replace) m3DCrowd.clear();
  if (!mCrowd) return;

  // Members are counted with all of them present.
  const float fullness = mCrowd->ImpostorFullness();
  mCrowd->Set3DCharList({});
  mCrowd->SetFullness(1, mCrowd->Fullness3D());
  for (const Transform* instance : picked) {
    const std::optional<WorldCrowd::MemberId> member = mCrowd->FindMember(instance);
    if (member && std::ranges::count(m3DCrowd, *member) == 0) m3DCrowd.push_back(*member);
  }
  mCrowd->Set3DCharList(m3DCrowd);
  mCrowd->SetFullness(fullness, mCrowd->Fullness3D());
}
