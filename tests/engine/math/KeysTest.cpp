#include "engine/math/Keys.h"
#include "engine/math/Near.h"
#include "engine/math/Spline.h"

namespace {

template <class T>
T At(const Keys<T>& keys, float frame, T fallback = {}) {
  keys.AtFrame(frame, fallback);
  return fallback;
}

const Keys<Vector3> kPath{{{0, 0, 0}, 0}, {{4, 0, 0}, 10}, {{4, 8, 0}, 20}};

}  // namespace

TEST(Keys, InterpolateBetweenKeysAndHoldAtTheEnds) {
  const Keys<float> keys{{0, 0}, {100, 10}};
  EXPECT_EQ(At(keys, -5), 0);
  EXPECT_EQ(At(keys, 2.5f), 25);
  EXPECT_EQ(At(keys, 50), 100);
  EXPECT_EQ(At(keys, NAN), 0);
  EXPECT_EQ(At(Keys<float>{}, 1, 7.0f), 7);
  EXPECT_EQ(At(Keys<Vtn::Color>{{{0, 0, 1, 0}, 0}, {{1, 0, 0, 1}, 4}}, 1),
            (Vtn::Color{0.25f, 0, 0.75f, 0.25f}));
}

TEST(Keys, ASwitchChangesAtItsKey) {
  const Keys<bool> keys{{false, 0}, {true, 10}, {false, 20}};
  EXPECT_FALSE(At(keys, 9.9f));
  EXPECT_TRUE(At(keys, 10));
  EXPECT_TRUE(At(keys, 19.9f));
}

TEST(Keys, TwoKeysAtOneFrameMakeAStep) {
  const Keys<float> keys{{0, 0}, {1, 10}, {5, 10}, {7, 20}};
  EXPECT_EQ(At(keys, 10), 1);
  EXPECT_EQ(At(keys, 15), 6);
}

TEST(Keys, AddInsertsAfterEqualFramesOrReplaces) {
  const struct {
    float frame;
    bool replace;
    int index;
    size_t size;
  } cases[] = {{10, false, 2, 4}, {10, true, 1, 3}, {30, true, 3, 4}, {-1, true, 0, 4},
               {0, false, 1, 4},  {20, true, 2, 3}, {15, true, 2, 4}};
  for (const auto& c : cases) {
    Keys<float> keys{{1, 0}, {2, 10}, {3, 20}};
    ASSERT_EQ(keys.Add(9, c.frame, c.replace), c.index) << c.frame;
    EXPECT_EQ(keys.size(), c.size);
    EXPECT_EQ(keys[c.index].value, 9);
    EXPECT_EQ(keys[c.index].frame, c.frame);
  }
  EXPECT_EQ(Keys<float>().Add(9, 5, true), 0);
}

TEST(Spline, TangentsComeFromTheNeighbours) {
  const Vector3 expected[] = {{5, -2, 0}, {2, 4, 0}, {-1, 10, 0}};
  for (int i = 0; i < 3; ++i) {
    Vector3 tangent;
    SplineTangent(kPath, i, tangent);
    EXPECT_EQ(tangent, expected[i]);
  }
}

TEST(Spline, PositionsFollowACurveOrStraightLines) {
  Vector3 position, direction;
  InterpVector(kPath, true, 5, position, &direction);
  EXPECT_EQ(position, (Vector3{2.375f, -0.75f, 0}));
  EXPECT_EQ(direction, (Vector3{4.25f, -0.5f, 0}));

  InterpVector(kPath, false, 15, position, &direction);
  EXPECT_EQ(position, (Vector3{4, 4, 0}));
  EXPECT_EQ(direction, (Vector3{0, 8, 0}));

  InterpVector(kPath, true, 99, position, nullptr);
  EXPECT_EQ(position, kPath.back().value);

  InterpVector({{{1, 2, 3}, 0}}, true, 5, position, &direction);
  EXPECT_EQ(position, (Vector3{1, 2, 3}));
  EXPECT_EQ(direction, kAxisY);
}

TEST(Spline, RotationsIgnoreTheSignOfTheirKeys) {
  const auto turn = [](float angle) { return Vtn::Quat::FromAxisAngle(kAxisZ, angle); };
  const Keys<Vtn::Quat> keys{{-turn(0), 0}, {turn(1), 1}, {-turn(2), 2}, {-turn(3), 3}};
  Vtn::Quat q;
  QuatSpline(keys, 1.5f, q);
  EXPECT_THAT(MakeRotMatrix(q), Near(MakeRotMatrix(turn(1.5f))));
  QuatSpline(keys, 2, q);
  EXPECT_EQ(q, keys[2].value);
  QuatSpline({{turn(1), 4}}, 9, q);
  EXPECT_EQ(q, turn(1));
}
