// Solos, and the finale after the song.

#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/math/SongTime.h"
#include "engine/world/venue/WorldDir.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/song/SongDB.h"
#include "game/track/panel/TrackPanel.h"

namespace {

/// Other consoles hear of one finale swing in this many of the fastest.
constexpr float kFinaleSwingsPerMessage = 4;

}  // namespace

std::optional<Extent> GemPlayer::SoloAt(int tick) const {
  Extent solo;
  if (!TheSongDB->GetPhraseExtents(kSoloPhrase, GetTrackNum(), tick, solo.start, solo.end)) {
    return std::nullopt;
  }
  if (!TheGameMode->Rules().isPractice) return solo;
  const Extent range = TheGameConfig->PracticeRange();
  if (tick >= range.end) return std::nullopt;
  return Extent{std::max(solo.start, range.start), std::min(solo.end, range.end)};
}

void GemPlayer::CheckSolo(float ms) {
  if (!Behavior().hasSolos) return;
  const std::optional<Extent> solo = SoloAt(MsToTickI(ms));
  if (solo && !mSolo.startTick) {
    if (GetEnabledState() != kPlayerEnabled) {
      mSolo.voided = true;
    } else if (!IsNet() && !mSolo.active) {
      StartSolo();
    }
    mSolo.active = true;
    mSolo.startTick = solo->start;
  } else if (!solo && mSolo.startTick) {
    // The last gem may still be hit a little after the solo's end.
    if (!mSolo.voided && !GetSoloData(*mSolo.startTick).finished) return;
    if (!mSolo.voided && !IsNet()) SoloEnd();
    mSolo = {};
  }
}

void GemPlayer::StartSolo() {
  LocalSoloStart();
  HandleType(Message("send_solo_start"));
}

void GemPlayer::HandleSoloGem(int gem, bool hit, bool soloButtons) {
  if (!Behavior().hasSolos || IsNet() || mSolo.voided) return;
  if (!IsGem(gem) || !TheSongDB->IsInPhrase(kSoloPhrase, GetTrackNum(), gem)) return;
  const SoloScore score = GetSoloData(GemAt(gem).tick);
  if (!mSolo.active) {
    if (score.hits == 0 || score.finished) return;
    StartSolo();
  }
  mSolo.soloButtonsOnly &= soloButtons;
  if (!hit) return;
  LocalSoloHit(score.percent);
  HandleType(Message("send_solo_hit", score.percent));
}

GemPlayer::SoloScore GemPlayer::GetSoloData(int tick) const {
  SoloScore score;
  const std::optional<Extent> solo = SoloAt(tick);
  if (!solo) return score;
  const GameGemInfoList* played =
      mConductor->GetSongData()->GetGemInfoList(GetTrackNum(), UserNum());
  int gem = TheSongDB->GetGemList(GetTrackNum())->ClosestMarkerIdxAtOrAfterTick(solo->start);
  for (; IsGem(gem) && GemAt(gem).tick < solo->end; ++gem) {
    if (TheGameMode->Rules().separateParts && !GemAt(gem).PlayableBy(GetSlot())) continue;
    ++score.gems;
    score.hits += played->IsPlayed(gem) || mGemStates[gem].ignored;
    score.finished &= !mGemStates[gem].IsOpen();
  }
  if (score.gems > 0) score.percent = score.hits * 100 / score.gems;
  return score;
}

void GemPlayer::SoloEnd() {
  const SoloScore score = GetSoloData(*mSolo.startTick);
  LocalSoloEnd(score.percent, score.gems);
  HandleType(Message("send_solo_end", score.percent, score.gems));
}

void GemPlayer::LocalSoloStart() {
  if (HasLeft() || GetDuvi()->MainPerformer()->IsGameOver()) return;
  mSolo.active = mSolo.soloButtonsOnly = true;
  if (DuviTrack* track = GetDuviTrack()) track->SoloStart();
}

void GemPlayer::LocalSoloHit(int percent) {
  if (DuviTrack* track = GetDuviTrack()) track->SoloHit(percent);
}

void GemPlayer::LocalSoloEnd(int percent, int gems) {
  if (!TheGameMode->Rules().hasTrack) return;
  const SoloAward award = TheScoring->GetSoloAward(percent, "guitar");
  const int bonus = award.pointsPerGem * gems;
  if (GetTrackPanelDir() && GetDuviTrack()) {
    GetTrackPanelDir()->SoloEnd(GetDuviTrack(), bonus, award.name);
  }
  AddBonusPoints(bonus);
  EditStats().UpdateBestSolo(percent);
  if (percent == 100 && mSolo.soloButtonsOnly) EditStats().mPerfectSoloWithSoloButtons = true;
  mSolo.active = mSolo.soloButtonsOnly = false;
}

void GemPlayer::FinaleSwing(int slot, float ms) {
  if (IsNet() || !IsLane(slot)) return;
  const auto isRecent = [&](float thenMs, float span) {
    return thenMs != 0 && ms <= thenMs + span;
  };
  if (isRecent(mFinale.swingMs[slot], mSettings.finaleSwingMs)) return;
  mFinale.swingMs[slot] = ms;
  LocalFinaleSwing(slot);
  if (DuviTrack* track = GetDuviTrack()) track->ClearFinaleHelp();

  if (isRecent(mFinale.sentMs[slot], kFinaleSwingsPerMessage * mSettings.finaleSwingMs)) return;
  mFinale.sentMs[slot] = ms;
  HandleType(Message("send_finale_hit", slot));
}

void GemPlayer::LocalFinaleSwing(int slot) {
  if (!IsLane(slot) || !TheWorld) return;
  const Symbol swing(MakeString("endgame_swing_%s_%d", TrackTypeToSym(GetTrackType()), slot));
  TheWorld->Handle(Message(swing), false);
}
