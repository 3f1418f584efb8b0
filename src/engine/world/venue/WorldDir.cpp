#include "engine/world/venue/WorldDir.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/ObjDirItr.h"
#include "engine/obj/PathProperty.h"
#include "engine/obj/PropertyTable.h"
#include "engine/obj/TaskMgr.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/wii/WiiPostProc.h"
#include "engine/system/AutoTimer.h"
#include "engine/system/data/DataContext.h"
#include "engine/ui/UIManager.h"
#include "engine/world/camera/CamShot.h"
#include "engine/world/camera/CameraManager.h"
#include "engine/world/lighting/LightPresetManager.h"
#include "engine/world/lighting/Spotlight.h"
#include "engine/world/lighting/SpotlightDrawer.h"
#include "engine/world/lighting/WorldFireworks.h"
#include "engine/world/venue/WorldCrowd.h"

WorldDir* TheWorld = nullptr;

namespace {

constexpr float kGlowAlpha = 0.25f;
/// What the first slice leaves of its time for the drawable that it is about to start.
constexpr float kSliceMarginMs = 1;

void SetCurrentWorld(WorldDir* world) {
  TheWorld = world;
  CharStage::sCurrent = world;
  DataVariable("world") = world;
}

void DrawEach(const ObjPtrList<RndDrawable>& drawables) {
  for (RndDrawable* drawable : drawables) {
    if (drawable) drawable->DrawShowing();
  }
}

}  // namespace

void WorldDir::Init() {
  Register<WorldDir>();
  SetCurrentWorld(nullptr);
  WiiPostProc::SetWorldFinder([]() -> ObjectDir* { return TheWorld; });
}

void WorldDir::Terminate() { WiiPostProc::SetWorldFinder(nullptr); }

WorldDir::WorldDir()
    : mGlowMat(Vtn::Object::New<RndMat>()),
      mLightPresetManager(std::make_unique<LightPresetManager>(this)),
      mCameraManager(std::make_unique<CameraManager>(this)) {
  mGlowMat->SetBlend(RndMat::kBlendSrcAlpha);
  mGlowMat->SetZMode(RndMat::kZModeDisable);
  mGlowMat->SetPrelit(true);
  mGlowMat->SetUseEnviron(false);
}

WorldDir::~WorldDir() {
  SpotlightDrawer::ClearLights();
  if (TheWorld == this) SetCurrentWorld(nullptr);
}

DataNode WorldDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<WorldDir> kMessages{{"start_blur", &WorldDir::StartBlur}};
  DataNode result = kMessages.Dispatch<>(*this, msg, false);
  if (result.IsUnhandled()) result = mCameraManager->Handle(msg, false);
  if (result.IsUnhandled()) result = mLightPresetManager->Handle(msg, false);
  return result.IsUnhandled() ? PanelDir::Handle(msg, warn) : result;
}

template <auto kList, auto kSync>
bool WorldDir::SyncOverrideList(DataNode& value, DataArray* path, int index, PropOp op) {
  if (!IsReadOp(op)) (this->*kSync)(false);
  const bool synced = PropSync(this->*kList, value, path, index, op);
  if (!IsReadOp(op)) (this->*kSync)(true);
  return synced;
}

bool WorldDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<WorldDir> kProperties{
      {"blur_grow", &WorldDir::mBlurGrow},
      {"blur_alpha", &WorldDir::mBlurAlpha},
      {"hud_filename", &WorldDir::mHudFile},
      {"echo_msgs", &WorldDir::mEchoMsgs},
      {"hide_overrides",
       &WorldDir::SyncOverrideList<&WorldDir::mHideOverrides, &WorldDir::SyncHides>},
      {"bitmap_overrides", &WorldDir::mBitmapOverrides},
      {"mat_overrides", &WorldDir::mMatOverrides},
      {"preset_overrides", &WorldDir::mPresetOverrides},
      {"camshot_overrides",
       &WorldDir::SyncOverrideList<&WorldDir::mCamShotOverrides, &WorldDir::SyncCamShots>},
      {"ps3_per_pixel_hides", &WorldDir::mPerPixelHides},
      {"ps3_per_pixel_shows", &WorldDir::mPerPixelShows},
  };
  return kProperties.Sync<PanelDir>(*this, value, path, index, op);
}

void WorldDir::Copy(const Vtn::Object* from, CopyType type) {
  PanelDir::Copy(from, type);
  const auto* source = dynamic_cast<const WorldDir*>(from);
  if (!source) return;
  mBlurGrow = source->mBlurGrow;
  mBlurAlpha = source->mBlurAlpha;
  mHudFile = source->mHudFile;

  SyncOverrides(false);
  mHideOverrides = source->mHideOverrides;
  mBitmapOverrides = source->mBitmapOverrides;
  mMatOverrides = source->mMatOverrides;
  mPresetOverrides = source->mPresetOverrides;
  mCamShotOverrides = source->mCamShotOverrides;
  SyncOverrides(true);

  mPerPixelHides = source->mPerPixelHides;
  mPerPixelShows = source->mPerPixelShows;
}

void WorldDir::SyncOverrides(bool on) {
  SyncHides(on);
  for (BitmapOverride& bitmap : mBitmapOverrides) bitmap.Sync(on);
  for (MatOverride& mat : mMatOverrides) mat.Sync(on);
  for (PresetOverride& preset : mPresetOverrides) preset.Sync(on);
  SyncCamShots(on);
}

void WorldDir::SyncHides(bool on) {
  for (RndDrawable* drawable : mHideOverrides) {
    if (drawable) drawable->SetShowing(!on);
  }
}

void WorldDir::SyncCamShots(bool on) {
  for (CamShot* shot : mCamShotOverrides) {
    if (shot) shot->SetEnabled(!on);
  }
}

void WorldDir::SyncObjects() {
  PanelDir::SyncObjects();
  mCameraManager->SyncObjects();
  mLightPresetManager->SyncObjects();
  mCrowds.clear();
  for (WorldCrowd* crowd : ObjDirItr<WorldCrowd>(this, true)) mCrowds.push_back(crowd);
  SetCurrentWorld(this);
}

void WorldDir::SetCrowd(WorldCrowd* shown, CrowdRotate rotate) {
  for (WorldCrowd* crowd : mCrowds) {
    crowd->SetShowing(crowd == shown);
    if (crowd == shown) crowd->SetRotate(rotate);
  }
}

void WorldDir::StartBlur(float duration, float value, TaskUnits units) {
  mBlur = {units, TheTaskMgr->Time(units) + duration, value, mBlurAlpha};
}

void WorldDir::Enter() {
  mBlur.endTime = BlurRequest::kNever;
  mLightPresetManager->Enter();
  PanelDir::Enter();
  ClearDeltas();
  mFirstPoll = true;
  TheRnd->SetProcAndLock(false);
  TheRnd->ResetProcCounter();
}

void WorldDir::Poll() {
  const Deltas saved = SaveDeltas();
  if (std::exchange(mFirstPoll, false) || (TheRnd->ProcCommands() & kProcPost)) {
    ExtendDeltas();
    mCameraManager->StartNextShot();
    mLightPresetManager->Poll();
    RndDir::Poll();
    mCameraManager->Poll();
    RestoreDeltas(saved);
  } else if (!TheRnd->InGame()) {
    RndDir::Poll();
    RestoreDeltas(saved);
  }
}

WorldDir::Deltas WorldDir::SaveDeltas() {
  Deltas saved;
  for (int i = 0; i < kNumTaskUnits; ++i) {
    saved[i] = TheTaskMgr->DeltaTime(TaskUnits{i});
    mAccumulatedDeltas[i] += saved[i];
  }
  return saved;
}

void WorldDir::ExtendDeltas() const {
  for (int i = 0; i < kNumTaskUnits; ++i) {
    TheTaskMgr->SetDeltaTime(TaskUnits{i}, mAccumulatedDeltas[i]);
  }
}

void WorldDir::RestoreDeltas(const Deltas& saved) {
  ClearDeltas();
  for (int i = 0; i < kNumTaskUnits; ++i) TheTaskMgr->SetDeltaTime(TaskUnits{i}, saved[i]);
}

void WorldDir::DrawShowing() {
  const int commands = TheRnd->ProcCommands();
  const CamShot* shot = CamShot::sCurrent;
  SelectView();
  if (commands & (kProcFirstSlice | kProcSecondSlice)) {
    DrawGeometry(shot, commands);
    WorldFireworks::DrawClass();
  }
  if (shot && (commands & kProcSecondSlice)) DrawGlow(*shot);
  TheRnd->EndWorld();
  if (shot) {
    SelectView();
    DrawEach(shot->PostProcOverrides());
  }
}

void WorldDir::SelectView() {
  if (RndCam* cam = CamOverride()) cam->Select();
  if (RndEnviron* env = Env() ? Env() : TheUI->Env()) env->Select(nullptr);
}

void WorldDir::DrawGeometry(const CamShot* shot, int commands) {
  if (shot && !shot->DrawOverrides().empty()) {
    if (commands & kProcSecondSlice) DrawEach(shot->DrawOverrides());
    return;
  }
  Timer* timer = AutoTimer::GetTimer("world");
  const AutoTimer measured(timer);
  if (timer && commands != kProcAll) {
    DrawSlice(commands, *timer);
  } else {
    RndDir::DrawShowing();
  }
}

/// The first slice draws for half as long as the last picture took, and the second draws the rest.
void WorldDir::DrawSlice(int commands, const Timer& timer) {
  const bool isFirst = commands & kProcFirstSlice;
  const float budgetMs = 0.5f * (timer.LastMs() + mFirstSliceMs);
  if (isFirst) mNextDraw = 0;

  size_t index = 0;
  Draws().ForEach([&](RndDrawable& drawable) {
    if (index++ != mNextDraw || (isFirst && timer.Ms() + kSliceMarginMs > budgetMs)) return;
    drawable.Draw();
    ++mNextDraw;
  });
  if (commands & kProcSecondSlice) mFirstSliceMs = timer.LastMs();
}

void WorldDir::DrawGlow(const CamShot& shot) {
  const Spotlight* spot = shot.GlowSpot();
  if (!spot || !spot->Showing() || spot->Intensity() <= 0) return;
  const Vtn::Color& color = spot->Color();
  TheRnd->DrawRectScreen({0, 0, 1, 1}, {color.r, color.g, color.b, kGlowAlpha}, mGlowMat.get());
}
