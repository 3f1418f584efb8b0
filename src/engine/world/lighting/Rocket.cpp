#include "engine/world/lighting/Rocket.h"

#include <algorithm>

#include "engine/math/Rand.h"
#include "engine/obj/MathProperties.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/scene/RndDir.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/system/SystemConfig.h"

namespace {

/// A burst is one step of emission from this long ago, which fills any system.
constexpr float kLongAgo = -5000;

constinit std::weak_ptr<RocketPool> gPool;

RocketConfig::ExplosionParams ReadExplosion(const DataArray& entry, RndDir& resources) {
  return {resources.Find<RndMat>(entry.Str(0), false), entry.FindOr("particles", 0),
          entry.FindOr("speed_range", Vector2{}), entry.FindOr("life_range", Vector2{}),
          entry.FindOr("size_range", Vector2{})};
}

/// It emits nothing until it is told to.
std::unique_ptr<RndParticleSys> NewFrameDrivenSystem(int particles, RndMat* mat) {
  auto system = Vtn::Object::New<RndParticleSys>();
  system->SetFrameDrive(true);
  system->SetEmitRate(0, 0);
  system->SetPool(particles, RndParticleSys::kBasic);
  system->SetMat(mat);
  return system;
}

std::unique_ptr<RndParticleSys> NewExplosion(const RocketConfig::ExplosionParams& params,
                                             const Vector3& force) {
  auto system = NewFrameDrivenSystem(params.particles, params.mat);
  RndParticleSys::Emitter& emitter = system->Settings();
  emitter.startSize = params.size;
  emitter.speed = params.speed;
  emitter.life = params.life;
  emitter.force = force;
  emitter.pitch = emitter.yaw = {-kPi, kPi};
  return system;
}

/// A rotation whose y axis is tilted from the launcher's z axis, in one of the launch directions.
Vtn::Matrix3 RandomHeading(const Vtn::Matrix3& launcher, const RocketConfig& config) {
  const Vector3 up = Normalized(launcher.z);
  const Vector3 right =
      Normalized(launcher.x) * Vtn::Quat::FromAxisAngle(up, RandomElement(config.launchDirections));
  const Vector3 direction = up * Vtn::Quat::FromAxisAngle(right, RandomIn(config.launchAngle));
  return {right, direction, Cross(right, direction)};
}

}  // namespace

RocketConfig RocketConfig::Read(const DataArray& config, RndDir& resources) {
  RocketConfig read{
      .trail = resources.Find<RndParticleSys>(config.FindOr("trail_particles", String()), false),
      .flareMat = resources.Find<RndMat>(config.FindOr("flare_mat", String()), false),
      .launchAngle = config.FindOr("launch_angle_range", Vector2{}) * kRadiansPerDegree,
      .launchSpeed = config.FindOr("launch_speed_range", Vector2{}),
      .explodeTime = config.FindOr("explode_time_range", Vector2{}),
      .trailForce = config.FindOr("trail_force", Vector3{}),
      .explosionForce = config.FindOr("explosion_force", Vector3{}),
      .maxRadius = config.FindOr("max_radius", 0.0f),
      .flareMaxSize = config.FindOr("flare_max_size", 0.0f),
      .flareGrowTime = config.FindOr("flare_grow_time", 0.0f),
      .flareShrinkTime = config.FindOr("flare_shrink_time", 0.0f),
  };
  if (const DataArray* directions = config.FindArray("launch_directions", false)) {
    for (const DataNode& degrees : directions->Nodes(1)) {
      read.launchDirections.push_back(degrees.Float(directions) * kRadiansPerDegree);
    }
  }
  if (const DataArray* explosions = config.FindArray("explosions", false)) {
    for (int i = 0; i < std::ssize(read.explosions) && i + 1 < explosions->Size(); ++i) {
      read.explosions[i] = ReadExplosion(*explosions->Array(i + 1), resources);
    }
  }
  return read;
}

float RocketConfig::FlareSize(float age) const {
  if (age <= 0) return 0;
  if (age <= flareGrowTime) return flareMaxSize * age / flareGrowTime;
  const float timeLeft = flareGrowTime + flareShrinkTime - age;
  return timeLeft > 0 ? flareMaxSize * timeLeft / flareShrinkTime : 0;
}

Rocket::Rocket(const RocketConfig& config, RndParticle* flare)
    : mConfig(config),
      mTrail(Vtn::Object::New<RndParticleSys>()),
      mTrailRate(config.trail->EmitRate().x),
      mFlare(flare) {
  mTrail->Copy(config.trail, Vtn::Object::kCopyShallow);
  mTrail->SetFrameDrive(true);
  for (size_t i = 0; i < mExplosions.size(); ++i) {
    mExplosions[i] = NewExplosion(config.explosions[i], config.explosionForce);
  }
  Extinguish();
}

Rocket::~Rocket() = default;

const Vector3& Rocket::Position() const { return mTrail->LocalXfm().v; }

void Rocket::Launch(const Transform& launcher, const Vtn::Color& start, const Vtn::Color& end,
                    float now) {
  for (const auto& explosion : mExplosions) {
    explosion->SetStartColor(start, start);
    explosion->SetEndColor(end, end);
    explosion->Exit();
  }
  const Vtn::Matrix3 heading = RandomHeading(launcher.m, mConfig);
  mTrail->SetLocalXfm({heading, launcher.v});
  // The trail catches up with the clock before it emits, or it would owe its whole time in the
  // pool.
  mTrail->SetFrame(now, 1);
  mTrail->SetEmitRate(mTrailRate, mTrailRate);

  mVelocity = heading.y * RandomIn(mConfig.launchSpeed);
  const float timeToApex = mConfig.trailForce.z == 0 ? 0 : -mVelocity.z / mConfig.trailForce.z;
  mExplodeTime = now + timeToApex + RandomIn(mConfig.explodeTime);
  mBurst = false;
}

bool Rocket::Advance(float now, float seconds) {
  const bool bursts = !mBurst && now >= mExplodeTime;
  if (mBurst) {
    for (const auto& explosion : mExplosions) explosion->SetFrame(now, 1);
    if (mFlare) mFlare->size = mConfig.FlareSize(now - mExplodeTime);
  } else {
    mTrail->DirtyLocalXfm().v += mVelocity * seconds;
    mVelocity += mConfig.trailForce * seconds;
  }
  if (bursts) Burst(now);
  mTrail->SetFrame(now, 1);
  return bursts;
}

void Rocket::Burst(float now) {
  mBurst = true;
  for (const auto& explosion : mExplosions) {
    explosion->Exit();
    explosion->SetLocalXfm(mTrail->LocalXfm());
    explosion->SetEmitRate(1, 1);
    explosion->SetFrame(kLongAgo, 1);
    explosion->SetFrame(now, 1);
    explosion->SetEmitRate(0, 0);
  }
  mTrail->SetEmitRate(0, 0);
  if (mFlare) mFlare->position = Position();
}

bool Rocket::Finished() const {
  return mBurst && !mTrail->ActiveParticles() &&
         std::ranges::none_of(mExplosions, &RndParticleSys::ActiveParticles);
}

void Rocket::Extinguish() {
  mTrail->SetEmitRate(0, 0);
  mTrail->FreeAllParticles();
  for (const auto& explosion : mExplosions) explosion->FreeAllParticles();
  if (mFlare) mFlare->size = 0;
}

void Rocket::Draw() {
  mTrail->Draw();
  for (const auto& explosion : mExplosions) explosion->Draw();
}

std::shared_ptr<RocketPool> RocketPool::Existing() { return gPool.lock(); }

std::shared_ptr<RocketPool> RocketPool::Share(RndDir* resources) {
  const DataArray* settings = FindSystemConfig("objects", "WorldFireworks");
  if (!gPool.expired() || !resources || !settings) return Existing();
  RocketConfig config = RocketConfig::Read(*settings, *resources);
  if (!config.trail || config.launchDirections.empty()) return nullptr;
  auto pool = std::make_shared<RocketPool>(*resources, std::move(config));
  gPool = pool;
  return pool;
}

RocketPool::RocketPool(RndDir& resources, RocketConfig config)
    : mResources(&resources),
      mConfig(std::move(config)),
      mFlares(NewFrameDrivenSystem(kNumRockets, mConfig.flareMat)) {
  for (int i = 0; i < kNumRockets; ++i) mRockets.emplace_back(mConfig, mFlares->AllocParticle());
}

RocketPool::~RocketPool() = default;

Rocket* RocketPool::AllocateRocket(std::list<Rocket>& inFlight) {
  if (mRockets.empty()) return nullptr;
  inFlight.splice(inFlight.end(), mRockets, mRockets.begin());
  return &inFlight.back();
}

void RocketPool::FreeRocket(std::list<Rocket>& inFlight, std::list<Rocket>::iterator rocket) {
  rocket->Extinguish();
  mRockets.splice(mRockets.begin(), inFlight, rocket);
}

void RocketPool::DrawFlares() {
  if (mRockets.size() < kNumRockets) mFlares->Draw();
}
