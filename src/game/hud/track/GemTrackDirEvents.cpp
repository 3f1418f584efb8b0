// What the highway shows as the song is played.

#include <cmath>

#include "engine/math/SongTime.h"
#include "engine/obj/Message.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/scene/RndGroup.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/ui/UIComponent.h"
#include "game/hud/SongClock.h"
#include "game/hud/meters/DuviPowerMeter.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackInterface.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

// Seconds. A band's tracks come in one after another, from the left.
constexpr float kIntroDelay = 0.55f;
constexpr float kFirstCoopIntroDelay = 0.05f;
constexpr float kCoopIntroStagger = 0.25f;
constexpr float kRetractSeconds = 1;
constexpr float kEffectShowSeconds = 1;
/// Lets the meter's own animations start first.
constexpr float kWipeRefreshDelay = 0.01f;

constexpr int kNumEffects = 5;

/// The hint shows after this many kicks in a row, while another lies within the time.
constexpr int kPassedKicksForHelp = 8;
constexpr float kKickHelpMs = 5000;

}  // namespace

// The course of a song

void GemTrackDir::PlayIntro() {
  Fire(ResetTrig());
  DuviTrack::PlayIntro();
  if (Parent() && (Parent()->PlayerDisconnected() || Parent()->FailedAtStart())) return;
  const float coopDelay = kFirstCoopIntroDelay + kCoopIntroStagger * mGemTrackIndex;
  mIntroTask = SendLater(IntroTrig(), Message("trigger"), IsCoop() ? coopDelay : kIntroDelay);
}

void GemTrackDir::Retract(bool immediate) {
  Cancel(mIntroTask);
  // Or else the clearing after the last attempt would take the first gems of the next.
  Cancel(mRetractTask);
  DuviTrack::Retract(immediate);
  if (!immediate) mRetractTask = SendLater(this, Message("clear_all"), kRetractSeconds);
  if (mEffectSelector) mEffectSelector->SetShowing(false);
}

void GemTrackDir::PracticeTrackOut() { Fire(RetractTrig()); }

void GemTrackDir::GameWon() {
  FireRequired(*this, "win_retract.trig");
  DuviTrack::GameWon();
}

void GemTrackDir::DisablePlayer(int reason) {
  if (!IsDisabled() && MyTrackPanelDir()) MyTrackPanelDir()->UnisonEnd();
  DuviTrack::DisablePlayer(reason);
}

void GemTrackDir::Deploy() {
  DuviTrack::Deploy();
  if (IsDrum()) SendLater(Parent(), Message("update_gems"), 0);
}

void GemTrackDir::EnterCoda() {
  DuviTrack::EnterCoda();
  Send(PlayerFeedback(), Message("reset"));
  if (!Parent() || GameModeFlag("is_practice")) return;
  Parent()->SetGemsEnabled(SongClockMs());
}

void GemTrackDir::SpotlightPhraseSuccess() {
  FireOwn(mSpotlightPhraseSuccessTrig, "spotlight_phrase_success_trig");
  if (DuviPowerMeter* meter = GetPowerMeter()) meter->EnergyAdded();
  DuviTrack::SpotlightPhraseSuccess();
}

void GemTrackDir::OnUpdateFx(int effect) {
  if (!InPlay()) return;
  Cancel(mEffectHideTask);
  if (!mEffectSelector || IsDrum()) return;
  mEffectSelector->SetShowing(true);
  for (int i = 0; i < kNumEffects; ++i) {
    auto* label = mEffectSelector->Find<UIComponent>(MakeString("guitar_fx_%1d.lbl", i), false);
    if (label) label->SetState(i == effect ? UIComponent::kFocused : UIComponent::kNormal);
  }
  mEffectHideTask = SendLater(mEffectSelector, Message("set_showing", 0), kEffectShowSeconds);
}

void GemTrackDir::FireOwn(const ObjPtr<EventTrigger>& trigger, std::string_view property) {
  if (Require(trigger, property)) trigger->Trigger();
}

// Streaks

/// How far the streak is on its way to the next multiplier.
float GemTrackDir::StreakWipe(int streak, int multiplier, int step) const {
  if (multiplier >= MaxMultiplier() || step <= 0 || streak % step == 0) return 1;
  return static_cast<float>(streak % step) / step;
}

void GemTrackDir::SetStreak(int streak, int multiplier, int step) {
  DuviTrack::SetStreak(streak, multiplier, step);
  if (StreakMeter* meter = GetStreakMeter()) meter->SetWipe(StreakWipe(streak, multiplier, step));
}

void GemTrackDir::RefreshStreakMeter(int streak, int multiplier, int step) {
  DuviTrack::RefreshStreakMeter(streak, multiplier, step);
  if (streak == 0) return;
  const Message wipe("set_wipe", StreakWipe(streak, multiplier, step));
  SendLater(GetStreakMeter(), wipe, kWipeRefreshDelay);
}

void GemTrackDir::SuperStreak(bool on) {
  if (IsBass() && on != InSuperStreak()) {
    if (on) {
      FireOwn(mSuperStreakOnTrig, "super_streak_on_trig");
    } else {
      FireOwn(mSuperStreakOffTrig, "super_streak_off_trig");
    }
    Send(PlayerFeedback(), Message(on ? "start_super_streak" : "end_super_streak"));
  }
  DuviTrack::SuperStreak(on);
}

// The kick pedal

void GemTrackDir::GemPass(int, int slots) {
  if (!(slots & (1 << kKickSlot)) || !IsDrum() || !Parent()) return;
  if (++mKickPassCounter < kPassedKicksForHelp) return;
  const bool helpShowing = mKickPassCounter > kPassedKicksForHelp;
  if (Parent()->NextKickNoteMs() <= kKickHelpMs) {
    if (!helpShowing) PopupHelp("kick", true);
  } else {
    if (helpShowing) PopupHelp("kick", false);
    mKickPassCounter = kPassedKicksForHelp - 1;
  }
}

void GemTrackDir::KickSwing() {
  PopupHelp("kick", false);
  mKickPassCounter = 0;
}

void GemTrackDir::SeeKick() { Send(PopupObject(), Message("kick_note")); }

void GemTrackDir::KickHit() { FireOwn(mKickDrummerTrig, "kick_drummer_trig"); }

// Fills and the coda

void GemTrackDir::SendToSmasher(int slot, const Message& msg) {
  if (Parent()) Send(Parent()->GetSmasher(slot), msg);
}

void GemTrackDir::FillNote(int slot, int velocity) {
  if (!IsTrackSlot(slot)) return;
  const char* event = IsCrowded(mPanelTrackCount) ? "hit_fill_vel_3p" : "hit_fill_vel";
  SendToSmasher(slot, Message(event, velocity));
  FireOwn(mSoloHitTrig, "solo_hit_trig");
}

void GemTrackDir::Mash(int slot) {
  if (!IsTrackSlot(slot) || (IsDrum() && slot == kKickSlot)) return;
  if (IsDrum() && Parent() && Parent()->Lefty()) slot = MirrorDrumSlot(slot);
  const ObjPtr<RndPropAnim>& anim = (IsDrum() ? mDrumMashAnims : mGemMashAnims)[slot];
  const String property = MakeString("%s_mash_%d_anim", IsDrum() ? "drum" : "gem", slot);
  if (Require(anim, property)) anim->Animate(0, false, 0);
}

void GemTrackDir::FillHit(int count) {
  if (count < 1 || count > kNumFillHits) return;
  FireOwn(mFillHitTrigs[count - 1], MakeString("fill_hit_%d_trig", count));
  if (count == kNumFillHits) mCrashAppeared = true;
}

void GemTrackDir::CrashFill() {
  const bool crowded = IsCrowded(mPanelTrackCount);
  SendToSmasher(kCrashSlot, Message(crowded ? "drum_fill_complete_3p" : "drum_fill_complete"));
}

void GemTrackDir::ResetDrumFill() {
  FireOwn(mDrumFillResetTrig, "drum_fill_reset_trig");
  RestartSecondPass();
}

void GemTrackDir::ResetCoda() {
  if (Require(mDrumMashHitAnims, "drum_mash_hit_anim_grp")) {
    mDrumMashHitAnims->SetFrame(mDrumMashHitAnims->EndFrame(), 1);
  }
  if (Require(mFillColors, "fill_colors_grp")) mFillColors->SetFrame(mFillColors->EndFrame(), 1);
  RestartSecondPass();
}

void GemTrackDir::RestartSecondPass() { LoopFromNextBeat(mSecondPassAnim); }
