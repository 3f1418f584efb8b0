#include "engine/beatmatch/matcher/TrackWatcherImpl.h"

#include <algorithm>
#include <cmath>

#include "engine/beatmatch/chart/SongData.h"
#include "engine/beatmatch/matcher/PhraseCatcher.h"
#include "engine/beatmatch/matcher/Playback.h"
#include "engine/math/Rand.h"
#include "engine/math/Scalar.h"

namespace {

/// The lane whose crash ends a drum fill.
constexpr int kFillClosingSlot = 4;

}  // namespace

template <class... Args>
void TrackWatcherImpl::Record(float ms, std::string_view command, const Args&... args) const {
  if (mSetup.player == 0 && mState.isCurrentTrack) {
    TheBeatMatchOutput->Record(mSetup.player, ms, command, args...);
  }
}

TrackWatcherImpl::TrackWatcherImpl(const TrackWatcherSetup& setup)
    : mSetup(setup),
      mGems(*setup.songData->GetGemList(setup.track)),
      mGemStates(*setup.songData->GetGemInfoList(setup.track, setup.player)) {
  const DataArray* config = setup.config;
  config->FindData("slop", mSlop, false);
  config->FindData("cheat_error", mState.autoplayErrorRange, false);
  config->FindData("pitch_bend_range", mPitchBendRange, false);
  config->FindData("ms_to_full_pitch_bend", mMsToFullPitchBend, false);
  config->FindData("can_switch_tracks", mCanSwitchTracks, false);
  if (DataArrayPtr percentages; config->FindData("autoplay_accuracy", percentages, false)) {
    mAutoplayAccuracy = percentages->Float(setup.player) / 100;
  }
  EndSustainedNote();
  DrawAutoplayError();
}

const FillInfo& TrackWatcherImpl::Fills() const { return *Song().GetFillInfo(Track()); }

int TrackWatcherImpl::TickAt(float ms) const {
  return TruncateToInt(Song().GetTempoMap()->TimeToTick(ms));
}

bool TrackWatcherImpl::InSlopWindow(float gemTime, float ms) const {
  return std::abs(ChartTime(ms) - gemTime) <= mSlop;
}

int TrackWatcherImpl::ClosestUnplayedGem(float ms) const {
  const int closest = mGems.ClosestMarkerIdx(ChartTime(ms));
  return IsOpen(closest) ? closest : std::min(closest + 1, mGems.NumGems() - 1);
}

int TrackWatcherImpl::NextGemAfter(int gem, bool) const {
  return gem + 1 < mGems.NumGems() ? gem + 1 : kNoGem;
}

// The passing of time

void TrackWatcherImpl::Poll(float ms) {
  if (!mState.isCurrentTrack && !mCanSwitchTracks) return;
  const int tick = TickAt(ms);
  if (const GameGem* gem = SustainedGem(); gem && gem->EndMs() < ms) EndSustainedNote();
  if (mState.isCurrentTrack) CheckForAutoplay(ms, tick);
  CheckForPasses(ms);
  CheckForGemsSeen(ms);
  CheckForPitchBend(ms);
  CheckForCodaLanes(tick);
  PollHook(ms);
}

void TrackWatcherImpl::Enable(bool on) {
  if (on && !mState.enabled) mState.enabledMs = ChartTime(Parent().GetNow());
  mState.enabled = on;
}

void TrackWatcherImpl::Jump(float ms) {
  mState.enabledMs = 0;
  mGemStates.Reset();
  EndSustainedNote();
  mState.captureEnd = mState.lastHitGem = kNoGem;
  mState.nextAutoplayGem = mGems.NumGemsBefore(ChartTime(ms));
  mState.lastPassed = mState.lastSeen = mState.nextAutoplayGem - 1;
  mLastCodaSwingTime = 0;
  mFinishedFillEnd = -1;
  JumpHook(ms);
}

void TrackWatcherImpl::CheckForAutoplay(float ms, int tick) {
  constexpr float kCheatCodaSwingFrequency = 80;
  if (Parent().InCodaFreestyle(tick, true)) {
    if (mState.cheating && mState.autoplayCoda &&
        ms - mLastCodaSwingTime > kCheatCodaSwingFrequency) {
      CodaSwing(tick, 0);
      mLastCodaSwingTime = ms;
    }
    return;
  }
  // The cursor moves even while a person plays, so that autoplay can take over at any moment.
  while (mState.nextAutoplayGem < mGems.NumGems() &&
         ChartTime(ms) + mState.autoplayError > mGems.TimeAt(mState.nextAutoplayGem)) {
    const int gem = mState.nextAutoplayGem++;
    if (!mState.cheating) continue;
    if (!mState.enabled || !Playable(gem)) {
      SendIgnore(ms, gem);
    } else if (!IsPlayed(gem) && RandomFloat() < mAutoplayAccuracy) {
      HitGem(ms, gem, false, false);
    }
  }
}

void TrackWatcherImpl::DrawAutoplayError() {
  const int range = mState.autoplayErrorRange;
  mState.autoplayError = range > 0 ? RandomInt(-range, range) : 0;
}

void TrackWatcherImpl::CheckForPasses(float ms) {
  while (mState.lastPassed + 1 < mGems.NumGems()) {
    const int gem = mState.lastPassed + 1;
    if (!GemCanBePassed(gem) || !IsPastDue(gem, ms)) return;
    mState.lastPassed = gem;
    if (!IsPlayed(gem) && Gem(gem).tick > mFinishedFillEnd) {
      if (Playable(gem) && mState.enabled && mGems.TimeAt(gem) >= mState.enabledMs) {
        OnPass(ms, gem);
      } else if (Playable(gem) || mState.isCurrentTrack) {
        SendIgnore(ms, gem);
      }
    }
    if (gem == mState.captureEnd) Send(&BeatMatchSink::Capturing, Track(), false);
  }
}

// A gem is over when its window closes, or half-way to the next gem if that comes first.
bool TrackWatcherImpl::IsPastDue(int gem, float ms) const {
  const float time = mGems.TimeAt(gem);
  if (!Playable(gem)) return time < ms;
  if (ChartTime(ms) <= time) return false;
  if (time + Slop(gem) < ms) return true;
  const int next = NextGemAfter(gem, false);
  return next != kNoGem && (time + mGems.TimeAt(next)) / 2 - mState.syncOffset < ms;
}

void TrackWatcherImpl::OnPass(float ms, int gem) {
  if (Parent().InFill(Gem(gem).tick, true)) return SendIgnore(ms, gem);
  mState.lastWasHit = false;
  Record(ms, "PASS\t%d", gem);
  EndSustainedNote();
  Send(&BeatMatchSink::Pass, Track(), ms, gem, mState.isCurrentTrack);
  if (mState.catcher) mState.catcher->Fail(ms, gem);
  ResetFill();
}

void TrackWatcherImpl::CheckForGemsSeen(float ms) {
  while (mState.lastSeen + 1 < mGems.NumGems() && mGems.TimeAt(mState.lastSeen + 1) < ms) {
    const int gem = ++mState.lastSeen;
    if (!Playable(gem) || mInCodaLanes) continue;
    Record(ms, "GEM\t%d %d", gem, int{Gem(gem).slots});
    Send(&BeatMatchSink::SeeGem, Track(), ms, gem);
  }
}

void TrackWatcherImpl::CheckForCodaLanes(int tick) {
  const bool inLanes = Parent().InCodaFreestyle(tick, true);
  if (std::exchange(mInCodaLanes, inLanes) != inLanes) Parent().SetButtonMashingMode(inLanes);
}

// Swings

void TrackWatcherImpl::OnHit(float ms, int slot, int gem, bool hopo, bool tapped) {
  const int tick = Gem(gem).tick;
  if (Parent().InCodaFreestyle(tick, true)) return CodaSwing(tick, slot);
  const std::optional<int> fillEnd = FillCompletion(ms, tick);
  if (fillEnd && slot == kFillClosingSlot) {
    FillSwing(tick, slot, gem, true);
    FinishFill(*fillEnd);
    // In a fast run this is also the first gem after the fill, which nobody could hit again.
    if (tick > *fillEnd && !IsPlayed(gem)) HitGem(ms, gem, hopo, tapped);
  } else if (Parent().InFill(tick, true)) {
    FillSwing(tick, slot, gem, fillEnd.has_value());
  } else if (tick <= mFinishedFillEnd) {
    SwingAfterFill(slot);
  } else {
    HitGem(ms, gem, hopo, tapped);
  }
}

void TrackWatcherImpl::OnMiss(float ms, int slot, int gem) {
  constexpr int kEarlyFillTicks = kTicksPerBeat / 4;
  const int tick = TickAt(ChartTime(ms));
  if (Parent().InCodaFreestyle(tick, true)) return CodaSwing(tick, slot);
  if (Parent().InCoda(tick)) return SendMiss(ms, slot, gem);
  if (const std::optional<int> fillEnd = FillCompletion(ms, tick)) {
    FillSwing(tick, slot, kNoGem, true);
    if (slot == kFillClosingSlot) FinishFill(*fillEnd);
    return;
  }
  for (const int fillTick : {tick, tick + kEarlyFillTicks}) {
    // A drummer's fills may be off until the coda enables them.
    if (Parent().InFill(fillTick, true) || Parent().InCodaFreestyle(fillTick, true)) {
      return FillSwing(fillTick, slot, kNoGem, false);
    }
  }
  if (tick <= mFinishedFillEnd) return SwingAfterFill(slot);
  SendMiss(ms, slot, gem);
  ResetFill();
}

bool TrackWatcherImpl::MissUnlessBounce(float ms, int slot, int gem, bool bounce) {
  if (!bounce) OnMiss(ms, slot, gem);
  return !bounce;
}

std::optional<int> TrackWatcherImpl::FillCompletion(float ms, int tick) const {
  FillExtent fill;
  if (!Parent().FillsEnabled(tick) || !Fills().FillExtentAtOrBefore(tick, fill) ||
      Parent().InCoda(fill.start)) {
    return std::nullopt;
  }
  if (!InSlopWindow(Song().GetTempoMap()->TickToTime(fill.end), ms)) return std::nullopt;
  return fill.end;
}

// The deployment that this may bring closes the fill to the gems and swings that are still to come.
void TrackWatcherImpl::FinishFill(int endTick) {
  mFinishedFillEnd = endTick;
  RegisterFill(endTick);
}

void TrackWatcherImpl::HitGem(float ms, int gem, bool hopo, bool tapped) {
  mGemStates.SetPlayed(gem, true);
  mState.lastWasHit = true;
  Record(ms, "HIT\t%d %d", gem, int{hopo});
  Send(&BeatMatchSink::Hit, Track(), ms, gem, hopo, tapped);
  if (mState.catcher) mState.catcher->Hit(gem);
  mState.lastHitGem = gem;
  if (mState.cheating) DrawAutoplayError();
  EndSustainedNote();
  if (!Gem(gem).ignoreDuration) {
    mState.sustainedGem = gem;
    mState.sustainStart = ms;
  }
  HitGemHook(ms, gem, hopo);
}

void TrackWatcherImpl::CodaSwing(int tick, int slot) {
  const bool inLane = Fills().LanesAt(tick) & SlotBit(slot);
  Send(&BeatMatchSink::FillSwing, Track(), 0, slot, tick, inLane, false);
}

void TrackWatcherImpl::SendMiss(float ms, int slot, int gem) {
  mState.lastWasHit = false;
  Record(ms, "MISS\t%d", gem);
  EndSustainedNote();
  if (gem != kNoGem && gem == mState.lastPassed) gem = NextGemAfter(gem, true);
  if (gem == kNoGem) gem = mGems.NumGems() - 1;
  Send(&BeatMatchSink::Miss, Track(), slot, ms, gem);
  if (mState.catcher) mState.catcher->Fail(ms, gem);
}

void TrackWatcherImpl::SendIgnore(float ms, int gem) const {
  Send(&BeatMatchSink::Ignore, Track(), ms, gem, mSetup.player);
}

// Sustains

const GameGem* TrackWatcherImpl::SustainedGem() const {
  return mState.sustainedGem == kNoGem ? nullptr : &Gem(mState.sustainedGem);
}

void TrackWatcherImpl::KillSustain() {
  const GameGem* gem = SustainedGem();
  if (!gem) return;
  const float now = Parent().GetNow();
  Send(&BeatMatchSink::ReleaseGem, Track(), now, int{mState.sustainedGem}, gem->EndMs() - now);
  EndSustainedNote();
}

void TrackWatcherImpl::EndSustainedNote() {
  Parent().ResetPitchBend(Track());
  mState.bendArmed = false;
  mState.sustainedGem = kNoGem;
}

void TrackWatcherImpl::CheckForPitchBend(float ms) {
  constexpr float kNearRest = -0.35f;
  const float bar = Parent().GetWhammyBar();
  std::optional<float>& rest = mState.whammyRest;
  if (bar >= kNearRest) {
    mState.bendArmed = true;
    rest = std::max(rest.value_or(bar), bar);
  }
  if (!SustainedGem()) {
    SendWhammy(0);
    Parent().SetPitchBend(Track(), 0, false);
    rest.reset();
    return;
  }
  if (!mState.bendArmed || !rest) return SendWhammy(0);

  const float bend = (bar - *rest) / (1 + *rest);
  SendWhammy(bend);
  const float ramp = (ms - mState.sustainStart) / std::max(mMsToFullPitchBend, 1);
  Parent().SetPitchBend(Track(), mPitchBendRange * bend * std::clamp(ramp, 0.0f, 1.0f), false);
}

void TrackWatcherImpl::SendWhammy(float bend) const {
  if (mState.isCurrentTrack) Send(&BeatMatchSink::FilteredWhammyBar, bend);
}

// Captures

void TrackWatcherImpl::AutoCapture(const PhraseInfo& phrase, bool automatic) {
  if (phrase.endGem <= mState.lastPassed) return;
  mState.captureEnd = phrase.endGem;
  SetGemsPlayed(mState.lastPassed + 1, phrase.endGem, true);
  Send(&BeatMatchSink::Capture, Track(), phrase, automatic);
  Send(&BeatMatchSink::Capturing, Track(), true);
  AutoCaptureHook();
}

void TrackWatcherImpl::SetAutoCaptureExtent(int endGem) {
  if (endGem < mState.captureEnd) {
    SetGemsPlayed(endGem, mState.captureEnd, false);
  } else {
    SetGemsPlayed(mState.lastPassed + 1, endGem, true);
  }
  if (endGem > mState.lastPassed) Send(&BeatMatchSink::Capturing, Track(), true);
  mState.captureEnd = endGem;
}

void TrackWatcherImpl::SetGemsPlayed(int first, int end, bool played) {
  for (int gem = first; gem < end; ++gem) mGemStates.SetPlayed(gem, played);
}
