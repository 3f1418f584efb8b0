#include "engine/char/hair/CharCollide.h"
#include "engine/char/hair/CharHair.h"
#include "engine/char/motion/MotionTest.h"

namespace {

class HairTest : public MotionTest {
 protected:
  /// Three bones of length 4 that stand out from the head along y.
  void LoadHair(const String& shapes = "") {
    LoadScene(R"((Trans "head") (Trans "0" (parent "head"))
      (Trans "1" (parent "0") (local (pos 0 4 0))) (Trans "2" (parent "1") (local (pos 0 4 0)))
      (CharHair "hair" (strands ((hookup_flags 1)))))" +
              shapes);
    Set("hair", "strands 0 root", &Bone("0"));
    Hair().Hookup();
  }
  CharHair& Hair() { return Get<CharHair>("hair"); }
  const CharHair::Point& Point(int index, int strand = 0) {
    return Hair().Strands()[strand].Points()[index];
  }
};

TEST_F(HairTest, AStrandFollowsTheChainBelowItsRoot) {
  LoadHair();
  EXPECT_THAT(Point(2).position, IsAt(0, 12, 0));
  Set("hair", "strands 0 root", &Bone("2"));
  EXPECT_EQ(Hair().Strands()[0].Points().size(), 1u);
  EXPECT_THAT(Point(0).position, IsAt(0, 13, 0));
  Set("hair", "strands 0 angle", 90);
  EXPECT_THAT(Hair().Strands()[0].RootMat().y, IsAt(0, 0, 1));
}

TEST_F(HairTest, PointsTakeTheShapesThatTheyCanReachLargestFirst) {
  LoadHair(R"((CharCollide "ball" (flags 3) (radius 1) (local (pos 0 0 -8)))
    (CharCollide "other" (flags 2) (radius 9))
    (CharCollide "cigar" (flags 1) (shape cigar) (radius 2) (min_length -97) (local (pos 100 0 0)))
    (CharCollide "tube" (flags 1) (shape inside_cigar) (min_length -97) (local (pos 100 0 0))))");
  const auto shapesOf = [this](int point) {
    return std::vector(Point(point).collides.begin(), Point(point).collides.end());
  };
  EXPECT_THAT(shapesOf(0), testing::ElementsAre(&Bone("cigar")));
  EXPECT_THAT(shapesOf(1), testing::ElementsAre(&Bone("cigar"), &Bone("ball")));
}

TEST_F(HairTest, APointFallsByGravityAndStandsStillWithTime) {
  for (const auto& [fps, fall] : {std::pair{60.0f, 0.0643f}, {30.0f, 0.2572f}}) {
    LoadHair();
    Hair().Simulate(fps);
    EXPECT_NEAR(Point(0).position.z / Point(0).position.y, -fall / 4, 1e-5f);
  }
  LoadHair();
  TheTaskMgr->SetDeltaTime(kTaskSeconds, 1.0f / 30);
  Poll("hair");
  EXPECT_NEAR(Point(0).position.z / Point(0).position.y, -0.2572f / 4, 1e-5f);

  Hair().Enter();
  Poll("hair");
  EXPECT_EQ(Read("hair", "friction").Float(), 0);
  const Vector3 before = Point(0).position;
  TheTaskMgr->SetDeltaTime(kTaskSeconds, 0);
  Bone("head").SetLocalPos({1, 0, 0});
  Poll("hair");
  EXPECT_EQ(Point(0).position, before);
  EXPECT_EQ(World("1").v, before);
}

TEST_F(HairTest, EachShapePutsAPointOnItsSurface) {
  const struct {
    const char* shape;
    Vector3 point;
  } kCases[] = {
      {"(shape sphere) (radius 2) (local (pos 0 4 -1))", {0, 4, 1}},
      {"(shape sphere) (radius 2) (local (pos 0 4 0))", {0, 4, 2}},
      {"(shape inside_sphere) (radius 2) (local (pos 0 4 -3))", {0, 4, -1}},
      {"(shape cigar) (radius 2) (min_length -9) (local (pos 3 4 -1))", {0, 4, 1}},
      {"(shape inside_cigar) (radius 2) (max_length 1) (local (pos -4 4 0))", {-1, 4, 0}},
      {"(shape 9) (radius 2) (local (pos 0 4 -1))", {0, 4, 0}},
  };
  for (const auto& [shape, point] : kCases) {
    LoadHair(MakeString(R"((CharCollide "shape" (flags 1) %s))", shape));
    Set("hair", "gravity", 0);
    Hair().Simulate(60);
    EXPECT_THAT(Point(0).position, IsAt(point.x, point.y, point.z)) << shape;
  }
}

TEST_F(HairTest, ShakenHairKeepsItsLengthAndStaysOutsideItsShapeForTenThousandFrames) {
  LoadHair(R"((CharCollide "back" (flags 1) (radius 4) (parent "head") (local (pos 0 3 -7))))");
  Hair().Enter();
  int touches = 0;
  float worstStretch = 0;
  for (int frame = 0; frame < 10000; ++frame) {
    const Vector3 angles{0.5f * Sine(frame * 0.11f), 0, Sine(frame * 0.037f)};
    Bone("head").SetLocalXfm({MakeRotMatrix(angles), {3 * Sine(frame * 0.07f), 0, 0}});
    Poll("hair");
    Vector3 joint = World("head").v;
    for (int i = 0; i < 3; ++i) {
      const float clearance = Distance(Point(i).position, World("back").v) - 4;
      const float stretch = std::fabs(Distance(Point(i).position, joint) - 4);
      const bool touching = clearance < 0.001f;
      ASSERT_GT(clearance, -0.001f) << "in frame " << frame;
      ASSERT_LT(stretch, touching ? 0.5f : 0.001f) << "in frame " << frame;
      ASSERT_NEAR(Determinant(Point(i).bone->WorldXfm().m), 1, 0.001f);
      touches += touching;
      worstStretch = std::max(worstStretch, stretch);
      joint = Point(i).position;
    }
  }
  EXPECT_GT(touches, 1000);
  RecordProperty("worst_stretch", MakeString("%f", worstStretch));
}

TEST_F(HairTest, ClothHoldsNeighbouringStrandsTogether) {
  for (const bool cloth : {false, true}) {
    LoadHair(R"((Trans "side" (local (pos 2 0 0))))");
    Hair().InsertProperty(Data("strands 1"), 0);
    Set("hair", "strands 1 root", &Bone("side"));
    Hair().SetCloth(cloth);
    EXPECT_FLOAT_EQ(Point(0).sideLength, cloth ? std::sqrt(5.0f) : -1);
    EXPECT_EQ(Point(1).sideLength, -1);
    Bone("side").SetLocalPos({5, 0, 0});
    Poll("hair", 300);
    EXPECT_EQ(Distance(Point(0).position, Point(0, 1).position) < 3, cloth);
  }
}

TEST_F(HairTest, ABrokenStrandIsReportedAndStaysANumber) {
  LoadScene(R"((Trans "a")
    (CharHair "hair" (gravity 0) (strands () ("a") ("a" (points ((length 0)) ((length 2)))))))");
  Send("hair", "validate");
  EXPECT_EQ(mWarnings.Take().size(), 3u);
  Hair().Enter();
  Poll("hair", 10);
  EXPECT_NEAR(Length(Point(1, 2).position), 2, 0.001f);
}

TEST_F(HairTest, AShapeTakesItsBonesScaleOnlyWhenAsked) {
  LoadScene(R"((CharCollide "shape" (local (scale 1 3 1))))");
  Set("shape", "radius", 2);
  EXPECT_EQ(Get<CharCollide>("shape").Radius(), 2);
  Send("shape", "compute_radius");
  EXPECT_EQ(Get<CharCollide>("shape").Radius(), 6);
}

}  // namespace
