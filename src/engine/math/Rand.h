#pragma once

/// Pseudo-random numbers. A seed gives the same sequence on every machine, which networked play
/// relies on. They are not fit for secrets. Every call takes exactly one draw; keep draws out of
/// argument lists, whose order of evaluation is the compiler's choice.

#include <cstdint>

#include "engine/math/Vector.h"

/// A sequence of its own, for a system whose draws must not depend on anyone else's.
class Rand {
 public:
  explicit Rand(int seed = 0) { Seed(seed); }

  void Seed(int seed);

  /// 31 random bits: never negative.
  int Int();
  /// In [low, high); low if that is empty.
  int Int(int low, int high);

  /// In [0, 1), in steps of 1 / 65536.
  float Float();
  float Float(float low, float high);

 private:
  uint64_t mState = 0;
};

/// The same operations on the program's shared sequence. Any thread may draw from it.
void SeedRand(int seed);
int RandomInt();
int RandomInt(int low, int high);
float RandomFloat();
float RandomFloat(float low, float high);
/// From x to y.
inline float RandomIn(const Vector2& range) { return RandomFloat(range.x, range.y); }

/// The list must not be empty.
template <class List>
const auto& RandomElement(const List& list) {
  return list[RandomInt(0, static_cast<int>(list.size()))];
}
