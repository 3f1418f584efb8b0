#include "SceneTest.h"
#include "engine/rnd/scene/RndCam.h"

using Trans = RndTransformable;

namespace {

class TransformableTest : public SceneTest {
 protected:
  TransformableTest() : SceneTest({.rnd = "(shadow_plane 0 1 0 -2)"}) {
    LoadScene(R"(
      (Trans "parent" (local (pos 1 0 0) (rot 0 0 90)))
      (Trans "child" (local (pos 1 0 0)) (parent "parent"))
      (Trans "other" (local (pos 0 5 0)))
      (Cam "cam" (local (pos 11 1 0))))");
  }

  Trans& Parent() { return Get<Trans>("parent"); }
  Trans& Child() { return Get<Trans>("child"); }
  Trans& Other() { return Get<Trans>("other"); }
};

constexpr Vtn::Matrix3 kQuarterTurn{kAxisY, -kAxisX, kAxisZ};

TEST_F(TransformableTest, EachConstraintGivesItsWorldTransform) {
  const Vector3 at{1, 1, 0};
  const struct {
    Trans::Constraint constraint;
    Transform world;
  } kCases[] = {
      {Trans::kNone, {kQuarterTurn, at}},
      {Trans::kLocalRotate, {{}, at}},
      {Trans::kParentWorld, {kQuarterTurn, {1, 0, 0}}},
      {Trans::kLookAtTarget, {{}, at}},
      {Trans::kBillboardZ, {kQuarterTurn, at}},
      {Trans::kBillboardXYZ, {kQuarterTurn, at}},
      {Trans::kFastBillboardXYZ, {{}, at}},
  };
  Get<RndCam>("cam").Select();
  Other().SetLocalPos({1, 9, 0});
  for (const auto& [constraint, world] : kCases) {
    Child().SetTransConstraint(constraint, &Other(), false);
    EXPECT_THAT(Child().WorldXfm(), Near(world)) << constraint;
  }
}

TEST_F(TransformableTest, ABillboardFollowsTheCameraAndCanKeepItsScale) {
  SetLocalScale(&Other(), {2, 3, 4});
  Other().SetTransConstraint(Trans::kBillboardXZ, nullptr, true);
  Get<RndCam>("cam").Select();
  Other().WorldXfm();
  Get<RndCam>("cam").SetLocalPos({7, 5, 0});
  EXPECT_THAT(Other().WorldXfm().m, Near(Scaled(kQuarterTurn, {2, 3, 4})));
}

TEST_F(TransformableTest, AShadowLiesOnThePlaneUnlessItRunsAlongTheLight) {
  Child().SetTransConstraint(Trans::kShadowTarget, &Other(), false);
  EXPECT_THAT((Vector3{3, 0, 1} * Child().WorldXfm()), Near(Vector3{1, 2, 1}));
  Trans::sShadowPlane = {};
  EXPECT_THAT(Child().WorldXfm(), Near(Transform{kQuarterTurn, {1, 1, 0}}));
}

TEST_F(TransformableTest, ChildrenFollowTheirParentUntilItDies) {
  Child().WorldXfm();
  Parent().SetLocalPos({0, 0, 3});
  EXPECT_THAT(Child().WorldXfm().v, Near(Vector3{0, 1, 3}));
  Parent().SetWorldPos({0, 0, 7});
  EXPECT_THAT(Child().WorldXfm().v, Near(Vector3{0, 1, 7}));
  delete &Parent();
  EXPECT_THAT(Child().WorldXfm().v, Near(Vector3{1, 0, 0}));
}

TEST_F(TransformableTest, ReparentingCanKeepThePlaceInTheWorld) {
  const Transform before = Child().WorldXfm();
  Run("{child set_trans_parent other TRUE}");
  EXPECT_THAT(Child().WorldXfm(), Near(before));
  EXPECT_THAT(Other().TransChildren(), testing::ElementsAre(&Child()));
  EXPECT_TRUE(Parent().TransChildren().empty());
}

TEST_F(TransformableTest, RefusesCyclesAndChildrenOfDynamicObjects) {
  Parent().SetTransParent(&Child());
  Parent().SetTransParent(&Parent());
  EXPECT_EQ(Parent().TransParent(), nullptr);
  Run("{parent set_constraint 5} {other set_constraint 7} {child set_trans_parent other}");
  EXPECT_EQ(Parent().TransConstraint(), Trans::kNone);
  EXPECT_EQ(Child().TransParent(), &Parent());
}

TEST_F(TransformableTest, ScriptsChangeOneAxisAndKeepTheRest) {
  Run(R"({other set_local_scale 2 3 4} {other set_local_rot_index 2 90}
         {other set_local_scale_index 0 5} {other set_local_pos_index 2 6}
         {other copy_local_to (child)})");
  EXPECT_THAT(Child().LocalXfm(), Near(Transform{Scaled(kQuarterTurn, {5, 3, 4}), {0, 5, 6}}));
  EXPECT_NEAR(Run("{other get_local_rot_index 2}").Float(), 90, 1e-3);
  EXPECT_NEAR(Run("{other get_world_forward $x $y $z} $x").Float(), -3, 1e-3);
}

TEST_F(TransformableTest, AnAxisOutsideTheVectorIsReported) {
  const Transform before = Child().LocalXfm();
  for (const char* part : {"pos", "rot", "scale"}) {
    Run(MakeString("{child set_local_%s_index 3 9} {child get_local_%s_index -1}", part, part));
  }
  EXPECT_EQ(mWarnings.Take("has no axis"), 6);
  EXPECT_EQ(Child().LocalXfm(), before);
}

TEST_F(TransformableTest, OldRecordsTranslateTheirConstraint) {
  const struct {
    int rev;
    const char* tail;
    Trans::Constraint constraint;
    bool preserveScale = false;
    bool hasParent = false;
  } kCases[] = {
      {0, "", Trans::kNone},
      {1, "(int 9) (vec3)", Trans::kNone},
      {2, "(int 4) (vec3) (bool)", Trans::kBillboardXZ},
      {4, "(int 144) (vec3) (bool)", Trans::kBillboardXYZ, true},
      {5, "(int 64) (vec3)", Trans::kLocalRotate},
      {6, "(int 12) (vec3) (vec4) (ref)", Trans::kBillboardXYZ, true},
      {6, "(int 3) (vec3) (vec4) (ref \"up\")", Trans::kParentWorld, false, true},
      {7, "(int 0) (vec4) (ref) (bool) (ref \"up\")", Trans::kParentWorld, false, true},
      {8, "(int 2) (ref) (bool) (ref \"old\")", Trans::kLookAtTarget},
  };
  for (const auto& [rev, tail, constraint, preserveScale, hasParent] : kCases) {
    SCOPED_TRACE(tail);
    LoadScene(MakeString(R"((Trans "up") (Trans "old" (with_layout (revision %d) (base Object)
                            (transform) (transform) (list ref children) %s)))",
                         rev, tail));
    EXPECT_EQ(Get<Trans>("old").TransConstraint(), constraint);
    EXPECT_EQ(Get<Trans>("old").PreserveScale(), preserveScale);
    EXPECT_EQ(Get<Trans>("old").TransParent() != nullptr, hasParent);
  }
}

}  // namespace
