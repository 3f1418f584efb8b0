#include "game/play/gems/Solo.h"

#include <algorithm>

#include "engine/math/SongTime.h"
#include "game/band/setup/GameConfig.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/panel/TrackPanelDirBase.h"
#include "game/hud/track/DuviTrack.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/song/SongDB.h"
#include "game/track/panel/TrackPanel.h"

void Solo::Reset() {
  mStartTick.reset();
  mOpen = mVoided = mSoloButtonsOnly = false;
}

std::optional<Extent> Solo::SoloAt(int tick) const {
  Extent solo;
  if (!TheSongDB->GetPhraseExtents(kSoloPhrase, mPlayer.GetTrackNum(), tick, solo.start,
                                   solo.end)) {
    return std::nullopt;
  }
  if (!TheGameMode->Rules().isPractice) return solo;
  const Extent range = TheGameConfig->PracticeRange();
  if (tick >= range.end) return std::nullopt;
  return Extent{std::max(solo.start, range.start), std::min(solo.end, range.end)};
}

void Solo::Poll(float ms) {
  if (!mPlayer.Behavior().hasSolos) return;
  const std::optional<Extent> solo = SoloAt(MsToTickI(ms));
  // The next one may begin where this one ends.
  if (mStartTick && (!solo || solo->start != *mStartTick)) {
    // The last gem may still be hit a little after the solo's end.
    if (!mVoided && !ScoreAt(*mStartTick).finished) return;
    if (!mVoided && !mPlayer.IsNet()) Close();
    Reset();
  }
  if (!solo || mStartTick) return;
  if (mPlayer.GetEnabledState() != kPlayerEnabled) {
    mVoided = true;
  } else if (!mPlayer.IsNet() && !mOpen) {
    Open();
  }
  mOpen = true;
  mStartTick = solo->start;
}

void Solo::Open() {
  Start();
  mPlayer.HandleType(Message("send_solo_start"));
}

void Solo::Close() {
  const Score score = ScoreAt(*mStartTick);
  End(score.percent, score.gems);
  mPlayer.HandleType(Message("send_solo_end", score.percent, score.gems));
}

void Solo::OnGem(int gem, bool hit, bool soloButtons) {
  if (!mPlayer.Behavior().hasSolos || mPlayer.IsNet() || mVoided) return;
  if (!mPlayer.IsGem(gem) || !TheSongDB->IsInPhrase(kSoloPhrase, mPlayer.GetTrackNum(), gem)) {
    return;
  }
  const Score score = ScoreAt(mPlayer.GemAt(gem).tick);
  if (!mOpen) {
    if (score.hits == 0 || score.finished) return;
    Open();
  }
  mSoloButtonsOnly &= soloButtons;
  if (!hit) return;
  ShowPercent(score.percent);
  mPlayer.HandleType(Message("send_solo_hit", score.percent));
}

Solo::Score Solo::ScoreAt(int tick) const {
  Score score;
  const std::optional<Extent> solo = SoloAt(tick);
  if (!solo) return score;
  const GameGemList* gems = TheSongDB->GetGemList(mPlayer.GetTrackNum());
  int gem = gems->ClosestMarkerIdxAtOrAfterTick(solo->start);
  for (; mPlayer.IsGem(gem) && mPlayer.GemAt(gem).tick < solo->end; ++gem) {
    const bool isOthers =
        TheGameMode->Rules().separateParts && !mPlayer.GemAt(gem).PlayableBy(mPlayer.GetSlot());
    if (isOthers) continue;
    ++score.gems;
    score.hits += mPlayer.HasDealtWithGem(gem);
    score.finished &= !mPlayer.IsGemOpen(gem);
  }
  if (score.gems > 0) score.percent = score.hits * 100 / score.gems;
  return score;
}

void Solo::Start() {
  if (mPlayer.HasLeft() || mPlayer.GetDuvi()->MainPerformer()->IsGameOver()) return;
  mOpen = mSoloButtonsOnly = true;
  if (DuviTrack* track = mPlayer.GetDuviTrack()) track->SoloStart();
}

void Solo::ShowPercent(int percent) const {
  if (DuviTrack* track = mPlayer.GetDuviTrack()) track->SoloHit(percent);
}

void Solo::End(int percent, int gems) {
  if (!TheGameMode->Rules().hasTrack) return;
  const SoloAward award = TheScoring->GetSoloAward(percent, "guitar");
  const int bonus = award.pointsPerGem * gems;
  if (GetTrackPanelDir() && mPlayer.GetDuviTrack()) {
    GetTrackPanelDir()->SoloEnd(mPlayer.GetDuviTrack(), bonus, award.name);
  }
  mPlayer.AddBonusPoints(bonus);
  mPlayer.RecordSolo(percent, mSoloButtonsOnly);
  mOpen = mSoloButtonsOnly = false;
}
