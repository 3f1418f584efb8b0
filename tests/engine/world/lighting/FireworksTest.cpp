#include "engine/rnd/wii/WiiRnd.h"
#include "engine/world/lighting/Rocket.h"
#include "engine/world/lighting/WorldFireworks.h"
#include "support/scene/RecordAt.h"
#include "support/world/WorldTest.h"

namespace {

using testing::IsEmpty;
using testing::SizeIs;

constexpr char kConfig[] = R"(
  (WorldFireworks
    (trail_particles "trail.part") (flare_mat "flare.mat") (max_radius 100)
    (launch_directions 90) (launch_angle_range 0 0) (launch_speed_range 4 4) (trail_force 0 0 -2)
    (explode_time_range 0.5 0.5) (flare_max_size 4) (flare_grow_time 0.1) (flare_shrink_time 50)
    (explosions ("spark.mat" (particles 20) (life_range 1 1)) ("spark.mat" (particles 20) (life_range 2 2)))))";

class FireworksTest : public WorldTest {
 protected:
  FireworksTest() : WorldTest({.objects = kConfig}) {
    mScenes.Write("empty.vesk", R"((RndDir "empty"))");
    mScenes.Write("rockets.vesk", R"((RndDir "rockets")
      {foreach $mat ("flare.mat" "spark.mat") (Mat $mat (use_environ FALSE) (prelit TRUE))}
      (ParticleSys "trail.part" (mat "spark.mat") (max_parts 10) (life 0.2 0.2) (emit_rate 20 20) (start_size 0 0)))");
    LoadVenue(R"({foreach $name (a b) (WorldFireworks $name (resources "rockets.vesk"))})");
    PollAt(0);
  }

  const std::list<Rocket>& Rockets(std::string_view launcher) {
    return Get<WorldFireworks>(launcher).RocketsInFlight();
  }
  void RunTo(float seconds) {
    while (mTicks < seconds * kTicksPerSecond) PollAt(++mTicks / kTicksPerSecond);
  }
  Picture::Color SeenAtTheBurst() {
    DrawWorld([&] { mVenue->Draw(); });
    return At(0, 4);
  }

 private:
  static constexpr float kTicksPerSecond = 8;

  int mTicks = 0;
};

TEST_F(FireworksTest, ARocketBurstsAfterItsApexAndLeavesNoFlareBehind) {
  Run("{a launch}");
  RunTo(2.375f);
  EXPECT_FALSE(Rockets("a").front().HasBurst());
  RunTo(2.5f);
  EXPECT_TRUE(Rockets("a").front().HasBurst());
  EXPECT_THAT(Rockets("a").front().Position(), IsAt(0, 0, 4.06f, 0.01f));

  RunTo(4.25f);
  EXPECT_THAT(SeenAtTheBurst(), IsColor(255, 255, 255));
  Run("{b launch}");
  RunTo(4.5f);
  EXPECT_THAT(Rockets("a"), IsEmpty());
  EXPECT_THAT(SeenAtTheBurst(), IsBlack());
}

TEST_F(FireworksTest, TheFirstNeedsNoNewShader) {
  LoadVenue(R"((Mat "lit.mat") (Mesh "quad" (mat "lit.mat") (local (pos 0 0 4)) (shape quad 4 4))
    (WorldFireworks "a" (resources "rockets.vesk")))");
  PollAt(0);
  const auto drawAt = [&](float seconds) {
    RunTo(seconds);
    SeenAtTheBurst();
    return TheWiiRnd->Device().GetTotals().programsCompiled;
  };
  const uint64_t before = drawAt(1);
  Run("{a launch}");
  EXPECT_EQ(drawAt(2), before);
  EXPECT_EQ(drawAt(5), before);
}

TEST_F(FireworksTest, LaunchersShareFiveRocketsWhichOutliveAnyOneOfThem) {
  Run("{foreach_int $i 0 3 {a launch} {b launch}}");
  EXPECT_THAT(Rockets("a"), SizeIs(3));
  EXPECT_THAT(Rockets("b"), SizeIs(2));

  Run("{delete a} {foreach_int $i 0 6 {b launch}}");
  RunTo(3);
  EXPECT_THAT(Rockets("b"), SizeIs(5));
  mVenue->Enter();
  EXPECT_THAT(Rockets("b"), IsEmpty());
  Run("{delete b}");
  EXPECT_EQ(RocketPool::Existing(), nullptr);
}

TEST_F(FireworksTest, ReadsEveryRevisionAndLaunchesNothingWithoutATrail) {
  for (int rev = 0; rev <= 2; ++rev) {
    const String layout =
        RecordAt(rev, {{"(base Object) (base Draw) (base Trans) (array 4 color) (path resources)"},
                       {"(ref)", 1},
                       {R"((string "bang.sfx"))", 1, 1},
                       {"(ref)", 2}});
    LoadVenue(MakeString(R"((WorldFireworks "a" %s (resources "empty.vesk")) (WorldFireworks "b"))",
                         layout));
    Run("{a launch} {b launch}");
    EXPECT_THAT(Rockets("a"), IsEmpty());
    EXPECT_THAT(Rockets("b"), IsEmpty());
  }
  Run(R"({b set resources "rockets.vesk"} {b launch})");
  EXPECT_THAT(Rockets("b"), SizeIs(1));
}

TEST(RocketConfigTest, TheFlareGrowsAndShrinksAndSkipsAPhaseOfNoLength) {
  struct Case {
    float grow, shrink, age, size;
  };
  for (const auto& [grow, shrink, age, size] : std::initializer_list<Case>{{0.5f, 1.5f, 0.25f, 5},
                                                                           {0.5f, 1.5f, 0.5f, 10},
                                                                           {0.5f, 1.5f, 1.25f, 5},
                                                                           {0.5f, 1.5f, 3, 0},
                                                                           {0, 2, 1, 5},
                                                                           {1, 0, 1.5f, 0},
                                                                           {0, 0, 0, 0}}) {
    const RocketConfig config{.flareMaxSize = 10, .flareGrowTime = grow, .flareShrinkTime = shrink};
    EXPECT_FLOAT_EQ(config.FlareSize(age), size) << age;
  }
}

}  // namespace
