#include "engine/math/BSPTree.h"
#include "engine/math/Near.h"
#include "engine/math/Rand.h"

namespace {

constexpr Box kLeft{{0, 0, 0}, {2, 2, 2}};
constexpr Box kRight{{4, 1, -1}, {6, 3, 1}};
constexpr Box kBounds{{0, 0, -1}, {6, 3, 2}};

std::vector<BSPFace> FacesOf(std::initializer_list<Box> boxes) {
  std::vector<BSPFace> faces;
  for (const Box& box : boxes) {
    for (int axis = 0; axis < 3; ++axis) {
      Vector3 u, v;
      u[(axis + 1) % 3] = box.Size()[(axis + 1) % 3];
      v[(axis + 2) % 3] = box.Size()[(axis + 2) % 3];
      faces.emplace_back().Set(box.min, box.min + v, box.min + u);
      faces.emplace_back().Set(box.min + u + v, box.min + u, box.min + v);
      faces.emplace_back().Set(box.max, box.max - u, box.max - v);
      faces.emplace_back().Set(box.max - u - v, box.max - v, box.max - u);
    }
  }
  return faces;
}

std::unique_ptr<BSPNode> Build(std::vector<BSPFace> faces) {
  std::unique_ptr<BSPNode> tree;
  EXPECT_TRUE(MakeBSPTree(tree, std::move(faces), 0));
  return tree;
}

}  // namespace

TEST(BSPTree, AConvexSolidIsAChainOfItsPlanes) {
  std::vector<BSPFace> faces = FacesOf({kLeft});
  faces.emplace_back().Set({1, 1, 1}, {1, 1, 1}, {2, 2, 2});
  int count = 0, depth = 0;
  NumNodes(Build(faces).get(), count, depth);
  EXPECT_EQ(count, 6);
  EXPECT_EQ(depth, 6);
}

TEST(BSPTree, HoldsExactlyThePointsOfAConcaveSolid) {
  // The third box has a face in the plane of one of the first, looking the other way.
  const Box third{{2, 2.5f, 0}, {3, 3, 2}};
  const auto tree = Build(FacesOf({kLeft, kRight, third}));
  EXPECT_TRUE(CheckBSPTree(tree.get(), kBounds));
  Rand rand;
  for (int i = 0; i < 5000; ++i) {
    const Vector3 point{rand.Float(-1, 7), rand.Float(-1, 4), rand.Float(-2, 3)};
    const auto within = [point](const Box& box) {
      Vector3 copy = point;
      return !box.Clamp(copy);
    };
    ASSERT_EQ(Intersect(point, tree.get()), within(kLeft) || within(kRight) || within(third))
        << testing::PrintToString(point);
  }
}

TEST(BSPTree, ASegmentStopsAtTheFirstSurface) {
  const auto tree = Build(FacesOf({kLeft, kRight}));
  float t = -1;
  Plane plane;
  ASSERT_TRUE(Intersect(Segment{{8, 1.5f, 0.5f}, {-2, 1.5f, 0.5f}}, tree.get(), t, plane));
  EXPECT_FLOAT_EQ(t, 0.2f);
  EXPECT_EQ(plane, (Plane{1, 0, 0, -6}));

  ASSERT_TRUE(Intersect(Segment{{3, 1.5f, 0.5f}, {5, 1.5f, 0.5f}}, tree.get(), t, plane));
  EXPECT_FLOAT_EQ(t, 0.5f);
  EXPECT_EQ(plane, (Plane{-1, 0, 0, 4}));

  ASSERT_TRUE(Intersect(Segment{{1, 1, 1}, {9, 9, 9}}, tree.get(), t, plane));
  EXPECT_EQ(t, 0);
  EXPECT_FALSE(Intersect(Segment{{3, -5, 0.5f}, {3, 5, 0.5f}}, tree.get(), t, plane));
}

TEST(BSPTree, AnOpenSurfaceFailsTheCheck) {
  std::vector<BSPFace> faces = FacesOf({kLeft});
  faces.resize(10);
  EXPECT_FALSE(CheckBSPTree(Build(faces).get(), kLeft));
}

TEST(BSPTree, TooDeepOrEmptyGivesNoTree) {
  std::unique_ptr<BSPNode> tree;
  EXPECT_FALSE(MakeBSPTree(tree, FacesOf({kLeft}), gBSPParams.maxDepth - 5));
  EXPECT_FALSE(tree);
  EXPECT_FALSE(Build({}));
  EXPECT_FALSE(Intersect(Vector3{}, nullptr));
}
