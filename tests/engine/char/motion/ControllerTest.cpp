#include "engine/char/motion/CharEyes.h"
#include "engine/char/motion/CharStage.h"
#include "engine/char/motion/MotionTest.h"
#include "engine/char/skeleton/CharFaceServo.h"
#include "engine/char/skeleton/CharServoBone.h"
#include "engine/math/Rand.h"
#include "engine/rnd/scene/RndCam.h"

namespace {

float Degrees(float sine) { return std::asin(sine) * kDegreesPerRadian; }

class ArmTest : public MotionTest {
 protected:
  /// An upper arm of 12 and a forearm of 9, along x.
  void LoadArm(const String& more) {
    LoadScene(R"((Trans "shoulder") (Trans "elbow" (parent "shoulder") (local (pos 12 0 0)))
      (Trans "hand" (parent "elbow") (local (pos 9 0 0)))
      (Trans "finger" (parent "hand") (local (pos 3 0 0)))
      (Trans "target" (local (pos 0 15 0) (rot 0 0 90))))" +
              more);
  }
  void LoadIK(const String& fields) {
    LoadArm(R"((CharIKHand "ik" (hand "hand") (targets "target") )" + fields + ")");
  }
};

TEST_F(ArmTest, TheHandReachesTenThousandTargetsOrPointsAtThoseBeyondIt) {
  LoadIK("(stretch FALSE) (elbow_swing 0.4)");
  Rand rand(1);
  float worstMiss = 0;
  for (int frame = 0; frame < 10000; ++frame) {
    const Vector3 target{rand.Float(-20, 20), rand.Float(-20, 20), rand.Float(-20, 20)};
    Bone("shoulder").SetLocalRot(Vtn::Matrix3{});
    Bone("target").SetLocalPos(target);
    Poll("ik");
    const Vector3 nearest = Normalized(target) * std::clamp(Length(target), 3.0f, 21.0f);
    const float miss = Distance(World("hand").v, nearest);
    ASSERT_LT(miss, 0.05f) << "in frame " << frame;
    ASSERT_NEAR(Distance(World("hand").v, World("elbow").v), 9, 0.05f);
    worstMiss = std::max(worstMiss, miss);
  }
  RecordProperty("worst_miss", MakeString("%f", worstMiss));
}

TEST_F(ArmTest, WhereTheHandEndsUp) {
  const struct {
    const char* fields;
    Vector3 hand, forward;
  } kCases[] = {
      {"", {0, 15, 0}, kAxisY},
      {R"((finger "finger"))", {0, 12, 0}, kAxisY},
      {"(weight 0.5) (move_elbow FALSE)", {10.5f, 7.5f, 0}, {0.7071f, 0.7071f, 0}},
      {"(weight 0) (always_ik_elbow TRUE)", {21, 0, 0}, kAxisX},
      {"(orientation FALSE)", {0, 15, 0}, {0.8f, 0.6f, 0}},  // A triangle of 12, 9 and 15.
  };
  for (const auto& [fields, hand, forward] : kCases) {
    SCOPED_TRACE(fields);
    LoadIK(fields);
    Poll("ik");
    EXPECT_THAT(World("hand").v, IsAt(hand.x, hand.y, hand.z));
    EXPECT_THAT(World("hand").m.x, IsAt(forward.x, forward.y, forward.z));
  }
}

TEST_F(ArmTest, TargetsPullLessTheFurtherTheyAreFromTheirParents) {
  LoadArm(R"((Trans "a" (local (pos 0 12 0))) (Trans "b" (local (pos 0 0 24)))
             (CharIKHand "ik" (hand "hand") (targets "a" "b")))");
  Poll("ik");
  EXPECT_THAT(World("hand").v, IsAt(0, 9.6f, 4.8f));
  Bone("a").SetLocalPos({0, 24, 0});
  Poll("ik");
  EXPECT_THAT(World("hand").v, IsAt(0, 10.8f, 8.4f)) << "half way to their midpoint";
}

TEST_F(ArmTest, TheSwingAndTheWristKeepToTheirLimits) {
  LoadIK("(elbow_swing 0.25)");
  Bone("target").SetLocalPos({0, 0, 15});
  Poll("ik");
  EXPECT_THAT(Bone("elbow").LocalXfm().m.z, IsAt(0, std::sin(0.25f), std::cos(0.25f)));

  LoadIK(R"((finger "finger") (constrain_wrist TRUE) (wrist_radians 0.2))");
  Bone("target").SetLocalXfm({MakeRotMatrix(Vector3{0, 1, 0}), {22, 0, 0}});
  Poll("ik");
  EXPECT_THAT(World("finger").v, IsAt(22, 0, 0));
  EXPECT_LT(std::fabs(std::asin(Dot(World("elbow").m.x, World("hand").m.z))), 0.35f);

  // The hand's z axis lies along a forearm that is a little longer than a unit.
  Bone("shoulder").SetLocalRot(Scaled(Vtn::Matrix3{}, {1.01f, 1.01f, 1.01f}));
  Bone("target").SetLocalXfm({MakeRotMatrix(Vector3{0, kHalfPi, 0}), {30, 0, -3}});
  Poll("ik");
  EXPECT_THAT(World("finger").v, IsWithin(0.1f, 30, 0, -3));
}

TEST_F(ArmTest, AFootWaitsForItsToe) {
  LoadArm(R"((CharIKFoot "ik" (hand "hand") (targets "target")))");
  Poll("ik");
  EXPECT_THAT(World("hand").v, IsAt(21, 0, 0));
  Set("ik", "toe", &Bone("finger"));
  Poll("ik");
  EXPECT_THAT(World("hand").v, IsAt(0, 15, 0));
}

TEST_F(ArmTest, TheForearmTakesAThirdOfTheTwistAndTheNeckHalf) {
  LoadArm(R"((Trans "twist1" (parent "shoulder")) (Trans "neck" (parent "shoulder"))
    (Trans "twist2" (parent "twist1") (local (pos 3.6 0 0)))
    (CharForeTwist "fore" (hand "hand") (twist2 "twist2") (offset 30))
    (CharNeckTwist "nod" (head "finger") (twist "neck")))");
  Send("fore", "measure_length_scale");
  Bone("hand").SetLocalXfm({MakeRotMatrix(Vector3{kPi / 3, 0, 0}), {30, 0, 0}});
  Poll("fore");
  Poll("nod");
  EXPECT_NEAR(Degrees(World("twist1").m.y.z), 30, 0.01f);
  EXPECT_NEAR(Degrees(World("twist2").m.y.z), 60, 0.01f);
  EXPECT_THAT(Bone("twist2").LocalXfm().v, IsAt(12, 0, 0));
  EXPECT_NEAR(Degrees(World("neck").m.y.z), 30, 0.01f);

  Bone("hand").SetLocalRot(Vtn::Matrix3{kAxisX, -kAxisY, -kAxisZ});
  Poll("nod");
  EXPECT_THAT(World("neck").m.y, IsAt(0, 0, -1));
}

class EyeTest : public MotionTest, public CharStage {
 protected:
  EyeTest() {
    LoadScene(R"((Trans "head" (local (pos 0 0 60))) (Trans "eye" (parent "head"))
      (Trans "dest" (local (pos 0 10 60))) (Trans "upper") (Trans "lower")
      (Trans "behind" (local (pos 0 -50 60))) (Trans "ahead" (local (pos 3 50 60)))
      (Cam "cam" (local (pos 30 40 60))) (CharFaceServo "face") (CharWeightSetter "stare" (weight 0))
      (CharLookAt "look" (pivot "eye") (dest "dest"))
      (CharEyes "eyes" (eyes ("look" "upper" "lower")) (face_servo "face") (camera_weight "stare")))");
    Get<CharEyes>("eyes").Enter();
  }
  ~EyeTest() override { sCurrent = nullptr; }
  RndCam* StageCam() override { return &Get<RndCam>("cam"); }

  Vector3 LookAt(const Vector3& offset) {
    Bone("dest").SetLocalPos(World("head").v + offset);
    Poll("look");
    return World("eye").m.y;
  }
};

TEST_F(EyeTest, ALookKeepsToItsLimits) {
  EXPECT_THAT(LookAt({3, 4, 0}), IsAt(0.6f, 0.8f, 0));
  Set("look", "min_yaw", -95);
  EXPECT_EQ(Read("look", "min_yaw").Float(), -80);
  for (const char* limit : {"min_yaw", "max_yaw", "min_pitch"}) Set("look", limit, 0);
  Set("look", "max_pitch", 30);
  EXPECT_THAT(LookAt({9, 1, 5}), IsAt(0.5f, 0.866f, 0));
  Set("look", "allow_roll", false);
  EXPECT_THAT(LookAt({-9, 1, 5}), IsAt(0, 1, 0));
  EXPECT_THAT(World("eye").m.z, IsAt(-1, 0, 0));
}

TEST_F(EyeTest, ALookIsSmoothedAndFadesToTheSide) {
  Set("look", "half_time", 1.0f / 60);
  EXPECT_THAT(LookAt({3, 4, 0}), IsAt(0.6f, 0.8f, 0)) << "at once, after entering";
  EXPECT_THAT(LookAt({-3, 4, 0}), IsAt(0, 1, 0));

  Set("look", "half_time", 0);
  Set("look", "min_weight_yaw", 30);
  Set("look", "max_weight_yaw", 90);
  EXPECT_THAT(LookAt({8.66f, 5, 0}), IsAt(0.5f, 0.866f, 0)) << "half of 60 degrees";
  EXPECT_GT(LookAt({0, 0, 10}).z, 0.9f) << "straight up is not to the side";
}

TEST_F(EyeTest, ALookCanAimSomethingThatThePivotCarries) {
  Bone("eye").SetLocalPos({1, 0, 0});
  Set("look", "pivot", &Bone("head"));
  Set("look", "source", &Bone("eye"));
  const Vector3 forward = LookAt({30, 40, 0});
  EXPECT_GT(Dot(forward, Normalized(World("dest").v - World("eye").v)), 0.99999f);
}

TEST_F(EyeTest, ANewLookComesAfterThreeSecondsOrAtABlinkAndIsCaughtByAnInterest) {
  Get<CharEyes>("eyes").AddInterest(&Bone("behind"), 5);
  Get<CharEyes>("eyes").AddInterest(&Bone("ahead"), 5);
  Poll("eyes", 175);
  EXPECT_THAT(World("dest").v, IsAt(0, 0, 0));
  Poll("eyes", 10);
  EXPECT_THAT(World("dest").v, IsAt(3, 50, 60));

  // The jump of the target counts as the head closing in on it, which ends that look early.
  Poll("eyes", 60);
  delete &Bone("ahead");
  EXPECT_EQ(Get<CharEyes>("eyes").PropertySize(Data("interests")), 1);
  Poll("eyes", 70);
  for (const float change : {1.0f, -0.1f}) {
    EXPECT_THAT(World("dest").v, IsAt(3, 50, 60));
    Get<CharFaceServo>("face").ClipsBlended(change);
    Poll("eyes");
  }
  EXPECT_THAT(World("dest").v, IsWithin(480, 0, 720, 60));
}

TEST_F(EyeTest, TheEyesFindTheStagesCameraAndTheLidsFollow) {
  sCurrent = this;
  Set("stare", "weight", 1);
  Poll("eyes");
  EXPECT_THAT(World("eye").m.y, IsAt(0.6f, 0.8f, 0));
  EXPECT_THAT(World("upper").m.x, IsAt(std::cos(0.6f), -std::sin(0.6f), 0));
  EXPECT_THAT(World("lower").v, IsAt(0.45f, 0, 0));
}

TEST_F(EyeTest, TheEyesFollowTheirTargetAboveTheFloorForTenThousandFrames) {
  for (int frame = 0; frame < 10000; ++frame) {
    const Vector3 angles{0.3f * Sine(frame * 0.013f), 0, 0.4f * Sine(frame * 0.02f)};
    Bone("head").SetLocalRot(MakeRotMatrix(angles));
    Poll("eyes");
    ASSERT_GT(World("dest").v.z, -0.01f);
    ASSERT_NEAR(Length(World("eye").m.y), 1, 0.01f);
    const Vector3 wanted = Normalized(World("dest").v - World("eye").v);
    if (Dot(wanted, World("head").m.y) < 0.2f) continue;
    ASSERT_GT(Dot(Normalized(World("eye").m.y), wanted), 0.9999f) << "in frame " << frame;
  }
}

TEST_F(MotionTest, ARodCarriesItsDestFromWhereItWas) {
  LoadScene(
      R"((Trans "left" (local (pos 0 0 10))) (Trans "right") (Trans "dest" (local (pos 1 2 3)))
               (CharIKRod "rod" (left_end "left") (right_end "right") (dest "dest")))");
  Set("rod", "dest_pos", 0.25f);
  Poll("rod");
  EXPECT_THAT(World("dest").v, IsAt(1, 2, 3));
  Bone("left").SetLocalPos({0, 10, 0});
  Poll("rod");
  EXPECT_THAT(World("dest").v, IsAt(1, 3, -2));
}

TEST_F(MotionTest, AScaleSharesTheChangeOfHeightWithItsSecondaryTargets) {
  LoadScene(R"((Trans "floor") (Trans "hips" (parent "floor") (local (pos 0 0 10))) (Trans "drum")
    (CharIKScale "scale" (dest "hips") (secondary_targets "drum") (weight 0.5) (top_height 40)))");
  Send("scale", "capture_before");
  Bone("hips").SetLocalPos({0, 0, 12});
  Send("scale", "capture_after");
  Bone("hips").SetLocalPos({0, 0, 10});
  Poll("scale");
  EXPECT_THAT(World("hips").v, IsAt(0, 0, 11));
  EXPECT_THAT(World("drum").v, IsAt(0, 0, 1));
  Set("scale", "auto_weight", true);
  Poll("scale");
  EXPECT_THAT(World("hips").v, IsAt(0, 0, 10.5f));
}

TEST_F(MotionTest, ABoneGlidesBetweenSpotsOnTheBeat) {
  LoadScene(R"((Trans "bone") (Trans "a" (local (pos 8 0 0) (rot 0 0 90))) (Trans "b")
    (CharWeightSetter "lift") (CharIKMidi "midi" (bone "bone") (anim_blend_weightable "lift")))");
  TheTaskMgr->SetDeltaTime(kTaskBeats, 0.125f);
  Send("midi", "new_spot a 4");
  Poll("midi", 15);
  EXPECT_NEAR(Read("lift", "weight").Float(), 15.0f / 32, 1e-4f);
  Send("midi", "new_spot a 4");
  Poll("midi");
  EXPECT_THAT(World("bone").v, IsAt(4, 0, 0));

  Send("midi", "new_spot b 0.25");
  Poll("midi");
  EXPECT_THAT(World("bone").v, IsAt(2, 0, 0)) << "from where it was";
  Poll("midi");
  Bone("b").SetLocalPos({0, 5, 0});
  Poll("midi");
  EXPECT_THAT(World("bone").v, IsAt(0, 5, 0));
  EXPECT_EQ(Read("lift", "weight").Float(), 0);

  Send("midi", "new_spot nowhere 1");
  EXPECT_THAT(mWarnings.Take(), testing::ElementsAre(testing::HasSubstr("nowhere")));
  Poll("midi");
  EXPECT_EQ(Read("midi", "cur_spot").GetObj(), nullptr);
}

TEST_F(MotionTest, AConstraintClampsOnlyTheAxesThatHaveARange) {
  LoadScene(R"((Trans "source" (local (pos 10 0 10))) (Trans "target" (local (pos 12 7 5)))
    (CharPosConstraint "box" (source "source") (targets "target") (min -1 1 0) (max 1 -1 99)))");
  Poll("box");
  EXPECT_THAT(World("target").v, IsAt(11, 7, 10));
}

class MirrorTest : public MotionTest {
 protected:
  MirrorTest()
      : MotionTest({.objects = R"((CharMirror (types (arms (mappings
          (l.pos r.pos x) (l.quat r.quat mirror_x) (l.pos r.pos) (l.rotz r.quat))))))"}) {}
};

TEST_F(MirrorTest, ChannelsAreMirroredFromWhereverTheServoKeepsThemNow) {
  LoadScene(R"((Trans "l.mesh") (Trans "r.mesh") (CharServoBone "to") (CharServoBone "from")
               (CharMirror "mirror" (type arms) (servo "to") (mirror_servo "from")))");
  auto& to = Get<CharServoBone>("to");
  auto& from = Get<CharServoBone>("from");
  to.AddBones(std::vector<CharBones::Bone>{{"l.pos"}, {"l.quat"}, {"l.rotz"}});
  from.AddBones(std::vector<CharBones::Bone>{{"r.pos"}, {"r.quat"}});
  *from.FindPtr("r.pos") = {1, 2, 3};
  *from.FindPtr<Vtn::Quat>("r.quat") = {0.1f, 0.2f, 0.3f, 0.9f};
  Poll("mirror");
  EXPECT_THAT(*to.FindPtr("l.pos"), IsAt(-1, 2, 3));
  EXPECT_EQ(*to.FindPtr<Vtn::Quat>("l.quat"), (Vtn::Quat{0.3f, 0.9f, 0.1f, 0.2f}));

  Set("mirror", "weight", 0.5f);
  *to.FindPtr("l.pos") = {3, 0, 3};
  Poll("mirror");
  delete &from;
  Poll("mirror");
  EXPECT_THAT(*to.FindPtr("l.pos"), IsAt(1, 1, 3));
}

TEST_F(MotionTest, AStrokeGoesAllTheWayAndComesBack) {
  LoadScene(
      R"((Trans "hand") (CharStroke "x" (bone "hand") (move 0 0 -3) (turn 90 0 0) (stretch 1 0 0)
      (attack 0.05) (release 0.1)))");
  // The clips pose the bone anew in each frame.
  const auto heightAfter = [&](int polls) {
    for (int i = 0; i < polls; ++i) {
      Bone("hand").SetLocalXfm({.v = {0, 0, 5}});
      Poll("x");
    }
    return World("hand").v.z;
  };
  EXPECT_EQ(heightAfter(1), 5);
  Send("x", "strike");
  EXPECT_NEAR(heightAfter(3), 2, 0.01f);
  EXPECT_THAT(World("hand").m.x, IsAt(2, 0, 0));
  EXPECT_THAT(World("hand").m.y, IsAt(0, 0, 1));
  EXPECT_NEAR(heightAfter(3), 3.5f, 0.01f);
  Send("x", "strike");
  EXPECT_NEAR(heightAfter(2), 2, 0.01f) << "a second strike goes on from there";
  EXPECT_EQ(heightAfter(7), 5);

  Send("x", "strike");
  TheTaskMgr->SetDeltaTime(kTaskSeconds, 1);
  EXPECT_EQ(heightAfter(1), 2) << "in a late frame";
}

}  // namespace
