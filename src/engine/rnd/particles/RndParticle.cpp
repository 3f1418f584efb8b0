#include "engine/rnd/particles/RndParticle.h"

#include <utility>

ParticleCommonPool* gParticlePool = nullptr;

void InitParticleSystem() {
  static ParticleCommonPool sPool;
  gParticlePool = &sPool;
}

void ParticleCommonPool::InitPool() {
  for (auto particle = mParticles.rbegin(); particle != mParticles.rend(); ++particle) {
    FreeParticle(&*particle);
  }
}

RndParticle* ParticleCommonPool::AllocateParticle() {
  RndParticle* particle = mFirstFree;
  if (!particle) return nullptr;
  mFirstFree = particle->next;
  *particle = {};
  return particle;
}

RndParticle* ParticleCommonPool::FreeParticle(RndParticle* particle) {
  if (!particle) return nullptr;
  particle->prev = nullptr;
  return std::exchange(particle->next, std::exchange(mFirstFree, particle));
}
