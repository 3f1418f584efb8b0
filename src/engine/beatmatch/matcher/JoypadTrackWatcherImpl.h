#pragma once

#include "engine/beatmatch/matcher/TrackWatcherImpl.h"

/// Judges a guitar part that is played on plain buttons, where a chord is pressed note by note.
class JoypadTrackWatcherImpl : public TrackWatcherImpl {
 public:
  using TrackWatcherImpl::TrackWatcherImpl;

  void FretButtonUp(int slot) override;

 private:
  struct Chord {
    int gem = kNoGem;
    int firstSlot = 0;
    int slots = 0;  ///< Those pressed so far.
    float deadline = 0;
  };

  bool JudgeSwing(int slot, bool strum, bool bounce) override;
  void PollHook(float ms) override;
  void JumpHook(float) override { mChord.reset(); }
  void HitGemHook(float, int, bool) override { mChord.reset(); }

  void TryToCompleteChord(float ms, int slot);
  void MissChord(float ms, int slot, int gem);

  std::optional<Chord> mChord;
};
