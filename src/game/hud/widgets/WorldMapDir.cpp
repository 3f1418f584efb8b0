#include "game/hud/widgets/WorldMapDir.h"

#include "engine/math/Rotation.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/system/SystemConfig.h"
#include "engine/world/camera/DOFProc.h"

namespace {

constexpr char kGlobe[] = "world_all.trans";
/// The share of the way that the globe turns in a second.
constexpr float kEaseRate = 3;
// A highlight plays through, and then loops all but so many frames at each end.
constexpr float kLoopMargin = 15;
constexpr float kLoopDelay = 0.5f;
constexpr float kLoopBlend = 0.1f;

/// The globe's rotation that brings the marker to face the viewer, upright.
Vtn::Quat RotationToFace(const Transform& marker) {
  const Vector3 z = Normalized(marker.v);
  const Vector3 y = Normalized(Cross(z, marker.m.x));
  const Vtn::Quat c = Conjugate(Vtn::Quat::FromMatrix({Cross(y, z), y, z}));
  return Normalized(Vtn::Quat{c.w + c.x, c.y - c.z, c.y + c.z, c.w - c.x});
}

}  // namespace

void WorldMapDir::Init() {
  sTownList = DataArray::Of({});
  if (const DataArray* towns = FindSystemConfig("tour", "world", "towns")) {
    for (const DataNode& town : towns->Nodes(1)) sTownList->Append(town.Array(towns)->Sym(0));
  }
  Register<WorldMapDir>();
}

DataNode WorldMapDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<WorldMapDir> kMessages{
      {"get_town_list", [](WorldMapDir&) { return sTownList; }},
      {"sync", &WorldMapDir::Sync},
  };
  return kMessages.Dispatch<PanelDir>(*this, msg, warn);
}

bool WorldMapDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WorldMapDir> kProperties{
      {"focus_scale", &WorldMapDir::mFocusScale},
      {"postprocess", &WorldMapDir::mPostProc},
      {"focal_distance", &WorldMapDir::mFocalDistance},
      {"blur_depth", &WorldMapDir::mBlurDepth},
      {"min_blur", &WorldMapDir::mMinBlur},
      {"max_blur", &WorldMapDir::mMaxBlur},
      {"do_culling", &WorldMapDir::mDoCulling, &WorldMapDir::SetDoCulling},
      {"town", &WorldMapDir::mTown, &WorldMapDir::SelectTown},
  };
  return kProperties.Sync<PanelDir>(*this, value, path, index, op);
}

void WorldMapDir::Copy(const Vtn::Object* from, CopyType type) {
  PanelDir::Copy(from, type);
  const auto* source = dynamic_cast<const WorldMapDir*>(from);
  if (!source) return;
  mFocusScale = source->mFocusScale;
  mPostProc = source->mPostProc;
  mFocalDistance = source->mFocalDistance;
  mBlurDepth = source->mBlurDepth;
  mMinBlur = source->mMinBlur;
  mMaxBlur = source->mMaxBlur;
  SetDoCulling(source->mDoCulling);
  SelectTown(source->mTown);
}

void WorldMapDir::PreLoad(BinStream& in) {
  mLoadRev = in.Get<int32_t>();
  PanelDir::PreLoad(in);
}

void WorldMapDir::PostLoad(BinStream& in) {
  PanelDir::PostLoad(in);
  in >> mFocusScale >> mPostProc >> mFocalDistance >> mBlurDepth >> mMinBlur >> mMaxBlur;
  if (mLoadRev < 2) return;
  SetDoCulling(in.Get<bool>());
  SelectTown(in.Get<Symbol>());
}

void WorldMapDir::Enter() {
  mFirstSync = true;
  mTown = mDetail = Symbol();
  DOFProc::UnSetDepthOfField();
  mCullable.clear();
  for (const DataNode& town : sTownList->Nodes()) {
    if (auto* group = FindOwn<RndDrawable>(MakeString("%s.grp", town.Sym()))) {
      mCullable.push_back(group);
    }
  }
  mOccluder = FindOwn<RndDrawable>("new_world_ocean.mesh");
  PanelDir::Enter();
}

void WorldMapDir::Exit() {
  PanelDir::Exit();
  DOFProc::UnSetDepthOfField();
  mCullable.clear();
}

void WorldMapDir::Poll() {
  PanelDir::Poll();
  auto* globe = FindOwn<RndTransformable>(kGlobe);
  if (!globe) return;
  const Vtn::Quat rotation = Vtn::Quat::FromMatrix(globe->LocalXfm().m);
  const float share = kEaseRate * TheTaskMgr->DeltaSeconds();
  globe->SetLocalRot(MakeRotMatrix(Interp(rotation, mTargetRotation, share)));
  mFirstSync = false;
}

void WorldMapDir::DrawShowing() {
  if (mDoCulling && mOccluder) CullTowns();
  PanelDir::DrawShowing();
}

void WorldMapDir::CullTowns() {
  RndCam* cam = Cam() ? Cam() : RndCam::Current();
  Sphere ocean;
  if (!cam || !mOccluder->MakeWorldSphere(ocean, false)) return;
  const Vector3 eye = cam->WorldXfm().v;
  const float limit = DistanceSquared(ocean.center, eye) + 3 * ocean.radius * ocean.radius;
  for (RndDrawable* group : mCullable) {
    Sphere town;
    if (group->MakeWorldSphere(town, true)) {
      group->SetShowing(DistanceSquared(town.center, eye) <= limit);
    }
  }
}

void WorldMapDir::SetDoCulling(bool cull) {
  mDoCulling = cull;
  if (cull) return;
  for (RndDrawable* group : mCullable) group->SetShowing(true);
}

void WorldMapDir::Sync(Symbol town, Symbol detail, bool zoom) {
  const bool newTown = town != mTown;
  const bool newZoom = zoom != mZoomed;
  if (newTown || mFirstSync) {
    MoveHighlight(mTownGroup, FindOwn<RndGroup>(MakeString("%s_anims.grp", town)));
  }
  if (newTown || newZoom || mFirstSync) SetTown(town, mFirstSync, zoom);
  if (newZoom || mFirstSync) SetZoom(zoom);
  if (zoom && (newTown || newZoom || detail != mDetail)) {
    MoveHighlight(mDetailGroup, FindOwn<RndGroup>(MakeString("%s_%s.grp", town, detail)));
  }
  mTown = town;
  mDetail = detail;
  mZoomed = zoom;
}

void WorldMapDir::SetTown(Symbol town, bool snap, bool close) {
  const auto* marker = FindOwn<RndTransformable>(MakeString("marker_%s.mesh", town));
  if (!marker) return;
  const auto* closeMarker = FindOwn<RndTransformable>(MakeString("marker_%s_close.mesh", town));
  mTargetRotation = RotationToFace((close && closeMarker ? closeMarker : marker)->LocalXfm());
  if (auto* globe = snap ? Find<RndTransformable>(kGlobe) : nullptr) {
    globe->SetLocalRot(MakeRotMatrix(mTargetRotation));
  }
  if (!close) MoveHighlight(mDetailGroup, nullptr);
}

void WorldMapDir::SetZoom(bool zoom) {
  if (!mFirstSync) {
    Handle(Message(zoom ? "zoom_in_impl" : "zoom_out_impl"), true);
    if (!zoom) MoveHighlight(mDetailGroup, nullptr);
  } else if (auto* transition = FindOwn<RndGroup>("zoom.grp")) {
    transition->SetFrame(zoom ? transition->EndFrame() : 0, 1);
  }
}

void WorldMapDir::MoveHighlight(ObjPtr<RndGroup>& highlighted, RndGroup* to) {
  HighlightGroup(highlighted, false);
  highlighted = to;
  HighlightGroup(highlighted, true);
}

void WorldMapDir::HighlightGroup(RndGroup* group, bool on) {
  if (!group) return;
  const float end = group->EndFrame();
  group->Animate(0, false, 0, k30FpsUI, 0, end, 0, 1, on ? Symbol() : "dest");
  if (!on) return;
  group->Animate(kLoopBlend, false, kLoopDelay, k30FpsUI, kLoopMargin, end - kLoopMargin, 0, 1,
                 "loop");
}
