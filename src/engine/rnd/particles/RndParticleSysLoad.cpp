// The particle system's scene record, and copying.

#include <limits>

#include "engine/os/MathStream.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/texture/RndMat.h"

namespace {

constexpr int kWord = 4;
constexpr int kParticleBytes = 9 * kWord;

}  // namespace

void RndParticleSys::Load(BinStream& in) {
  const int rev = in.Get<int32_t>();
  if (rev >= 23) Vtn::Object::Load(in);
  if (rev >= 28) Vtn::Object::Load(in);
  if (rev >= 1) {
    RndAnimatable::Load(in);
    RndTransformable::Load(in);
    RndDrawable::Load(in);
  }
  LoadEmitter(in, rev);

  if (rev >= 18) {
    in >> mType;
    in.Skip(11 * kWord);
  }
  if (rev <= 12) in.Skip(kWord);
  SetPool(in.Get<int32_t>(), mType);
  if (rev >= 3 && rev <= 12) in.Skip(kWord);
  if (rev >= 4) in.Skip(4 * kWord + 1);

  if (rev >= 30) LoadSpin(in, rev);
  LoadRetiredFields(in, rev);
  LoadMotion(in, rev);
  if (rev >= 11) in >> mPreserve;
  if (rev >= 11 && mPreserve) LoadParticles(in);
  mPausedFrames = 0;
  mLastFrame = Frame();
}

void RndParticleSys::LoadEmitter(BinStream& in, int rev) {
  Emitter& e = mEmitter;
  in >> e.life;
  if (rev >= 36) in >> e.screenAspect;
  in >> e.boxExtent1 >> e.boxExtent2 >> e.speed >> e.pitch >> e.yaw >> e.emitRate;
  if (rev >= 33) in >> e.maxBursts >> e.timeBetweenBursts >> e.burstPeakRate >> e.burstDuration;
  in >> e.startSize;
  if (rev >= 16) in >> e.deltaSize;
  in >> e.startColorLow >> e.startColorHigh >> e.endColorLow >> e.endColorHigh;
  if (rev >= 26) in >> mBounce;
  in >> e.force >> mMat;
}

void RndParticleSys::LoadSpin(BinStream& in, int rev) {
  in >> mEmitter.spin >> mEmitter.rpm >> mEmitter.rpmDrag;
  if (rev >= 37) in >> mEmitter.randomDirection;
  in.Skip(kWord);
  if (rev >= 32) {
    in >> mEmitter.startOffset >> mEmitter.endOffset;
    in.Skip(3 + kWord);
  }
  if (rev >= 34) in.Skip(1);
}

void RndParticleSys::LoadRetiredFields(BinStream& in, int rev) {
  if (rev >= 5 && rev <= 14) {
    const bool testsDepth = in.Get<bool>();
    if (mMat) mMat->SetZMode(testsDepth ? RndMat::kZModeTransparent : RndMat::kZModeDisable);
  }
  if (rev >= 6 && rev <= 16) in.ReadString();
  if (rev == 8) in.Skip(1);
  if (rev == 13) in.Skip(kWord);
}

void RndParticleSys::LoadMotion(BinStream& in, int rev) {
  if (rev >= 20) {
    in >> mRelativeMotion;
  } else if (rev >= 13) {
    mRelativeMotion = in.Get<bool>() ? 1 : 0;
  }
  if (rev >= 27) in >> mRelativeParent;
  SetRelativeMotion(mRelativeMotion, mRelativeParent);
  if (rev >= 19) in >> mMesh;
  if (rev >= 31 || rev == 21) in >> mSubSamples;
  SetSubSamples(mSubSamples);
  mFrameDrive = rev < 28 || in.Get<bool>();
  mPauseOffscreen = rev >= 35 && in.Get<bool>();
  mEmitter.preSpawn = rev >= 29 && in.Get<bool>();
  mPreSpawnPending = mEmitter.preSpawn;
}

void RndParticleSys::LoadParticles(BinStream& in) {
  for (int left = in.CheckCount(std::max(in.Get<int32_t>(), 0), kParticleBytes); left > 0; --left) {
    RndParticle* particle = AllocParticle();
    if (!particle) return in.Skip(left * kParticleBytes);
    in >> particle->position >> particle->inverseLife >> particle->color >> particle->size;
    // The record has no life span, so it lives for good; with no age, it never changes either.
    particle->birthFrame = std::numeric_limits<float>::lowest();
    particle->deathFrame = std::numeric_limits<float>::max();
    particle->inverseLife = 0;
  }
}

void RndParticleSys::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  RndTransformable::Copy(from, type);
  RndDrawable::Copy(from, type);
  const auto* source = dynamic_cast<const RndParticleSys*>(from);
  if (!source || source == this) return;

  mPreserve = source->mPreserve;
  if (mPreserve) CopyParticles(*source);
  mLastFrame = Frame();
  if (type == kCopyMerge) return;

  mEmitter = source->mEmitter;
  mPreSpawnPending = mEmitter.preSpawn;
  mBounce = source->mBounce;
  mMat = source->mMat;
  mMesh = source->mMesh;
  mFrameDrive = source->mFrameDrive;
  SetPauseOffscreen(source->mPauseOffscreen);
  if (!mPreserve) SetPool(source->mMaxParticles, source->mType);
  const bool followsItself = source->mRelativeParent.Is(source);
  SetRelativeMotion(source->mRelativeMotion, followsItself ? this : source->mRelativeParent.Get());
  SetSubSamples(source->mSubSamples);
}

void RndParticleSys::CopyParticles(const RndParticleSys& from) {
  SetPool(from.mMaxParticles, from.mType);
  for (const RndParticle* original = from.mFirst; original; original = original->next) {
    RndParticle* particle = AllocParticle();
    if (!particle) return;
    RndParticle* next = particle->next;
    *particle = *original;
    particle->prev = nullptr;
    particle->next = next;
  }
}
