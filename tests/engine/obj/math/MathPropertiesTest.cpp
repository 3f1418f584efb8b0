#include "engine/math/BSPTree.h"
#include "engine/math/Near.h"
#include "engine/obj/MathProperties.h"
#include "support/EngineTest.h"

using Vtn::Color;

namespace {

class MathPropertiesTest : public EngineTest {
 protected:
  MathPropertiesTest() : EngineTest("(math (bsp_max_depth 7) (bsp_pos_tol 0.5))") {}

  template <class T>
  static bool Set(T& field, std::string_view path, DataNode value) {
    return PropSync(field, value, Data(path), 0, kPropSet);
  }

  template <class T>
  static DataNode Get(T field, std::string_view path) {
    DataNode value;
    EXPECT_TRUE(PropSync(field, value, Data(path), 0, kPropGet)) << path;
    return value;
  }
};

}  // namespace

TEST_F(MathPropertiesTest, AColourIsOnePackedNumberThatLeavesAlphaAlone) {
  Color color;
  EXPECT_TRUE(Set(color, "a", 0.5f));
  EXPECT_TRUE(Set(color, "", 0xff0000));
  EXPECT_EQ(color, (Color{0, 0, 1, 0.5f}));
  EXPECT_TRUE(Set(color, "r", 1));
  EXPECT_EQ(Get(color, "").Int(), 0xff00ff);
}

TEST_F(MathPropertiesTest, ShapesAreReachedByComponentOrWhole) {
  Vector3 v;
  EXPECT_TRUE(Set(v, "", Get(Vector3{1, 2, 3}, "")));
  EXPECT_TRUE(Set(v, "y", 5));
  EXPECT_EQ(v, (Vector3{1, 5, 3}));
  EXPECT_FALSE(Set(v, "w", 5));
  EXPECT_FALSE(Set(v, "x x", 5));

  EXPECT_EQ(Get(Vtn::Rect{1, 2, 3, 4}, "w").Float(), 3);
  EXPECT_EQ(Get(Sphere{{1, 2, 3}, 4}, "z").Float(), 3);
  EXPECT_EQ(Get(Box{{1, 2, 3}, {4, 5, 6}}, "max_y").Float(), 5);
}

TEST_F(MathPropertiesTest, ATransformChangesOnePartAndKeepsTheRest) {
  Transform t;
  EXPECT_TRUE(Set(t, "x_scale", 2));
  EXPECT_TRUE(Set(t, "yaw", 90));
  EXPECT_TRUE(Set(t, "z", 7));
  EXPECT_THAT(t, Near(Transform{{2 * kAxisY, -kAxisX, kAxisZ}, {0, 0, 7}}));
  EXPECT_NEAR(Get(t, "yaw").Float(), 90, 1e-3);
  EXPECT_FALSE(Set(t, "size", 1));
}

TEST_F(MathPropertiesTest, EntriesListTheirComponents) {
  const DataArrayPtr data = Data("(at 1 2) (rgb 1 0 0.5) (rgba 0 1 0 0.25) (packed 255)");
  EXPECT_EQ(data->Find<Vector2>("at"), (Vector2{1, 2}));
  EXPECT_EQ(data->Find<Color>("rgb"), (Color{1, 0, 0.5f, 1}));
  EXPECT_EQ(data->Find<Color>("rgba"), (Color{0, 1, 0, 0.25f}));
  EXPECT_EQ(data->Find<Color>("packed"), (Color{1, 0, 0, 1}));

  const DataErrorTrap trap;
  data->Find<Vector3>("at");
  EXPECT_TRUE(trap.Failed());
}

TEST_F(MathPropertiesTest, TreeLimitsComeFromTheConfigurationAndFromScripts) {
  EXPECT_EQ(gBSPParams.maxDepth, 7);
  EXPECT_EQ(gBSPParams.posTolerance, 0.5f);
  Script("{set_bsp_params 0.01 0.9 20 30 2}");
  EXPECT_EQ(gBSPParams.maxDepth, 20);
  EXPECT_EQ(gBSPParams.checkScale, 2);
}
