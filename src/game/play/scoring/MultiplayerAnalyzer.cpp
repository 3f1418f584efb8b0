#include "game/play/scoring/MultiplayerAnalyzer.h"

#include <algorithm>

#include "engine/beatmatch/chart/PlayerTrackConfig.h"
#include "engine/beatmatch/chart/SongData.h"
#include "engine/math/SongTime.h"
#include "engine/system/SystemConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/band/setup/Scoring.h"
#include "game/band/users/DuviUserMgr.h"
#include "game/hud/track/GemMultiplier.h"
#include "game/play/player/PlayerBehavior.h"
#include "game/play/song/SongDB.h"

namespace {

constexpr int kGemsPerMultiplier = 10;

bool CountsFor(const GameGem& gem, int player) {
  return !TheGameMode->Rules().separateParts || gem.PlayableBy(TheDuviUserMgr->GetSlot(player));
}

}  // namespace

void MultiplayerAnalyzer::Configure(const PlayerTrackConfigList* configs) {
  mConfigs = configs;
  mParts.assign(configs->NumConfigs(), {});
}

void MultiplayerAnalyzer::AddTrack(int track, Symbol, Symbol instrument, bool) {
  const TrackType type = SymToTrackType(instrument);
  const DataArray* points = FindSystemConfig("scoring", "points", instrument);
  mHeadPoints = points ? points->Find<int>("head") : 0;
  mTailPoints = points ? points->Find<int>("tail") : 0;
  for (int player = 0; player < std::ssize(mParts); ++player) {
    if (TrackOf(player) == track) mParts[player].type = type;
  }
}

void MultiplayerAnalyzer::AddMultiGem(int track, const GameGem& gem) {
  const float tail =
      gem.ignoreDuration ? 0 : static_cast<float>(mTailPoints * gem.durationTicks) / kTicksPerBeat;
  const float points =
      (static_cast<float>(mHeadPoints) + tail) * static_cast<float>(gem.NumSlots());
  for (int player = 0; player < std::ssize(mParts); ++player) {
    if (TrackOf(player) == track && CountsFor(gem, player)) {
      mParts[player].gems.push_back({gem.tick, points});
    }
  }
}

void MultiplayerAnalyzer::PostLoad() {
  for (int player = 0; player < std::ssize(mParts); ++player) {
    if (TrackOf(player) < 0) continue;
    AddSolos(player);
    AddGems(player);
    AddCodas(player);
  }
}

int MultiplayerAnalyzer::TotalBasePoints() const {
  int total = 0;
  for (const Part& part : mParts) {
    total += static_cast<int>(part.totals.maxStreak + part.totals.solo + part.totals.coda);
  }
  return total;
}

void MultiplayerAnalyzer::CorrectBasePoints(int player, int maxPoints, int maxStreakPoints,
                                            int bonusPoints) {
  mParts[player].totals = {.max = static_cast<float>(maxPoints),
                           .maxStreak = static_cast<float>(maxStreakPoints),
                           .solo = static_cast<float>(bonusPoints)};
}

float MultiplayerAnalyzer::GetNormalizationFactor() const {
  if (!mConfigs || mConfigs->NumActivePlayers() <= 1) return 1;
  const int first = TheDuviUserMgr->GetPlayerFromSlot(0);
  const int second = TheDuviUserMgr->GetPlayerFromSlot(1);
  if (first == -1 || second == -1) return 0;
  const float a = TotalsOf(first).maxStreak + TotalsOf(first).solo;
  const float b = TotalsOf(second).maxStreak + TotalsOf(second).solo;
  return a == 0 || b == 0 ? 1 : a / b;
}

MultiplayerAnalyzer::Totals MultiplayerAnalyzer::TotalsOf(int player) const {
  return player >= 0 && player < std::ssize(mParts) ? mParts[player].totals : Totals{};
}

int MultiplayerAnalyzer::TrackOf(int player) const {
  const PlayerTrackConfig& config = mConfigs->GetConfig(player);
  return config.active ? config.CurrentTrack() : -1;
}

void MultiplayerAnalyzer::AddSolos(int player) {
  if (!HasSolos(mParts[player].type)) return;
  const int track = TrackOf(player);
  const GameGemList* gems = mSongData->GetGemList(track);
  int soloGems = 0;
  for (int gem = 0; gem < gems->NumGems(); ++gem) {
    soloGems +=
        CountsFor(gems->GetGem(gem), player) && TheSongDB->IsInPhrase(kSoloPhrase, track, gem);
  }
  const int pointsPerGem = TheScoring->GetSoloAward(100, "guitar").pointsPerGem;
  mParts[player].totals.solo = static_cast<float>(soloGems * pointsPerGem);
}

void MultiplayerAnalyzer::AddGems(int player) {
  const std::span<const FillExtent> fills = mSongData->GetFillInfo(TrackOf(player))->Fills();
  const bool hasEnding = TheSongDB->GetCodaStartTick() >= 0 && !fills.empty();
  const FillExtent ending = hasEnding ? fills.back() : FillExtent{};

  Part& part = mParts[player];
  const int multiplierCap = MaxGemMultiplier(part.type);
  int streak = 0;
  for (const GemScore& gem : std::exchange(part.gems, {})) {
    // The notes that end a coda win its points, and pay none of their own.
    const bool isFree = gem.tick >= ending.start && gem.tick < ending.end;
    if (isFree || TheSongDB->IsInCoda(gem.tick)) continue;
    const int multiplier = std::min(++streak / kGemsPerMultiplier + 1, multiplierCap);
    part.totals.max += gem.points;
    part.totals.maxStreak += static_cast<float>(multiplier) * gem.points;
  }
}

void MultiplayerAnalyzer::AddCodas(int player) {
  const float pointsPerSecond = SystemConfig("scoring", "coda")->Find<float>("point_rate");
  for (const FillExtent& fill : mSongData->GetFillInfo(TrackOf(player))->Fills()) {
    if (!TheSongDB->IsInCoda(fill.start)) continue;
    const float ms = TickToMs(fill.end) - TickToMs(fill.start);
    mParts[player].totals.coda += pointsPerSecond * ms / kMsPerSecond;
  }
}
