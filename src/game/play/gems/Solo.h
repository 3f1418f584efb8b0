#pragma once

#include <optional>

class GemPlayer;
struct Extent;

/// Follows a gem player through the chart's solos, each of which pays for its gems by the share
/// that was hit. The gem player owns it.
class Solo {
 public:
  explicit Solo(GemPlayer& player) : mPlayer(player) {}

  /// Whether the track shows one.
  bool IsOpen() const { return mOpen; }
  /// Whether it still counts.
  bool IsActive() const { return mOpen && !mVoided; }
  void Reset();
  /// The player is out for some of it.
  void Void() { mVoided |= mOpen; }
  void Poll(float ms);
  void OnGem(int gem, bool hit, bool soloButtons);

  // What the track shows, also of a remote player

  void Start();
  void ShowPercent(int percent) const;
  void End(int percent, int gems);

 private:
  struct Score {
    int percent = 0;
    int gems = 0;
    int hits = 0;
    bool finished = true;  ///< All its gems have gone by.
  };

  /// The solo at `tick`, cut to the practice range.
  std::optional<Extent> SoloAt(int tick) const;
  Score ScoreAt(int tick) const;
  void Open();
  void Close();

  GemPlayer& mPlayer;
  std::optional<int> mStartTick;  ///< Of the solo that is being followed.
  bool mOpen = false;
  bool mVoided = false;
  bool mSoloButtonsOnly = false;
};
