#include "engine/world/camera/CameraShake.h"

#include <algorithm>
#include <cmath>

#include "engine/math/Rand.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/effects/RndPostProc.h"
#include "engine/world/camera/CamShotFrame.h"

namespace {

/// The camera jolts less along its view than across it.
constexpr float kForwardShare = 0.333f;
constexpr float kStiffness = 0.02f;
constexpr float kDamping = 0.9f;
constexpr float kReferenceSteps = 60;  ///< A second.

}  // namespace

void CameraShake::Poll(const ShakeSettings& settings) {
  if (TheTaskMgr->DeltaSeconds() <= 0) return;
  const Vector2 maxAngles = settings.maxAngles * kRadiansPerDegree;
  if (RandomFloat() < settings.frequency) AddImpulse(settings.amplitude, maxAngles);

  // A goal beyond the amplitude is folded back inside.
  if (const float length = Length(mOffset.goal); length > settings.amplitude) {
    mOffset.goal = Normalized(mOffset.goal) * (2 * settings.amplitude - length);
  }
  mAngles.goal = {Limit(mAngles.goal.x, -maxAngles.x, maxAngles.x), 0,
                  Limit(mAngles.goal.z, -maxAngles.y, maxAngles.y)};

  const float rate = kReferenceSteps / RndPostProc::StepsPerSecond();
  mOffset.Step(rate);
  mAngles.Step(rate);
}

void CameraShake::AddImpulse(float amplitude, const Vector2& maxAngles) {
  const float direction = RandomFloat(0, kTwoPi);
  const float size = amplitude * RandomFloat();
  const float sideways = size * Cosine(direction);
  mOffset.goal += {sideways, kForwardShare * sideways, size * Sine(direction)};
  mAngles.goal.x += RandomFloat(-maxAngles.x, maxAngles.x);
  mAngles.goal.z += RandomFloat(-maxAngles.y, maxAngles.y);
}

void CameraShake::Spring::Step(float rate) {
  const Vector3 pull = (goal - value) * kStiffness;
  value += velocity * rate + pull;
  velocity = (velocity + pull) * std::pow(kDamping, rate);
}

Transform CameraShake::Shaken(const Transform& pose) const {
  return {pose.m * MakeRotMatrix(mAngles.value, true), mOffset.value * pose};
}
