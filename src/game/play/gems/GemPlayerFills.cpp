// Drum fills and the coda.

#include "engine/beatmatch/conductor/BeatMaster.h"
#include "engine/beatmatch/conductor/MasterAudio.h"
#include "engine/beatmatch/matcher/BeatMatcher.h"
#include "engine/math/SongTime.h"
#include "game/band/setup/GameMode.h"
#include "game/hud/SongClock.h"
#include "game/hud/track/DuviTrack.h"
#include "game/hud/track/GemTrackDir.h"
#include "game/play/ensemble/Duvi.h"
#include "game/play/gems/GemPlayer.h"
#include "game/play/song/SongDB.h"
#include "game/track/gems/GemTrack.h"

namespace {

/// A count of hits so high that the track shows no progress towards the crash.
constexpr int kNoCrashProgress = 100;
/// A gem this soon after a fill is still part of it.
constexpr int kFillOverhangTicks = 30;
/// A swing this soon after the coda's free playing is forgiven.
constexpr int kCodaGraceTicks = kTicksPerBeat / 2;

}  // namespace

const FillInfo& GemPlayer::Fills() const {
  return *mConductor->GetSongData()->GetFillInfo(GetTrackNum());
}

void GemPlayer::EnableFills(float msFromNow) {
  mMatcher->SetFillsEnabled(MsToTickI(GetSongMs() + msFromNow));
}

void GemPlayer::DisableFills() { mMatcher->SetFillsEnabled(false); }

void GemPlayer::EnableDrumFills(bool enable) {
  if (InCoda()) return;  // The free ending needs no energy.
  if (!enable) return DisableFills();
  if (!TrackScene()) return;
  // Gems that are on the screen already stay as they are.
  EnableFills(TrackScene()->TopSeconds() * kMsPerSecond);
  mTrack->ResetFills(true);
}

bool GemPlayer::FillsEnabled(int tick) const {
  return TheSongDB->IsInCoda(tick) || mMatcher->FillsEnabled(tick);
}

void GemPlayer::ForceFill(bool force) {
  mFill.forced = force;
  mMatcher->ForceFill(force);
}

bool GemPlayer::InFillNow() const {
  return IsDrums() && (CurrentTick() <= mFill.lastSwingTick || mMatcher->InFillNow());
}

void GemPlayer::FillSwing(int, int fillHits, int slot, int tick, bool onGem, bool complete) {
  if (IsNet()) return;
  ++EditStats().mFillHitCount;
  if (fillHits >= 0) FillInProgress(fillHits, slot);
  PopupHelp(InCoda() ? "rock_ending" : "fill", false);
  const int codaStart = TheSongDB->GetCodaStartTick();
  if (!InCoda() && codaStart >= 0 && codaStart - tick < kTicksPerBeat)
    mFill.hits = kNoCrashProgress;
  mFill.lastSwingTick = tick;

  if (InDrumTrainer() && !mMatcher->FillAudio()) {
    TrainerFillSwing(slot, onGem, complete);
  } else if (mTrack && IsLane(slot)) {
    ShowFillHit(slot);
  }
}

void GemPlayer::TrainerFillSwing(int slot, bool onGem, bool complete) {
  if (complete) {
    const int bucket = mMatcher->GetVelocityBucket(slot);
    const int drumSlot = slot == kCrashSlot ? kCrashSlot : mMatcher->GetVirtualSlot(slot);
    Export(Message("drum_trainer_unmute", drumSlot), false);
    PlayDrum(drumSlot, slot, VelocityBucketToDb(bucket), bucket);
  } else if (onGem) {
    Export(Message("fill_hit", slot), false);
  } else {
    if (mTrack) mTrack->Miss(SongClockMs(), kNoGem, slot);
    Export(Message("miss", UserNum(), slot, kNoGem));
    Export(Message("fill_miss", slot), false);
  }
}

void GemPlayer::FillInProgress(int fillHits, int slot) {
  if (InCoda() && fillHits >= 0) {
    ScoreCodaSwing(slot);
  } else {
    SetFilling(fillHits > 0, TruncateToInt(PollPos().totalTick));
  }
}

void GemPlayer::SetFilling(bool filling, int tick) {
  if (filling == mFill.filling) return;
  if (!IsNet()) HandleType(Message("send_fill", filling));
  mFill.filling = filling;
  if (filling) {
    if (!IsNet()) Audio().FadeOutDrums(GetTrackNum());
    mFill.hits = InDrumTrainer() ? kNoCrashProgress : 0;
  } else {
    if (!IsNet()) Audio().RestoreDrums(GetTrackNum());
    IgnoreGemsUntil(tick);
  }
  if (InDrumTrainer()) Export(Message(filling ? "trainer_enter_fill" : "trainer_exit_fill"), false);
}

void GemPlayer::IgnoreGemsUntil(int tick) {
  const int lastTick = tick + kFillOverhangTicks;
  int gem = TheSongDB->GetGemList(GetTrackNum())->ClosestMarkerIdxAtOrAfterTick(lastTick);
  if (!IsGem(gem)) return;
  if (GemAt(gem).tick > lastTick) --gem;
  for (; gem >= 0 && mGemStates[gem].IsOpen(); --gem) mGemStates[gem].ignored = true;
}

void GemPlayer::ShowFillHit(int slot) {
  ++mFill.hits;
  LocalShowFillHit(slot, mMatcher->GetVelocityBucket(slot), InCoda());
  SendFillHitMsg(slot, mFill.hits, InCoda());
}

void GemPlayer::LocalShowFillHit(int slot, int velocityBucket, bool inCoda) {
  Export(Message("fill_hit", slot), false);
  GemTrackDir* scene = TrackScene();
  if (!scene) return;
  scene->FillNote(slot, velocityBucket);
  if (mFill.hits <= mSettings.crashFillHits && !InCoda() && !inCoda) scene->FillHit(mFill.hits);
  scene->Mash(slot);
  if (InCoda()) scene->Mash(slot);
}

void GemPlayer::FillComplete(int fillHits, int tick) {
  if (Behavior().fillsDeployDuviEnergy && TheGameMode->Rules().enableStarPower &&
      fillHits > mSettings.crashFillHits) {
    if (TrackScene()) TrackScene()->CrashFill();
    DeployDuviEnergyIfPossible();
  }
  if (mTrack) mTrack->RemoveCrash(tick);
  if (InDrumTrainer()) Export(Message("trainer_crash_fill"), false);
  SetFilling(false, tick);
}

void GemPlayer::FillReset() {
  FillInProgress(-1, 0);
  mCoda.RefillLanes();
  // It also puts out the rails of a solo.
  if (mTrack && GetDuviTrack() && !mSolo.IsOpen()) GetDuviTrack()->FillReset();
}

void GemPlayer::EnterCoda() {
  if (!TheGameMode->Rules().hasTrack) return;
  Player::EnterCoda();
  mMatcher->EnterCoda();
  PopupHelp("rock_ending", true);
  if (mTrack) mTrack->SetInCoda(true);
}

void GemPlayer::ScoreCodaSwing(int slot) {
  if (!IsLane(slot)) return;
  // On drums all lanes are one.
  const bool byLane = Behavior().requireAllCodaLanes;
  if (!GetDuvi()->IsCodaBlown()) mCoda.Hit(byLane ? slot : 0, PollMs(), byLane ? 1 : kNumLanes);
  HandleType(Message("send_coda_hit", mCoda.Get(), slot));
}

bool GemPlayer::InCodaAt(int tick) const { return InCoda() && TheSongDB->IsInCoda(tick); }

bool GemPlayer::IsCodaMiss(int tick) const {
  FillExtent freestyle;
  if (!Fills().NextFillExtents(TheSongDB->GetCodaStartTick(), freestyle)) return true;
  FillExtent next;
  if (Fills().NextFillExtents(tick, next) && next == freestyle) return false;
  return !Fills().FillAt(tick - kCodaGraceTicks, false);
}

bool GemPlayer::AllCodaGemsHit() const {
  if (TheSongDB->GetCodaStartTick() < 0) return false;
  for (int gem = NumGems() - 1; gem >= 0; --gem) {
    const int tick = GemAt(gem).tick;
    if (!TheSongDB->IsInCoda(tick) || Fills().FillAt(tick, true)) break;
    if (GemAt(gem).PlayableBy(GetSlot()) && !WasHit(gem)) return false;
  }
  return true;
}

bool GemPlayer::GetCodaFreestyleExtents(Extent& extent) const {
  const std::span<const FillExtent> fills = Fills().Fills();
  if (fills.empty() || !TheSongDB->IsInCoda(fills.back().start)) return false;
  extent = {fills.back().start, fills.back().end};
  return true;
}

void GemPlayer::AddCodaPoints() {
  AddPoints(static_cast<float>(mCoda.Take()), false, false, false);
}
