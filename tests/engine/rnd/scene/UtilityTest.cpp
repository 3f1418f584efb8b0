#include "SceneTest.h"
#include "engine/rnd/anim/RndTransAnim.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/scene/DebugShapes.h"
#include "engine/rnd/scene/Resources.h"

namespace {

class DebugShapesTest : public RndTest {
 protected:
  /// Keeps the number and the bounds of the lines.
  struct LineRecorder : Rnd {
    void DrawLine(const Vector3& from, const Vector3& to, const Vtn::Color&) override {
      bounds.GrowToContain(from, lines++ == 0);
      bounds.GrowToContain(to, false);
    }
    int lines = 0;
    Box bounds;
  };

  DebugShapesTest() : RndTest({}, NoRenderer{}) { StartRenderer(std::make_unique<LineRecorder>()); }
  static LineRecorder& Recorder() { return static_cast<LineRecorder&>(*TheRnd); }
  static int TakeLines() { return std::exchange(Recorder().lines, 0); }
};

TEST_F(DebugShapesTest, EachShapeHasItsLinesAndExtent) {
  UtilDrawSphere({0, 0, 5}, 2, {}, 10);
  EXPECT_EQ(TakeLines(), 11 * 20 + 10 * 10);
  EXPECT_THAT(Recorder().bounds.min, Near(Vector3{-2, -2, 3}));
  UtilDrawSphere({}, 1, {}, 40);
  EXPECT_EQ(TakeLines(), 37 * 36 + 36 * 36);

  UtilDrawCigar({Scaled(Vtn::Matrix3{}, {2, 2, 2}), {}}, 1, -1, 3, {});
  EXPECT_EQ(TakeLines(), 78);
  EXPECT_EQ(Recorder().bounds.min.x, -3);
  EXPECT_EQ(Recorder().bounds.max.x, 7);

  UtilDrawBox({{}, {1, 0, 0}}, {{}, {1, 2, 3}}, {});
  EXPECT_EQ(TakeLines(), 12);
  EXPECT_EQ(Recorder().bounds, (Box{{1, 0, 0}, {2, 2, 3}}));
}

class UtilityTest : public SceneTest {
 protected:
  UtilityTest() {
    LoadScene(R"((Trans "base" (local (pos 10 0 0) (rot 0 0 90))) (Trans "mover" (parent "base"))
                 (TransAnim "path"))");
    Path().SetTrans(&Mover());
    Path().TransKeys() = {{{0, 0, 0}, 0}, {{2, 4, 0}, 1}};
    Path().RotKeys() = {{Vtn::Quat::FromAxisAngle(kAxisX, 1), 0}};
  }

  RndTransAnim& Path() { return Get<RndTransAnim>("path"); }
  RndTransformable& Mover() { return Get<RndTransformable>("mover"); }
};

TEST_F(UtilityTest, AnAnimationWidensABoundingSphereByItsPath) {
  Sphere sphere{{10, 0, 0}, 1};
  AddMotionSphere(&Mover(), sphere);
  EXPECT_THAT(sphere.center, Near(Vector3{8, 1, 0}));
  EXPECT_NEAR(sphere.radius, 3, 1e-4);
}

TEST_F(UtilityTest, ReparentingInPlaceTakesTheAnimationAlong) {
  Path().SetFrame(1, 1);
  const Transform before = Mover().WorldXfm();
  Mover().SetTransParent(nullptr, true);
  Path().SetFrame(1, 1);
  EXPECT_THAT(Mover().WorldXfm(), Near(before));
}

TEST_F(UtilityTest, RandomPointsLieOnTheMesh) {
  RndMesh& mesh = *Scene().New<RndMesh>("mesh");
  mesh.Verts() = {{{0, 3, 0}}, {{1, 3, 0}}, {{0, 3, 1}}};
  mesh.Faces() = {{0, 1, 2}};
  for (int i = 0; i < 50; ++i) {
    Vector3 point;
    Vector3 normal;
    RandomPointOnMesh(&mesh, point, normal);
    EXPECT_TRUE(point.x >= 0 && point.z >= 0 && point.x + point.z <= 1);
    EXPECT_NEAR(point.y, 3, 1e-4);
    EXPECT_THAT(normal, Near(kAxisY));
  }
}

using ResourcesTest = RndTest;

TEST_F(ResourcesTest, FindsThePreparedFormOfImagesAndMovies) {
  EXPECT_EQ(CacheResource("a/b.PNG", nullptr), "a/gen/b.PNG_wii");
  EXPECT_EQ(CacheResource("m/intro.xbv", nullptr), "m/intro.xbvwii");
  EXPECT_EQ(CacheResource("", nullptr), "");
  EXPECT_EQ(CacheResource("a/b.jpg", nullptr), "");
  EXPECT_EQ(mWarnings.Take("jpg"), 1);
  EXPECT_EQ(MovieExtension("IPU", kPlatformPS2), "ipu");
}

}  // namespace
