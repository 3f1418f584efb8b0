// How particles are born, move and die. The order of the random draws is part of how a scene looks.

#include <algorithm>
#include <optional>

#include "engine/math/Rand.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndUtl.h"

namespace {

constexpr float kLongestPausedStep = 4;
constexpr float kLowestPreSpawnRate = 0.0001f;

float Middle(const Vector2& range) { return (range.x + range.y) / 2; }

// Braces evaluate from left to right.
Vector3 RandomBetween(const Vector3& a, const Vector3& b) {
  return {RandomFloat(a.x, b.x), RandomFloat(a.y, b.y), RandomFloat(a.z, b.z)};
}

Vtn::Color RandomBetween(const Vtn::Color& a, const Vtn::Color& b) {
  return {RandomFloat(a.r, b.r), RandomFloat(a.g, b.g), RandomFloat(a.b, b.b),
          RandomFloat(a.a, b.a)};
}

Vector3 Direction(float pitch, float yaw) {
  const float level = FastCos(pitch);
  return {-level * FastSin(yaw), level * FastCos(yaw), FastSin(pitch)};
}

void Bounce(RndParticle& particle, const Plane& plane) {
  const float outward = Dot(particle.velocity, plane.Normal());
  if (plane.Dot(particle.position) < 0 && outward < 0) {
    particle.velocity -= 2 * outward * plane.Normal();
  }
}

}  // namespace

bool RndParticleSys::Burst::Set(float peakRate, float duration) {
  if (duration <= 0) return false;
  mPeakRate = peakRate;
  mHalfDuration = duration / 2;
  mRemaining = duration;
  return true;
}

float RndParticleSys::Burst::Emit(float frames) {
  mRemaining -= frames;
  if (mRemaining < 0) return -1;
  const float x = std::min(mRemaining, 2 * mHalfDuration - mRemaining) / mHalfDuration;
  return (3 * x * x - 2 * x * x * x) * mPeakRate * frames;
}

bool RndParticleSys::HasSomethingToEmit() const {
  return mExplicitPending != 0 || mEmitter.emitRate.x > 0 || mEmitter.emitRate.y > 0 ||
         mEmitter.maxBursts > 0;
}

void RndParticleSys::UpdateParticles() {
  if (mPreserve) return;
  float now = CalcFrame();
  float frames = now - mLastFrame;
  if (!mFrameDrive) mLastFrame = now;
  if (mPreSpawnPending) return RunFastForward();
  if (frames <= 0) return;

  if (mPauseOffscreen) {
    mPausedFrames += std::max(frames - kLongestPausedStep, 0.0f);
    frames = std::min(frames, kLongestPausedStep);
    now -= mPausedFrames;
  }
  MoveParticles(now, frames);
  if (!HasSomethingToEmit()) return;
  if (mSubSamples > 1) {
    CreateSubSampled(now, frames, MakeLocToRel());
  } else {
    CreateParticles(now, frames, MakeLocToRel());
  }
}

void RndParticleSys::RunFastForward() {
  mPreSpawnPending = false;
  const float rate = Middle(mEmitter.emitRate);
  if (rate < kLowestPreSpawnRate) return;
  const float span = std::min(Middle(mEmitter.life), mMaxParticles * (1 / rate));
  const float step = std::max(1.0f, 1 / rate);
  const float now = CalcFrame();
  const Transform locToRel = MakeLocToRel();
  // Each step emits at least one particle, which bounds the loop even where a float cannot advance.
  float frame = now - span;
  for (int left = kMaxParticles; left >= 0 && frame <= now; --left, frame += step) {
    MoveParticles(frame, step);
    CreateParticles(frame, step, locToRel);
  }
}

void RndParticleSys::MoveParticles(float now, float frames) {
  if (!mFirst) return;
  const Vector3 push = mEmitter.force * frames * Transposed(mRelativeXfm.m);
  std::optional<Plane> floor;
  if (mBounce) floor = Plane::Through(mBounce->WorldXfm().v, mBounce->WorldXfm().m.z);

  for (RndParticle* particle = mFirst; particle;) {
    if (!particle->LivesAt(now)) {
      particle = FreeParticle(particle);
      continue;
    }
    particle->position += particle->velocity * frames;
    if (floor) Bounce(*particle, *floor);
    particle->velocity += push;
    // The slope of a smooth step, so that colour and size ease from start to end.
    const float t = (now - particle->birthFrame) * particle->inverseLife;
    const float change = 6 * frames * t * (1 - t);
    particle->color += particle->colorRate * change;
    particle->size += particle->sizeRate * change;
    particle = particle->next;
  }
}

void RndParticleSys::CreateSubSampled(float now, float frames, const Transform& locToRel) {
  // Where a typical particle of the last step has got to: the new ones fill the gap up to there.
  Vector3 travelled;
  if (!mMesh) {
    const float pitch = InterpAng(mEmitter.pitch.x, mEmitter.pitch.y, 0.5f);
    const float yaw = InterpAng(mEmitter.yaw.x, mEmitter.yaw.y, 0.5f);
    travelled = Direction(pitch, yaw) * Middle(mEmitter.speed) * frames;
  }
  const Vector3 reached = travelled * std::exchange(mLastLocToRel, locToRel);
  const int count = std::min(mSubSamples, kMaxParticles);
  for (int i = 0; i < count; ++i) {
    const Vector3 position = Interp(locToRel.v, reached, static_cast<float>(i) / count);
    CreateParticles(now, frames / count, {locToRel.m, position});
  }
}

void RndParticleSys::CreateParticles(float now, float frames, const Transform& locToRel) {
  if (frames <= 0 || mNumActive >= mMaxParticles) return;
  mParticlesOwed += frames * RandomIn(mEmitter.emitRate);
  mParticlesOwed += CheckBursts(frames);
  mParticlesOwed += std::exchange(mExplicitPending, 0);
  for (; mParticlesOwed >= 1 && mNumActive < mMaxParticles; --mParticlesOwed) {
    RndParticle* particle = AllocParticle();
    if (!particle) {
      mParticlesOwed = 0;
      return;
    }
    InitParticle(now, particle, &locToRel);
  }
}

float RndParticleSys::CheckBursts(float frames) {
  frames = std::min(frames, 1.0f);
  float total = 0;
  for (auto burst = mBursts.begin(); burst != mBursts.end();) {
    const float emitted = burst->Emit(frames);
    total += std::max(emitted, 0.0f);
    burst = emitted < 0 ? mBursts.erase(burst) : burst + 1;
  }
  if (std::ssize(mBursts) < mEmitter.maxBursts && (mFramesToNextBurst -= frames) <= 0) {
    const float duration = RandomIn(mEmitter.burstDuration);
    if (Burst burst; burst.Set(RandomIn(mEmitter.burstPeakRate), duration)) {
      mBursts.push_back(burst);
    }
    mFramesToNextBurst = RandomIn(mEmitter.timeBetweenBursts);
  }
  return total;
}

void RndParticleSys::ExplicitParticles(int count, bool now) {
  if (!now) {
    mExplicitPending += count;
    return;
  }
  const float frame = CalcFrame();
  for (; count > 0; --count) {
    RndParticle* particle = AllocParticle();
    if (!particle) return;
    InitParticle(frame, particle, nullptr);
  }
}

void RndParticleSys::InitParticle(float frame, RndParticle* particle,
                                  const Transform* emitterToRelative) {
  RndParticle& p = *particle;
  p.birthFrame = frame;
  p.deathFrame = frame + RandomIn(mEmitter.life);
  p.inverseLife = p.deathFrame > frame ? 1 / (p.deathFrame - frame) : 0;

  Vector3 direction;
  if (mMesh && !mMesh->Faces().empty()) {
    RandomPointOnMesh(mMesh, p.position, direction);
  } else {
    p.position = RandomBetween(mEmitter.boxExtent1, mEmitter.boxExtent2);
    const float pitch = RandomIn(mEmitter.pitch);
    direction = Direction(pitch, RandomIn(mEmitter.yaw));
  }
  p.velocity = direction * RandomIn(mEmitter.speed);
  p.angle = mEmitter.spin ? RandomFloat(0, kTwoPi) : 0;
  p.swingArm = mEmitter.spin ? RandomIn(mEmitter.startOffset) : 0;

  p.color = RandomBetween(mEmitter.startColorLow, mEmitter.startColorHigh);
  p.size = RandomIn(mEmitter.startSize);
  p.sizeRate = std::max(RandomIn(mEmitter.deltaSize), -p.size) * p.inverseLife;
  p.colorRate =
      (RandomBetween(mEmitter.endColorLow, mEmitter.endColorHigh) - p.color) * p.inverseLife;

  const Transform xfm = emitterToRelative ? *emitterToRelative : MakeLocToRel();
  p.position = p.position * xfm;
  p.velocity = p.velocity * xfm.m;
}
