// What scripts can ask of a gem player, and what its own console says of a remote one.

#include "engine/beatmatch/chart/GameGem.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/matcher/BeatMatchController.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/obj/MessageTable.h"
#include "engine/system/data/DataContext.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/track/gems/GemTrack.h"

void GemPlayer::OnRemoteResult(bool hit, int streak, int score, float crowd) {
  // The part sounds for as long as its player keeps hitting.
  SetAutoplay(hit);
  if (hit) mMatcher->AutoplayCoda(false);
  SetRemoteStreak(streak);
  UpdateScore(score);
  RemoteUpdateCrowd(crowd);
}

void GemPlayer::OnRemoteFillHit(int slot, int fillHits, bool inCoda) {
  if (!IsLane(slot)) return;
  mFill.hits = fillHits;
  SetAutoplay(true);
  LocalShowFillHit(slot, 0, inCoda);
}

void GemPlayer::OnRemoteCodaHit(int points, int slot) {
  if (!IsLane(slot)) return;
  // A hit may still be on its way when somebody loses the bonus for all.
  if (!GetDuvi()->IsCodaBlown()) mCoda.Set(points);
  Audio().FillSwing(GetTrackNum(), 0, slot, CurrentTick(), true, false);
}

void GemPlayer::OnRemoteHitLastCodaGem(int points) {
  if (!GetDuvi()->IsCodaBlown()) mCoda.Set(points);
  GetDuvi()->LocalFinishedCoda(UserNum());
}

void GemPlayer::OnGameOver() {
  if (!MetaPerformer::Current()->SongEndsWithEndgameSequence()) DisableController();
}

void GemPlayer::OnRefreshTrackButtons() {
  if (!mTrack || !mController) return;
  for (int fret = 0; fret < kNumLanes; ++fret) {
    mTrack->SetFretButtonPressed(fret, mController->GetFretButtons() & SlotBit(fret));
  }
}

template <class Predicate>
float GemPlayer::PercentHitOf(Predicate counts) const {
  int gems = 0;
  int hits = 0;
  for (int gem = 0; gem < NumGems(); ++gem) {
    if (!counts(GemAt(gem))) continue;
    ++gems;
    hits += WasHit(gem);
  }
  return gems > 0 ? static_cast<float>(100 * hits) / static_cast<float>(gems) : 0;
}

int GemPlayer::OnGetPercentHit() const {
  return NumGems() > 0 ? 100 * GetTotalHits() / NumGems() : 0;
}

int GemPlayer::OnGetPercentHitSlots(int slots) const {
  return static_cast<int>(PercentHitOf([&](const GameGem& gem) { return gem.slots == slots; }));
}

float GemPlayer::OnGetPercentHitGemsPractice(int player, float startMs, float endMs) const {
  return PercentHitOf([&](const GameGem& gem) {
    return gem.PlayableBy(player) && gem.ms >= startMs &&
           (gem.ignoreDuration ? gem.ms : gem.EndMs()) < endMs;
  });
}

DataNode GemPlayer::HandleRemote(DataArray* msg) {
  using Self = GemPlayer;
  static const MessageTable<Self> kMessages{
      {"remote_hit", [](Self& self, int streak, int score,
                        float crowd) { self.OnRemoteResult(true, streak, score, crowd); }},
      {"remote_penalize", [](Self& self, int streak, int score,
                             float crowd) { self.OnRemoteResult(false, streak, score, crowd); }},
      {"remote_whammy", [](Self& self, float value) { self.mWhammy.value = value; }},
      {"remote_guitar_fx", &Self::LocalSetGuitarFx},
      {"remote_fill", [](Self&) {}},
      {"remote_fill_hit", &Self::OnRemoteFillHit},
      {"remote_coda_hit", &Self::OnRemoteCodaHit},
      {"remote_hit_last_coda_gem", &Self::OnRemoteHitLastCodaGem},
      {"remote_blow_coda", [](Self& self) { self.GetDuvi()->LocalBlowCoda(self.UserNum()); }},
      {"remote_solo_start", [](Self& self) { self.mSolo.Start(); }},
      {"remote_solo_hit", [](Self& self, int percent) { self.mSolo.ShowPercent(percent); }},
      {"remote_solo_end",
       [](Self& self, int percent, int gems) {
         self.mSolo.End(percent, std::clamp(gems, 0, self.NumGems()));
       }},
      {"remote_finale_hit", [](Self& self, int lane) { self.mFinale.ShowSwing(lane); }},
  };
  return kMessages.Dispatch(*this, msg, false);
}

DataNode GemPlayer::Handle(DataArray* msg, bool warn) {
  using Self = GemPlayer;
  static const MessageTable<Self> kMessages{
      {"percent_hit", &Self::OnGetPercentHit},
      {"percent_hit_gems", &Self::OnGetPercentHitSlots},
      {"percent_hit_gems_practice", &Self::OnGetPercentHitGemsPractice},
      {"get_notes_hit_fraction", &Self::GetNotesHitFraction},
      {"get_gem_count", &Self::NumGems},
      {"get_gem_result", &Self::WasHit},
      {"get_gem_is_sustained",
       [](Self& self, int gem) { return self.IsGem(gem) && !self.GemAt(gem).ignoreDuration; }},
      {"win", [](Self& self, int stars) { self.GetDuvi()->MainPerformer()->WinGame(stars); }},
      {"lose", [](Self& self) { self.GetDuvi()->MainPerformer()->LoseGame(); }},
      {"on_game_over", &Self::OnGameOver},

      {"disable_controller", &Self::DisableController},
      {"auto_play", &Self::IsAutoplay},
      {"set_auto_play", &Self::SetAutoplay},
      {"set_auto_play_error", [](Self& self, int ms) { self.mMatcher->SetAutoplayError(ms); }},
      {"on_new_track", &Self::HookupTrack},
      {"refresh_track_buttons", &Self::OnRefreshTrackButtons},
      {"step_guitar_fx", &Self::StepGuitarFx},
      {"update_guitar_fx", [](Self& self) { self.mEffect = DataVariable("test_guitar_fx").Int(); }},

      {"set_whammystarpowerenabled", [](Self& self, bool on) { self.mWhammy.enabled = on; }},
      {"set_mercuryswitchenabled", [](Self& self, bool on) { self.mMercurySwitchEnabled = on; }},
      {"enable_fills_deploy_duvi_energy",
       [](Self& self) { self.EditBehavior().fillsDeployDuviEnergy = true; }},
      {"disable_fills_deploy_duvi_energy",
       [](Self& self) { self.EditBehavior().fillsDeployDuviEnergy = false; }},
      {"on_start_starpower", [](Self&) {}},
      {"on_stop_starpower", [](Self&) {}},

      {"enable_fills", &Self::EnableFills},
      {"disable_fills", &Self::DisableFills},
      {"force_fill", &Self::ForceFill},
      {"are_fills_forced", &Self::AreFillsForced},
      {"toggle_no_fills",
       [](Self& self) {
         self.mMatcher->SetNoFills(!self.mMatcher->NoFills());
         return !self.mMatcher->NoFills();
       }},
      {"set_fill_audio", [](Self& self, bool on) { self.mMatcher->SetFillAudio(on); }},
      {"set_alternate_fill_mapping",
       [](Self& self, bool on) {
         if (self.mController) self.mController->UseAlternateMapping(on);
       }},
      {"reset_coda_points", &Self::ResetCodaPoints},
  };
  const DataNode result = HandleRemote(msg);
  return result.IsUnhandled() ? kMessages.Dispatch<Player>(*this, msg, warn) : result;
}
