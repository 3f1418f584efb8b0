#pragma once

// The rockets that WorldFireworks launches.

#include <array>
#include <list>
#include <memory>
#include <vector>

#include "engine/math/Color.h"
#include "engine/math/Transform.h"
#include "engine/obj/ObjDirPtr.h"

class RndDir;
class RndMat;
class RndParticleSys;
struct RndParticle;

/// How every rocket flies and bursts: the configuration's "objects" "WorldFireworks". Times are in
/// seconds, the particles' too, and a Vector2 is a range.
struct RocketConfig {
  struct ExplosionParams {
    RndMat* mat = nullptr;
    int particles = 0;
    Vector2 speed;
    Vector2 life;
    Vector2 size;
  };

  /// Names are those of objects in `resources`.
  static RocketConfig Read(const DataArray& config, RndDir& resources);

  float FlareSize(float age) const;

  RndParticleSys* trail = nullptr;
  RndMat* flareMat = nullptr;
  Vector2 launchAngle;  ///< Radians from straight up.
  Vector2 launchSpeed;
  std::vector<float> launchDirections;  ///< Radians about the launcher's z axis.
  Vector2 explodeTime;                  ///< After the top of the flight.
  Vector3 trailForce;
  Vector3 explosionForce;
  float maxRadius = 0;
  std::array<ExplosionParams, 2> explosions;
  float flareMaxSize = 0;
  float flareGrowTime = 0;
  float flareShrinkTime = 0;
};

/// A trail that climbs, and then two showers of sparks and a flare. It is used again and again.
class Rocket {
 public:
  /// The flare is a particle of the pool's system, and may be null.
  Rocket(const RocketConfig& config, RndParticle* flare);
  ~Rocket();

  void Launch(const Transform& launcher, const Vtn::Color& start, const Vtn::Color& end, float now);
  /// Returns whether it bursts at this step.
  bool Advance(float now, float seconds);
  /// Whether it has burst and its last spark is out.
  bool Finished() const;
  /// Puts out whatever still burns.
  void Extinguish();
  void Draw();

  const Vector3& Position() const;
  bool HasBurst() const { return mBurst; }

 private:
  void Burst(float now);

  const RocketConfig& mConfig;
  std::unique_ptr<RndParticleSys> mTrail;
  float mTrailRate = 0;
  std::array<std::unique_ptr<RndParticleSys>, 2> mExplosions;
  RndParticle* mFlare = nullptr;
  Vector3 mVelocity;
  float mExplodeTime = 0;
  bool mBurst = false;
};

/// The rockets that are not in the air, and what all rockets share. There is one at most, which
/// lasts as long as some launcher holds it.
class RocketPool {
 public:
  static constexpr int kNumRockets = 5;

  /// The pool there is, or null.
  static std::shared_ptr<RocketPool> Existing();
  /// The pool there is, or one made from these resources; null when they make no rocket.
  static std::shared_ptr<RocketPool> Share(RndDir* resources);

  RocketPool(RndDir& resources, RocketConfig config);
  ~RocketPool();

  const RocketConfig& Config() const { return mConfig; }
  /// Moves a rocket to the end of `inFlight`. Null when there is none left.
  Rocket* AllocateRocket(std::list<Rocket>& inFlight);
  void FreeRocket(std::list<Rocket>& inFlight, std::list<Rocket>::iterator rocket);
  void DrawFlares();

 private:
  ObjDirPtr<RndDir> mResources;  ///< Keeps the materials.
  RocketConfig mConfig;
  std::unique_ptr<RndParticleSys> mFlares;
  std::list<Rocket> mRockets;
};
