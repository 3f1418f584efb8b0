#pragma once

#include <array>
#include <cstdint>

namespace Dideze {

/// MT19937 with the seeding of its 1998 form, which std::mt19937 does not share. Not for secrets.
class RandomNumberGenerator {
 public:
  RandomNumberGenerator() { SetRandomNumberSeed(1); }

  void SetRandomNumberSeed(uint32_t seed);
  /// From 0 to bound - 1; 0 for a bound of 0.
  uint32_t GetRandomNumber(uint32_t bound);
  /// In [0, bound), in 65536 steps.
  float GetRealRandomNumber(float bound);

 private:
  void Twist();

  std::array<uint32_t, 624> mState{};
  uint32_t mIndex = 0;
};

}  // namespace Dideze
