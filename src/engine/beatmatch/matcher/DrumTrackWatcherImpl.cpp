#include "engine/beatmatch/matcher/DrumTrackWatcherImpl.h"

#include <cstdlib>
#include <tuple>

#include "engine/beatmatch/chart/SongData.h"
#include "engine/beatmatch/matcher/DrumPlayer.h"

bool gKickAutoplay = false;

namespace {

constexpr int kKickSlot = 0;

}  // namespace

bool DrumTrackWatcherImpl::JudgeSwing(int slot, bool, bool bounce) {
  constexpr float kTogetherMs = 20;
  KillSustain();
  if (slot == kKickSlot && PlaysKicksAt(Parent().GetTick())) return false;
  const float now = Parent().GetNow();
  int first = Gems().ClosestMarkerIdx(ChartTime(now));
  int last = first;
  const float time = Gem(first).ms;
  while (first > 0 && Gem(first - 1).ms >= time - kTogetherMs) --first;
  while (last + 1 < Gems().NumGems() && Gem(last + 1).ms <= time + kTogetherMs) ++last;
  if (IsCaptured(last)) return false;

  const int gem = RelevantGem(first, last, slot);
  if (!InSlopWindow(Gem(gem).ms, now) || !IsOpen(gem) || Gem(gem).LowestSlot() != slot) {
    return MissUnlessBounce(now, slot, gem, bounce);
  }
  OnHit(now, slot, gem, false, false);
  return true;
}

int DrumTrackWatcherImpl::RelevantGem(int first, int last, int slot) const {
  // Its own pad wins, played or not; then unplayed gems; then the nearest pad.
  const auto rank = [&](int gem) {
    const int distance = std::abs(Gem(gem).LowestSlot() - slot);
    return std::tuple(distance != 0, distance != 0 && IsPlayed(gem), distance);
  };
  int best = first;
  for (int gem = first + 1; gem <= last; ++gem) {
    if (rank(gem) < rank(best)) best = gem;
  }
  return best;
}

int DrumTrackWatcherImpl::NextGemAfter(int gem, bool limited) const {
  constexpr int kTogetherTicks = 10;
  constexpr int kLimitedGroups = 2;
  int groups = 0;
  for (int next = gem + 1; next < Gems().NumGems(); ++next) {
    groups += Gem(next).tick - Gem(next - 1).tick > kTogetherTicks;
    if (limited && groups > kLimitedGroups) return gem + 1;
    if (Gem(next).LowestSlot() == Gem(gem).LowestSlot()) return next;
  }
  return kNoGem;
}

bool DrumTrackWatcherImpl::PlaysKicksAt(int tick) const {
  return gKickAutoplay && State().isCurrentTrack && State().enabled && !State().cheating &&
         !Parent().InCodaFreestyle(tick, true) && !Parent().InFill(tick, true);
}

bool DrumTrackWatcherImpl::IsGamesKick(int gem) const {
  return Gem(gem).LowestSlot() == kKickSlot && IsOpen(gem) && PlaysKicksAt(Gem(gem).tick);
}

void DrumTrackWatcherImpl::PollHook(float ms) {
  if (mNextKickGem == kNoGem) mNextKickGem = State().lastPassed + 1;
  while (mNextKickGem < Gems().NumGems() && Gem(mNextKickGem).ms <= ChartTime(ms)) {
    const int gem = mNextKickGem++;
    if (IsGamesKick(gem)) HitGem(ms, gem, false, false);
  }
}

void DrumFillTrackWatcherImpl::FillSwing(int tick, int slot, int gem, bool fillComplete) {
  if (gem != kNoGem && Song().GetFakeHitGemsInFill()) HitGem(Parent().GetNow(), gem, false, false);
  const bool inLane = Fills().LanesAt(tick) & SlotBit(slot);
  if (inLane) {
    ++mFillHits;
    const bool closingCrash = fillComplete && slot == kSampleCrash;
    PlayPad(slot, closingCrash ? slot : Parent().GetVirtualSlot(slot));
  }
  Send(&BeatMatchSink::FillSwing, Track(), mFillHits, slot, tick, inLane && gem != kNoGem,
       fillComplete);
}

void DrumFillTrackWatcherImpl::PlayPad(int slot, int sample) const {
  Parent().PlayDrum(sample, true, VelocityBucketToDb(Parent().GetVelocityBucket(slot)));
}

void DrumFillTrackWatcherImpl::RegisterFill(int endTick) {
  Send(&BeatMatchSink::FillComplete, mFillHits, endTick);
  ResetFill();
}

void DrumFillTrackWatcherImpl::ResetFill() {
  if (std::exchange(mFillHits, 0) != 0) Send(&BeatMatchSink::FillReset);
}
