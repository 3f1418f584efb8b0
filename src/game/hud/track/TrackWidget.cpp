#include "game/hud/track/TrackWidget.h"

#include <algorithm>
#include <cmath>

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/Debug.h"
#include "game/hud/track/TrackDir.h"
#include "game/hud/track/TrackWidgetImp.h"

namespace {

bool Near(float a, float b) {
  constexpr float kTolerance = 0.0001f;
  return std::abs(a - b) < kTolerance;
}

/// Removes the instances at `y` that pass the test. The search ends at the first beyond it.
template <class Test>
void RemoveAtY(TrackWidget::InstanceList& instances, float y, Test test) {
  for (auto at = instances.begin(); at != instances.end() && at->v.y <= y;) {
    at = Near(at->v.y, y) && test(*at) ? instances.erase(at) : std::next(at);
  }
}

}  // namespace

TrackWidget::TrackWidget() { SyncImp(); }

TrackWidget::~TrackWidget() = default;

DataNode TrackWidget::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TrackWidget> kMessages{{"clear", &TrackWidget::Clear}};
  return kMessages.Dispatch<RndDrawable, Vtn::Object>(*this, msg, warn);
}

bool TrackWidget::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<TrackWidget> kProperties{
      {"meshes", &TrackWidget::mMeshes, &TrackWidget::CheckScales},
      {"environ", &TrackWidget::mEnviron},
      {"multi_mesh", &TrackWidget::mMultiMesh, &TrackWidget::SyncImp},
      {"allow_rotation", &TrackWidget::mAllowRotation, &TrackWidget::SyncImp},
      {"base_length", &TrackWidget::mBaseLength},
      {"max_meshes", &TrackWidget::mMaxMeshes},
  };
  return kProperties.Sync<RndDrawable, Vtn::Object>(*this, value, path, index, op);
}

void TrackWidget::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* source = dynamic_cast<const TrackWidget*>(from);
  if (!source) return;
  mMeshes = source->mMeshes;
  mEnviron = source->mEnviron;
  mBaseLength = source->mBaseLength;
  mMultiMesh = source->mMultiMesh;
  mAllowRotation = source->mAllowRotation;
}

void TrackWidget::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  Vtn::Object::Load(in);
  if (rev >= 1) RndDrawable::Load(in);
  in >> mMeshes >> mEnviron;
  if (rev >= 3) in >> mBaseLength;
  if (rev >= 2) in >> mMultiMesh;
  if (rev >= 4) in >> mAllowRotation;
  SyncImp();
}

void TrackWidget::SyncImp() {
  if (mMultiMesh) {
    mImp = std::make_unique<MultiMeshWidgetImp>();
  } else {
    mImp = std::make_unique<ImmediateWidgetImp>(mAllowRotation);
  }
}

void TrackWidget::CheckScales() const {
  if (mAllowRotation) return;
  for (const RndMesh* mesh : mMeshes) {
    if (!mesh) continue;
    const Vtn::Matrix3& m = mesh->LocalXfm().m;
    if (Near(Length(m.x), 1) && Near(Length(m.y), 1) && Near(Length(m.z), 1)) continue;
    Warn("%s ignores the scale of %s", PathName(this), mesh->Name());
  }
}

// Instances

TrackWidget::InstanceList& TrackWidget::Instances() { return mImp->Instances(); }

void TrackWidget::AddInstance(const Transform& xfm, float duration) {
  // Instances nearly always come in order, so the search starts from the back.
  InstanceList& instances = Instances();
  const auto before = std::find_if(instances.rbegin(), instances.rend(),
                                   [&](const Transform& other) { return other.v.y <= xfm.v.y; });
  Transform& added = *instances.insert(before.base(), xfm);
  if (duration != 0 && mBaseLength != 0 && mTrackDir) {
    added.m.y.y = mTrackDir->SecondsToY(duration) / mBaseLength;
  }
}

void TrackWidget::RemoveAt(float seconds) {
  if (!mTrackDir) return;
  RemoveAtY(Instances(), mTrackDir->SecondsToY(seconds), [](const Transform&) { return true; });
}

void TrackWidget::RemoveAt(float seconds, int slot) {
  if (!mTrackDir) return;
  const Vector3 place = mTrackDir->MakeWidgetXfm(slot, seconds).v;
  RemoveAtY(Instances(), place.y, [&](const Transform& xfm) { return Near(xfm.v.x, place.x); });
}

bool TrackWidget::Prunable(const Transform& instance, float cutoff) const {
  return instance.v.y < cutoff - instance.m.y.y * mBaseLength;
}

void TrackWidget::Enter() {
  mTrackDir = dynamic_cast<TrackDir*>(Dir());
  Clear();
}

void TrackWidget::Poll() {
  InstanceList& instances = Instances();
  if (!mTrackDir || instances.empty()) return;
  const float cutoff = mTrackDir->CutOffY();
  while (!instances.empty() && Prunable(instances.front(), cutoff)) instances.pop_front();
}

// Drawing

void TrackWidget::DrawShowing() {
  if (Instances().empty()) return;
  if (mEnviron && mEnviron != RndEnviron::sCurrent) mEnviron->Select(nullptr);
  int drawn = 0;
  for (RndMesh* mesh : mMeshes) {
    if (drawn++ == mMaxMeshes) break;
    if (mesh) mImp->DrawInstances(*mesh);
  }
}

void TrackWidget::Mats(std::vector<RndMat*>& mats) {
  for (const RndMesh* mesh : mMeshes) {
    RndMat* mat = mesh ? mesh->Mat() : nullptr;
    if (!mat) continue;
    const bool billboard = mesh->TransConstraint() == RndTransformable::kFastBillboardXYZ;
    const ShaderType instanced = billboard ? kShaderMultiMeshBillboard : kShaderMultiMesh;
    mat->SetShaderOptions({.type = mMultiMesh ? instanced : kShaderStandard});
    mats.push_back(mat);
  }
}
