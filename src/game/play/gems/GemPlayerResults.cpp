// Hits, misses and passes, and what they do to the score and the crowd.

#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/math/SongTime.h"
#include "engine/obj/TaskMgr.h"
#include "engine/synth/Synth.h"
#include "engine/system/SystemConfig.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemTrack.h"

namespace {

/// A drummer may play freely until this close to the first gem.
constexpr int kFreestyleMarginTicks = kTicksPerBeat / 2;
/// A swing this far ahead of the next gem is held against the one before.
constexpr float kEarlySwingMs = 200;

}  // namespace

void GemPlayer::SeeGem(int track, float ms, int gem) {
  if (mTrack && track == GetTrackNum() && GetEnabledState() == kPlayerEnabled) mTrack->See(ms, gem);
  if (InDrumTrainer()) {
    const bool silentFill = !mMatcher->FillAudio() && IsGemInFill(gem);
    const Symbol message = silentFill ? "drum_trainer_play_fill" : "drum_trainer_play";
    Export(Message(message, GemAt(gem).LowestSlot()), false);
  }
  AddGhostScore(mGhostPointsPerGem);
}

void GemPlayer::Swing(int, int slot, float ms, bool down, bool shifted) {
  if (HasReachedEnd()) return mFinale.Swing(slot, ms);
  Export(Message("swing"));
  if (!shifted) (down ? EditStats().mStrummedDown : EditStats().mStrummedUp) = true;
  if (IsDrums() && slot == kKickSlot && TrackScene()) TrackScene()->KickSwing();
}

void GemPlayer::Hit(int, float ms, int gem, bool, bool tapped) {
  SetSendsUpdates(false);
  if (mTrack) mTrack->Hit(ms, gem, mMatcher->UsingAlternateButtons() ? 9 : 1);
  mGemStates[gem].hit = true;
  Export(Message("hit", GemAt(gem).LowestSlot(), gem));
  if (InCodaAt(GemAt(gem).tick)) {
    GetDuvi()->DealWithCodaGem(UserNum(), true, AllCodaGemsHit());
  } else {
    ScoreHit(ms, gem, tapped);
  }
  SendResultMsg(kOpHit);
  SetSendsUpdates(true);
}

void GemPlayer::ScoreHit(float ms, int index, bool tapped) {
  const GameGem& gem = GemAt(index);
  Player::Hit();
  BuildStreak();
  mLastHitMs = ms;
  CheckHeldNote(gem.ms);

  const int headPoints = gem.NumSlots() * TheScoring->GetHeadPoints(GetTrackType());
  const int multiplier = GetDuvi()->EnergyMultiplierAt(gem.ms) * GetIndividualMultiplier();
  AddPoints(static_cast<float>(headPoints * multiplier), false, false, true);
  if (gem.ignoreDuration) {
    UpdateCrowdMeter(1, index);
  } else {
    mHeldNote.emplace(GetTrackType(), index, gem);
  }
  PhraseCapturer().HandlePhraseNote(this, GetTrackNum(), index, true);
  mSolo.OnGem(index, true, tapped);
  TellTrainer("drum_trainer_unmute", index, gem.LowestSlot());
}

void GemPlayer::Miss(int, int slot, float ms, int gem) {
  const int tick = MsToTickI(ms + mMatcher->GetSyncOffset());
  if (HandleSpecialMissScenarios(slot, tick)) return;
  if (mTrack) mTrack->Miss(ms, gem, slot);
  if (IsGem(gem)) mGemStates[gem].missed = true;
  Penalize(tick, gem);
  if (InCodaAt(tick) && IsCodaMiss(tick)) GetDuvi()->DealWithCodaGem(UserNum(), false, false);
  Export(Message("miss", UserNum(), slot, gem));
  TellTrainer("drum_trainer_mute", gem, slot);
}

bool GemPlayer::IsPastLastGem() const { return !StateOf(NumGems() - 1).IsOpen() && !mHeldNote; }

bool GemPlayer::HandleSpecialMissScenarios(int slot, int tick) {
  const bool freestyle = HasReachedEnd() || CanFreestyle(tick);
  const bool afterLastGem = IsPastLastGem() && !InDrumTrainer();
  if (!freestyle && !afterLastGem) return false;
  if (IsDrums()) {
    PlayPad(slot);
  } else if (!freestyle) {
    Export(Message("miss", UserNum(), slot, kNoGem));
  }
  return true;
}

bool GemPlayer::CanFreestyle(int tick) const {
  if (InDrumTrainer()) {
    return TruncateToInt(TheTaskMgr->GetSongPos().totalTick) < mFreestyleEndTick;
  }
  if (NumGems() == 0) return true;
  return Behavior().canFreestyleBeforeGems && tick <= GemAt(0).tick - kFreestyleMarginTicks;
}

void GemPlayer::PlayPad(int slot) {
  const int bucket = mMatcher->GetVelocityBucket(slot);
  PlayDrum(mMatcher->GetVirtualSlot(slot), slot, VelocityBucketToDb(bucket), bucket);
}

void GemPlayer::PlayDrum(int drumSlot, int lane, float db, int velocityBucket) {
  if (!TrackScene()) return;
  TrackScene()->FillNote(lane, velocityBucket);
  mMatcher->PlayDrum(drumSlot, false, db);
}

void GemPlayer::Pass(int, float, int gem, bool currentTrack) {
  if (!currentTrack || !IsGem(gem)) return;
  const int tick = GemAt(gem).tick;
  if (InCodaAt(tick) && !IsNet() && !mMatcher->InCodaFreestyle(tick, true)) {
    ResetCodaPoints();
    GetDuvi()->DealWithCodaGem(UserNum(), false, false);
  }
  GemState& state = mGemStates[gem];
  if (mTrack && !state.ignored) mTrack->Pass(gem);
  if (!state.missed && !state.passed && !state.ignored) {
    state.passed = true;
    Penalize(tick, gem);
  } else if (IsEdgeOfMissedPhrase(gem)) {
    FailCommonPhrase(tick, gem);
  }
  TheSynth->Play("miss_whoosh");
  Export(Message("pass", gem), false);
  TellTrainer("drum_trainer_mute", gem, GemAt(gem).LowestSlot());
}

bool GemPlayer::IsEdgeOfMissedPhrase(int gem) const {
  const auto& phrases = TheSongDB->GetPhraseIDs(GetTrackNum());
  const auto isEdge = [&](int next) { return !IsGem(next) || phrases[next] != phrases[gem]; };
  return (mGemStates[gem].missed && isEdge(gem - 1)) || isEdge(gem + 1);
}

void GemPlayer::Ignore(int, float, int gem, int) {
  mSolo.OnGem(gem, false, false);
  if (mTrack) mTrack->Ignore(gem);
  if (InDrumTrainer() && InFillNow()) Export(Message("fill_pass", GemAt(gem).LowestSlot()));
}

void GemPlayer::Penalize(int tick, int gem) {
  if (InCodaAt(tick)) return SendResultMsg(kOpPenalize);
  const bool endsStreak = !IsNet() && GetCurrentStreak() > 0;
  SetSendsUpdates(false);
  EndStreak();
  UpdateCrowdMeter(0, gem);
  const bool early = IsGem(gem) && GemAt(gem).ms - TickToMs(tick) > kEarlySwingMs;
  FailCommonPhrase(tick, early ? gem - 1 : gem);
  FinishHeldNote();
  SendResultMsg(kOpPenalize);
  SetSendsUpdates(true);
  // That may be lost, and the next note may be long in coming.
  if (endsStreak) SendStreak();
  mSolo.OnGem(gem, false, false);
}

void GemPlayer::FailCommonPhrase(int tick, int gem) {
  PhraseCapturer().HandlePhraseNote(this, GetTrackNum(), gem, false);
  PhraseCapturer().Miss(this, GetTrackNum(), tick);
}

void GemPlayer::UpdateCrowdMeter(float result, int gem) {
  if (IsNet()) return;
  if (Crowd().IsActive() && !mFill.filling) {
    Crowd().Update(result, CrowdWeight(result, gem));
    CheckCrowdFailure();
  }
  SendUpdateCrowdMsg();
}

float GemPlayer::CrowdWeight(float result, int gem) {
  const float slotWeight = IsDrums() && IsGem(gem) ? DrumSlotWeight(GemAt(gem)) : 1;
  const bool reward = result > GetRawCrowdRating();
  const float weight = reward ? GetCrowdBoost() : slotWeight;
  if (SoloActive()) {
    return weight * (reward ? TheScoring->GetSoloGemReward() : TheScoring->GetSoloGemPenalty());
  }
  if (IsGem(gem) && TheSongDB->IsInPhrase(kCommonPhrase, GetTrackNum(), gem)) {
    return weight * (reward ? TheScoring->GetUnisonReward() : TheScoring->GetUnisonPenalty());
  }
  return weight;
}

float GemPlayer::DrumSlotWeight(const GameGem& gem) {
  const DataArray* table = SystemConfig("scoring", "crowd", "drum_slot_weights");
  const auto* mix = mConductor->GetSongData()->GetSubmixes(GetTrackNum())->InfoAt(gem.tick);
  if (mix && mix->tick <= gem.tick) mDrumWeightRow = Symbol(mix->value);
  if (mDrumWeightRow.Null()) mDrumWeightRow = table->Find<Symbol>("default_weights");

  const DataArray* row = table->FindArray(mDrumWeightRow, false);
  const DataArray* weights = row ? row->Node(1).LiteralArray() : nullptr;
  return weights && IsLane(gem.LowestSlot()) ? weights->Float(gem.LowestSlot()) : 1;
}

void GemPlayer::SwingAtHopo(int, float, int) { HandleType(Message("swingAtHopo")); }

void GemPlayer::Hopo(int, float, int) { Export(Message("hopo")); }

void GemPlayer::SetFret(int slot, bool down) {
  if (IsDrums()) return;
  if (mTrack) mTrack->SetFretButtonPressed(slot, down);
  Export(Message(down ? "fret_down" : "fret_up", slot), false);
}

bool GemPlayer::IsGemInFill(int gem) const {
  return IsGem(gem) && Fills().FillAt(GemAt(gem).tick, false);
}

void GemPlayer::TellTrainer(Symbol message, int gem, int slot) {
  if (InDrumTrainer() && !IsGemInFill(gem)) Export(Message(message, slot), false);
}
