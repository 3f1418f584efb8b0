#include <gtest/gtest.h>

#include <array>
#include <climits>

#include "engine/math/Rand.h"

// Peers rely on this sequence: the top 31 bits of the SplitMix64 reference values for seed 0.
TEST(Rand, GivesTheSameNumbersOnEveryMachine) {
  Rand rand(7);
  rand.Int();
  rand.Seed(0);
  EXPECT_EQ(rand.Int(), 0xe220a8397b1dcdaf >> 33);
  EXPECT_EQ(rand.Int(10, 17), 10 + (0x6e789e6aa1b965f4 >> 33) % 7);
  EXPECT_EQ(rand.Float(), ((0x06c45d188009454f >> 33) & 0xffff) / 65536.0f);
}

TEST(Rand, TheSharedSequenceIsThatOfItsSeed) {
  Rand rand(-42);
  SeedRand(-42);
  EXPECT_EQ(RandomInt(), rand.Int());
  EXPECT_EQ(RandomInt(-5, 500), rand.Int(-5, 500));
  EXPECT_EQ(RandomFloat(2, 9), rand.Float(2, 9));
}

TEST(Rand, FillsARangeEvenlyAndSurvivesOddOnes) {
  Rand rand(1);
  std::array<int, 5> counts{};
  for (int i = 0; i < 5000; ++i) ++counts.at(rand.Int(-2, 3) + 2);
  for (const int count : counts) EXPECT_NEAR(count, 1000, 120);

  EXPECT_EQ(rand.Int(4, 4), 4);
  EXPECT_EQ(rand.Int(4, -4), 4);
  EXPECT_LT(rand.Int(INT_MIN, INT_MAX), INT_MAX);
}
