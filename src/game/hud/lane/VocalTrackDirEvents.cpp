// What the lane shows while the song plays.

#include "engine/os/input/JoypadMsgs.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/text/RndText.h"
#include "engine/system/Locale.h"
#include "engine/system/MakeString.h"
#include "engine/ui/UIManager.h"
#include "engine/ui/UIScreen.h"
#include "engine/ui/widgets/UISlider.h"
#include "game/hud/lane/VocalTrackDir.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/track/TrackInterface.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

constexpr float kShoutLevel = 0.1f;
constexpr float kShoutSeconds = 0.39f;
/// A frame that scores more than this makes the arrow spark.
constexpr double kScoringThreshold = 0.3;
constexpr int kVolumeSteps = 12;

VocalParam ParamOf(JoypadButton button) {
  switch (button) {
    case kPadRed:
      return kVocalParamVolume;
    case kPadBlue:
      return kVocalParamMicGain;
    case kPadYellow:
      return kVocalParamCueVolume;
    default:
      return kVocalParamNone;
  }
}

}  // namespace

// The course of a song

void VocalTrackDir::TrackReset() {
  if (auto* word = FindPart<RndText>("word.txt")) word->SetText("");
  if (Parent()) Parent()->SetScreamThresholds(kShoutLevel, kShoutSeconds);
  if (PlayerFeedback()) FireRequired(*PlayerFeedback(), "setup_vocal.trig");
  Tambourine("reset");
  UpdateFade();
  if (!Parent() || !Parent()->FailedAtStart()) EnablePlayer();

  mScoring = true;
  SetFrameScore(0);
  if (RndPropAnim* fade = mParts.arrowFade) {
    fade->StopAnimation();
    fade->SetFrame(fade->EndFrame(), 1);
  }
  mArrowVisible = false;
  LoopFromNextBeat(FindPart<RndAnimatable>("tube.anim"));
}

void VocalTrackDir::PlayIntro() {
  if (!Parent() || !Parent()->FailedAtStart()) Fire(IntroTrig());
  DuviTrack::PlayIntro();
}

void VocalTrackDir::Deploy() {
  DuviTrack::Deploy();
  PopupHelp("deploy", false);
}

// The arrow

void VocalTrackDir::SetArrowVisible(bool visible) {
  if (std::exchange(mArrowVisible, visible) == visible) return;
  if (!visible) LevelArrow();
  RndPropAnim* fade = Require(mParts.arrowFade.Get(), "arrow_visible_anim");
  if (!fade) return;
  visible ? fade->Animate(0, 0, fade->Units(), 0, 0) : fade->Animate(0, false, 0);
}

void VocalTrackDir::SetPitched(bool pitched) {
  if (std::exchange(mPitchMatching, pitched) == pitched) return;
  Fire(pitched ? mParts.closeArrow : mParts.openArrow);
  if (!pitched) LevelArrow();
}

void VocalTrackDir::LevelArrow() {
  if (mParts.arrow) mParts.arrow->SetFrame(kNoPitchError, 1);
}

void VocalTrackDir::SetFrameScore(float score) {
  const bool scoring = score > kScoringThreshold;
  if (std::exchange(mScoring, scoring) != scoring)
    Fire(scoring ? mParts.scoring : mParts.scoringStop);
}

// Phrases

void VocalTrackDir::SetPhraseMeter(float fraction) {
  if (std::exchange(mPhraseMeter, fraction) == fraction) return;
  if (StreakMeter* meter = GetStreakMeter()) meter->SetWipe(fraction);
}

void VocalTrackDir::NewPhrase() {
  Fire(mParts.newPhrase);
  if (mPhraseMeter >= 1) Fire(mParts.flare);
}

void VocalTrackDir::SetFeedbackState(int rating) {
  if (rating < 0 || rating >= std::ssize(mFeedbackColors)) return;
  ShowPhraseFeedback(Symbol(MakeString("vox_rating_%1d", rating)), mFeedbackColors[rating]);
  if (StreakMeter* meter = GetStreakMeter()) meter->SetWipe(0);
  if (Parent() && Parent()->InTambourinePhrase()) SetTambourine(true);
}

void VocalTrackDir::ShowPhraseFeedback(Symbol token, Vtn::Color color) {
  if (RndText* text = Require(mParts.feedbackText.Get(), "phrase_feedback_txt")) {
    color.a = 1;
    text->SetText(Localize(token));
    text->SetColor(color);
  }
  Fire(mParts.feedback);
}

void VocalTrackDir::SpotlightPhraseSuccess() {
  if (GetPowerMeter()) {
    Fire(Parent() && Parent()->IsDeployingOverdrive() ? mParts.sparkles : mParts.spotlightSuccess);
  }
  DuviTrack::SpotlightPhraseSuccess();
}

void VocalTrackDir::CanChat(bool can) {
  if (auto* chat = FindPart<RndDir>("chat")) FireRequired(*chat, can ? "show.trig" : "hide.trig");
}

// The tambourine

void VocalTrackDir::SetTambourine(bool on) {
  Fire(on ? mParts.showTambourine : mParts.hideTambourine);
  Tambourine("reset");
}

void VocalTrackDir::Tambourine(Symbol event) {
  Send(Require(mParts.smasher.Get(), "tambourine_smasher"), Message(event));
}

void VocalTrackDir::TambourineNote() { Send(PopupObject(), Message("tambourine_note")); }

// The volume control

void VocalTrackDir::SetEnableVocalsOptions(bool enable) {
  mEnableVocalsOptions = enable;
  if (!enable) DeactivateVolume(kVocalParamNone);
}

DataNode VocalTrackDir::OnMsg(const ButtonDownMsg& msg) {
  if (!mEnableVocalsOptions) return DataNode::Unhandled();
  if (const VocalParam param = ParamOf(msg.Button()); param != kVocalParamNone) {
    ActivateVolume(param);
  } else if (msg.Button() == kPadRight || msg.Button() == kPadLeft) {
    IncrementVolume(msg.Button() == kPadRight ? 1 : -1);
  } else {
    return DataNode::Unhandled();
  }
  return 0;
}

DataNode VocalTrackDir::OnMsg(const ButtonUpMsg& msg) {
  const VocalParam param = ParamOf(msg.Button());
  if (param == kVocalParamNone || !Parent() || msg.UserNum() != Parent()->GetPlayerNum()) {
    return DataNode::Unhandled();
  }
  DeactivateVolume(param);
  return 0;
}

/// In the menus over a song the same buttons mean something else.
bool VocalTrackDir::IsInSong() {
  const Vtn::Object* screen = TheUI ? TheUI->CurrentScreen() : nullptr;
  const Vtn::Object* mode = FindObject("gamemode", true);
  if (!screen || !mode) return false;
  const auto isOn = [&](Symbol menu) {
    const std::optional<DataNode> named = mode->FindProperty(menu);
    return named && named->GetObj() == screen;
  };
  return !isOn("pause_screen") && !isOn("confirm_quit_screen");
}

void VocalTrackDir::ActivateVolume(VocalParam param) {
  RndDir* control = Require(mParts.volume.Get(), "vocalist_volume");
  if (!control || !Parent() || !IsInSong()) return;
  Parent()->PushGameplayOptions(param);
  control->SetShowing(true);
  if (auto* label = control->Find<RndPropAnim>("vocal_param.anim")) {
    label->SetFrame(static_cast<float>(param), 1);
  }
  IncrementVolume(0);
}

void VocalTrackDir::DeactivateVolume(VocalParam param) {
  const bool shown = param == kVocalParamNone || Parent()->IsCurrentVocalParam(param);
  if (shown && mParts.volume) mParts.volume->SetShowing(false);
}

void VocalTrackDir::IncrementVolume(int step) {
  if (Parent() && mParts.volume && mParts.volume->Showing()) {
    UpdateVolumeDisplay(Parent()->IncrementVolume(step));
  }
}

void VocalTrackDir::UpdateVolumeDisplay(int position) {
  auto* slider = mParts.volume->Find<UISlider>("slider.sld");
  if (!slider) return;
  slider->SetNumSteps(kVolumeSteps);
  slider->SetCurrent(position);
}
