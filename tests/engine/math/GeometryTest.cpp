#include "engine/math/Geometry.h"
#include "engine/math/Near.h"

TEST(Sphere, GrowsToTheSmallestThatHoldsBoth) {
  const Sphere unit{{0, 0, 0}, 1};
  const struct {
    Sphere start, added, expected;
  } cases[] = {{unit, {{9, 0, 0}, 0}, unit},
               {{{9, 0, 0}, 0}, unit, unit},
               {unit, {{0.5f, 0, 0}, 0.5f}, unit},
               {unit, {{1, 0, 0}, 5}, {{1, 0, 0}, 5}},
               {unit, {{4, 0, 0}, 3}, {{3, 0, 0}, 4}}};
  for (auto c : cases) {
    c.start.GrowToContain(c.added);
    EXPECT_EQ(c.start, c.expected);
  }
}

TEST(Box, GrowsFromItsFirstPointAndClamps) {
  Box box{{-9, -9, -9}, {9, 9, 9}};
  box.GrowToContain({1, 2, 3}, true);
  box.GrowToContain({4, 0, 3}, false);
  EXPECT_EQ(box, (Box{{1, 0, 3}, {4, 2, 3}}));

  Vector3 point{0, 1, 7};
  EXPECT_TRUE(box.Clamp(point));
  EXPECT_EQ(point, (Vector3{1, 1, 3}));
  EXPECT_FALSE(box.Clamp(point));
}

TEST(Plane, KeepsEveryPointsSideUnderUnevenScale) {
  const Plane plane{1, 2, 3, -4};
  const Transform t{Scaled(MakeRotMatrix(Vector3{0.3f, 0.5f, 1}), {2, 5, -1}), {7, 8, 9}};
  for (const Vector3& point : {Vector3{4, 0, 0}, Vector3{0, 2, 0}, Vector3{1, 1, 1}}) {
    EXPECT_NEAR((plane * t).Dot(point * t), plane.Dot(point), 1e-4);
  }
}

TEST(Frustum, CullsOnlySpheresWhollyOutside) {
  // At y = 10 the view reaches 20 to each side and 10 up and down.
  Frustum local;
  local.Set(1, 100, kHalfPi, 0.5f);
  const Transform camera{MakeRotMatrix(Vector3{0.2f, 0, 2}), {50, 0, 3}};
  const Frustum world = local * camera;
  const struct {
    Vector3 center;
    bool outside;
  } cases[] = {{{0, 0.5f, 0}, false},   {{0, -0.1f, 0}, true},  {{0, 101.1f, 0}, true},
               {{22, 10, 0}, false},    {{22.5f, 10, 0}, true}, {{-22.5f, 10, 0}, true},
               {{0, 10, 11.3f}, false}, {{0, 10, 11.5f}, true}, {{0, 10, -11.5f}, true}};
  for (const auto& c : cases) {
    EXPECT_EQ((Sphere{c.center * camera, 1} > world), c.outside)
        << testing::PrintToString(c.center);
  }

  local.Set(1, 100, 0, 0.5f);
  EXPECT_FALSE((Sphere{{1, 50, 0.5f}, 0.1f} > local));
  EXPECT_TRUE((Sphere{{0, 50, 0.7f}, 0.1f} > local));
}

TEST(Intersect, ASegmentMeetsASphereOnlyBetweenItsEnds) {
  const Sphere sphere{{5, 0, 0}, 1};
  EXPECT_TRUE(Intersect(Segment{{0, 0.9f, 0}, {10, 0.9f, 0}}, sphere));
  EXPECT_FALSE(Intersect(Segment{{0, 1.1f, 0}, {10, 1.1f, 0}}, sphere));
  EXPECT_FALSE(Intersect(Segment{{0, 0, 0}, {3, 0, 0}}, sphere));
  EXPECT_TRUE(Intersect(Segment{{5, 0, 0}, {5, 0, 0}}, sphere));
}

TEST(Intersect, ASegmentMeetsATriangleFromOneSideOrBoth) {
  const Triangle triangle = Triangle::FromCorners({0, 0, 0}, {4, 0, 0}, {0, 2, 0});
  const auto hit = [&](const Segment& segment, bool oneSided) {
    float t = -1;
    return Intersect(segment, triangle, oneSided, t) ? t : -1;
  };
  EXPECT_EQ(hit({{2, 0.5f, 1}, {2, 0.5f, -3}}, true), 0.25f);
  EXPECT_EQ(hit({{2, 0.5f, -3}, {2, 0.5f, 1}}, false), 0.75f);
  EXPECT_EQ(hit({{2, 0.5f, -3}, {2, 0.5f, 1}}, true), -1);
  EXPECT_EQ(hit({{2, 0.5f, 3}, {2, 0.5f, 1}}, false), -1);
  EXPECT_EQ(hit({{-1, 1, 0}, {5, 1, 0}}, false), -1);
  for (const Vector3& beside : {Vector3{3, 1, 0}, Vector3{-1, 1, 0}, Vector3{1, -1, 0}}) {
    EXPECT_EQ(hit({beside + kAxisZ, beside - kAxisZ}, false), -1);
  }
}

TEST(Intersect, LinesCrossOrGiveTheFirstBase) {
  Vector2 point;
  Intersect(Vtn::Ray{{1, 1}, {2, 2}}, Vtn::Ray{{4, 0}, {0, -1}}, point);
  EXPECT_EQ(point, (Vector2{4, 4}));
  Intersect(Vtn::Ray{{1, 1}, {2, 2}}, Vtn::Ray{{4, 0}, {1, 1}}, point);
  EXPECT_EQ(point, (Vector2{1, 1}));
}
