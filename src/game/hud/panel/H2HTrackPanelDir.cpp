#include "game/hud/panel/H2HTrackPanelDir.h"

#include "engine/obj/PropertyTable.h"
#include "engine/os/BinStream.h"
#include "engine/system/Debug.h"
#include "engine/ui/widgets/UILabel.h"
#include "game/hud/meters/EndingBonus.h"
#include "game/hud/panel/TrackPanelInterface.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/hud/widgets/SceneEvents.h"

template <int kSide>
bool H2HTrackPanelDir::SyncSimulatedNet(DataNode& value, DataArray* path, int index, PropOp op) {
  RndDir* scene = mTrackScenes[kSide];
  bool remote = scene && scene->Property("simulated_net").Bool();
  if (!PropSync(remote, value, path, index, op)) return false;
  if (scene && !IsReadOp(op)) scene->SetProperty("simulated_net", remote);
  return true;
}

bool H2HTrackPanelDir::SyncProperty(DataNode& value, DataArray* path, int index, PropOp op) {
  static const PropertyTable<H2HTrackPanelDir> kProperties{
      {"track_0_net", &H2HTrackPanelDir::SyncSimulatedNet<0>},
      {"track_1_net", &H2HTrackPanelDir::SyncSimulatedNet<1>},
      {"instrument", &H2HTrackPanelDir::mInstrument},
      {"test_score", &H2HTrackPanelDir::mTestScore},
      {"vocal_game", &H2HTrackPanelDir::mVocalGame},
      {"score_duel", &H2HTrackPanelDir::mScoreDuel},
  };
  return kProperties.Sync<TrackPanelDirBase>(*this, value, path, index, op);
}

void H2HTrackPanelDir::Copy(const Vtn::Object* from, CopyType type) {
  TrackPanelDirBase::Copy(from, type);
  const auto* scene = dynamic_cast<const H2HTrackPanelDir*>(from);
  if (scene) mVocalGame = scene->mVocalGame;
}

void H2HTrackPanelDir::PreLoad(BinStream& in) {
  in.Get<int32_t>();
  TrackPanelDirBase::PreLoad(in);
}

void H2HTrackPanelDir::PostLoad(BinStream& in) {
  TrackPanelDirBase::PostLoad(in);
  if (!IsProxy()) in >> mVocalGame;
}

void H2HTrackPanelDir::SyncObjects() {
  PanelDir::SyncObjects();
  BindSides("head2head_meter", "icon_01", "icon_02");
  if (mVocalGame) return;
  Parts().Bind(mEndingBonuses[0], "ending_bonus_p01");
  Parts().Bind(mEndingBonuses[1], "ending_bonus_p02");
}

// The two tracks

DuviTrack* H2HTrackPanelDir::GetTrack(int side) const {
  return dynamic_cast<DuviTrack*>(mTrackScenes[side].Get());
}

std::vector<DuviTrack*> H2HTrackPanelDir::Tracks() const {
  std::vector<DuviTrack*> tracks{GetTrack(0), GetTrack(1)};
  std::erase(tracks, nullptr);
  return tracks;
}

std::optional<int> H2HTrackPanelDir::SideOf(const DuviTrack* track) const {
  if (!track) return std::nullopt;
  for (int side = 0; side < kNumSides; ++side) {
    if (GetTrack(side) == track) return side;
  }
  Warn("%s: %s is neither player's track", PathName(this), track->ThisName());
  return std::nullopt;
}

void H2HTrackPanelDir::ConfigureTracks() {
  if (Parts().GameMode()) mScoreDuel = !Parts().ModeFlag("separate_parts");
  Parts().Bind(mTrackScenes[0], "track_0");
  Parts().Bind(mTrackScenes[1], "track_1");
  if (mVocalGame) {
    ConfigureVocalDuel();
  } else {
    ConfigureGemDuel();
  }
  for (DuviTrack* track : Tracks()) {
    track->CombineStreakMultipliers(true);
    if (RndDir* feedback = track->PlayerFeedback()) feedback->SetShowing(mScoreDuel);
  }
  SetConfiguration(Parts().Find<Vtn::Object>(MakeString(
      "%s%s", mScoreDuel ? "score_duel" : "tug_of_war", IsRegularAspect() ? "" : "_wide")));
  UpdateTrackSpeed();
}

void H2HTrackPanelDir::ConfigureGemDuel() {
  std::vector<GemTrackDir*> tracks;
  for (int side = 0; side < kNumSides; ++side) {
    auto* track = dynamic_cast<GemTrackDir*>(GetTrack(side));
    if (!track) continue;
    tracks.push_back(track);
    track->SetEffectSelector(FindEffectSelector(*track, side));
  }
  SetGemTracks(tracks);
  for (GemTrackDir* track : tracks) SetPlayerLocal(*track);
  if (tracks.size() == kNumSides && tracks[0]->Instrument() == tracks[1]->Instrument()) {
    mInstrument = tracks[0]->Instrument();
  }
}

RndDir* H2HTrackPanelDir::FindEffectSelector(const DuviTrack& track, int side) {
  const TrackInstrument instrument = GetTrackInstrument(track.Instrument());
  if (instrument == kInstDrum || Parts().ModeFlag("is_practice")) return nullptr;
  return Parts().Find<RndDir>(
      MakeString(instrument == kInstBass ? "bass_fx_%1d" : "guitar_fx_%1d", side));
}

void H2HTrackPanelDir::ConfigureVocalDuel() {
  SetGemTracks({});
  mInstrument = "vocals";
  for (int side = 0; side < kNumSides; ++side) {
    DuviTrack* track = GetTrack(side);
    if (!track) continue;
    RndDir* volume = Parts().Find<RndDir>(MakeString("volume_%1d", side));
    track->ThisDir()->SetProperty("vocalist_volume", volume);
    track->ThisDir()->SetProperty("is_top", side == 0);
    track->UpdateConfiguration();
  }
}

// The course of a song

void H2HTrackPanelDir::Reset() {
  ResetAll();
  Send(DifferenceMeter(), Message("reset"));
  SetScoreDiff(0, std::nullopt);
  for (EndingBonus* bonus : mEndingBonuses) {
    if (bonus) bonus->Reset();
  }
  UpdateTrackSpeed();
  mPendingSolo.reset();
  if (Panel() && Panel()->InGame()) {
    SetApplauseMeterScale(Panel()->MaxDeltaPoints(), Panel()->GetTieWindow());
    for (int side = 0; side < kNumSides; ++side) SetupH2HIcons(side);
  }
  HandleNoHudModifier();
}

void H2HTrackPanelDir::SetupH2HIcons(int side) {
  const DuviTrack* track = GetTrack(side);
  if (!track) return;
  Send(GlowScene(side), Message("set_icon", track->GetTrackIcon()));
  Send(GlowScene(side), Message("arrow_hide"));
  Send(GlowScene(side), Message("set_glowing", false));
  if (auto* label = Parts().Find<UILabel>(MakeString("player_name_%02d.lbl", side + 1))) {
    label->SetLocalized(track->GetUserName());
  }
}

void H2HTrackPanelDir::ResetAll() {
  Parts().Fire("reset_all.trig");
  for (DuviTrack* track : Tracks()) track->Retract(true);
  for (DuviTrack* track : Tracks()) track->Reset();
}

void H2HTrackPanelDir::PlayIntro() {
  Parts().Fire("intro.trig");
  for (DuviTrack* track : Tracks()) track->PlayIntro();
}

void H2HTrackPanelDir::GameOver() {
  Parts().Fire("game_over.trig");
  for (DuviTrack* track : Tracks()) track->GameOver();
}

void H2HTrackPanelDir::SoloEnd(DuviTrack* track, int score, Symbol rating) {
  const std::optional<int> side = SideOf(track);
  if (!side) return;
  if (!mPendingSolo) {
    mPendingSolo = Solo{*side, score, rating};
    return;
  }
  const Solo first = *std::exchange(mPendingSolo, std::nullopt);
  if (DuviTrack* other = GetTrack(first.side)) other->SoloEnd(first.score, first.rating);
  track->SoloEnd(score, rating);
  if (!mVocalGame) return;
  for (DuviTrack* singer : Tracks()) singer->SetTambourine(false);
}

// The coda

void H2HTrackPanelDir::Coda() {
  if (!mVocalGame) Parts().Fire("enter_coda.trig");
  for (EndingBonus* bonus : mEndingBonuses) {
    if (bonus) bonus->Start();
  }
  for (DuviTrack* track : Tracks()) track->EnterCoda();
}

void H2HTrackPanelDir::CodaEnd() {
  for (EndingBonus* bonus : mEndingBonuses) {
    if (bonus) bonus->CodaEnd();
  }
}

void H2HTrackPanelDir::H2HCodaSuccess(DuviTrack* track) {
  const std::optional<int> side = mVocalGame ? std::nullopt : SideOf(track);
  if (side) Parts().Fire(*side == 0 ? "bre_success_p01.trig" : "bre_success_p02.trig");
}

EndingBonus* H2HTrackPanelDir::GetIndivEndingBonus(DuviTrack* track) {
  const std::optional<int> side = mVocalGame ? std::nullopt : SideOf(track);
  return side ? mEndingBonuses[*side].Get() : nullptr;
}
