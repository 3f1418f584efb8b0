#include "AnimTest.h"
#include "engine/rnd/anim/RndAnimFilter.h"

namespace {

class AnimFilterTest : public AnimTest {
 protected:
  void LoadFilter(std::string_view fields) {
    LoadScene(MakeString(R"((TransAnim "inner" (rate beats) (trans_keys ((0 0 0) 40)))
                            (AnimFilter "anim" (anim "inner") %s))",
                         fields));
  }
  float Mapped(float frame) {
    Play(frame);
    return Anim("inner").Frame();
  }
};

TEST_F(AnimFilterTest, MapsFrames) {
  const struct {
    const char* fields;
    float frame;
    float mapped;
    float endFrame;
  } kCases[] = {
      {"(end 100)", 150, 100, 100},
      {"(end 100) (scale 2) (offset 10)", 5, 20, 45},
      {"(end 100) (type loop)", 250, 50, 100},
      {"(end 100) (type loop)", -30, 70, 100},
      {"(end 100) (type back_and_forth)", 130, 70, 200},
      {"(end 100) (type back_and_forth)", 230, 30, 200},
      {"(start 4) (end 4) (type back_and_forth)", 9, 4, 8},
      {"(start 10) (end 0)", 3, 7, 10},
      {"(end 60) (period 1)", 10, 20, 30},
      {"(end 100) (snap 10)", 15, 20, 100},
      {"(type 3) (snap 10)", -14.9f, 0, 0},
      {"(with_layout (revision 0) (base Object) (base Anim) (ref anim) (vec4 1 0 0 10) (bool 1))",
       13, 3, 10},
  };
  for (const auto& test : kCases) {
    LoadScene(
        MakeString(R"((TransAnim "inner") (AnimFilter "anim" %s (anim "inner")))", test.fields));
    EXPECT_FLOAT_EQ(Mapped(test.frame), test.mapped) << test.fields;
    EXPECT_FLOAT_EQ(Anim().EndFrame(), test.endFrame) << test.fields;
  }
}

TEST_F(AnimFilterTest, JittersOnlyANewFrame) {
  LoadFilter("(end 100) (jitter 2)");
  EXPECT_THAT(Mapped(50), testing::AllOf(testing::FloatNear(50, 2), testing::Ne(50)));
  EXPECT_EQ(Mapped(50), 50);
}

TEST_F(AnimFilterTest, ScriptsSetTheAnimWithItsRangeAndRate) {
  LoadFilter("(scale -2)");
  EXPECT_EQ(Anim().Property("scale"), -2);
  EXPECT_EQ(Anim().Property("end"), 0);
  Anim().SetProperty("scale", -2);
  Anim().SetProperty("anim", &Object("inner"));
  EXPECT_EQ(Anim().EndFrame(), 20);
  EXPECT_EQ(Anim().GetRate(), RndAnimatable::k1Fpb);
}

TEST_F(AnimFilterTest, NeverPlaysItself) {
  LoadScene(R"((TransAnim "inner") (AnimFilter "anim") (AnimFilter "outer" (anim "anim")))");
  const DataArrayPtr safe = Anim().Handle(Message("safe_anims", &Scene()), true).Array();
  EXPECT_TRUE(safe->Contains(&Object("inner")));
  EXPECT_FALSE(safe->Contains(&Object("outer")));
  EXPECT_FALSE(safe->GetObj(safe->Size() - 1));

  Anim().SetProperty("anim", &Object("outer"));
  ExpectWarning("can't filter");
  EXPECT_FALSE(Anim().AnimTarget());
}

}  // namespace
