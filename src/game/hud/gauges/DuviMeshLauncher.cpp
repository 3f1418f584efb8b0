#include "game/hud/gauges/DuviMeshLauncher.h"

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "game/hud/meters/SceneParts.h"

DataNode DuviMeshLauncher::Handle(DataArray* msg, bool warn) {
  static const MessageTable<DuviMeshLauncher> kMessages{
      {"launch", &DuviMeshLauncher::OnLaunch},
      {"launch_particles", &DuviMeshLauncher::LaunchParticles},
  };
  return kMessages.Dispatch<RndPollable, Vtn::Object>(*this, msg, warn);
}

bool DuviMeshLauncher::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<DuviMeshLauncher> kProperties{
      {"multi_mesh", &DuviMeshLauncher::mMultiMesh},
      {"part", &DuviMeshLauncher::mParticles},
      {"trans", &DuviMeshLauncher::mEmitPoint},
      {"num_parts", &DuviMeshLauncher::mNumParticles},
  };
  return kProperties.Sync<Vtn::Object>(*this, value, path, index, op) ||
         mOverrides.SyncProperty(value, path, index, op);
}

void DuviMeshLauncher::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  const auto* launcher = dynamic_cast<const DuviMeshLauncher*>(from);
  if (!launcher) return;
  mMultiMesh = launcher->mMultiMesh;
  mParticles = launcher->mParticles;
  mEmitPoint = launcher->mEmitPoint;
  mNumParticles = launcher->mNumParticles;
  mOverrides = launcher->mOverrides;
}

void DuviMeshLauncher::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  // The format has this record twice.
  Vtn::Object::Load(in);
  Vtn::Object::Load(in);
  in >> mMultiMesh;
  if (rev < 1) return;
  in >> mParticles >> mEmitPoint >> mNumParticles;
  mOverrides.Load(in);
}

// Meshes

void DuviMeshLauncher::OnLaunch(RndTransAnim* anim, std::optional<RndTransformable*> parent) {
  Launch(anim, parent.value_or(nullptr));
}

void DuviMeshLauncher::Launch(RndTransAnim* anim, RndTransformable* parent) {
  mInstances.push_back({{this, anim}, {this, parent}});
  ConstructTransforms();
}

void DuviMeshLauncher::Poll() {
  UpdateFrames(TheTaskMgr->DeltaSeconds() * kAnimFramesPerSecond);
  ConstructTransforms();
}

void DuviMeshLauncher::UpdateFrames(float frames) {
  for (MeshInstance& instance : mInstances) instance.frame += frames;
  std::erase_if(mInstances, [](const MeshInstance& instance) {
    return !instance.anim || instance.frame > instance.anim->EndFrame();
  });
}

void DuviMeshLauncher::ConstructTransforms() {
  if (!mMultiMesh) return;
  mMultiMesh->InvalidateProxies();
  mMultiMesh->Instances().resize(mInstances.size());
  auto place = mMultiMesh->Instances().begin();
  for (const MeshInstance& instance : mInstances) *place++ = instance.Xfm();
}

Transform DuviMeshLauncher::MeshInstance::Xfm() const {
  Transform xfm;
  if (!anim) return xfm;
  anim->MakeTransform(frame, xfm, true, 1);
  return parent ? xfm * parent->WorldXfm() : xfm;
}

// Particles

void DuviMeshLauncher::LaunchParticles() {
  if (!mParticles) return;
  RndParticleSys::Emitter& emitter = mParticles->Settings();
  const Vector3 corner1 = emitter.boxExtent1;
  const Vector3 corner2 = emitter.boxExtent2;
  if (mEmitPoint) {
    const Vector3 offset = mEmitPoint->WorldXfm().v - mParticles->WorldXfm().v;
    emitter.boxExtent1 += offset;
    emitter.boxExtent2 += offset;
  }
  mOverrides.ApplyTo(*mParticles);
  mParticles->ExplicitParticles(mNumParticles, true);
  emitter.boxExtent1 = corner1;
  emitter.boxExtent2 = corner2;
}

bool DuviMeshLauncher::Overrides::SyncProperty(DataNode& value, DataArray* path, int index,
                                               PropOp op) {
  static const PropertyTable<Overrides> kProperties{
      {"use_life", &Overrides::useLife},
      {"life", &Overrides::life},
      {"use_speed", &Overrides::useSpeed},
      {"speed", &Overrides::speed},
      {"use_size", &Overrides::useSize},
      {"size", &Overrides::size},
      {"use_delta_size", &Overrides::useDeltaSize},
      {"delta_size", &Overrides::deltaSize},
      {"use_start_color", &Overrides::useStartColor},
      {"start_color", &Overrides::startColor},
      {"start_alpha", [](Overrides& self) -> float& { return self.startColor.a; }},
      {"use_mid_color", &Overrides::useMidColor},
      {"mid_color", &Overrides::midColor},
      {"mid_alpha", [](Overrides& self) -> float& { return self.midColor.a; }},
      {"use_end_color", &Overrides::useEndColor},
      {"end_color", &Overrides::endColor},
      {"end_alpha", [](Overrides& self) -> float& { return self.endColor.a; }},
      {"use_emit_direction", &Overrides::useEmitDirection},
      {"pitch_low", &Overrides::pitchLow},
      {"pitch_high", &Overrides::pitchHigh},
      {"yaw_low", &Overrides::yawLow},
      {"yaw_high", &Overrides::yawHigh},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

void DuviMeshLauncher::Overrides::Load(BinStream& in) {
  in >> useLife >> life >> useSpeed >> speed >> useSize >> size >> useDeltaSize >> deltaSize;
  in >> useStartColor >> startColor >> useMidColor >> midColor >> useEndColor >> endColor;
  in >> useEmitDirection >> pitchLow >> pitchHigh >> yawLow >> yawHigh;
}

void DuviMeshLauncher::Overrides::ApplyTo(RndParticleSys& system) const {
  RndParticleSys::Emitter& emitter = system.Settings();
  if (useLife) system.SetLife(life, life);
  if (useSpeed) system.SetSpeed(speed, speed);
  if (useSize) system.SetStartSize(size, size);
  if (useDeltaSize) emitter.deltaSize = {deltaSize, deltaSize};
  if (useStartColor) system.SetStartColor(startColor, startColor);
  if (useEndColor) system.SetEndColor(endColor, endColor);
  if (!useEmitDirection) return;
  emitter.pitch = {pitchLow * kRadiansPerDegree, pitchHigh * kRadiansPerDegree};
  emitter.yaw = {yawLow * kRadiansPerDegree, yawHigh * kRadiansPerDegree};
}
