// The record, the script surface, the view and the reset. GemTrackDirEvents.cpp has the rest.

#include "game/hud/track/GemTrackDir.h"

#include <cmath>

#include "engine/math/Rotation.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/RndCam.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/GemMultiplier.h"
#include "game/hud/track/TrackInterface.h"
#include "game/hud/track/TrackWidget.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

constexpr float kRemoteFeedbackAlpha = 0.4f;

/// The degrees by which the view of the streak meter slopes down at pitch 0.
constexpr float kRestingView = 30;
constexpr float kStreakGroupY = 25;

/// The frames of "instrument_setup.anim", in order.
constexpr std::array<std::string_view, 3> kSetupInstruments{"bass", "drum", "guitar"};

/// For a property table: an element of one of the scene's lists of references.
template <auto kList, int kIndex>
constexpr auto kElement = [](GemTrackDir& self) -> auto& { return (self.*kList)[kIndex]; };

}  // namespace

GemTrackDir::GemTrackDir() : DuviTrack(this) {
  mFillHitTrigs.resize(kNumFillHits);
  mGemMashAnims.resize(kNumTrackSlots);
  mDrumMashAnims.resize(kNumTrackSlots);
}

GemTrackDir::~GemTrackDir() = default;

DataNode GemTrackDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<GemTrackDir> kMessages{
      {"set_pitch", &GemTrackDir::SetPitch},
      {"set_fade", &GemTrackDir::SetFade},
      {"set_fov", &GemTrackDir::SetFOV},
      {"set_cam_pos", &GemTrackDir::SetCamPos},
      {"set_screen_rect_x", &GemTrackDir::SetScreenRectX},
      {"set_track_offset", &GemTrackDir::SetTrackOffset},
      {"set_side_angle", &GemTrackDir::SetSideAngle},
      {"practice_reset", &GemTrackDir::PracticeReset},
      {"practice_track_out", &GemTrackDir::PracticeTrackOut},
      {"spotlight_phrase_success", &GemTrackDir::SpotlightPhraseSuccess},
      {"mash", &GemTrackDir::Mash},
      {"crash_fill", &GemTrackDir::CrashFill},
      {"game_won", &GemTrackDir::GameWon},
  };
  return kMessages.Dispatch<DuviTrack, TrackDir>(*this, msg, warn);
}

bool GemTrackDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<GemTrackDir> kProperties{
      {"gem_track_index", &GemTrackDir::mGemTrackIndex},
      {"num_tracks", &GemTrackDir::mNumTracks},
      {"multiplier", &GemTrackDir::mMultiplier},
      {"kick_pass_counter", &GemTrackDir::mKickPassCounter},
      {"streak_meter_offset", &GemTrackDir::mStreakMeterOffset},
      {"streak_meter_tilt", &GemTrackDir::mStreakMeterTilt},
      {"track_pitch", &GemTrackDir::mTrackPitch},

      {"rotater", &GemTrackDir::mRotater},
      {"game_cam", &GemTrackDir::mGameCam},
      {"track_env", &GemTrackDir::mTrackEnv},
      {"surface_mesh", &GemTrackDir::mSurfaceMesh},
      {"surface_mat", &GemTrackDir::mSurfaceMat},
      {"surface_texture", &GemTrackDir::mSurfaceTexture},
      {"effect_selector", &GemTrackDir::mEffectSelector},
      {"lod_anim", &GemTrackDir::mLodAnim},
      {"glow_widgets", &GemTrackDir::mGlowWidgets},

      {"super_streak_on_trig", &GemTrackDir::mSuperStreakOnTrig},
      {"super_streak_off_trig", &GemTrackDir::mSuperStreakOffTrig},
      {"kick_drummer_trig", &GemTrackDir::mKickDrummerTrig},
      {"spotlight_phrase_success_trig", &GemTrackDir::mSpotlightPhraseSuccessTrig},

      {"solo_hit_trig", &GemTrackDir::mSoloHitTrig},
      {"drum_fill_reset_trig", &GemTrackDir::mDrumFillResetTrig},
      {"drum_mash_2nd_pass_activate_anim", &GemTrackDir::mSecondPassAnim},
      {"drum_mash_hit_anim_grp", &GemTrackDir::mDrumMashHitAnims},
      {"fill_colors_grp", &GemTrackDir::mFillColors},
      {"fill_hit_1_trig", kElement<&GemTrackDir::mFillHitTrigs, 0>},
      {"fill_hit_2_trig", kElement<&GemTrackDir::mFillHitTrigs, 1>},
      {"fill_hit_3_trig", kElement<&GemTrackDir::mFillHitTrigs, 2>},
      {"gem_mash_0_anim", kElement<&GemTrackDir::mGemMashAnims, 0>},
      {"gem_mash_1_anim", kElement<&GemTrackDir::mGemMashAnims, 1>},
      {"gem_mash_2_anim", kElement<&GemTrackDir::mGemMashAnims, 2>},
      {"gem_mash_3_anim", kElement<&GemTrackDir::mGemMashAnims, 3>},
      {"gem_mash_4_anim", kElement<&GemTrackDir::mGemMashAnims, 4>},
      {"drum_mash_1_anim", kElement<&GemTrackDir::mDrumMashAnims, 1>},
      {"drum_mash_2_anim", kElement<&GemTrackDir::mDrumMashAnims, 2>},
      {"drum_mash_3_anim", kElement<&GemTrackDir::mDrumMashAnims, 3>},
      {"drum_mash_4_anim", kElement<&GemTrackDir::mDrumMashAnims, 4>},
  };
  return kProperties.Sync<DuviTrack, TrackDir>(*this, value, path, index, op);
}

void GemTrackDir::Copy(const Vtn::Object* from, CopyType type) {
  TrackDir::Copy(from, type);
  const auto* source = dynamic_cast<const GemTrackDir*>(from);
  if (!source) return;
  mGemTrackIndex = source->mGemTrackIndex;
  mNumTracks = source->mNumTracks;
  mMultiplier = source->mMultiplier;
  mStreakMeterOffset = source->mStreakMeterOffset;
  mStreakMeterTilt = source->mStreakMeterTilt;
  mGameCam = source->mGameCam;
  mTrackEnv = source->mTrackEnv;
  mSurfaceMesh = source->mSurfaceMesh;
  mSurfaceMat = source->mSurfaceMat;
  mSurfaceTexture = source->mSurfaceTexture;
  mSmasherPlate = source->mSmasherPlate;
  mEffectSelector = source->mEffectSelector;
  mLodAnim = source->mLodAnim;
  mGlowWidgets = source->mGlowWidgets;
  mSuperStreakOnTrig = source->mSuperStreakOnTrig;
  mSuperStreakOffTrig = source->mSuperStreakOffTrig;
  mKickDrummerTrig = source->mKickDrummerTrig;
  mSpotlightPhraseSuccessTrig = source->mSpotlightPhraseSuccessTrig;
  mSoloHitTrig = source->mSoloHitTrig;
  mDrumFillResetTrig = source->mDrumFillResetTrig;
  mFillHitTrigs = source->mFillHitTrigs;
  mGemMashAnims = source->mGemMashAnims;
  mDrumMashAnims = source->mDrumMashAnims;
  mSecondPassAnim = source->mSecondPassAnim;
  mDrumMashHitAnims = source->mDrumMashHitAnims;
  mFillColors = source->mFillColors;
  CopyTrack(source);
}

void GemTrackDir::PreLoad(BinStream& in) {
  const int rev = in.Get<int32_t>();
  in >> mMultiplier >> mEffectSelector;
  if (rev < 1 && gLoadingProxyFromDisk) {
    in.Get<String>();
  } else if (rev < 1) {
    in >> mSurfaceTexture;
  }
  if (!IsProxy()) LoadOwnObjects(in);
  if (rev >= 2) LoadHolderValues(in, mStreakMeterOffset);
  if (rev >= 3 && !IsProxy()) in >> mStreakMeterTilt;
  LoadTrack(in, IsProxy(), gLoadingProxyFromDisk, false);
  TrackDir::PreLoad(in);
}

void GemTrackDir::LoadOwnObjects(BinStream& in) {
  in >> mSurfaceMesh >> mSurfaceMat >> mTrackEnv >> mGameCam;
  in >> mSuperStreakOnTrig >> mSuperStreakOffTrig >> mKickDrummerTrig;
  in >> mSpotlightPhraseSuccessTrig >> mSoloHitTrig >> mDrumFillResetTrig;
  in >> mSecondPassAnim >> mDrumMashHitAnims >> mFillColors >> mLodAnim >> mRotater >> mGlowWidgets;
  for (ObjPtr<RndPropAnim>& anim : mGemMashAnims) in >> anim;
  for (ObjPtr<RndPropAnim>& anim : std::span(mDrumMashAnims).subspan(1)) in >> anim;
  for (ObjPtr<EventTrigger>& trigger : mFillHitTrigs) in >> trigger;
}

// The view

void GemTrackDir::SetPlace(int index, int count) {
  mGemTrackIndex = index;
  mNumTracks = count;
}

void GemTrackDir::SetEffectSelector(RndDir* scene) { mEffectSelector = scene; }

void GemTrackDir::TurnRotater(float Vector3::*axis, float degrees) {
  if (!Require(mRotater, "rotater")) return;
  Vector3 angles = MakeEuler(mRotater->LocalXfm().m);
  angles.*axis = degrees * kRadiansPerDegree;
  mRotater->SetLocalRot(MakeRotMatrix(angles, true));
}

void GemTrackDir::SetPitch(float degrees) {
  if (degrees == std::exchange(mTrackPitch, degrees)) return;
  TurnRotater(&Vector3::x, degrees);
  if (StreakMeter* meter = GetStreakMeter()) meter->SetPitch(90 + degrees + mStreakMeterTilt);
  RndGroup* streak = Parts().Find<RndGroup>("streak.grp");
  const float slope = std::sin((kRestingView + degrees) * kRadiansPerDegree);
  if (streak && slope != 0)
    streak->DirtyLocalXfm().v.y = kStreakGroupY + mStreakMeterOffset / slope;
}

void GemTrackDir::SetSideAngle(float degrees) {
  TurnRotater(&Vector3::z, degrees * CenterFactor());
}

void GemTrackDir::SetTrackOffset(float offset) {
  if (Require(mRotater, "rotater")) mRotater->DirtyLocalXfm().v.x = -offset * CenterFactor();
}

void GemTrackDir::SetScreenRectX(float x) {
  if (!mGameCam) return;
  Vtn::Rect rect = mGameCam->ScreenRect();
  rect.x = x * CenterFactor();
  mGameCam->SetScreenRect(rect);
}

void GemTrackDir::SetFade(float start, float length) {
  if (mTrackEnv) mTrackEnv->SetFadeRange(start, start + length);
  if (RndCam* cam = Cam()) cam->SetFrustum(cam->NearPlane(), start + length, cam->YFov());
}

void GemTrackDir::SetFOV(float degrees) {
  RndCam* cam = Cam();
  if (cam) cam->SetFrustum(cam->NearPlane(), cam->FarPlane(), degrees * kRadiansPerDegree);
}

void GemTrackDir::SetCamPos(float x, float y, float z) {
  if (RndCam* cam = Cam()) cam->SetLocalPos({x, y, z});
}

void GemTrackDir::SetPlayerLocal(float remoteFade) {
  const bool remote = IsRemote();
  if (Require(mTrackEnv, "track_env")) mTrackEnv->SetProperty("fade_max", remote ? remoteFade : 1);
  RndEnviron* env = PlayerFeedback() ? PlayerFeedback()->Find<RndEnviron>("environ.env") : nullptr;
  if (env) env->SetProperty("fade_max", remote ? kRemoteFeedbackAlpha : 1);
}

bool GemTrackDir::Require(const ObjPtrBase& reference, std::string_view property) {
  if (!reference.Target()) Parts().ReportMissing(property);
  return reference.Target() != nullptr;
}

// The reset

void GemTrackDir::TrackReset() {
  UpdateSurfaceTexture();
  ClearAllWidgets();
  for (int slot = 0; slot < kNumTrackSlots; ++slot) SendToSmasher(slot, Message("reset"));
  SetupInstrument();
  if (PlayerFeedback() && mEffectSelector) {
    mEffectSelector->SetTransParent(PlayerFeedback());
    mEffectSelector->SetShowing(false);
  }
  SetupSmasherPlate();
  if (mLodAnim && MyTrackPanelDir()) mLodAnim->SetFrame(IsReducedDetail() ? 1 : 0, 1);
  SetupWidgetLOD();
  if (!Parent() || !Parent()->FailedAtStart()) EnablePlayer();
  mKickPassCounter = 0;
}

void GemTrackDir::PracticeReset() {
  Reset();
  if (auto* intro = GetObj<RndGroup>("intro_anim.grp")) intro->SetFrame(intro->EndFrame(), 1);
  if (auto* solos = GetObj<TrackWidget>("guitar_solo_mask.wid")) solos->Clear();
}

void GemTrackDir::UpdateSurfaceTexture() {
  if (mSurfaceMat && mSurfaceTexture) mSurfaceMat->SetDiffuseTex(mSurfaceTexture);
}

void GemTrackDir::SetupInstrument() {
  auto* setup = GetObj<RndPropAnim>("instrument_setup.anim");
  const auto found = std::ranges::find(kSetupInstruments, Instrument().View());
  if (setup && found != kSetupInstruments.end()) {
    setup->SetFrame(static_cast<float>(found - kSetupInstruments.begin()), 1);
  }
  if (IsBass()) SetMaxMultiplier(MaxGemMultiplier(kTrackBass));
}

/// The smashers are drawn under the gems, and their sparks over them.
void GemTrackDir::SetupSmasherPlate() {
  delete GetObj<RndDir>(PlateName(!IsDrum()));
  mSmasherPlate = Parts().Find<RndDir>(PlateName(IsDrum()));
  if (!mSmasherPlate) return;
  Send(mSmasherPlate, Message("setup_draworder", 0));
  if (auto* effects = Parts().Find<RndGroup>("smasher_fx.grp")) {
    effects->AddObject(mSmasherPlate->Find<RndGroup>("after_gems.grp"));
  }
  if (auto* moved = mSmasherPlate->Find<RndGroup>("after_hide.grp")) moved->SetShowing(false);
}

bool GemTrackDir::IsReducedDetail() const {
  const TrackPanelDirBase* panel = MyTrackPanelDir();
  return panel && panel->IsReducedDetail();
}

void GemTrackDir::SetupWidgetLOD() {
  const bool glow = !IsReducedDetail();
  for (TrackWidget* widget : mGlowWidgets) SetWidgetGlow(widget, glow);
}

/// A widget's second mesh is its glow.
void GemTrackDir::SetWidgetGlow(TrackWidget* widget, bool glow) {
  if (widget) widget->SetMaxMeshes(glow ? 2 : 1);
}
