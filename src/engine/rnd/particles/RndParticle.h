#pragma once

#include <array>

#include "engine/math/Color.h"
#include "engine/math/Vector.h"

/// One square that faces the camera. Times are frames, 30 to the second, and places are in its
/// system's relative space.
struct RndParticle {
  Vtn::Color color;
  Vtn::Color colorRate{0, 0, 0, 0};  ///< The mean change in a frame.
  Vector3 position;
  Vector3 velocity;
  float birthFrame = 0;
  float deathFrame = 0;
  float inverseLife = 0;
  float size = 0;
  float sizeRate = 0;
  float angle = 0;  ///< Radians.
  float swingArm = 0;
  RndParticle* prev = nullptr;
  RndParticle* next = nullptr;

  bool LivesAt(float frame) const { return frame >= birthFrame && frame < deathFrame; }
};

/// All the particles there are. Each is either free here or on the list of one system.
class ParticleCommonPool {
 public:
  static constexpr int kCapacity = 4096;

  ParticleCommonPool() { InitPool(); }

  /// A particle with default values, or null when all are in use.
  RndParticle* AllocateParticle();
  /// Returns the particle that followed it. Null gives null.
  RndParticle* FreeParticle(RndParticle* particle);

 private:
  void InitPool();

  std::array<RndParticle, kCapacity> mParticles;
  RndParticle* mFirstFree = nullptr;
};

/// Null until InitParticleSystem. The pool then lasts as long as the process, so a system may die
/// after the renderer.
extern ParticleCommonPool* gParticlePool;
void InitParticleSystem();
