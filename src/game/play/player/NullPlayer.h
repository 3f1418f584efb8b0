#pragma once

#include "game/play/player/Player.h"

/// Stands in a band for each user who is not in it, and does nothing.
class NullPlayer : public Player {
 public:
  explicit NullPlayer(Duvi* band) : Player(nullptr, band, -1) {}

  bool IsActive() const override { return false; }
  bool IsReady() const override { return true; }
  float GetSongMs() const override { return 0; }
  float GetNotesHitFraction() const override { return 1; }
  int GetBaseMaxPoints() const override { return 0; }
  int GetBaseMaxStreakPoints() const override { return 0; }
  int GetBaseBonusPoints() const override { return 0; }
  bool FillsEnabled(int) const override { return false; }
  bool IsAutoplay() const override { return false; }

  void Poll(float, const SongPos&) override {}
  void Start() override {}
  void Restart() override {}
  void Jump(float, bool) override {}
  void SetPaused(bool) override {}
  void SetMusicSpeed(float) override {}
  void SetTrack(int) override {}
  void SetAutoplay(bool) override {}
  void PollTrack() override {}
  void HookupTrack() override {}
  void UnHookTrack() override {}
  void EnableFills(float) override {}
  void DisableFills() override {}
};
