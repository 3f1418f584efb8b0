// The record, the script surface and the layout. VocalTrackDirEvents.cpp has the rest.

#include "game/hud/lane/VocalTrackDir.h"

#include "engine/obj/MathProperties.h"
#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/MathStream.h"
#include "engine/rnd/Rnd.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/mesh/RndLine.h"
#include "engine/rnd/scene/RndEnviron.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/system/MakeString.h"
#include "engine/system/data/DataContext.h"
#include "game/hud/lane/VocalStyle.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/track/TrackInterface.h"
#include "game/hud/widgets/SceneEvents.h"

VocalTrackDir::Parts::Parts(Vtn::Object* owner)
    : configurable(owner),
      volume(owner),
      smasher(owner),
      showTambourine(owner),
      hideTambourine(owner),
      arrow(owner),
      arrowFade(owner),
      closeArrow(owner),
      openArrow(owner),
      feedbackText(owner),
      feedback(owner),
      sparkles(owner),
      spotlightSuccess(owner),
      newPhrase(owner),
      flare(owner),
      scoring(owner),
      scoringStop(owner) {}

VocalTrackDir::VocalTrackDir() : DuviTrack(this) {}

VocalTrackDir::~VocalTrackDir() = default;

DataNode VocalTrackDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<VocalTrackDir> kMessages{
      {"set_vox_configuration", &VocalTrackDir::SetConfiguration},
      {"update_configuration", &VocalTrackDir::UpdateConfiguration},
      {"get_display_mode", &VocalTrackDir::OnGetDisplayMode},
      {"set_static_vocals", &VocalTrackDir::SetStaticVocals},
      {"update_fade", &VocalTrackDir::UpdateFade},
      {"tambourine", &VocalTrackDir::Tambourine},
      {"set_feedback_state", &VocalTrackDir::SetFeedbackState},
      {"set_arrow_visible", &VocalTrackDir::SetArrowVisible},
      {"set_pitched", &VocalTrackDir::SetPitched},
      {"set_phrase_meter", &VocalTrackDir::SetPhraseMeter},
      {"spotlight_phrase_success", &VocalTrackDir::SpotlightPhraseSuccess},
      {"set_enable_vocals_options", &VocalTrackDir::SetEnableVocalsOptions},
      {"foreach_configurable_object", &VocalTrackDir::DataForEachConfigObj},
  };
  return kMessages.Dispatch<DuviTrack, RndDir>(*this, msg, warn);
}

bool VocalTrackDir::Parts::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<Parts> kProperties{
      {"configurable_objects", &Parts::configurable},
      {"vocalist_volume", &Parts::volume},
      {"tambourine_smasher", &Parts::smasher},
      {"tambourine_now_show_trig", &Parts::showTambourine},
      {"tambourine_now_hide_trig", &Parts::hideTambourine},
      {"pitch_arrow_group", &Parts::arrow},
      {"arrow_visible_anim", &Parts::arrowFade},
      {"pitch_arrow_split_close_trig", &Parts::closeArrow},
      {"pitch_arrow_split_open_trig", &Parts::openArrow},
      {"phrase_feedback_txt", &Parts::feedbackText},
      {"phrase_feedback_trig", &Parts::feedback},
      {"spotlight_sparkles_only_trig", &Parts::sparkles},
      {"spotlight_phrase_success_trig", &Parts::spotlightSuccess},
      {"new_phrase_trig", &Parts::newPhrase},
      {"flare_trig", &Parts::flare},
      {"scoring_trig", &Parts::scoring},
      {"scoring_stop_trig", &Parts::scoringStop},
  };
  return kProperties.Sync<>(*this, value, path, index, op);
}

bool VocalTrackDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<VocalTrackDir> kProperties{
      {"is_top", &VocalTrackDir::mIsTop},
      {"static_vocals", &VocalTrackDir::mStaticVocals},
      {"vox_configuration", &VocalTrackDir::mConfiguration},
      {"enable_vocals_options", &VocalTrackDir::mEnableVocalsOptions},
      {"feedback_colors", &VocalTrackDir::mFeedbackColors},
      {"arrow_visible", &VocalTrackDir::mArrowVisible},
      {"pitch_matching", &VocalTrackDir::mPitchMatching},
      {"last_frame_scoring", &VocalTrackDir::mScoring},
      {"phrase_meter_val", &VocalTrackDir::mPhraseMeter},
      {"test_arrow_visible", &VocalTrackDir::mTestArrowVisible},
      {"test_pitched", &VocalTrackDir::mTestPitched},
      {"test_phrase_meter", &VocalTrackDir::mTestPhraseMeter},
      {"feedback_state", &VocalTrackDir::mFeedbackState},
  };
  return mSettings.SyncProperty(value, path, index, op) ||
         mParts.SyncProperty(value, path, index, op) ||
         kProperties.Sync<DuviTrack, RndDir>(*this, value, path, index, op);
}

void VocalTrackDir::Copy(const Vtn::Object* from, CopyType type) {
  RndDir::Copy(from, type);
  const auto* source = dynamic_cast<const VocalTrackDir*>(from);
  if (!source) return;
  mSettings = source->mSettings;
  mParts = source->mParts;
  mFeedbackColors = source->mFeedbackColors;
  mIsTop = source->mIsTop;
  mStaticVocals = source->mStaticVocals;
  mEnableVocalsOptions = source->mEnableVocalsOptions;
  mArrowVisible = source->mArrowVisible;
  mPitchMatching = source->mPitchMatching;
  mScoring = source->mScoring;
  mTestArrowVisible = source->mTestArrowVisible;
  mTestPitched = source->mTestPitched;
  mFeedbackState = source->mFeedbackState;
  CopyTrack(source);
}

void VocalTrackDir::PreLoad(BinStream& in) {
  in.SkipRevision();
  RndDir::PreLoad(in);
}

void VocalTrackDir::PostLoad(BinStream& in) {
  RndDir::PostLoad(in);
  if (!IsProxy()) LoadOwnFields(in);
  LoadTrack(in, IsProxy(), gLoadingProxyFromDisk, true);
}

void VocalTrackDir::LoadOwnFields(BinStream& in) {
  LaneSettings& s = mSettings;
  in >> s.phraseChangeTicks >> s.spaceBeforePhraseTicks;
  in >> s.nextPhraseAnimationRatio >> s.nextPhraseFadeInTicks >> mParts.configurable;
  s.LoadLooks(in);
  in >> s.background >> s.spotlightBackground >> s.previewZ >> s.currentZ >> s.unpitchedTubeWidth;
  in >> mParts.volume >> mScoring;
  in >> s.minPitchRange >> s.arrowSmoothing >> s.maskScrollRate >> s.sideFadeLength;
  in >> mFeedbackColors >> s.tubeWidths;
  in >> mParts.smasher >> mParts.showTambourine >> mParts.hideTambourine;
  in >> mParts.arrow >> mParts.arrowFade >> mParts.closeArrow >> mParts.openArrow;
  in >> mParts.feedbackText >> mParts.feedback >> mParts.sparkles >> mParts.spotlightSuccess;
  in >> mParts.newPhrase >> mParts.flare >> mParts.scoring >> mParts.scoringStop;
}

// Parts

void VocalTrackDir::Pose(std::string_view anim, float frame) {
  auto* part = FindPart<RndAnimatable>(anim);
  if (part && part->Frame() != frame) part->SetFrame(frame, 1);
}

Vector3 VocalTrackDir::Place(std::string_view marker) {
  const auto* part = FindPart<RndTransformable>(marker);
  return part ? part->LocalXfm().v : Vector3{};
}

// The layout

bool VocalTrackDir::IsScrolling() const {
  return Parent() ? Parent()->IsScrolling() : !mStaticVocals;
}

DataNode VocalTrackDir::OnGetDisplayMode() {
  return IsScrolling() ? kVocalStyleScrolling : kVocalStyleStatic;
}

void VocalTrackDir::SetStaticVocals(bool isStatic) {
  mStaticVocals = isStatic;
  UpdateConfiguration();
}

/// A band mate on another console gets only the lyrics.
bool VocalTrackDir::ShowsRemoteLayout() const {
  return IsSimulatedNet() || (HasNetPlayer() && GameModeFlag("is_duvi_arrangement"));
}

void VocalTrackDir::UpdateConfiguration() {
  const bool wide = TheRnd->GetAspect() == Rnd::kWidescreen;
  if (!ShowsRemoteLayout()) {
    const String name = MakeString("vocals%s%s%s", mIsTop ? "_top" : "_bottom",
                                   IsScrolling() ? "" : "_static", wide ? "_wide" : "");
    return SetConfiguration(FindPart<Vtn::Object>(name));
  }
  for (const char* name : {"guide.grp", "markers.grp", "tambourine.grp", "spotlight_fx.grp"}) {
    if (auto* group = FindPart<RndGroup>(name)) group->SetShowing(false);
  }
  SetConfiguration(FindPart<Vtn::Object>(wide ? "vocals_remote_wide" : "vocals_remote"));
}

void VocalTrackDir::SetConfiguration(Vtn::Object* configuration) {
  mConfiguration = configuration;
  Send(configuration, Message("apply"));
  UpdateFade();
  auto* meter = FindPart<StreakMeter>("streak_meter_vox_bot");
  SetStreakMeter(meter && meter->Showing() ? meter : FindPart<StreakMeter>("streak_meter_vox_top"));
}

void VocalTrackDir::DataForEachConfigObj(DataArray* msg) {
  DataNode& variable = msg->Var(Message::kFirstArg);
  const DataVarScope scope(variable);
  for (RndTransformable* object : mParts.configurable) {
    variable = object;
    for (const DataNode& command : msg->Nodes(Message::kFirstArg + 1)) command.Evaluate();
  }
}

void VocalTrackDir::UpdateFade() {
  auto* env = FindPart<RndEnviron>("track.env");
  if (!env) return;
  const float left = Place("fade_left.mesh").x;
  const float right = Place("fade_right.mesh").x;
  env->SetProperty("left_out", left);
  env->SetProperty("left_opaque", left + mSettings.sideFadeLength);
  env->SetProperty("right_opaque", right - mSettings.sideFadeLength);
  env->SetProperty("right_out", right);
}

void VocalTrackDir::SetPlayerLocal(float) {
  if (IsRemote()) return SetupNetVocals();
  if (auto* env = FindPart<RndEnviron>("track.env")) env->SetProperty("fade_max", 1);
  RndEnviron* env = PlayerFeedback() ? PlayerFeedback()->Find<RndEnviron>("environ.env") : nullptr;
  if (env) env->SetProperty("fade_max", 1);
}

void VocalTrackDir::SetupNetVocals() {
  if (TrackInterface* track = Parent()) {
    track->Init();
    track->SetStaticVocals(true);
  }
  UpdateConfiguration();
}
