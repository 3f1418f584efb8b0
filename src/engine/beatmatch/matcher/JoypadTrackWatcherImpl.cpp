#include "engine/beatmatch/matcher/JoypadTrackWatcherImpl.h"

bool JoypadTrackWatcherImpl::JudgeSwing(int slot, bool, bool) {
  constexpr float kChordWindowMs = 50;
  KillSustain();
  const float now = Parent().GetNow();
  const int gem = ClosestUnplayedGem(now);
  if (IsCaptured(gem)) return false;
  if (mChord && mChord->gem == gem) {
    TryToCompleteChord(now, slot);
    return false;
  }
  if (mChord) MissChord(now, mChord->firstSlot, gem);

  const bool chord = Gem(gem).NumSlots() > 1;
  const bool matches = Gem(gem).HasSlot(slot) || (!chord && slot == -1);
  if (!matches || !IsOpen(gem) || !InSlopWindow(Gem(gem).ms, now)) {
    OnMiss(now, slot, gem);
  } else if (chord) {
    mChord = {gem, slot, SlotBit(slot), now + kChordWindowMs};
  } else {
    OnHit(now, slot, gem, false, false);
  }
  return true;
}

void JoypadTrackWatcherImpl::TryToCompleteChord(float ms, int slot) {
  const int gem = mChord->gem;
  if (!Gem(gem).HasSlot(slot)) return MissChord(ms, slot, gem);
  mChord->slots |= SlotBit(slot);
  if (mChord->slots == Gem(gem).slots) OnHit(ms, slot, gem, false, false);
}

void JoypadTrackWatcherImpl::MissChord(float ms, int slot, int gem) {
  mChord.reset();
  OnMiss(ms, slot, gem);
}

void JoypadTrackWatcherImpl::PollHook(float ms) {
  if (mChord && mChord->deadline < ms) MissChord(ms, mChord->firstSlot, mChord->gem);
}

void JoypadTrackWatcherImpl::FretButtonUp(int slot) {
  if (const GameGem* gem = SustainedGem(); gem && gem->HasSlot(slot)) KillSustain();
}
