// The record and the events of a song. TrackPanelDirLayout.cpp arranges the tracks.

#include "game/hud/panel/TrackPanelDir.h"

#include "engine/obj/MessageTable.h"
#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/os/file/Path.h"
#include "engine/rnd/texture/RndMat.h"
#include "engine/rnd/texture/RndTex.h"
#include "engine/rnd/trigger/EventTrigger.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/meters/BattleUnits.h"
#include "game/hud/meters/DuviCrowdMeter.h"
#include "game/hud/meters/EndingBonus.h"
#include "game/hud/meters/Scoreboard.h"
#include "game/hud/panel/TrackPanelInterface.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/track/TrackInterface.h"
#include "game/hud/widgets/SceneEvents.h"
#include "platform/machine/Clock.h"

DataNode TrackPanelDir::Handle(DataArray* msg, bool warn) {
  static const MessageTable<TrackPanelDir> kMessages{
      {"game_won", &TrackPanelDir::GameWon},
      {"game_lost", &TrackPanelDir::GameLost},
      {"set_crowd_rating", &TrackPanelDir::SetCrowdRating},
      {"game_won_finale", &TrackPanelDir::StartFinale},
  };
  return kMessages.Dispatch<TrackPanelDirBase>(*this, msg, warn);
}

bool TrackPanelDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<TrackPanelDir> kProperties{
      {"guitar", &TrackPanelDir::Played<kInstGuitar>},
      {"drum", &TrackPanelDir::Played<kInstDrum>},
      {"bass", &TrackPanelDir::Played<kInstBass>},
      {"vocals", &TrackPanelDir::Played<kInstVocals>},
      {"test_multiplier", &TrackPanelDir::mTestMultiplier},
  };
  return kProperties.Sync<TrackPanelDirBase>(*this, value, path, index, op);
}

void TrackPanelDir::Copy(const Vtn::Object* from, CopyType type) {
  TrackPanelDirBase::Copy(from, type);
  if (const auto* scene = dynamic_cast<const TrackPanelDir*>(from)) mPlayed = scene->mPlayed;
}

void TrackPanelDir::PreLoad(BinStream& in) {
  in.Get<int32_t>();
  TrackPanelDirBase::PreLoad(in);
}

void TrackPanelDir::PostLoad(BinStream& in) {
  TrackPanelDirBase::PostLoad(in);
  in >> mPlayed[kInstBass] >> mPlayed[kInstGuitar] >> mPlayed[kInstDrum] >> mPlayed[kInstVocals];
}

void TrackPanelDir::SyncObjects() {
  PanelDir::SyncObjects();
  for (TrackInstrument instrument : kTrackInstruments) {
    Parts().Bind(mTrackScenes[instrument], kTrackInstrumentNames[instrument]);
  }
  Parts().Bind(mMultiplierDisplay, "star_meter_multiplier");
  Parts().Bind(mMultiplierTrig, "star_multiplier_number.trig");
  Parts().Bind(mCrowdMeter, "crowd_meter");
  Parts().Bind(mEndingBonus, "ending_bonus");
  Parts().Bind(mScoreboard, "scoreboard");
  BindSides("applause_meter", "bandlogo_rival", "bandlogo");
}

void TrackPanelDir::Enter() {
  TrackPanelDirBase::Enter();
  if (mCrowdMeter) mCrowdMeter->Reset();
}

// The course of a song

void TrackPanelDir::Reset() {
  ResetAll();
  SetMultiplier(1);
  Send(mMultiplierDisplay, Message("reset"));
  if (mCrowdMeter) mCrowdMeter->Reset();
  ResetEndingBonus();
  UpdateTrackSpeed();
  if (Panel()) ResetScoreDisplays();
  HandleNoHudModifier();
}

void TrackPanelDir::ResetAll() {
  Parts().Fire("reset_all.trig");
  for (DuviTrack* track : PlayedTracks()) track->Retract(true);
}

void TrackPanelDir::ResetEndingBonus() {
  if (!mEndingBonus) return;
  mEndingBonus->SetTrackOrder(Panel() ? Panel()->GetTrackOrder(false)
                                      : PlayedOf({kInstGuitar, kInstDrum, kInstVocals, kInstBass}));
  mEndingBonus->Reset();
  for (TrackInstrument instrument : kTrackInstruments) {
    const DuviTrack* track = GetTrack(instrument);
    if (track && mPlayed[instrument]) mEndingBonus->SetIconText(instrument, track->GetTrackIcon());
  }
}

void TrackPanelDir::ResetScoreDisplays() {
  const bool battle = Panel()->ShowApplauseMeter();
  if (battle && DifferenceMeter()) DifferenceMeter()->HandleType(Message("reset"));
  if (battle) SetApplauseMeterScale(Panel()->MaxDeltaPoints(), Panel()->GetTieWindow());
  Parts().Show("applause_meter.grp", battle);
  if (!mScoreboard) return;
  mScoreboard->Reset();
  mScoreboard->SetConfig(battle ? "dazi" : "normal");
}

void TrackPanelDir::PlayIntro() {
  Parts().Fire("intro.trig");
  for (DuviTrack* track : PlayedTracks()) track->PlayIntro();
}

void TrackPanelDir::GameOver() {
  for (DuviTrack* track : PlayedTracks()) track->GameOver();
}

void TrackPanelDir::GameWon() {
  Parts().Fire("game_won.trig");
  for (DuviTrack* track : PlayedTracks()) {
    if (GemTrackDir* gems = track->AsGemTrackDir()) {
      gems->GameWon();
    } else {
      track->GameWon();
    }
  }
}

void TrackPanelDir::GameLost() {
  for (DuviTrack* track : PlayedTracks()) track->StopDeploy();
  UnisonEnd();
  Parts().Fire("game_lost.trig");
  GameOver();
  SetMultiplier(1);
}

void TrackPanelDir::StartFinale() {
  Parts().Fire("game_won.trig");
  const int64_t now = platform::Clock::Nanos();
  for (DuviTrack* track : PlayedTracks()) track->StartFinale(now);
}

void TrackPanelDir::SoloEnd(DuviTrack* track, int score, Symbol rating) {
  track->SoloEnd(score, rating);
}

// Dropping out and coming back

DuviCrowdMeter* TrackPanelDir::LiveCrowdMeter() {
  return Parts().ModeFlag("update_crowd_meter") ? mCrowdMeter.Get() : nullptr;
}

void TrackPanelDir::DisablePlayer(Symbol instrument, bool disconnected) {
  const TrackInstrument part = GetTrackInstrument(instrument);
  if (part != kInstVocals) UnisonEnd();
  if (mEndingBonus) mEndingBonus->SetDisabled(part, true);
  DuviCrowdMeter* meter = LiveCrowdMeter();
  if (!meter) return;
  if (!disconnected) return meter->DisablePlayer(part);
  // Nobody can save this player, so the meter raises no alarm.
  meter->EnablePlayer(part);
  meter->SetPlayerIconState(part, kCrowdMeterFailed);
}

void TrackPanelDir::EnablePlayer(Symbol instrument) {
  const TrackInstrument part = GetTrackInstrument(instrument);
  if (DuviCrowdMeter* meter = LiveCrowdMeter()) meter->EnablePlayer(part);
  if (mEndingBonus) mEndingBonus->SetDisabled(part, false);
}

// The band's meters

/// A lone player's streak meter shows the band's multiplier already.
void TrackPanelDir::SetMultiplier(int multiplier) {
  if (!mMultiplierDisplay) return;
  if (multiplier == mMultiplierDisplay->Property("last_multiplier").Int()) return;
  const bool show = mShowMultiplier && multiplier > 1 && (!Panel() || Panel()->GetNumPlayers() > 1);
  mMultiplierDisplay->SetShowing(show);
  Cancel(mMultiplierTask);
  if (show) {
    mMultiplierTask = SendLater(mMultiplierDisplay, Message("set_multiplier", multiplier), 0);
    Fire(mMultiplierTrig);
  } else {
    mMultiplierDisplay->SetProperty("last_multiplier", multiplier);
  }
}

void TrackPanelDir::SetCrowdRating(float rating) {
  if (mCrowdMeter) mCrowdMeter->SetCrowd(rating);
}

// Unison phrases and the coda

void TrackPanelDir::UnisonStart() {
  if (mEndingBonus) mEndingBonus->UnisonStart();
}

void TrackPanelDir::UnisonEnd() {
  if (mEndingBonus) mEndingBonus->UnisonEnd();
}

void TrackPanelDir::UnisonSucceed() {
  if (mEndingBonus) mEndingBonus->UnisonSucceed();
}

void TrackPanelDir::Coda() {
  if (!Panel() || Panel()->IsGameOver() || !HasGemPlayer()) return;
  Parts().Fire("bre_start.trig");
  for (DuviTrack* track : PlayedTracks()) {
    if (!track->Parent() || !track->Parent()->PlayerDisconnected()) track->EnterCoda();
  }
}

void TrackPanelDir::CodaEnd() {
  if (mEndingBonus && HasGemPlayer()) mEndingBonus->CodaEnd();
}

void TrackPanelDir::SetCodaScore(int score) {
  if (mEndingBonus && HasGemPlayer()) mEndingBonus->SetScore(score);
}

void TrackPanelDir::CodaSuccess() { Parts().Fire("bre_success.trig"); }

// Battles against a rival's result

void TrackPanelDir::SetupApplauseMeter(const BattleSetup& battle) {
  if (battle.hasRival) ShowBattleSides(battle);
  if (!mScoreboard) return;
  const bool stars = battle.winMetric.View() == "stars";
  const bool streak = battle.winMetric.View() == "streak";
  const float target = battle.target / (stars ? kBattleUnitsPerStar : 1);
  mScoreboard->SetOpponentScore(target, stars, !battle.hasRival);
  if (stars || streak) SetApplauseMeterScale(battle.target, 0);
  mScoreboard->SetConfig(stars ? "dazi_star" : "dazi");
  mShowMultiplier = !streak;
}

void TrackPanelDir::ShowBattleSides(const BattleSetup& battle) {
  // A name comes from a player, and is no token to look up.
  if (auto* label = Parts().Find<UILabel>("other_duvi_name.lbl")) {
    label->SetLocalized(battle.rivalName);
  }
  if (auto* label = Parts().Find<UILabel>("this_duvi_name.lbl")) label->SetLocalized(battle.name);
  SetDaziDuviIcon(GlowScene(0), battle.rivalLogo);
  SetDaziDuviIcon(GlowScene(1), battle.logo);
  Parts().Show("applause_meter.grp", true);
}

void TrackPanelDir::SetDaziDuviIcon(ObjectDir* scene, std::string_view logo) {
  if (!scene || !FileIsSafePath(logo) || logo.find('/') != logo.npos) return;
  const auto* mat = scene->Find<RndMat>("logo.mat");
  if (!mat || !mat->DiffuseTex()) return;
  mat->DiffuseTex()->SetBitmap(FilePath(MakeString("ui/image/bandlogo_%s_keep.png", logo)));
}

void TrackPanelDir::FadeDaziDuviNames(bool in) {
  Parts().Fire(in ? "dazi_duvi_names_fade_in.trig" : "dazi_duvi_names_fade_out.trig");
}
