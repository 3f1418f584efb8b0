// What a track shows while the song plays.

#include "engine/obj/Message.h"
#include "engine/rnd/anim/RndPropAnim.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/text/RndText.h"
#include "engine/system/Locale.h"
#include "engine/system/data/DataContext.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/meters/CrowdMeterIcon.h"
#include "game/hud/meters/DuviCrowdMeter.h"
#include "game/hud/meters/DuviPowerMeter.h"
#include "game/hud/meters/EndingBonus.h"
#include "game/hud/meters/StreakMeter.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/DuviTrack.h"
#include "game/hud/track/TrackInterface.h"
#include "game/hud/widgets/SceneEvents.h"

namespace {

/// A multiplier this high is a super streak even where it is not the highest.
constexpr int kSuperStreakMultiplier = 5;
constexpr float kSoloPercentPerFrame = 10;

}  // namespace

bool DuviTrack::IsCoop() { return DataVariable("game.play_mode") == DataNode(Symbol("coop")); }

// Streaks

void DuviTrack::SetMultiplier(int multiplier) {
  if (multiplier > 0 && mStreakMeter) mStreakMeter->SetMultiplier(multiplier);
}

void DuviTrack::SetStreak(int, int multiplier, int) {
  SetMultiplier(multiplier);
  if (multiplier == mMaxMultiplier || multiplier >= kSuperStreakMultiplier) SuperStreak(true);
}

void DuviTrack::BreakStreak() {
  SetMultiplier(1);
  if (mStreakMeter) mStreakMeter->BreakStreak();
  SuperStreak(false);
}

void DuviTrack::SuperStreak(bool on) {
  if (on && !mSuperStreak && mStreakMeter) mStreakMeter->GlowBlue();
  mSuperStreak = on;
}

void DuviTrack::RefreshStreakMeter(int streak, int multiplier, int step) {
  if (!mStreakMeter || streak < 1) return;
  BreakStreak();
  SetStreak(streak, multiplier, step);
}

// Energy

void DuviTrack::RefreshOverdrive(float energy, bool ready) {
  if (!mPowerMeter || mNoOverdrive || energy <= 0) return;
  mPowerMeter->SetEnergy(energy, ready ? "ready" : "none", mInstrument);
}

void DuviTrack::Deploy() {
  Fire(mDeployTrig);
  if (DuviCrowdMeter* meter = GetCrowdMeter()) meter->Deploy(DisplayInstrument());
  if (!mStreakMeter) return;
  ShowDuviMultiplier();
  mStreakMeter->Overdrive();
}

void DuviTrack::StopDeploy() {
  Fire(mStopDeployTrig);
  if (DuviCrowdMeter* meter = GetCrowdMeter()) meter->StopDeploy(DisplayInstrument());
  if (!mStreakMeter) return;
  ShowDuviMultiplier();
  mStreakMeter->EndOverdrive();
}

void DuviTrack::ShowDuviMultiplier() {
  if (!mParent || !mParent->HasPlayer()) return;
  mStreakMeter->SetDuviMultiplier(mParent->GetDuviMultiplier());
}

// The crowd

DuviCrowdMeter* DuviTrack::GetCrowdMeter() const {
  TrackPanelDirBase* panel = MyTrackPanelDir();
  return panel && GameModeFlag("update_crowd_meter") ? panel->GetCrowdMeter() : nullptr;
}

DuviCrowdMeter* DuviTrack::UsableCrowdMeter() const {
  DuviCrowdMeter* meter = GetCrowdMeter();
  return meter && meter->IsUsable() ? meter : nullptr;
}

void DuviTrack::SetupCrowdMeter() {
  const DuviCrowdMeter* meter = UsableCrowdMeter();
  CrowdMeterIcon* icon = meter ? meter->GetIcon(DisplayInstrument()) : nullptr;
  if (icon) icon->SetIcon(GetTrackIcon());
}

void DuviTrack::SetCrowdRating(float rating, CrowdMeterState state) {
  DuviCrowdMeter* meter = UsableCrowdMeter();
  if (!meter) return;
  meter->SetVal(DisplayInstrument(), rating);
  if (state == kCrowdMeterUnchanged) return;
  meter->SetPlayerIconState(DisplayInstrument(), state);
  const bool warning = state == kCrowdMeterFailing;
  if (warning == std::exchange(mWarningShown, warning)) return;
  // The look of a player who has failed goes on from that of the warning.
  if (state == kCrowdMeterFailed) return;
  FireRequired(*ThisDir(), MakeString("indv_player_warning%s.trig", warning ? "" : "_off"));
}

// Phrases and the coda

void DuviTrack::SpotlightFail(bool guilty) {
  FireSceneTrigger(guilty ? "spotlight_fail_guilty.trig" : "spotlight_fail.trig");
}

void DuviTrack::SpotlightPhraseSuccess() {
  TrackPanelDirBase* panel = MyTrackPanelDir();
  EndingBonus* bonus = panel ? panel->GetEndingBonus() : nullptr;
  if (bonus) bonus->PlayerSuccess(DisplayInstrument());
}

void DuviTrack::FillReset() { FireSceneTrigger("solo_reset.trig"); }

void DuviTrack::EnterCoda() {
  FireSceneTrigger("enter_coda.trig");
  Send(mPlayerIntro, Message("reset"));
  Send(mFailedFeedback, Message("reset"));
  if (mPowerMeter) mPowerMeter->SetShowing(false);
  if (mStreakMeter) mStreakMeter->SetShowing(false);
}

void DuviTrack::CodaFail(bool guilty) {
  SpotlightFail(guilty);
  if (guilty) PopupHelp("rock_ending", false);
}

void DuviTrack::CodaSuccess() {
  TrackPanelDirBase* panel = MyTrackPanelDir();
  if (panel && IsCoop()) {
    panel->CodaSuccess();
  } else if (panel) {
    if (EndingBonus* bonus = panel->GetIndivEndingBonus(this)) bonus->Success();
    panel->H2HCodaSuccess(this);
  }
  FireSceneTrigger("bre_success.trig");
  PopupHelp("rock_ending", false);
}

// Hints

void DuviTrack::PopupHelp(Symbol help, bool show) {
  const bool isShown = mHelpShown && help == mCurrentHelp;
  if (show == isShown) return;
  if (!mPopupObject || !mParent || mParent->PlayerDisabled()) return;
  Send(mPopupObject, Message("help", help, show, mInstrument));
  mCurrentHelp = help;
  mHelpShown = show;
}

void DuviTrack::ResetPopup() {
  if (!mPopupObject) return;
  if (mHelpShown) PopupHelp(mCurrentHelp, false);
  FireRequired(*mPopupObject, "reset.trig");
  mCurrentHelp = Symbol();
  mHelpShown = false;
}

// Solos

void DuviTrack::SoloStart() {
  if (mPlayerFeedback) {
    FireRequired(*mPlayerFeedback, "reset.trig");
    FireRequired(*mPlayerFeedback, "solo_start.trig");
  }
  SoloHit(0);
  FireSceneTrigger("guitar_solo_start.trig");
}

void DuviTrack::SoloHit(int percent) {
  if (!mPlayerFeedback) return;
  if (auto* text = mPlayerFeedback->Find<RndText>("solo_percent.txt")) {
    text->SetText(MakeString(Localize("solo_percent_fmt"), percent));
  }
  if (auto* growth = mPlayerFeedback->Find<RndTransAnim>("percent_growth.tnm")) {
    growth->SetFrame(percent / kSoloPercentPerFrame, 1);
  }
  if (auto* pop = mPlayerFeedback->Find<RndTransAnim>("pop.tnm")) pop->Animate(0, false, 0);
}

void DuviTrack::SoloEnd(int score, Symbol rating) {
  if (mPlayerFeedback) {
    if (auto* label = mPlayerFeedback->Find<UILabel>("solo_rating.lbl"))
      label->SetTextToken(rating);
    if (auto* text = mPlayerFeedback->Find<RndText>("score.txt")) {
      text->SetText(LocalizeSeparatedInt(score));
    }
    FireRequired(*mPlayerFeedback, "solo_end.trig");
  }
  FireSceneTrigger("guitar_solo_stop.trig");
}

void DuviTrack::SoloHide() {
  auto* hide = mPlayerFeedback ? mPlayerFeedback->Find<RndPropAnim>("hide_solo.anim") : nullptr;
  if (hide) hide->SetFrame(hide->EndFrame(), 1);
}
