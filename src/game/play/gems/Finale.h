#pragma once

#include <array>

class GemPlayer;

/// What a gem player swings after the song's last note, when each lane does something on the stage.
/// The gem player owns it.
class Finale {
 public:
  explicit Finale(GemPlayer& player);

  void Reset();
  /// Tells the venue, once.
  void Begin();
  void Swing(int lane, float ms);
  /// Also for a remote player.
  void ShowSwing(int lane) const;

 private:
  using LaneTimes = std::array<float, 5>;  ///< ms; 0 for never.

  GemPlayer& mPlayer;
  const float mSwingMs;  ///< The least between two swings of a lane.
  LaneTimes mSwungMs{};
  LaneTimes mSentMs{};
  bool mBegun = false;
};
