#include <gtest/gtest.h>

#include <cmath>
#include <limits>

#include "engine/math/Color.h"
#include "engine/math/Interpolator.h"
#include "engine/math/Scalar.h"

TEST(Sine, FollowsTheTrueSineAndIsOdd) {
  for (float angle = 0; angle < 40; angle += 0.0137f) {
    ASSERT_NEAR(Sine(angle), std::sin(angle), 1e-6) << angle;
    ASSERT_EQ(Sine(-angle), -Sine(angle));
  }
  EXPECT_EQ(Sine(0), 0);
  EXPECT_EQ(Cosine(0), 1);
}

TEST(Sine, TheFastOneTakesTheNearestOf256Steps) {
  const float step = kTwoPi / 256;
  EXPECT_NEAR(FastSin(10.4f * step), std::sin(10 * step), 1e-6);
  EXPECT_NEAR(FastSin(-10.6f * step), -std::sin(11 * step), 1e-6);
  EXPECT_EQ(FastSin(255.7f * step), 0);
}

TEST(Sine, StaysInsideItsTableForAnyInput) {
  for (const float angle : {NAN, INFINITY, -std::numeric_limits<float>::max(), 1e12f}) {
    EXPECT_LE(std::fabs(Sine(angle)), 1);
    EXPECT_LE(std::fabs(FastSin(angle)), 1);
  }
}

TEST(Angles, BlendTheShorterWayWithoutWrappingTheResult) {
  EXPECT_NEAR(InterpAng(3, -3, 1), kTwoPi - 3, 1e-5);
  EXPECT_NEAR(InterpAng(-3, 3, 0.5f), -kPi, 1e-5);
  EXPECT_NEAR(InterpAng(0, 1 + 2 * kTwoPi, 0.5f), 0.5, 1e-5);
}

TEST(Decibels, ConvertWithAFloorOfSilence) {
  EXPECT_FLOAT_EQ(DbToRatio(-20), 0.1f);
  EXPECT_FLOAT_EQ(RatioToDb(10), 20);
  EXPECT_EQ(DbToRatio(-96), 0);
  EXPECT_EQ(RatioToDb(0), -96);
}

TEST(LinearInterpolator, RunsThroughBothPointsOrStaysLevel) {
  EXPECT_FLOAT_EQ(LinearInterpolator(10, 20, 1, 3).Eval(4), 25);
  EXPECT_EQ(LinearInterpolator(10, 20, 1, 1).Eval(4), 10);
}

TEST(ATanInterpolator, EasesInAndOut) {
  const ATanInterpolator ease(10, 20, 2, 4, 5);
  EXPECT_NEAR(ease.Eval(2), 10, 1e-5);
  EXPECT_NEAR(ease.Eval(3), 15, 1e-5);
  EXPECT_NEAR(ease.Eval(3.2f), 15 + 5 * std::atan(1) / std::atan(5), 1e-5);
  EXPECT_NEAR(ATanInterpolator(10, 20, 2, 4, 0).Eval(2.5f), 12.5, 1e-4);
}

TEST(Limit, GivesTheLowerBoundForWhatHasNoAnswer) {
  EXPECT_EQ(Limit(0.5f, 0, 1), 0.5f);
  EXPECT_EQ(Limit(-3, 0, 1), 0);
  EXPECT_EQ(Limit(3, 0, 1), 1);
  EXPECT_EQ(Limit(NAN, -1, 1), -1);
  EXPECT_EQ(Limit(0, 2, -2), 2);
}

TEST(Color, PacksRedIntoTheLowByteAndTruncates) {
  EXPECT_EQ((Vtn::Color{1, 0.5f, 0.25f}.Pack()), 0x3f7fff);
  EXPECT_EQ((Vtn::Color{1.2f, 0, NAN}.Pack()), 50);
  for (int byte = 0; byte < 256; ++byte) {
    const int packed = byte * 0x0100 + 0x200010;
    ASSERT_EQ(Vtn::Color::FromPacked(packed).Pack(), packed);
  }
}

TEST(Color, ConvertsToAndFromHueSaturationAndLightness) {
  const struct {
    Vtn::Color color;
    float hue, saturation, lightness;
  } cases[] = {{{1, 0, 0}, 0, 1, 0.5f},
               {{0, 0.5f, 0}, 1 / 3.0f, 1, 0.25f},
               {{0.25f, 0.5f, 0.75f}, 7 / 12.0f, 0.5f, 0.5f},
               {{1, 0.5f, 0.75f}, 11 / 12.0f, 1, 0.75f},
               {{0.4f, 0.4f, 0.4f}, 0, 0, 0.4f}};
  for (const auto& c : cases) {
    float hue = -1, saturation = -1, lightness = -1;
    MakeHSL(c.color, hue, saturation, lightness);
    EXPECT_NEAR(hue, c.hue, 1e-5);
    EXPECT_NEAR(saturation, c.saturation, 1e-5);
    EXPECT_NEAR(lightness, c.lightness, 1e-5);

    Vtn::Color made{.a = 0.3f};
    MakeColor(c.hue, c.saturation, c.lightness, made);
    EXPECT_NEAR(made.r, c.color.r, 1e-5);
    EXPECT_NEAR(made.g, c.color.g, 1e-5);
    EXPECT_NEAR(made.b, c.color.b, 1e-5);
    EXPECT_EQ(made.a, 0.3f);
  }
}
