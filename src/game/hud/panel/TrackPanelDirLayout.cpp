// Which tracks of a band show, and where.

#include <algorithm>

#include "engine/rnd/scene/RndCam.h"
#include "game/hud/meters/CrowdMeterIcon.h"
#include "game/hud/meters/DuviCrowdMeter.h"
#include "game/hud/panel/TrackPanelDir.h"
#include "game/hud/panel/TrackPanelInterface.h"
#include "game/hud/track/GemTrackDir.h"

DuviTrack* TrackPanelDir::GetTrack(TrackInstrument instrument) const {
  if (instrument < 0 || instrument >= kNumTrackInstruments) return nullptr;
  return dynamic_cast<DuviTrack*>(mTrackScenes[instrument].Get());
}

GemTrackDir* TrackPanelDir::GemScene(TrackInstrument instrument) const {
  DuviTrack* track = GetTrack(instrument);
  return track ? track->AsGemTrackDir() : nullptr;
}

std::vector<TrackInstrument> TrackPanelDir::PlayedOf(
    std::initializer_list<TrackInstrument> instruments) const {
  std::vector<TrackInstrument> played = instruments;
  std::erase_if(played, [this](TrackInstrument instrument) { return !mPlayed[instrument]; });
  return played;
}

std::vector<DuviTrack*> TrackPanelDir::PlayedTracks() const {
  std::vector<DuviTrack*> tracks;
  for (TrackInstrument instrument : PlayedOf({kInstVocals, kInstGuitar, kInstBass, kInstDrum})) {
    if (DuviTrack* track = GetTrack(instrument)) tracks.push_back(track);
  }
  return tracks;
}

bool TrackPanelDir::HasGemPlayer() const {
  return mPlayed[kInstGuitar] || mPlayed[kInstDrum] || mPlayed[kInstBass];
}

void TrackPanelDir::ConfigureTracks() {
  const bool practice = Parts().ModeFlag("is_practice");
  ArrangeGemTracks(practice);
  ApplyLayout();
  ArrangeAroundVocals(practice);
  SetUpEffectSelectors(practice);
  SetUpCrowdMeter(practice);
  SetUpPlayedTracks();
  mShowMultiplier = true;
  UpdateTrackSpeed();
}

void TrackPanelDir::ArrangeGemTracks(bool practice) {
  const bool bySlots = Panel() && !practice;
  std::vector<TrackInstrument> order =
      bySlots ? Panel()->GetTrackOrder(true) : PlayedOf({kInstGuitar, kInstDrum, kInstBass});
  std::erase_if(order, [this](TrackInstrument instrument) { return !GemScene(instrument); });
  if (bySlots) PlaceDrumStreakMeter(order);

  // The places are only for those who play.
  for (TrackInstrument instrument : kTrackInstruments) {
    if (GemTrackDir* track = GemScene(instrument)) {
      track->SetPlayerIntro(nullptr);
      track->SetFailedFeedback(nullptr);
      track->SetFinaleTarget(nullptr);
    }
  }
  std::vector<GemTrackDir*> tracks;
  for (TrackInstrument instrument : order) tracks.push_back(GemScene(instrument));
  SetGemTracks(tracks);
  for (int place = 0; place < NumGemTracks(); ++place) {
    GemTrackDir& track = *tracks[place];
    track.SetPlayerIntro(FindForPlace("player_intro", place));
    track.SetupPlayerIntro();
    track.SetFailedFeedback(FindForPlace("failed_feedback", place));
    track.SetFinaleTarget(FindForPlace("endgame_feedback", place));
  }
}

/// Drums that are off the middle of the screen have their meter where a guitar has it.
void TrackPanelDir::PlaceDrumStreakMeter(const std::vector<TrackInstrument>& order) {
  GemTrackDir* drums = GemScene(kInstDrum);
  const GemTrackDir* guitar = GemScene(kInstGuitar);
  if (!drums || !guitar) return;
  if (!mAuthoredOffsets) {
    mAuthoredOffsets = StreakOffsets{drums->StreakMeterOffset(), guitar->StreakMeterOffset()};
  }
  const bool aside =
      order.size() == 2 ? mPlayed[kInstDrum] : order.size() == 3 && order[1] != kInstDrum;
  drums->SetStreakMeterOffset(aside ? mAuthoredOffsets->guitar : mAuthoredOffsets->drum);
}

void TrackPanelDir::ApplyLayout() {
  if (auto* cam = Parts().Find<RndCam>("Cam.cam")) cam->SetLocalXfm({});
  const char* shape = IsRegularAspect() || Parts().ModeFlag("is_tutorial") ? "regular" : "wide";
  const String name = NumGemTracks() == 0 ? MakeString("vocal_only_%s", shape)
                                          : MakeString("%1d_player_%s", NumGemTracks(), shape);
  SetConfiguration(Parts().Find<Vtn::Object>(name));
}

/// The score stands at the top of the screen, unless the vocal lane needs the room.
void TrackPanelDir::ArrangeAroundVocals(bool practice) {
  const bool vocalsOnTop = mPlayed[kInstVocals] && NumGemTracks() > 0;
  if (DuviTrack* vocals = GetTrack(kInstVocals); vocals && mPlayed[kInstVocals]) {
    vocals->ThisDir()->SetProperty("is_top", vocalsOnTop);
    vocals->SetFinaleTarget(Parts().Find<RndDir>("endgame_feedback_vox"));
  }
  if (practice) {
    Parts().Show("scoreboard.grp", false);
    Parts().Show("applause_meter.grp", false);
    return;
  }
  for (const char* anim :
       {"scoreboard_to_top.tnm", "applause_meter_to_top.tnm", "zeb_overlay_to_top.tnm"}) {
    Parts().SetFrame(anim, vocalsOnTop ? 0 : 1);
  }
}

void TrackPanelDir::SetUpEffectSelectors(bool practice) {
  for (const auto& [instrument, selector] :
       {std::pair{kInstGuitar, "guitar_effects"}, std::pair{kInstBass, "bass_effects"}}) {
    if (GemTrackDir* track = GemScene(instrument)) {
      track->SetEffectSelector(practice ? nullptr : Parts().Find<RndDir>(selector));
    }
  }
}

void TrackPanelDir::SetUpCrowdMeter(bool practice) {
  if (!mCrowdMeter) return;
  if (practice || (Panel() && Panel()->GetNoCrowdMeter())) return mCrowdMeter->Disable();
  mCrowdMeter->Reset();
  for (TrackInstrument instrument : kTrackInstruments) {
    if (auto* icon = mCrowdMeter->GetIcon(instrument)) icon->SetShowing(mPlayed[instrument]);
  }
}

void TrackPanelDir::SetUpPlayedTracks() {
  for (TrackInstrument instrument : kTrackInstruments) {
    if (RndDir* scene = mTrackScenes[instrument]) scene->SetShowing(mPlayed[instrument]);
  }
  for (DuviTrack* track : PlayedTracks()) {
    SetPlayerLocal(*track);
    track->UpdateConfiguration();
    if (Panel() && Panel()->GetNumPlayers() == 1) track->CombineStreakMultipliers(true);
  }
}
