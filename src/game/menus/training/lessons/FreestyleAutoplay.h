#pragma once

#include <array>

#include "engine/obj/ObjPtr.h"

class GemPlayer;

/// Shows what a free ending is by striking each lane at random times. A tutorial panel owns it, and
/// its times are seconds on that panel's clock.
class FreestyleAutoplay {
 public:
  FreestyleAutoplay(GemPlayer* player, float now, float maxGap, bool soundDrums);

  /// Strikes each lane whose time has come, on the track of user `userNum`.
  void PollAutoplayBRE(float now, int userNum);

 private:
  static constexpr int kNumLanes = 5;

  void Strike(int track, int lane);
  void GenerateAutoplayBRETimes(int lane, float now);

  ObjPtr<GemPlayer> mPlayer;
  float mMaxGap = 0;
  bool mSoundDrums = false;
  int mSwings = kNumLanes;  ///< As if every lane had been struck once already.
  std::array<float, kNumLanes> mNextTimes{};
};
