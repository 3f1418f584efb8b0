#pragma once

#include "engine/beatmatch/matcher/TrackWatcherImpl.h"

/// Judges a drum kit, where each pad is matched on its own and lane 0 is the kick.
class DrumTrackWatcherImpl : public TrackWatcherImpl {
 public:
  using TrackWatcherImpl::TrackWatcherImpl;

 private:
  bool JudgeSwing(int slot, bool strum, bool bounce) override;
  int NextGemAfter(int gem, bool limited) const override;
  /// In a long frame a kick can fall due before the game has come to play it.
  bool GemCanBePassed(int gem) const override { return gem < mNextKickGem || !IsGamesKick(gem); }
  void PollHook(float ms) override;
  void JumpHook(float ms) override { mNextKickGem = Gems().NumGemsBefore(ChartTime(ms)); }

  /// Of the gems from `first` to `last`, the one that a hit on this pad was meant for.
  int RelevantGem(int first, int last, int slot) const;
  /// Whether the game plays the kicks there. The drummer's own then count for nothing.
  bool PlaysKicksAt(int tick) const;
  bool IsGamesKick(int gem) const;

  /// None until the first poll, since another controller may have played the gems so far.
  int mNextKickGem = kNoGem;
};

/// Adds the drummer's fills and coda, in which every hit plays a sample.
class DrumFillTrackWatcherImpl : public DrumTrackWatcherImpl {
 public:
  using DrumTrackWatcherImpl::DrumTrackWatcherImpl;

 private:
  void FillSwing(int tick, int slot, int gem, bool fillComplete) override;
  void CodaSwing(int tick, int slot) override { FillSwing(tick, slot, kNoGem, false); }
  void RegisterFill(int endTick) override;
  void SwingAfterFill(int slot) override { PlayPad(slot, Parent().GetVirtualSlot(slot)); }
  void ResetFill() override;

  void PlayPad(int slot, int sample) const;

  int mFillHits = 0;
};
