#include "SceneTest.h"
#include "engine/rnd/anim/RndTransAnim.h"

namespace {

class TransArrayTest : public SceneTest {
 protected:
  void LoadArray(std::string_view fields) {
    LoadScene(MakeString(R"((Trans "a") (Trans "b") (Trans "c") (TransAnim "path")
                            (TransArray "layout" (local (pos 0 0 1)) (targets "a" "" "b" "c") %s))",
                         fields));
    Get<RndTransAnim>("path").TransKeys() = {{{0, 0, 0}, 0}, {{8, 0, 0}, 2}};
  }
  Vector3 PlaceOf(std::string_view name) { return Get<RndTransformable>(name).WorldXfm().v; }
};

TEST_F(TransArrayTest, EachPatternPlacesTheTargetsAndLeavesAGapForAnEmptyOne) {
  const struct {
    const char* fields;
    Vector3 third;
    Vector3 fourth;
  } kCases[] = {
      {"", {}, {}},
      {"(type grid) (rows 2) (cols 3)", {50, -25, 1}, {-50, 25, 1}},
      {"(type grid) (cols 3) (row_keys (2.9 0))", {50, -25, 1}, {-50, 25, 1}},
      {"(type grid) (cols 0)", {0, 0, 1}, {0, 0, 1}},
      {"(type ring) (radius_keys (0 0) (10 2))", {0, -5, 1}, {-5, 0, 1}},
      {"(type ring) (radius 5) (invert_order TRUE)", {5, 0, 1}, {0, 5, 1}},
      {"(type trans_anim) (trans_anim \"path\") (offset 1)", {6, 0, 1}, {7, 0, 1}},
  };
  for (const auto& [fields, third, fourth] : kCases) {
    LoadArray(fields);
    Scene().SetFrame(1, 1);
    EXPECT_THAT(PlaceOf("b"), Near(third)) << fields;
    EXPECT_THAT(PlaceOf("c"), Near(fourth)) << fields;
  }
}

TEST_F(TransArrayTest, EditedKeysStayInOrder) {
  LoadArray("(type ring) (radius_keys (1 10) (2 20))");
  EXPECT_EQ(Run("{layout set (radius_keys 0 frame) 30} {layout end_frame}"), DataNode(30));
  EXPECT_EQ(Run("{layout get (radius_keys 1 value)}"), DataNode(1));
  EXPECT_EQ(Run("{layout insert (radius_keys 2) 0} {layout get (radius_keys 0 frame)}"),
            DataNode(0));
}

}  // namespace
