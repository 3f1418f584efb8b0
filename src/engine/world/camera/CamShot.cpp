#include "engine/world/camera/CamShot.h"

#include <cmath>

#include "engine/math/Interpolator.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/system/Platform.h"
#include "engine/world/lighting/Spotlight.h"
#include "engine/world/venue/WorldCrowd.h"
#include "engine/world/venue/WorldDir.h"

namespace {

constinit std::unique_ptr<Vtn::Object> sAnimTarget;

CamShot::KeyPair Hold(CamShotFrame& key) { return {nullptr, &key, 1}; }

CamShot::KeyPair HoldOrBlend(CamShotFrame& key, CamShotFrame& next, float frame) {
  const float intoBlend = frame - key.StartFrame() - key.Duration();
  if (intoBlend > 0 && key.Blend() > 0) return {&key, &next, intoBlend / key.Blend()};
  return Hold(key);
}

/// For a frame before the last keyframe starts.
CamShot::KeyPair SearchKeys(std::span<CamShotFrame> keys, float frame) {
  size_t low = 0;
  size_t high = keys.size() - 1;
  while (high > low + 1) {
    const size_t middle = (low + high) / 2;
    if (frame == keys[middle].StartFrame()) return Hold(keys[middle]);
    (frame > keys[middle].StartFrame() ? low : high) = middle;
  }
  return HoldOrBlend(keys[low], keys[high], frame);
}

}  // namespace

void CamShot::Init() {
  Register<CamShot>();
  sAnimTarget = std::make_unique<Vtn::Object>();
}

void CamShot::Terminate() { sAnimTarget.reset(); }

CamShot::CamShot() = default;

CamShot::~CamShot() {
  if (sCurrent == this) sCurrent = nullptr;
}

DataNode CamShot::Handle(DataArray* msg, bool warn) {
  static const MessageTable<CamShot> kMessages{
      {"has_targets",
       [](CamShot& self, int index) {
         const CamShotFrame* key = self.Keyframe(index);
         return key && key->HasTargets();
       }},
      {"set_pos",
       [](CamShot& self, int index) {
         CamShotFrame* key = self.Keyframe(index);
         return key && self.SetPos(*key);
       }},
      {"duration_seconds", &CamShot::GetDurationSeconds},
      {"set_3d_crowd", [](CamShot& self) { self.AddPickedCrowdMembers(true); }},
      {"add_3d_crowd", [](CamShot& self) { self.AddPickedCrowdMembers(false); }},
      {"clear_3d_crowd", &CamShot::Set3DCrowd},
      {"test_3d_crowd", &CamShot::Set3DCrowd},
      {"gen_hide_list", [](CamShot&) {}},
      {"clear_hide_list", [](CamShot&) {}},
      {"platform_ok", &CamShot::PlatformOk},
  };
  return kMessages.Dispatch<RndAnimatable, Vtn::Object>(*this, msg, warn);
}

template <auto kList>
bool CamShot::SyncVisibilityList(DataNode& value, DataArray* path, int index, PropOp op) {
  if (!IsReadOp(op)) UnHide();
  return PropSync(this->*kList, value, path, index, op);
}

bool CamShot::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<CamShot> kProperties{
      {"keyframes", &CamShot::mKeyframes, &CamShot::CacheFrames},
      {"looping", &CamShot::Setting<&Settings::looping>},
      {"loop_keyframe", &CamShot::Setting<&Settings::loopKeyframe>},
      {"category", &CamShot::Setting<&Settings::category>},
      {"filter", &CamShot::Setting<&Settings::filter>},
      {"clamp_height", &CamShot::Setting<&Settings::clampHeight>},
      {"fade_time", &CamShot::Setting<&Settings::fadeTime>},
      {"near_plane", &CamShot::Setting<&Settings::nearPlane>},
      {"far_plane", &CamShot::Setting<&Settings::farPlane>},
      {"duration", &CamShot::mDuration},
      {"use_depth_of_field", &CamShot::Setting<&Settings::useDepthOfField>},
      {"path", &CamShot::mPath},
      {"path_ease", &CamShot::Setting<&Settings::pathEase>},
      {"platform_only", &CamShot::Setting<&Settings::platformOnly>},
      {"hide_list", &CamShot::SyncVisibilityList<&CamShot::mHideList>},
      {"show_list", &CamShot::SyncVisibilityList<&CamShot::mShowList>},
      {"draw_overrides", &CamShot::mDrawOverrides},
      {"postproc_overrides", &CamShot::mPostProcOverrides},
      {"glow_spot", &CamShot::mGlowSpot},
      {"crowd", &CamShot::mCrowd, &CamShot::OnCrowdChanged},
      {"crowd_rotate", &CamShot::Setting<&Settings::crowdRotate>},
      {"ps3_per_pixel", &CamShot::Setting<&Settings::perPixel>},
      {"flags", &CamShot::Setting<&Settings::flags>},
      {"enabled", &CamShot::mEnabled},
  };
  return kProperties.Sync<RndAnimatable>(*this, value, path, index, op);
}

void CamShot::Copy(const Vtn::Object* from, CopyType type) {
  Vtn::Object::Copy(from, type);
  RndAnimatable::Copy(from, type);
  const auto* source = dynamic_cast<const CamShot*>(from);
  if (!source) return;
  mKeyframes = source->mKeyframes;
  mSettings = source->mSettings;
  mPath = source->mPath;
  mHideList = source->mHideList;
  mShowList = source->mShowList;
  mDrawOverrides = source->mDrawOverrides;
  mPostProcOverrides = source->mPostProcOverrides;
  mGlowSpot = source->mGlowSpot;
  mCrowd = source->mCrowd;
  m3DCrowd = source->m3DCrowd;
  CacheFrames();
}

void CamShot::SetClipPlanes(float nearPlane, float farPlane) {
  mSettings.nearPlane = nearPlane;
  mSettings.farPlane = farPlane;
}

void CamShot::CacheFrames() {
  mDuration = 0;
  for (CamShotFrame& key : mKeyframes) {
    key.SetStartFrame(mDuration);
    mDuration += key.Duration() + key.Blend();
  }
}

CamShotFrame* CamShot::Keyframe(int index) {
  return index >= 0 && index < std::ssize(mKeyframes) ? &mKeyframes[index] : nullptr;
}

Vtn::Object* CamShot::AnimTarget() { return sAnimTarget.get(); }

float CamShot::GetDurationSeconds() const {
  return Units() == kTaskBeats ? 0 : mDuration / kAnimFramesPerSecond;
}

RndCam* CamShot::GetCam() const {
  const PanelDir* scene = TheWorld ? TheWorld : dynamic_cast<PanelDir*>(Dir());
  return scene ? scene->Cam() : nullptr;
}

bool CamShot::SetPos(CamShotFrame& key) {
  RndCam* cam = GetCam();
  if (cam) key.Capture(*cam, &key == Keyframe(0));
  return cam != nullptr;
}

bool CamShot::PlatformOk() const {
  return mSettings.platformOnly == kPlatformNone || mSettings.platformOnly == kSystemPlatform;
}

bool CamShot::ShotOk(CamShot* previous) {
  if (!mTargetsFound) return false;
  const DataNode answer = HandleType(Message("shot_ok", previous));
  // A string is the reason for a refusal.
  return answer.IsUnhandled() || (answer.Type() != kDataString && answer.Bool());
}

void CamShot::StartAnim() {
  sCurrent = this;
  SendToSelf("start_shot");
  if (auto* venue = dynamic_cast<WorldDir*>(Dir())) {
    if (mSettings.fadeTime > 0) venue->StartBlur(mSettings.fadeTime, mSettings.fadeTime, Units());
    venue->SetCrowd(mCrowd, mSettings.crowdRotate);
  }
  mPlayback = {};
  Set3DCrowd();
  DoHide();
}

void CamShot::EndAnim() {
  UnHide();
  SendToSelf("stop_shot");
  mPlayback.over = true;
  if (sCurrent == this) sCurrent = nullptr;
}

void CamShot::SetFrame(float frame, float blend) {
  RndAnimatable::SetFrame(frame, blend);
  RndCam* cam = GetCam();
  if (!cam || mKeyframes.empty()) return;
  const KeyPair keys = GetKey(frame);
  if (!mEnabled) {
    keys.to->UpdateTarget();
    if (keys.from) keys.from->UpdateTarget();
    return;
  }
  Pose(keys, blend, *cam);

  if (std::exchange(mPlayback.startPending, false)) SendToSelf("shot_started");
  if (!mPlayback.over && !mSettings.looping && frame >= mDuration) {
    mPlayback.over = true;
    SendToSelf("shot_over");
  }
}

CamShot::KeyPair CamShot::GetKey(float frame) {
  if (frame <= 0 || mDuration <= 0) return Hold(mKeyframes.front());
  CamShotFrame& last = mKeyframes.back();
  if (frame < last.StartFrame()) return SearchKeys(mKeyframes, frame);

  CamShotFrame* loop = mSettings.looping ? Keyframe(mSettings.loopKeyframe) : nullptr;
  if (!loop || loop->StartFrame() >= mDuration) return Hold(last);
  if (frame >= mDuration) {
    const double intoLoop = std::fmod(double{frame - mDuration}, mDuration - loop->StartFrame());
    frame = loop->StartFrame() + static_cast<float>(intoLoop);
  }
  return frame < last.StartFrame() ? SearchKeys(mKeyframes, frame)
                                   : HoldOrBlend(last, *loop, frame);
}

/// A keyframe's smoothing restarts as it comes into play.
void CamShot::Pose(const KeyPair& keys, float blend, RndCam& cam) {
  const auto indexOf = [this](CamShotFrame* key) { return static_cast<int>(key - Keyframe(0)); };
  const int lastTo = std::exchange(mPlayback.lastTo, indexOf(keys.to));
  if (lastTo != indexOf(keys.to)) keys.to->UpdateTarget();
  if (!keys.from) return CamShotFrame(this).Interp(*keys.to, 1, blend, cam);

  const int from = indexOf(keys.from);
  if (std::exchange(mPlayback.lastFrom, from) != from && lastTo != from) keys.from->UpdateTarget();
  keys.from->Interp(*keys.to, keys.t, blend, cam);
}

Transform CamShot::PlacementOnPath() const {
  const float ease = mSettings.pathEase;
  const float fraction = ease == 0 ? LinearInterpolator(0, 1, 0, mDuration).Eval(Frame())
                                   : ATanInterpolator(0, 1, 0, mDuration, ease).Eval(Frame());
  Transform onPath;
  mPath->MakeTransform(fraction * mPath->EndFrame(), onPath, true, 1);
  return mKeyframes.front().Placement() * onPath;
}

void CamShot::SendToSelf(Symbol name) { Handle(Message(name), false); }
