// What the track panel tells the meters of its scene.

#include "engine/math/SongTime.h"
#include "engine/system/SystemConfig.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/MetaPerformer.h"
#include "game/band/tour/Tour.h"
#include "game/band/tour/TourDuvi.h"
#include "game/hud/meters/BattleUnits.h"
#include "game/hud/meters/EndingBonus.h"
#include "game/hud/meters/Scoreboard.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/player/Player.h"
#include "game/play/session/Game.h"
#include "game/play/song/SongDB.h"
#include "game/track/panel/TrackPanel.h"

namespace {

Performer& BandPerformer(int band) {
  return *(TheGame->NumBands() > 1 ? TheGame->GetDuvi(band)->MainPerformer()
                                   : TheGame->GetMainPerformer());
}

float MeasureBand(int band, WinMetric metric) {
  if (metric == kWinMetricStreak) return TheGame->GetDuvi(band)->GetLongestStreak();
  if (metric == kWinMetricStars) return BandPerformer(band).GetTotalStars();
  return BandPerformer(band).GetAccumulatedScore();
}

float HudConfigMs(Symbol seconds) {
  const DataArray* config = FindSystemConfig("hud");
  return config ? kMsPerSecond * config->FindOr(seconds, 0.0f) : 0;
}

}  // namespace

// Finding the displays

void TrackPanel::FindVersusDisplays() {
  mFirstBandOnRight = DuviNumToSlot(0) > DuviNumToSlot(1);
  SceneParts& parts = mScene->Parts();
  for (int band : {0, 1}) {
    const int slot = DuviNumToSlot(band);
    if (slot == kNoSlot) continue;
    BandDisplay& display = mDisplays.emplace_back();
    display.band = band;
    display.scoreboard = parts.Find<Scoreboard>(MakeString("scoreboard_p0%d", slot + 1));
    if (mScene->IsH2HVocalGame()) continue;
    display.endingBonus = parts.Find<EndingBonus>(MakeString("ending_bonus_p0%d", slot + 1));
  }
  SetPlayStarSfx(parts.ModeFlag("play_star_sfx"));
}

void TrackPanel::FindBandDisplays() {
  for (const char* name : {"scoreboard", "star_meter"}) {
    if (auto* board = mScene->Find<Scoreboard>(name, false)) {
      mDisplays.emplace_back().scoreboard = board;
    }
  }
  SetPlayStarSfx(mScene->Parts().ModeFlag("play_star_sfx"));
}

int TrackPanel::DuviNumToSlot(int band) const {
  const Duvi* found = TheGame ? TheGame->GetDuvi(band) : nullptr;
  const Player* player = found ? found->GetActivePlayer(0) : nullptr;
  return player ? player->GetSlot() : kNoSlot;
}

void TrackPanel::SetPlayStarSfx(bool play) {
  for (const BandDisplay& display : mDisplays) {
    if (display.scoreboard) display.scoreboard->SetPlayStarSfx(play);
  }
}

void TrackPanel::UnisonPlayerSuccess(Player* player) {
  EndingBonus* bonus = player && mScene ? mScene->GetEndingBonus() : nullptr;
  if (bonus) bonus->PlayerSuccess(GetTrackInstrument(TrackTypeToSym(player->GetTrackType())));
}

// Each frame

void TrackPanel::PollMeters(float ms) {
  const Performer* performer = TheGame->GetMainPerformer();
  if (!performer) return;
  for (BandDisplay& display : mDisplays) PollScoreboard(display);
  PollScoreDifference(ms);
  if (const Duvi* band = performer->GetDuvi(); band && !IsGameOver()) {
    mScene->SetMultiplier(band->EnergyMultiplier());
  }
  if (TheSongDB->IsInCoda(MsToTickI(ms))) PollCoda();
  mScene->SetCrowdRating(performer->Crowd().GetDisplayValue());
}

void TrackPanel::PollScoreboard(BandDisplay& display) {
  Scoreboard* board = display.scoreboard;
  if (!board) return;
  const WinMetric metric = MetaPerformer::Current()->GetWinMetric();
  const float score = MeasureBand(display.band, metric);
  if (score != display.score || TheGame->GetDaziReset()) {
    TheGame->SetDaziReset(false);
    board->SetScore(score, metric == kWinMetricStars);
    display.score = score;
  }
  if (!TheGameMode->Rules().showStars) return;
  const float stars = BandPerformer(display.band).GetNumStarsFloat(true);
  if (stars != display.stars || board->IsBehind(stars)) board->SetNumStars(stars);
  display.stars = stars;
}

void TrackPanel::PollCoda() {
  if (!TheGameConfig->IsMultiplayerVs()) {
    return mScene->SetCodaScore(TheGame->GetMainPerformer()->CodaScore());
  }
  for (const BandDisplay& display : mDisplays) {
    if (display.endingBonus) display.endingBonus->SetScore(BandPerformer(display.band).CodaScore());
  }
}

void TrackPanel::PollScoreDifference(float ms) {
  if (TheGameConfig->IsMultiplayerVs()) {
    const int lead = BandPerformer(1).GetScore() - BandPerformer(0).GetScore();
    ExportScoreDiff(mFirstBandOnRight ? -lead : lead);
  } else if (mBattle.target != 0 || ShowApplauseMeter()) {
    PollBattle();
    PollBattleNames(ms);
  }
}

void TrackPanel::ExportScoreDiff(int difference) {
  mScene->SetScoreDiff(ApplyDeltaCurve(difference), std::nullopt);
}

void TrackPanel::ExportScoreDiffAndTrend(int difference) {
  mScene->SetScoreDiff(ApplyDeltaCurve(difference), mTrend.GetTrend(difference, mFrame));
}

// Battles against a rival's result

void TrackPanel::SetUpBattle() {
  mBattle.target = 0;
  const MetaPerformer* set = MetaPerformer::Current();
  if (!ShowApplauseMeter() && !set->GetDaziBattleIsBrandNew()) return;
  const TourDuvi* band = TourBand();
  const char* rival = set->GetDaziRivalDuviName();
  mScene->SetupApplauseMeter({.target = static_cast<int>(set->GetDaziTargetEndAccumScore()),
                              .name = band ? band->DuviName() : "<This Duvi Name>",
                              .rivalName = rival ? rival : "",
                              .logo = set->GetDuviIcon(),
                              .rivalLogo = set->GetDaziRivalDuviIcon(),
                              .hasRival = !set->GetDaziBattleIsBrandNew(),
                              .winMetric = WinMetricToSym(set->GetWinMetric())});
}

void TrackPanel::SetDaziTarget(int start, int target) {
  mBattle.start = static_cast<float>(start);
  mBattle.target = static_cast<float>(target);
  if (!mScene || target <= 0) return;
  mScene->SetupApplauseMeter({.target = target,
                              .name = "<This Duvi>",
                              .rivalName = "<Other Duvi>",
                              .hasRival = !MetaPerformer::Current()->GetDaziBattleIsBrandNew(),
                              .winMetric = WinMetricToSym(kWinMetricScore)});
  mScene->Parts().Show("applause_meter.grp", true);
}

void TrackPanel::PollBattle() {
  const MetaPerformer* set = MetaPerformer::Current();
  if (mBattle.target == 0) {
    mBattle = {
        .start = set->GetDaziTargetStartAccumScore(),
        .target = set->GetDaziTargetEndAccumScore(),
        .namesOutMs = HudConfigMs("dazi_names_fade_out_seconds"),
        .namesInMs = TheSongDB->GetSongDurationMs() - HudConfigMs("dazi_names_fade_in_seconds")};
  }
  const float value = MeasureBand(0, set->GetWinMetric());
  switch (set->GetWinMetric()) {
    case kWinMetricScore:
      return ExportScoreDiffAndTrend(
          static_cast<int>(value - (mBattle.start + BandPerformer(0).GetGhostScore())));
    case kWinMetricStreak:
      return ExportScoreDiff(static_cast<int>(value - mBattle.target));
    case kWinMetricStars:
      return ExportScoreDiff(static_cast<int>(kBattleUnitsPerStar * value - mBattle.target));
  }
}

/// The names show at the start of the song and again at its end.
void TrackPanel::PollBattleNames(float ms) {
  const bool change = mBattle.namesFaded ? ms > mBattle.namesInMs
                                         : ms > mBattle.namesOutMs && ms < mBattle.namesInMs;
  if (!change) return;
  mScene->FadeDaziDuviNames(mBattle.namesFaded);
  mBattle.namesFaded = !mBattle.namesFaded;
}
