#include "engine/os/MathStream.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/system/Platform.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/lighting/Spotlight.h"
#include "engine/world/venue/WorldCrowd.h"

namespace {

/// Shots are shared between venues, which need not have all that they name.
constexpr bool kWarnOfMissing = false;
/// The stamp of a choice of crowd members that was made without a crowd.
constexpr int kNoCrowdStamp = -1;

Platform PlatformFromOldCode(int code) {
  return code == 1 ? kPlatformXbox : code == 2 ? kPlatformPS3 : kPlatformNone;
}

}  // namespace

void CamShot::Load(BinStream& in) {
  const bool wasHidden = mHidden;
  UnHide();
  const int rev = in.Get<int32_t>();
  if (rev > kRevision) return;
  LoadFields(in, rev);
  CacheFrames();
  if (wasHidden) DoHide();
}

void CamShot::LoadFields(BinStream& in, int rev) {
  if (rev >= 1) {
    Vtn::Object::Load(in);
    RndAnimatable::Load(in);
  }
  if (rev >= 13) LoadKeyframes(in, rev);
  mPath.Load(in, kWarnOfMissing);
  if (rev >= 2) in >> mSettings.fadeTime;
  if (rev >= 3) in >> mSettings.category;
  if (rev >= 3 && rev <= 37) in.Skip(sizeof(int32_t));
  if (rev == 34) mSettings.platformOnly = PlatformFromOldCode(in.Get<int32_t>());
  if (rev >= 35) in >> mSettings.platformOnly;
  LoadVisibility(in, rev);
  if (rev == 14) in.Skip(3 * sizeof(int32_t));
  if (rev == 16 || rev == 17) LoadOldShake(in, rev);
  if (rev >= 20) mGlowSpot.Load(in, kWarnOfMissing);
  if (rev >= 30) mDrawOverrides.Load(in, kWarnOfMissing);
  if (rev >= 32) mPostProcOverrides.Load(in, kWarnOfMissing);
  if (rev >= 36) in >> mSettings.perPixel;
  if (rev >= 37) in >> mSettings.flags;
}

void CamShot::LoadKeyframes(BinStream& in, int rev) {
  mKeyframes.resize(in.ReadCount(sizeof(Transform)));
  for (CamShotFrame& key : mKeyframes) mTargetsFound &= key.Load(in, rev);
  in >> mSettings.looping;
  mSettings.loopKeyframe = rev >= 31 ? in.Get<int32_t>() : 0;
  in >> mSettings.pathEase >> mSettings.nearPlane >> mSettings.farPlane;
  in >> mSettings.useDepthOfField >> mSettings.filter >> mSettings.clampHeight;
}

void CamShot::LoadVisibility(BinStream& in, int rev) {
  if (rev >= 5) {
    m3DCrowd.resize(in.ReadCount(2 * sizeof(int32_t)));
    for (auto& [type, member] : m3DCrowd) in >> type >> member;
  }
  const int crowdStamp = in.Get<int32_t>();
  if (rev >= 6) mHideList.Load(in, kWarnOfMissing);
  if (rev >= 28) mShowList.Load(in, kWarnOfMissing);
  if (rev >= 12) mCrowd.Load(in, kWarnOfMissing);
  if (rev >= 33) in >> mSettings.crowdRotate;
  if (rev >= 8 && crowdStamp != (mCrowd ? mCrowd->RebuildCount() : kNoCrowdStamp)) OnCrowdChanged();
}

/// The whole shot once had one shake.
void CamShot::LoadOldShake(BinStream& in, int rev) {
  ShakeSettings shake;
  in >> shake.frequency >> shake.amplitude;
  if (rev == 17) in >> shake.maxAngles;
  for (CamShotFrame& key : mKeyframes) key.SetShake(shake);
}
