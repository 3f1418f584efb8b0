#include "engine/beatmatch/matcher/GuitarTrackWatcherImpl.h"

bool GuitarTrackWatcherImpl::JudgeSwing(int slot, bool strum, bool bounce) {
  const float now = Parent().GetNow();
  const int tick = TickAt(ChartTime(now));
  const bool free = Parent().InCodaFreestyle(tick, true);
  const SwingInfo swing{now, slot, strum, bounce && !free, free};
  if (!strum && ((Parent().InCoda(tick) && !free) || mFinishTime == now)) return false;

  const int closest = Gems().ClosestMarkerIdx(ChartTime(now));
  const int gem = ClosestUnplayedGem(now);
  if (!IsOpen(closest) && closest == mHopoGem) {
    mHopoGem = kNoGem;
    Send(&BeatMatchSink::SwingAtHopo, Track(), now, gem);
    return false;
  }

  const auto countsAt = [&](int at) { return strum || free || Parent().InSolo(at); };
  if (IsCaptured(gem) || !countsAt(Gem(gem).tick)) return false;
  if (!InSlopWindow(Gem(gem).ms, now)) {
    if (IsHarmlessTap(swing, gem) || !countsAt(tick)) return false;
  } else if (IsOpen(gem)) {
    return SwingAtGem(swing, gem);
  }
  return MissUnlessBounce(now, slot, gem, swing.bounce);
}

bool GuitarTrackWatcherImpl::SwingAtGem(const SwingInfo& swing, int gem) {
  const bool chord = Gem(gem).NumSlots() > 1;
  if (chord ? mFretMask == Gem(gem).slots : swing.slot == Gem(gem).LowestSlot()) {
    OnHit(swing.ms, swing.slot, gem, false, !swing.strum);
    if (!swing.strum) mHopoGem = gem;
    return true;
  }
  if (swing.strum && mPending && !swing.bounce) MissPendingStrum(swing.ms);
  if (!swing.strum && !chord) {
    OnMiss(swing.ms, swing.slot, gem);
    return true;
  }
  if (IsHarmlessTap(swing, gem)) return false;
  const bool afterHopo = mHopoGem != kNoGem && mHopoGem == gem - 1;
  mPending = {gem, swing.slot, swing.ms + kHopoSlop, afterHopo || swing.bounce};
  return true;
}

// Pressing a fret below one that is held, or one of the coming chord, is only getting ready.
bool GuitarTrackWatcherImpl::IsHarmlessTap(const SwingInfo& swing, int gem) const {
  return !swing.strum && !swing.inFreeLanes &&
         (HasFretAbove(swing.slot) || Gem(gem).HasSlot(swing.slot));
}

// Lower frets may stay down under a single note, but a chord must be exact.
bool GuitarTrackWatcherImpl::FretsMatch(int gem, int slot) const {
  return Gem(gem).slots == mFretMask || Gem(gem).slots == SlotBit(slot);
}

bool GuitarTrackWatcherImpl::CanHopo(int gem) const {
  return Gem(gem).noStrum && gem > 0 && State().lastHitGem == gem - 1 && State().lastWasHit &&
         IsPlayed(gem - 1);
}

float GuitarTrackWatcherImpl::Slop(int gem) const {
  return TrackWatcherImpl::Slop(gem) + (CanHopo(gem) ? kHopoSlop : 0);
}

void GuitarTrackWatcherImpl::NonStrumSwing(int slot, bool down) {
  const float now = Parent().GetNow();
  if (Gems().Empty() || mLastHitTime == now) return;
  const int gem = ClosestUnplayedGem(now);
  if (IsCaptured(gem) || !CanHopo(gem) || !IsOpen(gem) || gem == mHopoFailedGem) return;
  const float late = ChartTime(now) - Gem(gem).ms;
  if (late < -BaseSlop() || late > BaseSlop() + kHopoSlop) return;

  const bool chord = Gem(gem).NumSlots() > 1;
  if (chord ? mFretMask == Gem(gem).slots : Gem(gem).HasSlot(slot) && !HasFretAbove(slot)) {
    OnHit(now, slot, gem, true, false);
  } else if (const int tick = TickAt(now); Parent().InFill(tick, true)) {
    FillSwing(tick, slot, kNoGem, false);
  } else if (down && !HasFretAbove(slot) && !Gem(gem).HasSlot(slot)) {
    mHopoFailedGem = gem;
  }
}

void GuitarTrackWatcherImpl::FretButtonDown(int slot) {
  mFretMask |= SlotBit(slot);
  if (const GameGem* gem = SustainedGem();
      gem && (gem->NumSlots() > 1 || slot > gem->LowestSlot())) {
    KillSustain();
  }
  TryToFinishSwing(slot);
}

void GuitarTrackWatcherImpl::FretButtonUp(int slot) {
  mFretMask &= ~SlotBit(slot);
  if (const GameGem* gem = SustainedGem(); gem && (gem->slots & ~mFretMask)) KillSustain();
  TryToFinishSwing(HighestFret());
}

void GuitarTrackWatcherImpl::TryToFinishSwing(int slot) {
  const float now = Parent().GetNow();
  if (!State().enabled || !mPending || now >= mPending->deadline) return;
  const int gem = mPending->gem;
  if (FretsMatch(gem, slot)) {
    OnHit(now, slot, gem, false, false);
    if (Gem(gem).noStrum) Send(&BeatMatchSink::SwingAtHopo, Track(), now, gem);
    mFinishTime = now;
  } else if (mFretMask & ~Gem(gem).slots) {
    MissPendingStrum(now);
  }
}

void GuitarTrackWatcherImpl::MissPendingStrum(float ms) {
  const PendingStrum strum = *std::exchange(mPending, std::nullopt);
  OnMiss(ms, strum.slot, strum.gem);
}

void GuitarTrackWatcherImpl::PollHook(float ms) {
  if (mPending && mPending->deadline < ms) {
    mPending->forgiven ? mPending.reset() : MissPendingStrum(ms);
  }
  if (mHopoGem != kNoGem && !InSlopWindow(Gem(mHopoGem).ms, ms)) {
    Send(&BeatMatchSink::Hopo, Track(), ms, std::exchange(mHopoGem, kNoGem));
  }
}

void GuitarTrackWatcherImpl::JumpHook(float) {
  mPending.reset();
  mFinishTime.reset();
  mHopoGem = mHopoFailedGem = kNoGem;
}

void GuitarTrackWatcherImpl::HitGemHook(float ms, int gem, bool hopo) {
  if (hopo) mHopoGem = gem;
  mLastHitTime = ms;
  mPending.reset();
}
