// The displays that scripts drive.

#include "MeterTest.h"
#include "engine/rnd/mesh/RndMesh.h"
#include "engine/rnd/mesh/RndMultiMesh.h"
#include "engine/rnd/particles/RndParticleSys.h"
#include "engine/rnd/text/RndText.h"
#include "engine/rnd/texture/RndMat.h"

namespace {

class GaugeTest : public MeterTest {
 protected:
  /// The names of the meshes' materials, joined; "_" stands for none.
  String MatsOf(std::initializer_list<const char*> meshes) {
    String names;
    for (const char* mesh : meshes) {
      const RndMat* mat = Part<RndMesh>(mesh).Mat();
      names += mat ? mat->Name() : "_";
    }
    return names;
  }
  void PollAt(float seconds) {
    TheTaskMgr->SetSecondsAndBeat(seconds, 0, false);
    mMeter->Poll();
    TheTaskMgr->Poll();
  }

  static constexpr char kDigits[] = R"({foreach_int $i 0 10 (Mat {sprint $i})} (Mat "-")
                                       (Mesh "a") (Mesh "b") (Mesh "c") (Mesh "d"))";
};

TEST_F(GaugeTest, TheLeadMetersNeedleStopsAtTheLimitWhereThePeggedAnimationTakesOver) {
  Load<RndDir>(R"(
      (DuviLeadMeter "meter" (needle_anim "needle") (glow_mesh_1 "a") (pegged_anim_1 "pegged")
        (lens_mesh "b") (lens_mat_neutral "0") (lens_mat_1 "1") (lens_mat_2 "2"))
      (PropAnim "needle") (PropAnim "pegged"))" +
               String(kDigits));
  const struct {
    int lead;
    float needle;
    const char* lens;
    float pegged;
  } kCases[] = {{0, 50, "0", 0}, {-5000, 75, "1", 0}, {10'001, 75, "2", 60}, {10'000, 0, "2", 60}};
  for (const auto& [lead, needle, lens, pegged] : kCases) {
    mMeter->SetProperty("score_diff", lead);
    PollAt(pegged / 30);
    EXPECT_EQ(FrameOf("needle"), needle) << lead;
    EXPECT_EQ(MatsOf({"b"}), lens) << lead;
    EXPECT_EQ(Shows("a"), lead > 0) << lead;
    EXPECT_EQ(FrameOf("pegged"), pegged) << lead;
  }
}

TEST_F(GaugeTest, AScoreIsRightAlignedWithoutLeadingZeros) {
  Load<RndDir>(R"((DuviScoreDisplay "display" (display_meshs "a" "b" "c") (blank_mat "-")
                    (digit_mats {foreach_int $i 0 9 {sprint $i}})))" +
               String(kDigits));
  for (const auto& [score, shown] :
       {std::pair{0, "--0"}, {70, "-70"}, {1034, "034"}, {-5, "---"}, {19, "-1_"}}) {
    mMeter->SetProperty("score", score);
    EXPECT_EQ(MatsOf({"a", "b", "c"}), shown);
  }
}

TEST_F(GaugeTest, TheStarMeterGlidesToItsValueAndHearsItsHolder) {
  mScenes.Write("meter.vesk", R"(
      (DuviStarMeterDir "meter" (main_group "bar") (fill_group "fill") (ready_group "ready")
        (engage_anim_2 "engage") (value 0.1))
      (Group "bar") (Group "fill") (Group "ready") (PropAnim "engage"))");
  Load<RndDir>(
      R"((RndDir "holder") (DuviStarMeterDir "meter" (proxy_file "meter.vesk") (value 1)))");
  PollAt(0.5f);
  EXPECT_FLOAT_EQ(FrameOf("meter/bar"), 25);
  EXPECT_TRUE(Shows("meter/fill") && !Shows("meter/ready"));
  mMeter->Export(Message("sp_engage", 5, true));
  PollAt(3);
  PollAt(4);
  EXPECT_EQ(FrameOf("meter/bar"), 100);
  EXPECT_TRUE(!Shows("meter/fill") && Shows("meter/ready"));
  EXPECT_EQ(FrameOf("meter/engage"), 120);

  mMeter->Exit();
  mMeter->Export(Message("sp_engage", 1, false));
  EXPECT_TRUE(Tell("{meter get engaging_2}").Bool());
}

constexpr char kStreakDisplay[] = R"(
    (DuviStreakDisplay "display" (led_meshs "a" "b" "c" "d") (led_mats "0" "1" "2" "3" "4")
      (digit_mats {foreach_int $i 0 10 {sprint $i}}) (mult_digit_mesh "digit") (blank_digit_mat "-")
      (color_anim "palette") (mult_frame_mat "frame") (blown_mesh_2 "blown") (blown_mat "9"))
    (Mesh "digit") (Mesh "blown") (Mat "frame") (Text "multiplier.txt")
    (MatAnim "palette" (color_keys ((0 0 0) 0) ((1 0 0) 4))))";

TEST_F(GaugeTest, AStreaksLampsDigitAndFrameFollowTheMultiplier) {
  Load<RndDir>(MakeString("%s%s", kStreakDisplay, kDigits)).Enter();
  const struct {
    int multiplier;
    int lit;
    bool star;
    const char* lampsAndDigit;
    float red;
  } kCases[] = {{1, 2, false, "1100-", 0}, {3, 4, false, "22223", 0.5f},
                {6, 4, false, "33336", 1}, {8, 2, true, "44008", 1},
                {12, 4, true, "44448", 1}, {-2, 1, false, "00008", 0}};
  for (const auto& [multiplier, lit, star, mats, red] : kCases) {
    Tell(MakeString("{set [multiplier] %d} {set [partial_streak] %d} {set [star_mode] %d}",
                    multiplier, lit, star));
    EXPECT_EQ(MatsOf({"a", "b", "c", "d", "digit"}), mats);
    EXPECT_EQ(Part<RndMat>("frame").GetColor().r, red) << multiplier;
  }
  EXPECT_EQ(Part<RndText>("multiplier.txt").Text(), "-2");
}

TEST_F(GaugeTest, ALostStreakLightsItsLampForASecond) {
  Load<RndDir>(MakeString("%s%s", kStreakDisplay, kDigits));
  PollAt(10);
  Tell("{$this blow_streak 700}");
  PollAt(11);
  EXPECT_EQ(MatsOf({"blown"}), "9");
  PollAt(11.1f);
  EXPECT_EQ(MatsOf({"blown"}), "0");
}

TEST_F(GaugeTest, ReadsOlderRevisionsAndRefusesUnknownOnes) {
  const struct {
    const char* className;
    const char* layout;
    const char* property;
  } kOlder[] = {
      {"DuviLeadMeter", "(int 6) (base RndDir) (int 7) (array 6 ref refs)", "score_diff"},
      {"DuviLeadMeter", "(int 7) (base RndDir) (int 7) (array 10 ref refs)", "score_diff"},
      {"DuviScoreDisplay", "(int 1) (base RndDir) (int 0) (int 0) (ref) (int 7)", "score"},
      {"DuviScoreDisplay", "(int 2) (base RndDir) (int) (int) (ref) (int) (int 7)", "player"},
      {"DuviStarMeterDir", "(int 0) (ref) (ref) (ref) (float 7) (base RndDir)", "value"},
      {"DuviStarMeterDir", "(int 3) (ref) (ref) (ref) (float) (int 7) (base RndDir)", "player"},
      {"DuviStreakDisplay", "(int 1) (base RndDir) (array 12 ref refs) (int 7) (bool) (int)",
       "multiplier"},
      {"DuviStreakDisplay", "(int 3) (array 12 ref refs) (int) (bool) (int) (int 7) (base RndDir)",
       "player"},
      {"DuviCrowdMeterDir", "(int 1) (int 0) (float 7) (base RndDir)", "peak_value"},
  };
  for (const auto& [className, layout, property] : kOlder) {
    const auto load = [&](std::string_view members) {
      return mScenes.Load<RndDir>(MakeString(R"((%s "old" (with_layout %s)))", className, members));
    };
    const std::unique_ptr<RndDir> gauge = load(layout);
    ASSERT_TRUE(gauge) << className << layout;
    EXPECT_EQ(gauge->Property(property).Float(), 7) << className << layout;
    if (className == std::string_view("DuviCrowdMeterDir")) continue;
    EXPECT_FALSE(load("(int 9) (base RndDir)")) << className;
    EXPECT_EQ(mWarnings.Take().size(), 1u);
  }
}

TEST_F(GaugeTest, LaunchedMeshesFlyUntilTheirAnimationEnds) {
  Load<RndDir>(R"((RndDir "scene") (DuviMeshLauncher "launcher" (multi_mesh "flock"))
                  (MultiMesh "flock") (Trans "carrier" (local (pos 0 0 5)))
                  (TransAnim "path" (trans_keys ((0 0 0) 0) ((30 0 0) 30))))");
  const RndMultiMesh::InstanceList& flock = Part<RndMultiMesh>("flock").Instances();
  Tell("{launcher launch path} {launcher launch carrier}");
  EXPECT_EQ(flock.size(), 2u);
  PollAt(0.5f);
  Tell("{launcher launch path carrier}");
  PollAt(1);
  ASSERT_EQ(flock.size(), 2u);
  EXPECT_EQ(flock.front().v, (Vector3{30, 0, 0}));
  EXPECT_EQ(flock.back().v, (Vector3{15, 0, 5}));
  PollAt(1.1f);
  EXPECT_EQ(flock.size(), 1u);
}

TEST_F(GaugeTest, ABurstComesFromTheEmitPointAndLeavesItsOverrides) {
  Load<RndDir>(R"((RndDir "scene") (ParticleSys "sparks") (Trans "point" (local (pos 8 0 0)))
                  (DuviMeshLauncher "launcher" (part "sparks") (trans "point") (num_parts 3)
                    (use_life TRUE) (life 12) (speed 9)))");
  Tell(
      "{launcher set use_emit_direction TRUE} {launcher set yaw_high 180} {launcher "
      "launch_particles}");
  const RndParticleSys& sparks = Part<RndParticleSys>("sparks");
  ASSERT_EQ(sparks.NumActiveParticles(), 3);
  EXPECT_EQ(sparks.ActiveParticles()->position.x, 8);
  EXPECT_EQ(sparks.Settings().boxExtent1.x, 0);
  EXPECT_EQ(sparks.Life().y, 12);
  EXPECT_EQ(sparks.Speed().y, 1);
  EXPECT_FLOAT_EQ(sparks.Settings().yaw.y, kPi);
}

TEST_F(TrackSceneTest, TheGamesClassesRegisterOnlyWhenTheConfigurationAsks) {
  DuviInit();
  EXPECT_FALSE(Vtn::Object::IsRegistered("ScoreboardDir"));
  DuviTerminate();
}

}  // namespace
