#include "engine/rnd/particles/RndParticleSys.h"

#include <algorithm>

#include "engine/obj/TaskMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndUtl.h"
#include "engine/rnd/texture/RndMat.h"

namespace {

constexpr int kPollsBetweenCulls = 60;

// With more players than this, each system gets a share of its particles, down to a floor.
constexpr int kUsersAtFullDetail = 2;
constexpr float kReducedShare = 0.7f;
constexpr int kReducedFloor = 20;

}  // namespace

RndParticleSys::RndParticleSys() {
  SetRelativeMotion(0, this);
  SetSubSamples(0);
}

RndParticleSys::~RndParticleSys() { FreeAllParticles(); }

void RndParticleSys::SetPool(int max, Type type) {
  FreeAllParticles();
  if (TheRnd->GetUserNumber() > kUsersAtFullDetail && max > kReducedFloor) {
    max = std::max(kReducedFloor, static_cast<int>(kReducedShare * max));
  }
  mMaxParticles = std::min(max, kMaxParticles);
  mType = type;
  mParticlesOwed = 0;
}

RndParticle* RndParticleSys::AllocParticle() {
  RndParticle* particle = gParticlePool->AllocateParticle();
  if (!particle) return nullptr;
  particle->next = std::exchange(mFirst, particle);
  if (particle->next) particle->next->prev = particle;
  ++mNumActive;
  return particle;
}

RndParticle* RndParticleSys::FreeParticle(RndParticle* particle) {
  if (!particle) return nullptr;
  (particle->prev ? particle->prev->next : mFirst) = particle->next;
  if (particle->next) particle->next->prev = particle->prev;
  --mNumActive;
  return gParticlePool->FreeParticle(particle);
}

void RndParticleSys::FreeAllParticles() {
  while (mFirst) FreeParticle(mFirst);
}

void RndParticleSys::FreeDeadParticles(float now) {
  for (RndParticle* particle = mFirst; particle;) {
    particle = particle->LivesAt(now) ? particle->next : FreeParticle(particle);
  }
}

void RndParticleSys::SetMat(RndMat* mat) { mMat = mat; }

void RndParticleSys::SetMesh(RndMesh* mesh) {
  if (mesh || mMesh) {
    SetTransParent(mesh);
    SetTransConstraint(mesh ? kParentWorld : kNone, nullptr, false);
  }
  mMesh = mesh;
}

void RndParticleSys::SetStartColor(const Vtn::Color& low, const Vtn::Color& high) {
  mEmitter.startColorLow = low;
  mEmitter.startColorHigh = high;
}

void RndParticleSys::SetEndColor(const Vtn::Color& low, const Vtn::Color& high) {
  mEmitter.endColorLow = low;
  mEmitter.endColorHigh = high;
}

void RndParticleSys::SetSubSamples(int count) {
  mSubSamples = count;
  mLastLocToRel = WorldXfm() * WorldToRelative();
}

void RndParticleSys::SetFrameDrive(bool frameDriven) {
  mFrameDrive = frameDriven;
  if (frameDriven) {
    mLastFrame = Frame();
  } else {
    mPollsSinceDrawn = 0;
  }
  mPausedFrames = 0;
}

void RndParticleSys::SetPauseOffscreen(bool pause) {
  mPauseOffscreen = pause;
  mPausedFrames = 0;
}

void RndParticleSys::SetRelativeMotion(float fraction, RndTransformable* parent) {
  mRelativeParent = parent ? parent : this;
  mRelativeMotion = fraction;
  if (fraction == 1) {
    mRelativeXfm = mRelativeParent->WorldXfm();
  } else {
    mLastParentXfm = mRelativeParent->WorldXfm();
    mRelativeXfm = {};
  }
}

void RndParticleSys::UpdateRelativeXfm() {
  if (mRelativeMotion == 0) return;
  const Transform& parent = mRelativeParent->WorldXfm();
  if (mRelativeMotion == 1) {
    mRelativeXfm = parent;
    return;
  }
  Vtn::Quat wholeTurn;
  wholeTurn.Set(Inverse(mLastParentXfm.m) * parent.m);
  Vtn::Quat share;
  FastInterp(Vtn::Quat{}, wholeTurn, mRelativeMotion, share);
  const Vtn::Matrix3 turn = MakeRotMatrix(share);
  mRelativeXfm.m = Normalized(mRelativeXfm.m * turn);
  mRelativeXfm.v = (mRelativeXfm.v - mLastParentXfm.v) * turn +
                   Interp(mLastParentXfm.v, parent.v, mRelativeMotion);
  mLastParentXfm = parent;
}

Transform RndParticleSys::WorldToRelative() const {
  const Vtn::Matrix3 rotation = Transposed(mRelativeXfm.m);
  return {rotation, -mRelativeXfm.v * rotation};
}

Transform RndParticleSys::MakeLocToRel() {
  if (mRelativeMotion == 1 && mRelativeParent.Is(this)) return {};
  return WorldXfm() * WorldToRelative();
}

void RndParticleSys::Replace(Vtn::Object* from, Vtn::Object* to) {
  RndTransformable::Replace(from, to);
  if (mRelativeParent.Is(from)) {
    SetRelativeMotion(mRelativeMotion, dynamic_cast<RndTransformable*>(to));
  }
}

float RndParticleSys::CalcFrame() const {
  return mFrameDrive ? Frame() : TheTaskMgr->VideoSeconds() * kAnimFramesPerSecond;
}

float RndParticleSys::EndFrame() { return std::max(mEmitter.life.x, mEmitter.life.y); }

void RndParticleSys::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  if (!mFrameDrive) return;
  UpdateParticles();
  mLastFrame = frame;
  mPausedFrames = 0;
}

void RndParticleSys::Enter() {
  if (!mPreserve) FreeAllParticles();
  mPreSpawnPending = mEmitter.preSpawn;
  RndPollable::Enter();
}

void RndParticleSys::Poll() {
  if (mFrameDrive) return;
  if (mPollsSinceDrawn > 0) {
    if (mPollsSinceDrawn % kPollsBetweenCulls == 0) FreeDeadParticles(CalcFrame());
  } else if (Showing() && (mFirst || HasSomethingToEmit())) {
    UpdateRelativeXfm();
    UpdateParticles();
  } else {
    mLastFrame = CalcFrame();
  }
  if (mSubSamples > 0 && Dirty()) mLastLocToRel = MakeLocToRel();
  ++mPollsSinceDrawn;
}

void RndParticleSys::DrawShowing() {
  if (mFrameDrive) return UpdateRelativeXfm();
  const bool missedPolls = mPollsSinceDrawn > 1;
  if (missedPolls || mRelativeMotion == 1) UpdateRelativeXfm();
  if (missedPolls) {
    ForgetUnseen();
    UpdateParticles();
  }
  mPollsSinceDrawn = 0;
}

/// Nothing is left of what was emitted longer ago than a life. The next step starts afresh, as if
/// the system had long been running.
void RndParticleSys::ForgetUnseen() {
  const float now = CalcFrame();
  if (mPreserve || mPauseOffscreen || now - mLastFrame <= EndFrame()) return;
  FreeDeadParticles(now);
  mParticlesOwed = 0;
  mExplicitPending = 0;
  mPreSpawnPending = true;
}

void RndParticleSys::Mats(std::vector<RndMat*>& mats) { ListOwnMat(this, mMat, mats); }

bool RndParticleSys::MakeWorldSphere(Sphere& sphere, bool total) {
  if (!total) return PlaceSphere(GetSphere(), WorldXfm(), sphere);
  sphere = {};
  for (const RndParticle* particle = mFirst; particle; particle = particle->next) {
    sphere.GrowToContain({particle->position * mRelativeXfm, particle->size / 2});
  }
  return true;
}

void RndParticleSys::UpdateSphere() {
  Sphere sphere;
  MakeWorldSphere(sphere, true);
  SetSphere({sphere.center * Inverse(WorldXfm()), sphere.radius});
}
