#include "game/hud/panel/TrackPanelDirBase.h"

#include <algorithm>

#include "engine/beatmatch/TrackType.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/system/data/DataContext.h"
#include "game/hud/panel/TrackPanelInterface.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

constexpr float kDoubleSpeedFactor = 1.5f;
/// A lead must last this long to light its side.
constexpr float kGlowDelaySeconds = 0.1f;

void ToggleShowing(RndDrawable* drawable) {
  if (drawable) drawable->SetShowing(!drawable->Showing());
}

}  // namespace

TrackPanelDirBase::TrackPanelDirBase() = default;

TrackPanelDirBase::~TrackPanelDirBase() = default;

DataNode TrackPanelDirBase::Handle(DataArray* msg, bool warn) {
  using Scene = TrackPanelDirBase;
  static const MessageTable<Scene> kMessages{
      {"gem_tracks_size", &Scene::NumGemTracks},
      {"get_gem_track", &Scene::GetGemTrack},
      {"configure_tracks", &Scene::ConfigureTracks},
      {"set_configuration", &Scene::SetConfiguration},
      {"foreach_configurable_object", &Scene::OnForEachConfigObj},
      {"enter", &Scene::Enter},
      {"reset", &Scene::Reset},
      {"set_multiplier", &Scene::SetMultiplier},
      {"play_intro", &Scene::PlayIntro},
      {"game_over", &Scene::GameOver},
      {"coda", &Scene::Coda},
      {"set_showing", &Scene::SetHudShowing},
      {"showing", &Scene::HudShowing},
      {"toggle_surface", &Scene::ToggleSurface},
      {"toggle_nowbar", &Scene::ToggleNowbar},
      {"set_winning_glow", &Scene::OnSetWinningGlow},
      {"set_score_diff", [](Scene& self, int difference) { self.SetScoreDiff(difference, {}); }},
  };
  return kMessages.Dispatch<PanelDir>(*this, msg, warn);
}

bool TrackPanelDirBase::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<TrackPanelDirBase> kProperties{
      {"view_time_easy", &TrackPanelDirBase::mViewTimeEasy},
      {"view_time_expert", &TrackPanelDirBase::mViewTimeExpert},
      {"net_track_alpha", &TrackPanelDirBase::mNetTrackAlpha},
      {"configuration", &TrackPanelDirBase::mConfiguration},
      {"configurable_objects", &TrackPanelDirBase::mConfigurableObjects},
  };
  return kProperties.Sync<PanelDir>(*this, value, path, index, op);
}

void TrackPanelDirBase::Copy(const Vtn::Object* from, CopyType type) {
  PanelDir::Copy(from, type);
  const auto* scene = dynamic_cast<const TrackPanelDirBase*>(from);
  if (!scene) return;
  mViewTimeEasy = scene->mViewTimeEasy;
  mViewTimeExpert = scene->mViewTimeExpert;
  mNetTrackAlpha = scene->mNetTrackAlpha;
  mConfigurableObjects = scene->mConfigurableObjects;
}

void TrackPanelDirBase::PreLoad(BinStream& in) {
  in.Get<int32_t>();
  PanelDir::PreLoad(in);
}

void TrackPanelDirBase::PostLoad(BinStream& in) {
  PanelDir::PostLoad(in);
  if (!IsProxy()) in >> mViewTimeEasy >> mViewTimeExpert >> mNetTrackAlpha >> mConfigurableObjects;
}

void TrackPanelDirBase::SetTrackPanel(TrackPanelInterface* panel) { mPanel = panel; }

// Layout

bool TrackPanelDirBase::IsRegularAspect() { return TheRnd->GetAspect() == Rnd::kRegular; }

void TrackPanelDirBase::SetConfiguration(Vtn::Object* layout) {
  if (!layout) return;
  mConfiguration = layout;
  Send(layout, Message("apply"));
}

/// {scene foreach_configurable_object $object {command} ...}
void TrackPanelDirBase::OnForEachConfigObj(DataArray* msg) {
  DataNode& variable = msg->Var(Message::kFirstArg);
  const DataVarScope scope(variable);
  for (int i = 0; i < mConfigurableObjects.size(); ++i) {
    variable = mConfigurableObjects.At(i);
    for (const DataNode& command : msg->Nodes(Message::kFirstArg + 1)) command.Evaluate();
  }
}

bool TrackPanelDirBase::HudShowing() {
  const auto* group = mParts.Find<RndDrawable>("draw_order.grp");
  return group && group->Showing();
}

void TrackPanelDirBase::SetHudShowing(bool showing) {
  mParts.Show("draw_order.grp", showing);
  mParts.Show("aspect_ratio.grp", showing);
}

bool TrackPanelDirBase::ModifierActive(Symbol modifier) {
  Vtn::Object* modifiers = FindObject("modifier_mgr", true);
  return modifiers && modifiers->Handle(Message("is_modifier_active", modifier), true).Bool();
}

void TrackPanelDirBase::HandleNoHudModifier() {
  if (!mParts.GameMode() || mParts.ModeFlag("is_tutorial") || mParts.ModeFlag("is_drum_trainer")) {
    return;
  }
  const bool wanted = !ModifierActive("mod_nohud");
  if (HudShowing() != wanted) SetHudShowing(wanted);
}

// Gem tracks

void TrackPanelDirBase::SetGemTracks(const std::vector<GemTrackDir*>& tracks) {
  const int count = static_cast<int>(tracks.size());
  mGemTracks.clear();
  for (GemTrackDir* track : tracks) {
    const int place = NumGemTracks();
    mGemTracks.push_back(track);
    track->SetPlace(place, count);
    track->SetPopupObject(FindForPlace("popup_help", place));
    track->SetPlayerFeedback(FindForPlace("player_feedback", place));
  }
  mReducedDetail = IsCrowded(count);
}

GemTrackDir* TrackPanelDirBase::GetGemTrack(int index) const { return mGemTracks.At(index); }

RndDir* TrackPanelDirBase::FindForPlace(std::string_view family, int place) {
  return mParts.Find<RndDir>(MakeString("%s_%02d", family, place + 1));
}

void TrackPanelDirBase::SetPlayerLocal(DuviTrack& track) { track.SetPlayerLocal(mNetTrackAlpha); }

float TrackPanelDirBase::AverageDifficulty() const {
  const bool allRemote = std::ranges::all_of(mGemTracks, &GemTrackDir::HasNetPlayer);
  int sum = 0;
  int count = 0;
  for (const GemTrackDir* track : mGemTracks) {
    if (track->HasNetPlayer() && !allRemote) continue;
    sum += track->GetPlayerDifficulty();
    ++count;
  }
  return count == 0 ? 0 : static_cast<float>(sum) / (kDifficultyExpert * count);
}

void TrackPanelDirBase::UpdateTrackSpeed() {
  float seconds = mViewTimeEasy + AverageDifficulty() * (mViewTimeExpert - mViewTimeEasy);
  if (ModifierActive("mod_doublespeed")) seconds /= kDoubleSpeedFactor;
  for (GemTrackDir* track : mGemTracks) track->SetScrollSpeed(seconds);
}

void TrackPanelDirBase::ToggleSurface() {
  for (const GemTrackDir* track : mGemTracks) ToggleShowing(track->SurfaceMesh());
}

void TrackPanelDirBase::ToggleNowbar() {
  for (GemTrackDir* track : mGemTracks)
    ToggleShowing(track->Parts().Find<RndDrawable>("now_bar.grp"));
}

// Two sides

void TrackPanelDirBase::BindSides(std::string_view meter, std::string_view firstGlow,
                                  std::string_view secondGlow) {
  mParts.Bind(mDifferenceMeter, meter);
  mParts.Bind(mFirstGlow, firstGlow);
  mParts.Bind(mSecondGlow, secondGlow);
}

void TrackPanelDirBase::SetApplauseMeterScale(int maxDifference, int tieWindow) {
  if (!mDifferenceMeter) return;
  mDifferenceMeter->SetProperty("max_diff", maxDifference);
  mDifferenceMeter->SetProperty("tie_window", tieWindow);
}

void TrackPanelDirBase::SetScoreDiff(int difference, std::optional<int> trend) {
  RndDir* meter = mDifferenceMeter;
  if (!meter) return;
  const int previousWinner = meter->Property("winner").Int();
  if (!trend) trend = difference - meter->Property("diff").Int();
  Send(meter, Message("set_score_diff_trend", difference, *trend));
  const int winner = meter->Property("winner").Int();
  if (winner == previousWinner) return;
  Cancel(mGlowTask);
  mGlowTask = SendLater(this, Message("set_winning_glow", winner), kGlowDelaySeconds);
}

void TrackPanelDirBase::OnSetWinningGlow(int winner) {
  if (mPanel) mPanel->SetWinningGlow(winner, mFirstGlow, mSecondGlow);
}
