#pragma once

#include <bit>

#include "engine/beatmatch/matcher/TrackWatcherImpl.h"

/// Judges a guitar: strums and chords, hammer-ons and pull-offs, and taps in solos.
class GuitarTrackWatcherImpl : public TrackWatcherImpl {
 public:
  using TrackWatcherImpl::TrackWatcherImpl;

  void NonStrumSwing(int slot, bool down) override;
  void FretButtonDown(int slot) override;
  void FretButtonUp(int slot) override;
  void SetFretsHeld(int mask) override { mFretMask = mask; }

 private:
  /// How much later than others a hammer-on may come, and how long a strum waits for its frets.
  static constexpr float kHopoSlop = 60;

  struct SwingInfo {
    float ms = 0;
    int slot = 0;
    bool strum = false;
    bool bounce = false;
    bool inFreeLanes = false;
  };

  /// A strum that came before its frets.
  struct PendingStrum {
    int gem = kNoGem;
    int slot = 0;
    float deadline = 0;
    bool forgiven = false;  ///< Running out of time is then no miss.
  };

  bool JudgeSwing(int slot, bool strum, bool bounce) override;
  float Slop(int gem) const override;
  bool GemCanBePassed(int gem) const override { return !mPending || mPending->gem != gem; }
  void PollHook(float ms) override;
  void JumpHook(float ms) override;
  void AutoCaptureHook() override { mPending.reset(); }
  void HitGemHook(float ms, int gem, bool hopo) override;

  bool SwingAtGem(const SwingInfo& swing, int gem);
  bool FretsMatch(int gem, int slot) const;
  bool CanHopo(int gem) const;
  bool IsHarmlessTap(const SwingInfo& swing, int gem) const;
  bool HasFretAbove(int slot) const { return mFretMask >= SlotBit(slot + 1); }
  /// -1 while none is held.
  int HighestFret() const { return std::bit_width(static_cast<unsigned>(mFretMask)) - 1; }
  void TryToFinishSwing(int slot);
  void MissPendingStrum(float ms);

  int mFretMask = 0;
  int mHopoGem = kNoGem;        ///< Hit without a strum, and may still be strummed harmlessly.
  int mHopoFailedGem = kNoGem;  ///< Needs a strum, since a wrong fret was tried on it.
  std::optional<PendingStrum> mPending;
  std::optional<float> mFinishTime;  ///< When a fret last completed a pending strum.
  std::optional<float> mLastHitTime;
};
