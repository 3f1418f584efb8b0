#pragma once

#include <array>
#include <utility>

/// What free playing in the coda gathers: a lane fills with points until it is hit.
class CodaPoints {
 public:
  static constexpr int kNumLanes = 5;

  CodaPoints();

  int Get() const { return mPoints; }
  void Set(int points) { mPoints = points; }
  int Take() { return std::exchange(mPoints, 0); }
  /// Pays what has gathered in `lane`, for as many lanes as it stands for.
  void Hit(int lane, float ms, int lanes);
  /// Lets every lane fill anew.
  void RefillLanes() { mHitMs = {}; }

 private:
  float mPointRate = 0;  ///< Per second and lane.
  float mMaxMashMs = 0;  ///< Then a lane is full.
  int mPoints = 0;
  std::array<float, kNumLanes> mHitMs{};  ///< 0 for never.
};
